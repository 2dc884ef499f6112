#include "packwiz/sync/manifest.h"

#include "packwiz/content_kinds.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"

#include <algorithm>
#include <set>

namespace packwiz {

json::Fields FileRecord::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FileRecord::hash>("hash"),     json::required<&FileRecord::hash_format>("hash_format"),
        json::sparse<&FileRecord::players>("players"), json::sparse<&FileRecord::installed>("installed"),
        json::sparse<&FileRecord::off>("off"),         json::sparse<&FileRecord::made_for>("made_for"),
    };
    return {"FileRecord", fields};
}

std::optional<bool> FileRecord::fits(const base::fs::path& file) const {
    if (!installed.empty()) return has_strong_digest(file, installed);
    if (hash.empty() || !is_checked(hash_format)) return std::nullopt;
    return has_digest(file, hash, hash_format);
}

json::Fields FileFailure::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FileFailure::path>("path"),       json::required<&FileFailure::reason>("reason"),
        json::sparse<&FileFailure::url>("url"),           json::sparse<&FileFailure::is_final>("is_final"),
        json::sparse<&FileFailure::old_etag>("old_etag"),
    };
    return {"FileFailure", fields};
}

json::Fields ManagedMod::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ManagedMod::name>("name"),
        json::required<&ManagedMod::filename>("filename"),
        json::required<&ManagedMod::path>("path"),
        json::required<&ManagedMod::side>("side"),
        json::required<&ManagedMod::category>("category"),
        json::optional<&ManagedMod::modrinth_id>("modrinth_id"),
        json::optional<&ManagedMod::modrinth_version>("modrinth_version"),
        json::optional<&ManagedMod::source>("source"),
        json::optional<&ManagedMod::curseforge_id>("curseforge_id"),
        json::optional<&ManagedMod::curseforge_file>("curseforge_file"),
        json::sparse<&ManagedMod::metafile>("metafile"),
    };
    return {"ManagedMod", fields};
}

json::Fields PartAnswer::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PartAnswer::id>("id"),
        json::required<&PartAnswer::signs>("signs"),
        json::required<&PartAnswer::wanted>("wanted"),
    };
    return {"PartAnswer", fields};
}

std::optional<ManagedMod> content_at(const std::string& path) {
    const std::string_view folder = top_dir(path);
    const bool is_content = is_content_folder(folder) && (path.ends_with(".jar") || path.ends_with(".zip"));
    if (!is_content) return std::nullopt;
    const std::string name(last_name(path));
    return ManagedMod{.name = name, .filename = name, .path = path, .side = "both", .category = std::string(folder)};
}

json::Fields Manifest::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&Manifest::pack_version>("pack_version"),
        json::optional<&Manifest::index_hash>("index_hash"),
        json::optional<&Manifest::minecraft_version>("minecraft_version"),
        json::optional<&Manifest::neoforge_version>("neoforge_version"),
        json::optional<&Manifest::complete>("complete"),
        json::optional<&Manifest::failed>("failed"),
        json::optional<&Manifest::failures>("failures"),
        json::optional<&Manifest::files>("files"),
        json::optional<&Manifest::mods>("mods"),
        json::optional<&Manifest::optional>("optional"),
        json::optional<&Manifest::flavors>("flavors"),
        json::sparse<&Manifest::forge_version>("forge_version"),
        json::sparse<&Manifest::fabric_version>("fabric_version"),
        json::sparse<&Manifest::quilt_version>("quilt_version"),
        json::sparse<&Manifest::in_doubt>("in_doubt"),
        json::sparse<&Manifest::playable>("playable"),
        json::sparse<&Manifest::worlds>("worlds"),
        json::sparse<&Manifest::resting>("resting"),
        json::sparse<&Manifest::choices>("choices"),
        json::sparse<&Manifest::flavor_groups>("flavor_groups"),
        json::sparse<&Manifest::flavors_hash>("flavors_hash"),
        json::sparse<&Manifest::shared_copy>("shared_copy"),
    };
    return {"Manifest", fields};
}

std::vector<std::string> Manifest::wanted_parts() const {
    std::set<std::string> wanted(optional.begin(), optional.end());
    if (choices)
        for (const PartAnswer& answer : *choices)
            if (answer.wanted) wanted.insert(answer.id);
    return {wanted.begin(), wanted.end()};
}

model::Versions Manifest::versions() const {
    return {.minecraft = minecraft_version,
            .neoforge = neoforge_version,
            .forge = forge_version,
            .fabric = fabric_version,
            .quilt = quilt_version};
}

void Manifest::set_versions(const model::Versions& versions) {
    minecraft_version = versions.minecraft;
    neoforge_version = versions.neoforge;
    forge_version = versions.forge;
    fabric_version = versions.fabric;
    quilt_version = versions.quilt;
}

bool Manifest::is_outdated(const std::string& path) const {
    const auto file = files.find(path);
    return file != files.end() && file->second.made_for;
}

Manifest Manifest::load(const base::fs::path& file) try {
    const auto text = base::read_file_if_present(file);
    return text ? json::from_text<Manifest>(*text) : Manifest();
} catch (const base::FileError& error) { throw IoError(error); } catch (const json::Error& error) {
    throw DamagedRecord(error.with_path());
}

void Manifest::save(const base::fs::path& file) const try {
    base::create_folders(file.parent_path());
    base::replace_file(file, json::to_text(*this, true));
} catch (const base::FileError& error) { throw IoError(error); }

}  // namespace packwiz
