// What "install_profile.json" in an installer jar of Forge or NeoForge says.
#pragma once

#include "base/json.h"
#include "tillvane/maven/maven.h"
#include "tillvane/schema.h"
#include "tillvane/version.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace tillvane::forge::schema {

struct InstallDataEntry {
    std::string client, server;  // "[coordinate]", "'text'" or the name of a file in the jar
    static json::Fields json_fields();
};

struct InstallLibraryDownloads {
    VersionLibraryDownload artifact;  // an empty address: the file is in the jar
    static json::Fields json_fields();
};

struct InstallLibrary {
    maven::Gav name;
    InstallLibraryDownloads downloads;
    static json::Fields json_fields();
};

enum class InstallSide { client, server };

constexpr auto json_names(InstallSide) { return std::array<std::string_view, 2>{"client", "server"}; }

// A program that makes files out of the game's own.
struct InstallProcessor {
    maven::Gav jar;
    std::vector<maven::Gav> classpath;
    std::vector<std::string> args;
    std::map<std::string, std::string> outputs;     // file to SHA-1, both written like `args`
    std::optional<std::vector<InstallSide>> sides;  // none: every side
    static json::Fields json_fields();
};

struct ModernInstallProfile {
    std::string minecraft, json;     // game version; name of the version file in the jar
    std::optional<maven::Gav> path;  // a file in the jar that belongs to the libraries
    SomeOrSeq<std::map<std::string, InstallDataEntry>> data;
    std::vector<InstallLibrary> libraries;
    std::vector<InstallProcessor> processors;
    static json::Fields json_fields();
};

struct LegacyInstall {
    maven::Gav path;
    std::string file_path;  // in the jar
    static json::Fields json_fields();
};

// Up to Forge 14.23.5.2847 for game 1.12.2.
struct LegacyInstallProfile {
    LegacyInstall install;
    VersionMetadata version_info;
    static json::Fields json_fields();
};

}  // namespace tillvane::forge::schema
