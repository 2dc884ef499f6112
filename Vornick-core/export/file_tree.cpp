/*
 * Walks a game folder in two ways: file_tree shows all that can travel, and chosen_files collects
 * what a selection names. Both get the content of each folder from entries_of, so they agree on
 * what is skipped and on the order. They differ on errors: the tree shows what could be read,
 * while the collecting throws, so that no chosen file goes missing unnoticed.
 */
#include "Vornick-core/export/file_tree.h"

#include "base/file.h"
#include "base/text.h"
#include "packwiz/content_kinds.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace Vornick_core {
namespace {

namespace fs = std::filesystem;

struct Entry {
    std::string path, name;
    fs::path on_disk;
    bool is_folder;
    std::uint64_t size;  // of a file
};

bool is_clutter(const std::string& name) {
    const std::string lower = base::ascii_lower(name);
    return name.starts_with('.') || lower == "desktop.ini" || lower == "thumbs.db";
}

// What a pack had to write over stays beside it like that, where there is no trash. A mod that is off is still wanted,
// unless another file has its place.
bool is_old_copy(std::string_view path, const fs::path& file) {
    // Without a slash the whole path is taken as the folder name. For a content folder only the
    // last extension is dropped for the check: "a.jar.disabled" is an old copy there only while
    // "a.jar" lies beside it.
    std::error_code ignored;
    return path.ends_with(".disabled") && (!packwiz::is_content_folder(path.substr(0, path.find('/'))) ||
                                           fs::exists(fs::path(file).replace_extension(), ignored));
}

// What a folder holds, by name. `error` says that it could not be read to the end.
std::vector<Entry> entries_of(const fs::path& folder, const std::string& path, const PathSet& left_out,
                              std::error_code& error) {
    std::vector<Entry> out;
    // An error ends the loop but keeps the entries read so far; the caller decides whether that
    // will do.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::string name = entry->path().filename().string();
        if (is_clutter(name)) continue;
        std::error_code gone;
        const bool is_folder = entry->is_directory(gone);
        // is_directory follows links, so links need a check of their own; one that points upwards
        // would make the walk go round in circles. Pipes and devices drop out here too.
        if (entry->is_symlink(gone) || (!is_folder && !entry->is_regular_file(gone))) continue;
        const std::uint64_t size = is_folder ? 0 : entry->file_size(gone);
        std::string shown = base::as_utf8(name), below = path.empty() ? shown : path + '/' + shown;
        // `left_out` counts for files only: a folder named in it is still walked. An entry that
        // vanished during these calls is skipped.
        if (gone || (!is_folder && (left_out.contains(below) || is_old_copy(below, entry->path())))) continue;
        out.push_back({std::move(below), std::move(shown), entry->path(), is_folder, size});
    }
    // Compares bytes, so upper case comes before lower case: "Mods" before "config".
    std::ranges::sort(out, {}, [](const Entry& entry) -> const std::string& { return entry.on_disk.native(); });
    return out;
}

ExportNode node_of(Entry entry, bool selected, const PathSet& left_out) {
    // Only the two strings are moved out, so `entry.on_disk` can still be used for the walk below.
    ExportNode node{
        std::move(entry.path), std::move(entry.name), entry.is_folder, entry.size, selected, PackPart::left_out, {}};
    if (!entry.is_folder) return node;
    std::error_code ignored;
    for (Entry& child : entries_of(entry.on_disk, node.rel_path, left_out, ignored)) {
        node.children.push_back(node_of(std::move(child), selected, left_out));
        node.size += node.children.back().size;
    }
    return node;
}

// Nothing tells whether a chosen path is a file or a folder until the disk is read, so each goes
// into both sets. For "config/b/c", `on_the_way_` gets "config" and "config/b", which lets the
// walk pass through them without taking their other files.
class Chosen {
public:
    explicit Chosen(const std::vector<std::string>& paths) : files_(paths.begin(), paths.end()) {
        for (std::string folder : paths) {
            // A path of nothing but slashes becomes empty and matches no entry, so it does not
            // choose the whole game folder.
            folder.erase(folder.find_last_not_of('/') + 1);
            for (std::size_t slash = folder.find('/'); slash != folder.npos; slash = folder.find('/', slash + 1))
                on_the_way_.insert(folder.substr(0, slash));
            folders_.insert(std::move(folder));
        }
    }

    void collect(const fs::path& folder, const std::string& path, bool is_chosen, const PathSet& left_out,
                 std::vector<FoundFile>& out) const {
        std::error_code error;
        for (Entry& entry : entries_of(folder, path, left_out, error)) {
            if (!entry.is_folder) {
                if (is_chosen || files_.contains(entry.path))
                    out.push_back({std::move(entry.path), std::move(entry.on_disk), entry.size});
            } else if (const bool chosen = is_chosen || folders_.contains(entry.path);
                       chosen || on_the_way_.contains(entry.path)) {
                collect(entry.on_disk, entry.path, chosen, left_out, out);
            }
        }
        // A folder that is gone counts as empty; other errors throw once the entries that could be
        // read are dealt with.
        if (error && error != std::errc::no_such_file_or_directory) throw base::FileError(folder, error);
    }

private:
    PathSet files_, folders_, on_the_way_;
};

}  // namespace

std::span<const std::string_view> json_names(PackPart) {
    static constexpr std::string_view names[] = {"included", "left_out", "in_doubt"};
    return names;
}

json::Fields ExportNode::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ExportNode::rel_path>("rel_path"),
        json::required<&ExportNode::name>("name"),
        json::required<&ExportNode::is_dir>("is_dir"),
        json::required<&ExportNode::size>("size"),
        json::required<&ExportNode::default_selected>("default_selected"),
        json::required<&ExportNode::part>("part"),
        json::required<&ExportNode::children>("children"),
    };
    return {"ExportNode", fields};
}

std::vector<ExportNode> file_tree(const fs::path& game_folder, const PathSet& left_out) {
    std::vector<ExportNode> out;
    std::error_code ignored;
    for (Entry& entry : entries_of(game_folder, "", left_out, ignored)) {
        // The name has to match exactly, so "Mods" is not selected. All nodes below take over the
        // value.
        const bool selected = std::ranges::count(usual_folders, entry.name) > 0;
        ExportNode node = node_of(std::move(entry), selected, left_out);
        // Dropped also when all they hold is skipped, such as a lone "Desktop.INI". Other empty
        // folders stay in the tree.
        const bool is_idle = node.name == "shaderpacks" || node.name == "resourcepacks";  // the game makes them
        if (!node.is_dir || !node.children.empty() || !is_idle) out.push_back(std::move(node));
    }
    return out;
}

std::vector<FoundFile> chosen_files(const fs::path& game_folder, const PathSet& left_out,
                                    const std::vector<std::string>& chosen) {
    std::vector<FoundFile> out;
    if (!chosen.empty()) Chosen(chosen).collect(game_folder, "", false, left_out, out);
    return out;
}

}  // namespace Vornick_core
