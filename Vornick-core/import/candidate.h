// Instances that other launchers keep on this machine. Their files are only read.
#pragma once

#include "base/json.h"
#include "packwiz/source.h"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core::import {

namespace fs = std::filesystem;

struct Candidate {
    std::string source;  // "prism" or "modrinth"
    std::string key;     // names it there
    std::string name, minecraft;
    std::string loader;  // in lower case: "neoforge"
    std::optional<std::string> loader_version, group;
    std::optional<std::string> icon;  // as a "data:" address
    std::string path;                 // its folder
    std::optional<std::string> notes;
    std::optional<packwiz::Source> pack_provider;
    std::optional<std::string> pack_id, pack_version;  // as long as there is a provider
    std::vector<std::string> unsupported;              // parts that it would lack here

    std::string selection_key() const { return source + ':' + key; }
    static json::Fields json_fields();
};

// Where the other launchers keep their data. Of several folders the first that exists counts.
struct Places {
    std::vector<fs::path> prism, modrinth;

    static Places usual();
};

// Sorted by name. What cannot be read is left out.
std::vector<Candidate> scan(const Places&);

std::vector<Candidate> scan_prism(const fs::path& data_folder);
std::vector<Candidate> scan_modrinth(const fs::path& data_folder);

std::optional<std::string> icon_data_uri(const fs::path& image);  // none for a missing, empty or very large one
std::string text_at(const json::Value& object, const char* key);  // empty where there is no text

}  // namespace Vornick_core::import
