#include "Vornick-core/content/content_ids.h"

namespace Vornick_core {
namespace {

template <class Item>
ContentIds ids_in(const Item& item) {
    const auto text = [](std::optional<std::int64_t> id) {
        return id ? std::optional(std::to_string(*id)) : std::nullopt;
    };
    if (item.curseforge_id || item.source == "curseforge")
        return {packwiz::Source::curseforge, text(item.curseforge_id), text(item.curseforge_file)};
    if (item.modrinth_id) return {packwiz::Source::modrinth, item.modrinth_id, item.modrinth_version};
    return {};
}

}  // namespace

ContentIds ids_of(const packwiz::ManagedMod& mod) { return ids_in(mod); }
ContentIds ids_of(const UserItem& item) { return ids_in(item); }

}  // namespace Vornick_core
