#include "Vornick-core/export/known_files.h"

#include "packwiz/format/address.h"
#include "packwiz/format/name_without_version.h"
#include "packwiz/sync/manifest.h"

#include <algorithm>
#include <filesystem>
#include <string_view>
#include <utility>

namespace Vornick_core {
namespace {

constexpr std::string_view digest = "sha256:", mod_id = "id:", by_project[] = {"modrinth:", "curseforge:"};

const std::string* find_sign(const Signs& signs, std::string_view kind) {
    const auto found = std::ranges::find_if(signs, [&](const std::string& sign) { return sign.starts_with(kind); });
    return found == signs.end() ? nullptr : &*found;
}

bool has_provider(const Signs& signs) {
    return std::ranges::any_of(by_project, [&](std::string_view kind) { return find_sign(signs, kind) != nullptr; });
}

// Its top folder and its ending.
using Kind = std::pair<std::string, std::string>;

Kind kind_of(const std::string& name) {
    return {std::string(packwiz::top_dir(name)), std::filesystem::path(name).extension()};
}

bool is_private(const KnownFile& file) { return file.left_out || file.in_doubt; }

// The folder that a path lies in; none for the game's own, such as "scripts".
std::string players_folder(const std::string& path) {
    const std::size_t slash = path.rfind('/');
    return slash == path.npos || path.find('/') == slash ? "" : path.substr(0, slash);
}

// Of files and players' folders, whether all that is there stays private. An archive may be unpacked beside itself.
std::map<std::string, bool> places_of(const KnownFiles& known) {
    std::map<std::string, bool> out;
    for (const auto& [name, file] : known) {
        if (!file.there) continue;
        const auto add = [&](const std::string& place) { out.emplace(place, true).first->second &= is_private(file); };
        for (std::string place = name; !place.empty(); place = players_folder(place)) add(place);
        if (name.ends_with(".zip")) add(name.substr(0, name.size() - 4));
    }
    return out;
}

// By its folder, or by its name: the game keeps a shader pack's settings in "lamps.zip.txt".
bool belongs_to_private(const std::string& name, const std::map<std::string, bool>& places) {
    for (std::string place = std::filesystem::path(name).replace_extension(); !place.empty();
         place = players_folder(place))
        if (const auto found = places.find(place); found != places.end()) return found->second;
    return false;
}

}  // namespace

json::Fields KnownFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&KnownFile::signs>("signs"),       json::optional<&KnownFile::there>("there"),
        json::sparse<&KnownFile::left_out>("left_out"),   json::sparse<&KnownFile::in_doubt>("in_doubt"),
        json::sparse<&KnownFile::published>("published"),
    };
    return {"KnownFile", fields};
}

std::string name_sign(const std::string& name) {
    if (!packwiz::content_at(name)) return "";
    return packwiz::sibling_path(name, packwiz::name_without_version(packwiz::last_name(name)));
}

bool is_same(const Signs& signs, const Signs& other, bool by_name) {
    for (const std::string_view kind : by_project) {
        const std::string *const mine = find_sign(signs, kind), *const theirs = find_sign(other, kind);
        if (mine && theirs) return *mine == *theirs;
    }
    // Different mods may have names that begin alike.
    const auto shares = [&](std::string_view kind) {
        return std::ranges::any_of(signs, [&](const std::string& sign) {
            return sign.starts_with(kind) && std::ranges::find(other, sign) != other.end();
        });
    };
    if (find_sign(signs, mod_id) && find_sign(other, mod_id)) return shares(mod_id) || shares(digest);
    return std::ranges::any_of(signs, [&](const std::string& sign) {
        return (by_name || sign.find(':') != sign.npos) && std::ranges::find(other, sign) != other.end();
    });
}

void look_again(KnownFiles& known, const std::map<std::string, SeenFile>& seen,
                const std::function<bool(const std::string&)>& exists) {
    // What was gone the last time has been found again by now, or never will.
    std::erase_if(known, [](const auto& entry) {
        const KnownFile& file = entry.second;
        return !file.there && !file.left_out && !file.in_doubt && !file.published;
    });
    // What may have become one of the new files, or been copied to it, by its signs.
    std::multimap<std::string, std::string> private_ones, others;
    std::set<std::string> lost;  // private ones that are gone
    for (auto& [name, file] : known) {
        // It may have been edited first, and copied then.
        if (const auto now = seen.find(name); now != seen.end() && is_private(file))
            if (const std::string* const bytes = find_sign(now->second.signs, digest)) file.signs.push_back(*bytes);
        for (const std::string& sign : file.signs) (is_private(file) ? private_ones : others).emplace(sign, name);
        if (is_private(file) && file.there && !seen.contains(name) && !exists(name)) lost.insert(name);
    }
    // The one that a file was or is a copy of, a private one first.
    const auto earlier = [&](const std::string& name, const Signs& signs) -> const std::string* {
        for (const auto* by_sign : {&private_ones, &others})
            for (const std::string& sign : signs) {
                const auto [begin, end] = by_sign->equal_range(sign);
                for (auto one = begin; one != end; ++one) {
                    const auto there = seen.find(one->second);
                    const bool has_left = there == seen.end() || !there->second.is_on;
                    if (one->second != name && is_same(signs, known.at(one->second).signs, has_left))
                        return &one->second;
                }
            }
        return nullptr;
    };

    KnownFiles changed;
    std::vector<std::string> strangers;
    for (const auto& [name, file] : seen) {
        const auto old = known.find(name);
        KnownFile now = old == known.end() ? KnownFile() : old->second;
        if (old == known.end()) {
            if (const std::string* const before = earlier(name, file.signs)) {
                now.left_out = known.at(*before).left_out;
                now.in_doubt = known.at(*before).in_doubt;
                lost.erase(*before);
            } else if (!has_provider(file.signs)) {
                strangers.push_back(name);
            }
        } else if (const std::string* const bytes = find_sign(file.signs, digest);
                   bytes && !now.left_out && std::ranges::find(now.signs, *bytes) == now.signs.end()) {
            // Something else lies there now.
            const std::string* const before = earlier(name, {*bytes});
            now.in_doubt = now.in_doubt || (before && is_private(known.at(*before)));
        }
        now.signs = file.signs;
        now.there = true;
        changed.emplace(name, std::move(now));
    }
    const auto places = strangers.empty() ? std::map<std::string, bool>() : places_of(known);
    std::set<Kind> lost_kinds;
    for (const std::string& name : lost) lost_kinds.insert(kind_of(name));
    for (const std::string& name : strangers)
        changed.at(name).in_doubt = belongs_to_private(name, places) || lost_kinds.contains(kind_of(name));
    for (auto& [name, file] : known)
        if (file.there && !seen.contains(name)) file.there = exists(name);
    for (auto& [name, file] : changed) known.insert_or_assign(name, std::move(file));
}

}  // namespace Vornick_core
