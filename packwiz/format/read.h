// A document of a pack, read into its record.
#pragma once

#include "base/toml.h"
#include "packwiz/error.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace packwiz {

// The index of a pack with thousands of files has less than one MB. Read, a document can take a hundred times its size.
inline constexpr std::uint64_t longest_document = 4 << 20;

// A metafile has half a KB, and the largest packs have a thousand. Many are read at once, and what they say is kept.
inline constexpr std::uint64_t longest_metafile = 64 << 10, most_metafiles = 8 << 20;

// `name` is what an error calls the document.
template <class T>
T read_document(std::string_view text, const std::string& name) {
    if (text.size() > longest_document) throw TomlError(name, "too long");
    try {
        return base::from_toml<T>(text);
    } catch (const json::Error& error) { throw TomlError(name, error.with_path()); }
}

}  // namespace packwiz
