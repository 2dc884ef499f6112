#include "Vornick-core/content/content_ids.h"

namespace Vornick_core {
namespace {

template <class Item>
ContentIds ids_in(const Item& item) {
    return resolve_ids(item.source, item.modrinth_id, item.modrinth_version, item.curseforge_id, item.curseforge_file);
}

}  // namespace

ContentIds resolve_ids(const std::string& source, const std::optional<std::string>& modrinth_id,
                       const std::optional<std::string>& modrinth_version, std::optional<std::int64_t> curseforge_id,
                       std::optional<std::int64_t> curseforge_file) {
    const auto text = [](std::optional<std::int64_t> id) {
        return id ? std::optional(std::to_string(*id)) : std::nullopt;
    };
    if (curseforge_id || source == "curseforge")
        return {packwiz::Source::curseforge, text(curseforge_id), text(curseforge_file)};
    if (modrinth_id) return {packwiz::Source::modrinth, modrinth_id, modrinth_version};
    return {};
}

ContentIds ids_of(const packwiz::ManagedMod& mod) { return ids_in(mod); }
ContentIds ids_of(const UserItem& item) { return ids_in(item); }

}  // namespace Vornick_core
