#include "base/folders.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <string>

namespace {

// Sets a variable, or removes it, until the end of the scope.
class Variable {
public:
    Variable(const char* name, const char* value) : name_(name) {
        if (const char* old = std::getenv(name)) old_ = old;
        set(value);
    }
    ~Variable() { set(old_ ? old_->c_str() : nullptr); }

private:
    void set(const char* value) const { value ? ::setenv(name_, value, 1) : ::unsetenv(name_); }

    const char* name_;
    std::optional<std::string> old_;
};

}  // namespace

TEST_CASE("folders follow the environment") {
    const Variable home("HOME", "/home/someone");
    {
        const Variable data("XDG_DATA_HOME", "/data");
        const Variable cache("XDG_CACHE_HOME", "relative");
        CHECK(base::data_home() == "/data");
        CHECK(base::cache_home() == "/home/someone/.cache");
    }
    const Variable data("XDG_DATA_HOME", nullptr), config("XDG_CONFIG_HOME", "");
    CHECK(base::data_home() == "/home/someone/.local/share");
    CHECK(base::config_home() == "/home/someone/.config");
    const Variable no_home("HOME", nullptr);
    CHECK(base::home());  // from the user database
}
