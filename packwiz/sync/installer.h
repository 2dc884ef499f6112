// Reads packwiz packs from a web server or a folder, and installs them.
#pragma once

#include "base/file.h"
#include "packwiz/format/metafile.h"
#include "packwiz/format/pack.h"
#include "packwiz/sync/manifest.h"
#include "packwiz/sync/progress.h"
#include "packwiz/sync/transaction.h"

#include <cstddef>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

namespace packwiz {

// The optional files that the player wants; see parts.h. None: never asked.
struct OptionalChoice {
    std::optional<std::set<std::string>> metafiles;  // as Manifest::wanted_parts() had them last
};

enum class SyncSide { client, server, all };

struct SyncOptions {
    std::string pack_url;  // of its "pack.toml"
    base::fs::path game_dir;
    base::fs::path manifest_path;  // "packwiz.json"
    OptionalChoice optional = {};
    SyncSide side = SyncSide::client;
    bool shared_copy = false;        // see Manifest
    bool replace_preserved = false;  // also files that the pack would leave as they are
    bool goes_on = false;            // see Installation
    bool is_awaited = false;         // somebody wants to play, and can: what does not answer at once is left for later
    OnInstalled on_installed = {};   // also called when there was nothing to do

    // For packs with an "unsup.toml".
    bool unsup = false;
    std::optional<std::string> public_key = {};  // when it is not blank, the pack must be signed with it
    std::set<std::string> flavors = {};          // the chosen ones, as Manifest::flavors had them last
    bool keep_all_flavors = false;
};

struct Synchronised {
    Manifest manifest;  // the new one
    model::Pack pack;
};

struct Installer {
    std::size_t workers = 16;  // transfers at once
    std::string curseforge_key = {};

    // Brings the game folder to what the pack says. When nothing changed since the last
    // complete synchronisation, that takes two small requests, unless it is forced. Failed downloads fail nothing: see
    // install(). An interrupted one is finished first. Waits for another installation into the folder. Throws Error and
    // base::Cancelled.
    Synchronised sync(const SyncOptions&, bool force, const OnSyncProgress&, const std::stop_token& = {}) const;

    // All throw Error and base::Cancelled. An address is "http://", "https://" or "file://".
    std::string get(const std::string& url, const std::stop_token& = {}) const;
    model::Pack fetch_pack(const std::string& url, const std::stop_token& = {}) const;
    // Nothing for those that are missing.
    std::vector<std::optional<model::MetaFile>> fetch_metafiles(const std::string& base_url,
                                                                const std::vector<std::string>& paths,
                                                                const std::stop_token& = {}) const;

    // The address of the "icon.png" beside a pack, if there is one.
    std::optional<std::string> find_pack_icon(const std::string& pack_url, const std::stop_token& = {}) const;
};

}  // namespace packwiz
