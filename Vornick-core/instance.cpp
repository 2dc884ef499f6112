/*
 * Ties the members of Instance to their keys in the JSON record. Each entry binds a member at
 * compile time to a text: the member can be renamed freely, but another text would no longer match
 * the records that are already on disk.
 */
#include "Vornick-core/instance.h"

namespace Vornick_core {

// Every member of the struct has an entry. A new one needs its own here, since operator== takes it
// in by itself but the record knows only what is listed. Required are just the id, the name, the
// game version, the loader and the time of creation. loader_version is not among them: import_one,
// for one, sets it only when the candidate names a version.
json::Fields Instance::json_fields() {
    // Static, so that the table outlives the call and whatever the result refers to in it stays
    // valid.
    static constexpr json::Field fields[] = {
        json::required<&Instance::id>("id"),
        json::required<&Instance::name>("name"),
        json::required<&Instance::minecraft_version>("minecraft_version"),
        json::required<&Instance::loader>("loader"),
        json::optional<&Instance::loader_version>("loader_version"),
        json::optional<&Instance::max_memory_mb>("max_memory_mb"),
        json::optional<&Instance::min_memory_mb>("min_memory_mb"),
        json::optional<&Instance::java_path>("java_path"),
        json::optional<&Instance::java_policy>("java_policy"),
        json::optional<&Instance::extra_jvm_args>("extra_jvm_args"),
        json::optional<&Instance::resolution>("resolution"),
        json::optional<&Instance::pre_launch_command>("pre_launch_command"),
        json::optional<&Instance::post_exit_command>("post_exit_command"),
        json::optional<&Instance::pack>("pack"),
        json::optional<&Instance::featured>("featured"),
        json::optional<&Instance::pinned>("pinned"),
        json::optional<&Instance::icon>("icon"),
        json::optional<&Instance::banner>("banner"),
        json::optional<&Instance::logo>("logo"),
        json::optional<&Instance::modpack_locked>("modpack_locked"),
        json::optional<&Instance::news_url>("news_url"),
        json::optional<&Instance::playercount_url>("playercount_url"),
        json::optional<&Instance::show_news>("show_news"),
        json::optional<&Instance::show_playercount>("show_playercount"),
        json::required<&Instance::created_at>("created_at"),
        json::optional<&Instance::last_played>("last_played"),
        json::optional<&Instance::playtime_seconds>("playtime_seconds"),
        json::optional<&Instance::notes>("notes"),
        json::optional<&Instance::tags>("tags"),
        json::optional<&Instance::folder_id>("folder_id"),
        json::optional<&Instance::optional_mods>("optional_mods"),
        json::optional<&Instance::unsup_flavors>("unsup_flavors"),
        json::optional<&Instance::unsup_public_key>("unsup_public_key"),
        json::optional<&Instance::pinned_settings>("pinned_settings"),
        json::optional<&Instance::account_override>("account_override"),
        json::optional<&Instance::auto_join>("auto_join"),
        json::optional<&Instance::share>("share"),
        json::optional<&Instance::shared_by>("shared_by"),
        json::sparse<&Instance::installing>("installing"),
        json::sparse<&Instance::behind_share>("behind_share"),
        json::sparse<&Instance::unconfirmed_share>("unconfirmed_share"),
    };
    return {"Instance", fields};
}

}  // namespace Vornick_core
