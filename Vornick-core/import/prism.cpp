/*
 * Reads Prism's instance folders into candidates. scan_prism loads the groups once, then takes
 * from each folder the settings in "instance.cfg" and the components in "mmc-pack.json". The
 * settings come from a Qt format whose quotes and escapes are decoded here by hand. Unreadable
 * files and text that is not UTF-8 count as empty, so a damaged file costs its own values and not
 * the scan.
 */
#include "Vornick-core/import/candidate.h"
#include "base/file.h"
#include "base/text.h"

#include <unicode/utf16.h>
#include <nlohmann/json.hpp>

#include <charconv>
#include <cstdint>
#include <map>
#include <string_view>

namespace Vornick_core::import {
namespace {

std::string text_of(const fs::path& file) {
    try {
        const std::string text = base::read_file(file);
        return base::is_utf8(text) ? text : "";
    } catch (const base::FileError&) { return {}; }
}

// Null for a missing or damaged file, and for one that is no object.
json::Value object_of(const fs::path& file) {
    json::Value value = json::parse_or_null(text_of(file));
    return value.is_object() ? value : json::Value();
}

// The character whose number, in UTF-16, begins at `at`, which then stands behind it. "\\x" separates its two halves.
void decode_character(std::string& out, std::string_view text, std::size_t& at) {
    const auto unit = [&] {
        std::uint16_t number = 0;
        const char* end = text.data() + text.size();
        // from_chars takes all hex digits that follow and stops behind them. Without digits, or
        // with a number above ffff, `number` stays 0.
        at = static_cast<std::size_t>(std::from_chars(text.data() + at, end, number, 16).ptr - text.data());
        return number;
    };
    UChar32 character = unit();
    // A character above ffff is written as two escapes: \xd83d\xde00 gives d83d and de00, which
    // together are 1f600.
    if (U16_IS_LEAD(character) && text.substr(at).starts_with("\\x")) {
        at += 2;
        const UChar32 trail = unit();
        if (U16_IS_TRAIL(trail)) character = U16_GET_SUPPLEMENTARY(character, trail);
    }
    // Zero and a lone half of a pair add nothing to the text.
    if (character == 0 || U_IS_SURROGATE(character)) return;
    base::append_character(out, static_cast<char32_t>(character));
}

// A value of a Qt settings file: in quotes where it needs them, with escapes as in C.
std::string decode_value(std::string_view text) {
    while (text.starts_with('"')) text.remove_prefix(1);
    while (text.ends_with('"') && !text.ends_with("\\\"")) text.remove_suffix(1);
    // Letter and meaning share their position. The length is given because the last meaning is a
    // zero byte, where a plain literal would end.
    constexpr std::string_view letters = "abfnrtv0", meanings("\a\b\f\n\r\t\v\0", 8);
    std::string out;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // A backslash at the very end has nothing to escape and is kept.
        if (text[i] != '\\' || i + 1 == text.size()) {
            out += text[i];
            continue;
        }
        const char letter = text[++i];
        if (letter == 'x') {
            // Steps over the "x" to the first digit. The call leaves `i` behind the last digit,
            // and the step back makes up for the loop's own step.
            decode_character(out, text, ++i);
            --i;
        } else {
            const std::size_t at = letters.find(letter);
            out += at == letters.npos ? letter : meanings[at];
        }
    }
    return base::is_utf8(out) ? out : std::string(text);
}

// The section "General" of an "instance.cfg", or what stands above all sections where there is none such. The first
// value of a key counts.
std::map<std::string, std::string> read_settings(const fs::path& file) {
    std::map<std::string, std::string> out;
    const std::string all = text_of(file);
    std::string_view rest = all;
    // `general` starts as true so that lines before the first section are collected; `above` lasts
    // until that section.
    bool above = true, general = true;
    while (!rest.empty()) {
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        const std::string_view line = base::trim(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
        // Only the first sign divides: "a=b=c" has the key "a" and the value "b=c".
        const std::size_t sign = line.find('=');
        if (line.starts_with('[')) {
            general = base::ascii_lower(line) == "[general]";
            // When this is the first section, the values before it go: "name=A", "[General]",
            // "name=B" gives B. Without the clearing, emplace would keep A.
            if (general && above) out.clear();
            above = false;
        } else if (general && sign != line.npos)
            out.emplace(base::trim(line.substr(0, sign)), decode_value(base::trim(line.substr(sign + 1))));
    }
    return out;
}

// The group of each instance folder.
std::map<std::string, std::string> read_groups(const fs::path& file) {
    std::map<std::string, std::string> out;
    const json::Value document = object_of(file);
    // On the null that object_of gives for a bad file, find returns end(), so no check is needed
    // before it.
    const auto groups = document.find("groups");
    if (groups == document.end() || !groups->is_object()) return out;
    // Sorting makes the result independent of the order in the file. A folder listed under both
    // "A" and "B" ends up in "B", as the later assignment replaces the earlier.
    std::map<std::string, json::Value> sorted;
    for (const auto& [name, group] : groups->items()) sorted[name] = group;
    for (const auto& [name, group] : sorted) {
        const auto folders = group.is_object() ? group.find("instances") : group.end();
        if (folders == group.end() || !folders->is_array()) continue;
        for (const json::Value& folder : *folders)
            if (folder.is_string()) out[folder.get<std::string>()] = name;
    }
    return out;
}

// What the launcher can install, by the name that instances have for it.
constexpr std::pair<std::string_view, std::string_view> loaders[] = {{"net.neoforged", "neoforge"},
                                                                     {"net.minecraftforge", "forge"},
                                                                     {"net.fabricmc.fabric-loader", "fabric"},
                                                                     {"org.quiltmc.quilt-loader", "quilt"}};

// Whether the instance has here what comes with its game version and loader. "patches" puts other programs in the place
// of known ones, such as Babric in that of Fabric.
bool is_supported(const std::string& component, const fs::path& instance) {
    // Accepted by its beginning and before the look into "patches", so a patch for one of these
    // does not count.
    if (component.starts_with("org.lwjgl")) return true;
    constexpr std::string_view others[] = {"net.minecraft", "net.fabricmc.intermediary", "org.quiltmc.hashed"};
    const bool is_known = std::ranges::count(others, component) > 0 ||
                          std::ranges::count(loaders, component, [](const auto& loader) { return loader.first; }) > 0;
    std::error_code error;
    // A file such as "patches/net.minecraft.json" makes even a known component unsupported.
    return is_known && !fs::exists(instance / "patches" / (component + ".json"), error);
}

void read_components(const fs::path& instance, Candidate& out) {
    // std::less<> lets the string_view keys of `loaders` be looked up without making strings of
    // them.
    std::map<std::string, std::string, std::less<>> versions;
    const json::Value document = object_of(instance / "mmc-pack.json");
    const auto components = document.find("components");
    if (components != document.end() && components->is_array())
        for (const json::Value& component : *components) {
            const std::string uid = text_at(component, "uid"), name = text_at(component, "cachedName");
            // emplace keeps the first version when a component is listed twice.
            versions.emplace(uid, text_at(component, "version"));
            if (!uid.empty() && !is_supported(uid, instance)) out.unsupported.push_back(name.empty() ? uid : name);
        }
    const std::string& minecraft = versions["net.minecraft"];
    // A missing or unreadable component list ends here too: the candidate then gets 1.21.1 and
    // "vanilla".
    out.minecraft = minecraft.empty() ? "1.21.1" : minecraft;
    out.loader = "vanilla";
    // The order of the table decides: an instance with both NeoForge and Fabric gets NeoForge. A
    // loader without a version is passed over.
    for (const auto& [uid, loader] : loaders) {
        const auto version = versions.find(uid);
        if (version == versions.end() || version->second.empty()) continue;
        out.loader = loader;
        out.loader_version = version->second;
        return;
    }
}

std::optional<std::string> find_icon(const std::string& key, std::initializer_list<fs::path> folders) {
    // An empty key would otherwise look for a file called ".png".
    if (key.empty() || key == "default") return {};
    // The folder goes before the type: a .webp in the first folder beats a .png in the second.
    for (const fs::path& folder : folders)
        for (const char* extension : {".png", ".jpg", ".jpeg", ".webp"}) {
            std::error_code error;
            const fs::path file = folder / (key + extension);
            if (fs::is_regular_file(file, error)) return icon_data_uri(file);
        }
    return {};
}

void read_pack(std::map<std::string, std::string>& settings, Candidate& out) {
    // The references stay valid while the later lookups add missing keys, since a std::map does
    // not move its elements.
    const std::string& type = settings["ManagedPackType"];
    const std::string &id = settings["ManagedPackID"], &version = settings["ManagedPackVersionID"];
    // All or nothing: pack_of relies on id and version being there once a provider is set.
    if (settings["ManagedPack"] != "true" || (type != "modrinth" && type != "flame") || id.empty() || version.empty())
        return;
    out.pack_provider = type == "flame" ? packwiz::Source::curseforge : packwiz::Source::modrinth;
    out.pack_id = id;
    out.pack_version = version;
}

}  // namespace

std::vector<Candidate> scan_prism(const fs::path& data_folder) {
    std::vector<Candidate> out;
    const fs::path folder = data_folder / "instances";
    const auto groups = read_groups(folder / "instgroups.json");
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const fs::path& path = entry->path();
        // Kept apart from `error`, which would end the loop over the folders at the first one that
        // lacks a file.
        std::error_code missing;
        // Both files make an instance. Other folders and plain files such as "instgroups.json"
        // fail this test.
        if (!fs::is_regular_file(path / "instance.cfg", missing) ||
            !fs::is_regular_file(path / "mmc-pack.json", missing))
            continue;
        auto settings = read_settings(path / "instance.cfg");
        Candidate found{.source = "prism", .key = path.filename().string(), .path = path.string()};
        if (!base::is_utf8(found.path)) continue;  // no page could name it
        // The folder's name stands in for a missing name. It is also the key by which the group is
        // found below.
        found.name = settings["name"].empty() ? found.key : settings["name"];
        if (!settings["notes"].empty()) found.notes = settings["notes"];
        read_components(path, found);
        if (const auto group = groups.find(found.key); group != groups.end()) found.group = group->second;
        found.icon = find_icon(settings["iconKey"], {data_folder / "icons", path});
        read_pack(settings, found);
        out.push_back(std::move(found));
    }
    return out;
}

}  // namespace Vornick_core::import
