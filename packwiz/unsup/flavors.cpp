/*
 * Turns an unsup.toml and the metafiles of a pack into choices for the player, and writes such a
 * document from an author's groups. Resolving goes in two passes over the metafiles: the first
 * makes on/off groups, the second collects the flavours of each path, including those that the
 * first pass made. The caller then asks for a path's flavours and tests them against the chosen
 * ones.
 */
#include "packwiz/unsup/flavors.h"

#include "base/text.h"
#include "base/toml.h"
#include "packwiz/error.h"

#include <algorithm>
#include <cstdint>

namespace packwiz::unsup {

json::Fields FlavorChoice::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FlavorChoice::id>("id"),
        json::required<&FlavorChoice::name>("name"),
        json::optional<&FlavorChoice::description>("description"),
        json::optional<&FlavorChoice::chosen>("default"),
    };
    return {"FlavorChoice", fields};
}

json::Fields FlavorGroup::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FlavorGroup::id>("id"),
        json::required<&FlavorGroup::name>("name"),
        json::optional<&FlavorGroup::description>("description"),
        json::required<&FlavorGroup::side>("side"),
        json::required<&FlavorGroup::choices>("choices"),
    };
    return {"FlavorGroup", fields};
}

namespace {

bool is_blank(std::string_view text) { return base::trim(text).empty(); }

std::optional<std::string> unless_blank(const std::optional<std::string>& text) {
    return text && !is_blank(*text) ? text : std::nullopt;
}

// The match is exact: "Client" or an empty side becomes "both".
std::string known_side(std::string_view side) {
    return side == "client" || side == "server" ? std::string(side) : "both";
}

}  // namespace

MetafileRef::MetafileRef(std::string path, const model::MetaFile& file)
    : path(std::move(path)), name(file.name), side(known_side(file.side)) {
    if (!file.option) return;
    description = unless_blank(file.option->description);
    optional = file.option->optional;
    chosen = file.option->chosen;
}

namespace {

FlavorGroup declared_group(const std::string& id, const RawFlavorGroup& raw) {
    // The id stands in only for a name that is missing; an empty name stays empty. The side is
    // cleaned here, so an unknown one is offered as "both".
    FlavorGroup group{id, raw.name.value_or(id), unless_blank(raw.description), known_side(raw.side.value_or("")), {}};
    for (const RawChoice& choice : raw.choices.list)
        group.choices.push_back({choice.id, choice.name.value_or(choice.id), unless_blank(choice.description)});
    return group;
}

// A metafile's two names in unsup.toml.
std::string short_key(std::string_view path) {
    constexpr std::string_view ending = ".pw.toml";
    path.remove_prefix(path.rfind('/') + 1);  // npos + 1 is 0
    if (path.ends_with(ending)) path.remove_suffix(ending.size());
    return std::string(path);
}
// For "mods/x.pw.toml" this gives "/mods/x.pw.toml", while the short key is "x". The slash keeps
// the two kinds apart, as a short key has none.
std::string long_key(const std::string& path) { return '/' + path; }

// Exactly one of the two choices starts as chosen, by the metafile's own default.
FlavorGroup on_off_group(const std::string& id, const MetafileRef& file) {
    return {id,
            file.name,
            file.description,
            file.side,
            {{id + "_on", "On", {}, file.chosen}, {id + "_off", "Off", {}, !file.chosen}},
            file.path};
}

}  // namespace

Resolution resolve(const UnsupToml& document, const std::vector<MetafileRef>& files) {
    std::unordered_map<std::string, std::vector<std::string>> listed;
    // An empty list is kept too: it still names the metafile, so no on/off group is made for it.
    // An entry without any list does not count.
    for (const auto& [key, metafile] : document.metafile)
        if (metafile.flavors) listed.emplace(key, metafile.flavors->ids);

    Resolution result;
    for (const auto& [id, raw] : document.flavor_groups)
        if (raw.side != "server") result.groups.push_back(declared_group(id, raw));

    for (const MetafileRef& file : files) {
        const std::string key = short_key(file.path);
        if (!file.optional || file.side == "server" || listed.contains(key) || listed.contains(long_key(file.path)))
            continue;
        result.groups.push_back(on_off_group(key, file));
        // Also keeps a later metafile with the same short name from getting a second group. With
        // mods/x and then resourcepacks/x, the group "x" has the name and default of the first,
        // and both follow "x_on".
        listed[key] = {key + "_on"};
    }

    // A short name can mean thousands of metafiles, and each gets the whole list.
    std::uint64_t left = 16 << 20;
    const auto take = [&](const std::vector<std::string>& ids) {
        for (const std::string& id : ids) {
            // The size of the string object is counted beside its characters, so even very short
            // ids use up the 16'777'216 bytes. Comparing before subtracting keeps the unsigned
            // number from wrapping around.
            if (id.size() + sizeof id > left) throw TomlError("unsup.toml", "too many flavors");
            left -= id.size() + sizeof id;
        }
    };
    for (const MetafileRef& file : files) {
        std::vector<std::string>& flavors = result.flavors[file.path];
        // A path that comes twice would otherwise have its flavours doubled.
        flavors.clear();
        // Both names count, the long one first, and an id that is in both lists stays twice.
        for (const std::string& key : {long_key(file.path), short_key(file.path)}) {
            const auto found = listed.find(key);
            if (found == listed.end()) continue;
            take(found->second);
            flavors.insert(flavors.end(), found->second.begin(), found->second.end());
        }
    }
    return result;
}

const std::vector<std::string>& Resolution::flavors_of(const std::string& path) const {
    // Static, so that the returned reference outlives the call.
    static const std::vector<std::string> none;
    const auto found = flavors.find(path);
    return found == flavors.end() ? none : found->second;
}

bool keep_metafile(const std::vector<std::string>& flavors, const std::set<std::string>& chosen) {
    // One chosen flavour is enough, and ids must match to the letter.
    return flavors.empty() ||
           std::any_of(flavors.begin(), flavors.end(), [&](const std::string& id) { return chosen.contains(id); });
}

namespace {

std::string name_or_id(const std::string& name, const std::string& id) { return is_blank(name) ? id : name; }

// Unlike unless_blank, this also cuts the spaces around a text that is kept.
std::optional<std::string> trimmed(const std::optional<std::string>& text) {
    if (!text || is_blank(*text)) return std::nullopt;
    return std::string(base::trim(*text));
}

}  // namespace

std::string render_unsup_toml(const std::vector<FlavorGroup>& groups,
                              const std::map<std::string, std::vector<std::string>>& flavors) {
    UnsupToml document;
    for (const FlavorGroup& group : groups) {
        // The side is trimmed before it is matched, so " server " stays "server"; a name that is
        // not blank keeps its spaces.
        RawFlavorGroup raw{
            name_or_id(group.name, group.id), trimmed(group.description), known_side(base::trim(group.side)), {}};
        for (const FlavorChoice& choice : group.choices)
            raw.choices.list.push_back({choice.id, name_or_id(choice.name, choice.id), trimmed(choice.description)});
        // Of groups with the same id, the last one replaces the others.
        document.flavor_groups[group.id] = std::move(raw);
    }
    // Empty lists are left out, because resolve would read one as naming the metafile and offer no
    // on/off group for it.
    for (const auto& [key, ids] : flavors)
        if (!ids.empty()) document.metafile[key].flavors = Flavors{ids};
    return base::to_toml(document);
}

}  // namespace packwiz::unsup
