// "packwiz.json": what the last pack installation put into an instance's game folder.
#pragma once

#include "base/file.h"
#include "base/json.h"
#include "packwiz/format/pack.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace packwiz {

struct FileRecord {
    std::string hash, hash_format;  // as the pack names them; without a hash the file is fetched again
    bool players = false;           // the pack brought it at most once: it is the player's, whatever the pack does
    std::string installed = {};     // a strong digest of what was put there; older records have none
    bool off = false;               // the player switched it off
    // The game version of a mod that the launcher has switched off: the pack is of another one by now, and the mod's
    // next version could not be had.
    std::optional<std::string> made_for = {};

    // Whether the file is as the pack left it. Nothing when nobody can tell.
    std::optional<bool> fits(const base::fs::path&) const;

    bool operator==(const FileRecord&) const = default;
    static json::Fields json_fields();
};

struct FileFailure {
    std::string path, reason;
    std::string url = {};       // where it may be had later; older records have none
    bool is_final = false;      // not by waiting: the pack's author, or the player, has to do something
    std::string old_etag = {};  // the server had the last version there, under this ETag

    bool operator==(const FileFailure&) const = default;
    static json::Fields json_fields();
};

// A mod, resource pack or shader pack that the pack manages.
struct ManagedMod {
    std::string name, filename, path, side, category;
    std::optional<std::string> modrinth_id, modrinth_version;
    std::string source;  // "modrinth", "curseforge", "local" or empty
    std::optional<std::int64_t> curseforge_id, curseforge_file;
    std::optional<std::string> metafile;  // its path in a packwiz pack's index

    bool operator==(const ManagedMod&) const = default;
    static json::Fields json_fields();
};

// What the player chose of an optional part, be it optional in the present version or not.
struct PartAnswer {
    std::string id;                  // in that version
    std::vector<std::string> signs;  // by which other versions have it: parts.h
    bool wanted = false;

    bool operator==(const PartAnswer&) const = default;
    static json::Fields json_fields();
};

// What a file is as content, as far as its place tells; nothing for other files, such as settings.
std::optional<ManagedMod> content_at(const std::string& path);

// All paths are relative to the game folder, with "/" between names.
struct Manifest {
    std::string pack_version, index_hash;
    std::optional<std::string> minecraft_version, neoforge_version, forge_version, fabric_version, quilt_version;
    bool complete = false;         // nothing is missing, nor in doubt
    bool in_doubt = false;         // a server told old things of the pack, or too little: it is to be asked again
    std::optional<bool> playable;  // whether the game can be played without what is missing
    std::vector<std::string> failed;
    std::vector<FileFailure> failures;  // the same with their reasons
    std::map<std::string, FileRecord> files;
    std::vector<ManagedMod> mods;
    std::vector<ManagedMod> resting;          // gone from the pack while they were switched off: so they come back
    std::vector<std::string> optional;        // the optional parts that were installed
    std::vector<std::string> flavors;         // that the player chose
    std::optional<std::string> flavors_hash;  // of the "unsup.toml" that they are from
    bool shared_copy = false;                 // it is what the player shares, in the place of the pack that they follow
    std::vector<std::string> worlds;          // "saves/Hut": came once, and are the player's since
    std::optional<std::vector<PartAnswer>> choices;    // none: never asked, or recorded by an older launcher
    std::map<std::string, std::string> flavor_groups;  // of the chosen ones: their groups

    bool was_installed() const { return !pack_version.empty() || !index_hash.empty(); }
    // Older launchers did not say. They named every failed file, unless they were killed on the way.
    bool is_playable() const { return playable.value_or(was_installed() && (complete || !failed.empty())); }
    // The ids of all optional parts that are installed or were chosen: what the player is to have from now on. Sorted.
    std::vector<std::string> wanted_parts() const;
    model::Versions versions() const;  // of the game and its loader
    void set_versions(const model::Versions&);
    bool is_outdated(const std::string& path) const;  // see FileRecord::made_for

    bool operator==(const Manifest&) const = default;
    static json::Fields json_fields();

    // Without a file all is empty. Throws IoError, or DamagedRecord when the file cannot be understood.
    static Manifest load(const base::fs::path&);
    // Creates missing folders. Throws IoError.
    void save(const base::fs::path&) const;
};

}  // namespace packwiz
