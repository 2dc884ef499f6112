// A metafile stands in a pack for a file that is downloaded from elsewhere, such as a mod.
#pragma once

#include "base/json.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace packwiz::model {

struct Download {
    std::optional<std::string> url;  // none: to be had from CurseForge by the file's number
    std::string hash_format, hash;
    std::optional<std::string> mode;

    static json::Fields json_fields();
};

struct ModrinthUpdate {
    std::string mod_id, version;

    static json::Fields json_fields();
};

struct CurseforgeUpdate {
    std::int64_t project_id = 0, file_id = 0;

    static json::Fields json_fields();
};

// Where newer versions come from, and which one this is.
struct Update {
    std::optional<ModrinthUpdate> modrinth;
    std::optional<CurseforgeUpdate> curseforge;

    static json::Fields json_fields();
};

struct ModOption {
    bool optional = false;
    bool chosen = false;  // unless the user decides: "default" in the file
    std::optional<std::string> description;

    static json::Fields json_fields();
};

struct MetaFile {
    std::string name;      // for the user
    std::string filename;  // in the folder of the metafile: not checked
    std::string side = "both";
    Download download;
    std::optional<Update> update;
    std::optional<ModOption> option;

    static json::Fields json_fields();
};

// Throws TomlError, which calls the document `name`.
MetaFile read_metafile(std::string_view text, const std::string& name);

}  // namespace packwiz::model
