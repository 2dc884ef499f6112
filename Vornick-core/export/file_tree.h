// The files of an instance's game folder, as far as they can travel in a pack. Hidden ones and links cannot, nor what
// file managers and pack updates leave behind.
#pragma once

#include "base/json.h"

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace Vornick_core {

// Paths are relative to the game folder, with "/", and in UTF-8 whatever the disk has.
using PathSet = std::unordered_set<std::string>;

// Folders that belong to most packs.
inline constexpr std::string_view usual_folders[] = {"mods",        "kubejs",        "scripts",
                                                     "shaderpacks", "resourcepacks", "defaultconfigs"};

enum class PackPart {
    included,
    left_out,
    in_doubt,  // chosen, but maybe a private file: an export leaves it out, and publishing asks about it by name
};

std::span<const std::string_view> json_names(PackPart);

struct ExportNode {
    std::string rel_path, name;
    bool is_dir = false;
    std::uint64_t size = 0;              // of a folder: all below it
    bool default_selected = false;       // belongs to most packs
    PackPart part = PackPart::left_out;  // of a folder: that of something in it that is taken
    std::vector<ExportNode> children;

    static json::Fields json_fields();
    bool operator==(const ExportNode&) const = default;
};

// By name, without the files of `left_out`. What cannot be read is left out as well.
std::vector<ExportNode> file_tree(const std::filesystem::path& game_folder, const PathSet& left_out);

struct FoundFile {
    std::string path;
    std::filesystem::path file;  // on disk
    std::uint64_t size = 0;
};

// The chosen files of the tree, in its order; a chosen folder stands for all below it, and what is no longer there for
// nothing. Throws base::FileError for a folder that cannot be read.
std::vector<FoundFile> chosen_files(const std::filesystem::path& game_folder, const PathSet& left_out,
                                    const std::vector<std::string>& chosen);

}  // namespace Vornick_core
