/*
 * Finds out which project and version the files of a game folder come from. For a "modrinth"
 * candidate it joins three kinds of cached rows in the app's database, going from path to hash,
 * from hash to version and from project to title. For other sources it reads the .toml notes in
 * "mods/.index". Both ways leave out a file whose project is not known.
 */
#include "Vornick-core/import/database.h"
#include "Vornick-core/import/importer.h"
#include "base/file.h"
#include "base/names.h"
#include "base/toml.h"
#include "packwiz/content_kinds.h"

#include <nlohmann/json.hpp>

#include <map>

namespace Vornick_core::import {
namespace {

// The app remembers which hash each file has, which version a hash belongs to, and the projects' titles.
std::vector<UserItem> content_of_profile(const Candidate& candidate) {
    // scan_modrinth puts the path together as data folder, "profiles" and key, so two steps up
    // from /data/profiles/Cave lies /data/app.db.
    const Database database(fs::path(candidate.path).parent_path().parent_path() / "app.db");
    std::map<std::string, std::string> titles, paths;  // by project; by hash
    std::vector<UserItem> out;
    database.each_row("SELECT id, data FROM cache WHERE data_type = 'project'",
                      [&](const Row& row) { titles[row.text(0)] = text_at(row.json(1), "title"); });
    // The slash keeps the profile "Cave" from taking the files of "Cave 2".
    const std::string prefix = candidate.key + '/';
    database.each_row("SELECT data FROM cache WHERE data_type = 'file_hash'", [&](const Row& row) {
        const json::Value file = row.json(0);
        const std::string path = text_at(file, "path");
        // The key is the path within the profile and the value its hash: "Cave/mods/a.jar" becomes
        // "mods/a.jar". Items therefore come out sorted by path, and equal files under two paths
        // give two items.
        if (path.starts_with(prefix)) paths[path.substr(prefix.size())] = text_at(file, "hash");
    });
    std::map<std::string, json::Value> versions;
    database.each_row("SELECT id, data FROM cache WHERE data_type = 'file'",
                      [&](const Row& row) { versions[row.text(0)] = row.json(1); });
    for (const auto& [path, hash] : paths) {
        const std::string folder = path.substr(0, path.find('/'));
        // A hash without a version record gets a null value here instead of an exception.
        const json::Value& version = versions[hash];
        const std::string project = text_at(version, "project_id"), id = text_at(version, "version_id");
        // The path is text from another program's database, so it has to pass is_safe_path before
        // it goes into an item.
        if (project.empty() || !base::is_safe_path(path)) continue;
        if (!packwiz::is_content_folder(folder)) continue;
        const std::string filename = fs::path(path).filename().string(), &title = titles[project];
        UserItem item{.name = title.empty() ? filename : title,
                      .filename = filename,
                      .path = path,
                      .category = folder,
                      .modrinth_id = project,
                      .source = "modrinth",
                      .hash = hash,
                      .hash_format = "sha1"};
        if (!id.empty()) item.modrinth_version = id;
        out.push_back(std::move(item));
    }
    return out;
}

// One of the notes that the launcher keeps beside its mods.
std::optional<UserItem> read_note(const fs::path& file) {
    // A FileError or json::Error ends in no item, so that one such note does not cost the others.
    try {
        const base::TomlDocument document(base::read_file(file));
        const json::Value& root = document.root();
        // Gives null for a missing key and for a table that is no object, so lookups can be
        // chained without checks between them.
        const auto at = [](const json::Value& table, const char* key) {
            const auto found = table.is_object() ? table.find(key) : table.end();
            return found != table.end() ? *found : json::Value();
        };
        UserItem item{.name = text_at(root, "name"), .filename = text_at(root, "filename"), .category = "mods"};
        // The name is put behind "mods/" below and must not lead to another folder.
        if (!base::is_plain_name(item.filename)) return {};
        if (item.name.empty()) item.name = item.filename;
        item.path = "mods/" + item.filename;
        const json::Value download = at(root, "download");
        item.hash = text_at(download, "hash");
        item.hash_format = text_at(download, "hash-format");
        const json::Value update = at(root, "update"), modrinth = at(update, "modrinth"),
                          curseforge = at(update, "curseforge");
        // Ids count only in the expected type: a project-id of 12 is taken, the text "12" is not.
        if (const json::Value id = at(curseforge, "project-id"); id.is_number_integer())
            item.curseforge_id = id.get<std::int64_t>();
        if (const json::Value id = at(curseforge, "file-id"); id.is_number_integer())
            item.curseforge_file = id.get<std::int64_t>();
        if (const json::Value id = at(modrinth, "mod-id"); id.is_string()) item.modrinth_id = id.get<std::string>();
        if (const json::Value id = at(modrinth, "version"); id.is_string())
            item.modrinth_version = id.get<std::string>();
        if (!item.curseforge_id && !item.modrinth_id) return {};
        // With both ids in the note both are kept, but CurseForge is named as the source.
        item.source = item.curseforge_id ? "curseforge" : "modrinth";
        return item;
    } catch (const base::FileError&) {
    } catch (const json::Error&) {}
    return {};
}

}  // namespace

std::vector<UserItem> known_content(const Candidate& candidate, const fs::path& game) {
    if (candidate.source == "modrinth") return content_of_profile(candidate);
    std::vector<UserItem> out;
    std::error_code error;
    // A missing index folder sets `error` and gives an empty list.
    for (fs::directory_iterator entry(game / "mods/.index", error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == ".toml")
            if (auto item = read_note(entry->path())) out.push_back(*std::move(item));
    return out;
}

}  // namespace Vornick_core::import
