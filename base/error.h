// What all errors share that a user may see.
#pragma once

#include <exception>
#include <stdexcept>
#include <string>
#include <string_view>

namespace base {

// what() says what failed, to whoever looks into it. The code is for the page, which has words of its own for what the
// player can do about some of them (frontend/src/i18n/explain.ts): "disk-full". It never changes and is a literal.
class Error : public std::runtime_error {
public:
    // Without a code the one of the exception that is being handled: whoever words an error anew keeps its code.
    explicit Error(const std::string& text, std::string_view code = {});
    std::string_view code() const { return code_; }

private:
    std::string_view code_;
};

// Empty when there is none.
std::string_view error_code(const std::exception&);

}  // namespace base
