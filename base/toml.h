// Records as TOML, by the same description of their fields as in JSON.
#pragma once

#include "base/json.h"

#include <memory>
#include <string>
#include <string_view>

namespace base {

class TomlDocument {
public:
    explicit TomlDocument(std::string_view text);  // throws json::Error
    ~TomlDocument();

    const json::Value& root() const { return *root_; }
    void locate(json::Error&) const;  // adds the line and column at which the failing value begins

private:
    struct Source;
    std::unique_ptr<Source> source_;
    json::Document root_;
};

// Plain values first, then tables, both in the order of the fields; what is null is left out.
std::string to_toml(const json::Value& table);

template <class T>
T from_toml(std::string_view text) {
    const TomlDocument document(text);
    try {
        return json::from_value<T>(document.root());
    } catch (json::Error& error) {
        document.locate(error);
        throw;
    }
}

template <json::Record T>
std::string to_toml(const T& record) {
    const json::Document document = json::empty();
    json::write(record, *document);
    return to_toml(*document);
}

}  // namespace base
