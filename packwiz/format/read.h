// A document of a pack, read into its record.
#pragma once

#include "base/toml.h"
#include "packwiz/error.h"

#include <string>
#include <string_view>

namespace packwiz {

// `name` is what an error calls the document.
template <class T>
T read_document(std::string_view text, const std::string& name) {
    try {
        return base::from_toml<T>(text);
    } catch (const json::Error& error) { throw TomlError(name, error.with_path()); }
}

}  // namespace packwiz
