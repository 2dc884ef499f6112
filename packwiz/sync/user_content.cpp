/*
 * Keeps the record of content that the player added: maps it to JSON, loads it, compares files
 * with their recorded digests, and strikes items off. Loading never reports a bad file but gives
 * an empty record, and the other code here relies on that.
 */
#include "packwiz/sync/user_content.h"

#include "base/threads.h"
#include "packwiz/hash.h"

namespace packwiz {

json::Fields UserItem::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&UserItem::name>("name"),
        json::required<&UserItem::filename>("filename"),
        json::required<&UserItem::path>("path"),
        json::required<&UserItem::category>("category"),
        json::optional<&UserItem::modrinth_id>("modrinth_id"),
        json::optional<&UserItem::modrinth_version>("modrinth_version"),
        json::optional<&UserItem::source>("source"),
        json::optional<&UserItem::curseforge_id>("curseforge_id"),
        json::optional<&UserItem::curseforge_file>("curseforge_file"),
        json::optional<&UserItem::version>("version"),
        json::sparse<&UserItem::side>("side"),
        json::sparse<&UserItem::hash>("hash"),
        json::sparse<&UserItem::hash_format>("hash_format"),
    };
    return {"UserItem", fields};
}

json::Fields UserContent::json_fields() {
    static constexpr json::Field fields[] = {json::required<&UserContent::items>("items")};
    return {"UserContent", fields};
}

UserContent UserContent::load(const base::fs::path& file) {
    try {
        if (const auto text = base::read_file_if_present(file)) return json::from_text<UserContent>(*text);
    } catch (const base::FileError&) {
    } catch (const json::Error&) {}
    // Reached when the file is missing, unreadable or not understood, so a caller cannot tell
    // these from an empty record.
    return {};
}

bool is_as_it_came(const UserItem& item, const base::fs::path& file) {
    return item.hash_format.empty() ? has_strong_digest(file, item.hash)
                                    : has_digest(file, item.hash, item.hash_format);
}

void disown(const base::fs::path& record, const std::set<std::string>& paths) {
    // Held from the reading to the writing, so that a change made in between by another holder is
    // not lost.
    const base::Turn turn(record.string(), {});
    UserContent own = UserContent::load(record);
    // Writes only when an item went. A record that could not be understood loads as empty, loses
    // nothing here, and so is not overwritten.
    if (std::erase_if(own.items, [&](const UserItem& item) { return paths.contains(item.path); }) > 0)
        base::replace_file(record, json::to_text(own, true));
}

}  // namespace packwiz
