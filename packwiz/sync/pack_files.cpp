#include "packwiz/sync/pack_files.h"

#include "packwiz/format/address.h"

#include <algorithm>
#include <array>

namespace packwiz {

std::optional<std::string> world_of(std::string_view path) {
    constexpr std::string_view saves = "saves/";
    if (!path.starts_with(saves)) return std::nullopt;
    const std::size_t end = path.find('/', saves.size());
    return end == path.npos ? std::nullopt : std::optional(std::string(path.substr(0, end)));
}

bool is_players_setting(std::string_view path) {
    constexpr std::array<std::string_view, 4> settings = {"options.txt", "optionsof.txt", "optionsshaders.txt",
                                                          "servers.dat"};
    return std::ranges::find(settings, path) != settings.end();
}

PackFiles::PackFiles(const Manifest& record, const UserContent& own) {
    for (const auto& [path, file] : record.files) listed_.emplace(path, &file);
    for (const ManagedMod& mod : record.mods)
        if (std::ranges::find(record.failed, mod.path) == record.failed.end()) listed_.emplace(mod.path, nullptr);
    for (const UserItem& item : own.items) own_.insert(item.path);
}

std::optional<std::string> PackFiles::find(const ContentFolder& content, const std::string& path) const {
    const auto listed = listed_.find(path);
    if (listed == listed_.end() || !ContentFolder::accepts(path)) return std::nullopt;
    static const FileRecord unknown;
    const FileRecord& record = listed->second ? *listed->second : unknown;
    const std::string off = when_off(path);
    const bool in_plain = !is_own(path) && content.has_file(path);
    if (lists(off) || !content.has_file(off)) return in_plain ? std::optional(path) : std::nullopt;
    const std::optional<bool> fits = record.fits(content.plain(off));
    if (!in_plain) return record.off || fits.value_or(true) ? std::optional(off) : std::nullopt;
    return fits.value_or(false) && !record.fits(content.plain(path)).value_or(true) ? off : path;
}

bool has_all_mods(const ContentFolder& content, const Manifest& record, const UserContent& own) {
    const PackFiles files(record, own);
    return std::ranges::all_of(record.mods, [&](const ManagedMod& mod) {
        return !files.lists(mod.path) || record.is_outdated(mod.path) || !ContentFolder::accepts(mod.path) ||
               files.find(content, mod.path);
    });
}

}  // namespace packwiz
