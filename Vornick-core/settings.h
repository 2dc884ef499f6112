// The launcher's preferences, and what instances fall back on: the record "settings.json".
#pragma once

#include "Vornick-core/instance.h"
#include "base/json.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

// A credential as the file holds it: protected, or in the clear when newly set or written by hand.
struct Secret {
    std::string stored;

    // None when it cannot be read, as on another computer. May wait for the owner to unlock their keyring.
    std::optional<std::string> text() const;
    std::optional<std::string> text_at_hand() const;  // waits for nobody
    void protect();

    bool operator==(const Secret&) const = default;
};

// A folder of the instance list.
struct InstanceFolder {
    std::string id, name;
    std::optional<std::string> color;
    bool collapsed = false;

    static json::Fields json_fields();
    bool operator==(const InstanceFolder&) const = default;
};

// An optional text that holds nothing but blanks counts as not set.
bool is_set(const std::optional<std::string>&);

std::vector<std::string> default_download_folders();

struct LauncherSettings {
    std::uint32_t default_max_memory_mb = 4096;
    std::uint32_t default_min_memory_mb = 512;
    std::optional<std::string> java_path;
    std::string java_policy = "auto";  // or "system", or "custom": java_path
    bool keep_open = true;
    std::string theme = "ambrel-grey";
    std::optional<std::string> accent_color;
    std::optional<std::string> pack_url;
    bool dev_mode = false;
    std::optional<Secret> curseforge_api_key;
    std::optional<Secret> github_token;             // an older place for the GitHub entry of git_host_tokens
    std::map<std::string, Secret> git_host_tokens;  // by Git host
    std::optional<std::string> selected_instance;
    std::optional<std::string> pre_launch_command, post_exit_command;
    std::string launch_behavior = "keep";  // or "hide" or "quit": the window when a game starts
    std::optional<Resolution> default_resolution;
    bool start_minimized = false;
    bool console_on_launch = false;
    bool console_on_crash = true;
    bool console_on_quit = false;
    bool record_playtime = true;
    bool show_playtime = true;
    bool playtime_in_hours = false;
    bool discord_rpc = true;
    bool reduce_motion = false;
    std::string locale = "en";
    bool pseudo_localize = false;
    bool high_contrast = false;
    bool close_to_tray = false;
    bool show_featured = true;
    std::vector<InstanceFolder> instance_folders;  // in display order
    bool auto_update = true;
    std::optional<std::string> last_version;
    std::uint64_t download_concurrency = 16;
    std::vector<std::string> manual_download_folders = default_download_folders();

    static json::Fields json_fields();
    bool operator==(const LauncherSettings&) const = default;
};

}  // namespace Vornick_core

template <>
struct json::Codec<Vornick_core::Secret> {
    static void read(const Value& value, Vornick_core::Secret& out) { json::read(value, out.stored); }
    static void write(const Vornick_core::Secret& in, Value& out) { json::write(in.stored, out); }
};
