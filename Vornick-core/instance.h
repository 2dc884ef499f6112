// One installed game: the record "instance.json" of its folder. The page holds the same record.
#pragma once

#include "Vornick-core/launch/loader.h"
#include "Vornick-core/launch/quick_play.h"
#include "Vornick-core/packs/pack_source.h"
#include "Vornick-core/sharing/share.h"
#include "base/json.h"
#include "base/time.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

using Resolution = std::array<std::uint16_t, 2>;  // width, height

// An optional setting without a value falls back to the launcher's.
struct Instance {
    std::string id;  // the name of its folder
    std::string name;
    std::string minecraft_version;
    LoaderKind loader = LoaderKind::vanilla;
    LoaderVersion loader_version;

    std::optional<std::uint32_t> max_memory_mb, min_memory_mb;
    std::optional<std::string> java_path;
    std::optional<std::string> java_policy;  // "auto", "system" or "custom"
    std::vector<std::string> extra_jvm_args;
    std::optional<Resolution> resolution;
    std::optional<std::string> pre_launch_command, post_exit_command;

    PackSource pack;
    bool featured = false;  // stands for a built-in featured pack
    bool pinned = false;
    std::optional<std::string> icon, banner, logo;  // a web address, a file or "builtin:" and a name
    bool modpack_locked = true;                     // the pack's content can be neither disabled nor switched

    std::optional<std::string> news_url, playercount_url;
    bool show_news = true;
    bool show_playercount = true;

    base::Instant created_at;
    std::optional<base::Instant> last_played;
    std::uint64_t playtime_seconds = 0;

    std::optional<std::string> notes;
    std::vector<std::string> tags;
    std::optional<std::string> folder_id;  // of the settings' instance_folders

    // What the user chose of the pack; none: never asked. Each group of flavours has one, unless nobody asked for it.
    std::optional<std::vector<std::string>> optional_mods, unsup_flavors;
    std::optional<std::string> unsup_public_key;

    std::vector<std::string> pinned_settings;  // shown on the play view, in this order
    std::optional<std::string> account_override;
    std::optional<QuickPlay> auto_join;
    std::optional<PackShare> share;
    std::optional<std::string> shared_by;
    bool installing = false;         // the file that it is made of is not kept yet: after a kill it goes
    bool behind_share = false;       // it does not have, or no longer has, what others published in its repository
    bool unconfirmed_share = false;  // the host may have all of a newer publication than the last one, and publish it

    static json::Fields json_fields();
    bool operator==(const Instance&) const = default;
};

}  // namespace Vornick_core
