// The command line of a version, its placeholders filled in.
#pragma once

#include "tillvane/moj/installer.h"
#include "tillvane/version.h"

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane::moj {

using Placeholders = std::map<std::string, std::string, std::less<>>;

// Replaces each "${name}" once: what stands in a value stays as it is, and so does an unknown name.
std::string fill(std::string_view text, const Placeholders&);

// Where the installed parts of a version are.
struct Parts {
    std::vector<std::filesystem::path> class_path;
    std::filesystem::path natives, game_assets, logging_configuration;  // the last one may be empty
};

std::vector<std::string> jvm_arguments(const VersionMetadata&, const Installer&, const Parts&);
std::vector<std::string> game_arguments(const VersionMetadata&, const Installer&, const Parts&);

// Whether the game is ever started with this argument, under whatever rules.
bool knows_argument(const VersionMetadata&, std::string_view argument);

}  // namespace tillvane::moj
