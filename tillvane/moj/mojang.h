// The lists that the game's makers publish beside the version documents.
#pragma once

#include "base/json_rows.h"
#include "tillvane/schema.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace tillvane::moj {

// ---- All versions of the game ----

struct ManifestVersion {
    std::string id;
    VersionType type{};
    Download download;  // of the version document
    base::Instant time, release_time;
    std::uint32_t compliance_level = 0;

    static json::Fields json_fields();
};

struct MojangManifest {
    json::Rows<ManifestVersion> versions;  // newest first

    const ManifestVersion* find(std::string_view id) const;

    static json::Fields json_fields();
};

// ---- Sounds, translations and other resources ----

struct AssetObject {
    HexString hash;
    std::uint32_t size = 0;

    static json::Fields json_fields();
};

struct AssetIndex {
    std::map<std::string, AssetObject> objects;  // by name, a path with "/", unchecked
    bool by_name = false;                        // old versions: also laid out by name in the assets folder
    bool map_to_resources = false;               // still older ones: in the game folder's "resources"

    static json::Fields json_fields();
};

// ---- Java runtimes ----

struct JavaRuntime {
    Download manifest;

    static json::Fields json_fields();
};

// Platform ("linux") to component ("java-runtime-gamma") to the runtimes on offer, of which there may be none.
using JavaRuntimes = std::map<std::string, std::map<std::string, std::vector<JavaRuntime>>>;

struct RuntimeFolder {
    static constexpr std::string_view kind = "directory";
    static json::Fields json_fields();
};
struct RuntimeDownloads {
    Download raw;
    static json::Fields json_fields();
};
struct RuntimeFile {
    static constexpr std::string_view kind = "file";
    bool executable = false;
    RuntimeDownloads downloads;
    static json::Fields json_fields();
};
struct RuntimeLink {
    static constexpr std::string_view kind = "link";
    std::string target;  // relative to the link's folder, unchecked
    static json::Fields json_fields();
};
using RuntimeEntry = std::variant<RuntimeFolder, RuntimeFile, RuntimeLink>;

constexpr auto json_keys(const RuntimeEntry&) { return std::array<std::string_view, 1>{"type"}; }

// What one runtime consists of.
struct RuntimeManifest {
    std::map<std::string, RuntimeEntry> files;  // by path below the runtime's folder, unchecked

    static json::Fields json_fields();
};

}  // namespace tillvane::moj
