/*
 * Describes to the JSON reader how the published lists map onto the structs: each json_fields()
 * pairs keys with members in a static table and adds a type name. Nested structs bring their own
 * table, so a change to a format is made at the struct that holds the key. The lookup of a version
 * by its id is here too.
 */
#include "tillvane/moj/mojang.h"

#include <algorithm>

namespace tillvane::moj {

// Searches from the front and gives null for an unknown id. The pointer leads into this manifest,
// so the manifest must be kept for as long as the pointer is used.
const ManifestVersion* MojangManifest::find(std::string_view id) const {
    const auto found = std::ranges::find(versions, id, &ManifestVersion::id);
    return found == versions.end() ? nullptr : &*found;
}

json::Fields ManifestVersion::json_fields() {
    // The merged download has no key of its own: its fields stand beside "id" and "type" in the
    // same object.
    static constexpr json::Field fields[] = {
        json::required<&ManifestVersion::id>("id"),
        json::required<&ManifestVersion::type>("type"),
        json::merged<&ManifestVersion::download>(),
        json::required<&ManifestVersion::time>("time"),
        json::required<&ManifestVersion::release_time>("releaseTime"),
        json::required<&ManifestVersion::compliance_level>("complianceLevel"),
    };
    return {"MojangManifestVersion", fields};
}

json::Fields MojangManifest::json_fields() {
    static constexpr json::Field fields[] = {json::required<&MojangManifest::versions>("versions")};
    return {"MojangManifest", fields};
}

json::Fields AssetObject::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&AssetObject::hash>("hash"),
        json::required<&AssetObject::size>("size"),
    };
    return {"AssetObject", fields};
}

json::Fields AssetIndex::json_fields() {
    // The two flags are optional and false by default, so an index that leaves them out is not
    // laid out by name. by_name is read from the key "virtual".
    static constexpr json::Field fields[] = {
        json::required<&AssetIndex::objects>("objects"),
        json::optional<&AssetIndex::by_name>("virtual"),
        json::optional<&AssetIndex::map_to_resources>("map_to_resources"),
    };
    return {"AssetIndex", fields};
}

json::Fields JavaRuntime::json_fields() {
    static constexpr json::Field fields[] = {json::required<&JavaRuntime::manifest>("manifest")};
    return {"JavaRuntime", fields};
}

// A folder has no fields to read; its path is the key in the manifest's map.
json::Fields RuntimeFolder::json_fields() { return {"RuntimeEntry::Folder", {}}; }

json::Fields RuntimeDownloads::json_fields() {
    static constexpr json::Field fields[] = {json::required<&RuntimeDownloads::raw>("raw")};
    return {"RuntimeDownloads", fields};
}

json::Fields RuntimeFile::json_fields() {
    // "executable" may be absent and then stays false, while a file without downloads is an error.
    static constexpr json::Field fields[] = {
        json::optional<&RuntimeFile::executable>("executable"),
        json::required<&RuntimeFile::downloads>("downloads"),
    };
    return {"RuntimeEntry::File", fields};
}

json::Fields RuntimeLink::json_fields() {
    static constexpr json::Field fields[] = {json::required<&RuntimeLink::target>("target")};
    return {"RuntimeEntry::Link", fields};
}

json::Fields RuntimeManifest::json_fields() {
    static constexpr json::Field fields[] = {json::required<&RuntimeManifest::files>("files")};
    return {"RuntimeManifest", fields};
}

}  // namespace tillvane::moj
