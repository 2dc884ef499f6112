// A pack's two documents: "pack.toml", where it begins, and its index, which lists all other files.
#pragma once

#include "base/json.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace packwiz::model {

struct PackIndex {
    std::string file;  // path of the index, relative to the folder of pack.toml
    std::string hash_format, hash;

    static json::Fields json_fields();
};

struct Versions {
    std::optional<std::string> minecraft, neoforge, forge, fabric, quilt, unsup;

    bool operator==(const Versions&) const = default;
    static json::Fields json_fields();
};

struct Pack {
    std::string name, author, version, pack_format;
    PackIndex index;
    Versions versions;

    static json::Fields json_fields();
};

struct IndexFile {
    std::string file;  // relative to the pack's folder, with "/": as the pack has it, not checked
    std::string hash;
    std::optional<std::string> hash_format;  // none: the index's
    std::optional<std::string> alias;
    bool metafile = false;  // describes a file to download
    bool preserve = false;  // a file that is there already stays as it is

    static json::Fields json_fields();
};

struct Index {
    std::string hash_format = "sha256";
    std::vector<IndexFile> files;

    const std::string& hash_format_of(const IndexFile& entry) const {
        return entry.hash_format ? *entry.hash_format : hash_format;
    }

    static json::Fields json_fields();
};

// Throw TomlError; `name` is what it calls the document.
Pack read_pack(std::string_view text, const std::string& name = "pack.toml");
// A metafile that is listed several times counts once.
Index read_index(std::string_view text, const std::string& name = "index.toml");

}  // namespace packwiz::model
