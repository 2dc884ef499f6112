/*
 * Gives the settings records their JSON keys and turns stored credentials into readable text and
 * back. Each json_fields() pairs keys with members in a static table, which the json layer uses
 * for the record. A Secret passes through its Codec as the bare `stored` string, so it reaches the
 * file in whatever form it has by then: protect() has to run before the settings are written.
 */
#include "Vornick-core/settings.h"

#include "base/folders.h"
#include "base/secrets.h"
#include "base/text.h"

namespace Vornick_core {

// Reveals anew at each call and leaves `stored` as it is, so the clear text is only in the
// returned copy.
std::optional<std::string> Secret::text() const { return base::reveal(stored); }

std::optional<std::string> Secret::text_at_hand() const { return base::reveal(stored, base::Keyring::at_hand); }

void Secret::protect() {
    // The check makes a repeated call harmless: a text that is already protected is not wrapped a
    // second time.
    if (!base::is_protected(stored)) stored = base::protect(stored);
}

bool is_set(const std::optional<std::string>& text) { return text && !base::trim(*text).empty(); }

// Also the initial value of manual_download_folders, so it runs whenever a LauncherSettings is
// built with its defaults. Without a known downloads folder the list is empty rather than holding
// an empty path.
std::vector<std::string> default_download_folders() {
    const auto folder = base::downloads();
    if (!folder) return {};
    return {folder->string()};
}

json::Fields InstanceFolder::json_fields() {
    // The id and name are required; a folder without a colour or a collapsed state is still a
    // complete record.
    static constexpr json::Field fields[] = {
        json::required<&InstanceFolder::id>("id"),
        json::required<&InstanceFolder::name>("name"),
        json::optional<&InstanceFolder::color>("color"),
        json::optional<&InstanceFolder::collapsed>("collapsed"),
    };
    return {"InstanceFolder", fields};
}

json::Fields LauncherSettings::json_fields() {
    // The keys are the file's format and need not match the members: git_host_tokens is stored
    // under "forge_tokens". Renaming a member is free, but a changed key no longer finds the
    // values in existing files. A new member needs its line here too, or it takes part in
    // operator== without being saved.
    static constexpr json::Field fields[] = {
        json::optional<&LauncherSettings::default_max_memory_mb>("default_max_memory_mb"),
        json::optional<&LauncherSettings::default_min_memory_mb>("default_min_memory_mb"),
        json::optional<&LauncherSettings::java_path>("java_path"),
        json::optional<&LauncherSettings::java_policy>("java_policy"),
        json::optional<&LauncherSettings::keep_open>("keep_open"),
        json::optional<&LauncherSettings::theme>("theme"),
        json::optional<&LauncherSettings::accent_color>("accent_color"),
        json::optional<&LauncherSettings::pack_url>("pack_url"),
        json::optional<&LauncherSettings::dev_mode>("dev_mode"),
        json::optional<&LauncherSettings::curseforge_api_key>("curseforge_api_key"),
        json::optional<&LauncherSettings::github_token>("github_token"),
        json::optional<&LauncherSettings::git_host_tokens>("forge_tokens"),
        json::optional<&LauncherSettings::selected_instance>("selected_instance"),
        json::optional<&LauncherSettings::pre_launch_command>("pre_launch_command"),
        json::optional<&LauncherSettings::post_exit_command>("post_exit_command"),
        json::optional<&LauncherSettings::launch_behavior>("launch_behavior"),
        json::optional<&LauncherSettings::default_resolution>("default_resolution"),
        json::optional<&LauncherSettings::start_minimized>("start_minimized"),
        json::optional<&LauncherSettings::console_on_launch>("console_on_launch"),
        json::optional<&LauncherSettings::console_on_crash>("console_on_crash"),
        json::optional<&LauncherSettings::console_on_quit>("console_on_quit"),
        json::optional<&LauncherSettings::record_playtime>("record_playtime"),
        json::optional<&LauncherSettings::show_playtime>("show_playtime"),
        json::optional<&LauncherSettings::playtime_in_hours>("playtime_in_hours"),
        json::optional<&LauncherSettings::discord_rpc>("discord_rpc"),
        json::optional<&LauncherSettings::reduce_motion>("reduce_motion"),
        json::optional<&LauncherSettings::locale>("locale"),
        json::optional<&LauncherSettings::pseudo_localize>("pseudo_localize"),
        json::optional<&LauncherSettings::high_contrast>("high_contrast"),
        json::optional<&LauncherSettings::close_to_tray>("close_to_tray"),
        json::optional<&LauncherSettings::show_featured>("show_featured"),
        json::optional<&LauncherSettings::instance_folders>("instance_folders"),
        json::optional<&LauncherSettings::auto_update>("auto_update"),
        json::optional<&LauncherSettings::last_version>("last_version"),
        json::optional<&LauncherSettings::download_concurrency>("download_concurrency"),
        json::optional<&LauncherSettings::manual_download_folders>("manual_download_folders"),
    };
    return {"LauncherSettings", fields};
}

}  // namespace Vornick_core
