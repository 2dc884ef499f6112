/*
 * Builds one version document out of a chain of them. Starting at the installer's version, it
 * loads a document, follows its inherits_from to the next and merges each ancestor into what was
 * gathered before. A document is read from the versions folder; if that fails it is fetched by the
 * makers' manifest, and the handler gets a chance to supply it. The walk goes from child to
 * ancestor, so a value already set wins and an ancestor fills gaps.
 */
#include "tillvane/moj/hierarchy.h"

#include "base/cancelled.h"
#include "base/file.h"
#include "base/names.h"
#include "base/services.h"
#include "tillvane/error.h"
#include "tillvane/files.h"
#include "tillvane/moj/mojang.h"
#include "tillvane/rules.h"

#include <algorithm>
#include <set>
#include <utility>

namespace tillvane::moj {
namespace {

// Writes the version's file when the game's makers offer that version.
bool fetch(const Installer& installer, const std::string& id, const std::filesystem::path& file, Handler& handler,
           const std::stop_token& stop) {
    // Tested before the manifest is downloaded, so an excluded id costs no request.
    if (std::ranges::count(installer.fetch_exclusions, id)) return false;
    const auto manifest =
        download_document<MojangManifest>(base::service("mojang-meta") + "/mc/game/version_manifest_v2.json", stop);
    const ManifestVersion* listed = manifest.find(id);
    if (!listed) return false;

    Event fetching = event::FetchVersion{id};
    handler.on_event(fetching);
    download::Batch batch;
    push(batch, listed->download, file);
    download_all(batch, {}, stop);
    return true;
}

VersionMetadata load(const Installer& installer, const std::string& id, Handler& handler, const std::stop_token& stop) {
    base::throw_if_cancelled(stop);
    const std::filesystem::path file = base::below(installer.versions, id + "/" + id + ".json");
    // A damaged file does not end the load at once. The error is kept while a fetch or the handler
    // may replace the file, and is thrown if nobody does.
    std::optional<DamagedDocument> damaged;
    try {
        if (auto version = read_version_metadata(file)) return *std::move(version);
    } catch (const DamagedDocument& error) { damaged = error; }

    Event event = event::NeedVersion{id, file};
    // Refers into the event that the handler receives, so a retry set by the handler is seen
    // below.
    auto& need = std::get<event::NeedVersion>(event);
    // True after a fetch, so the file is read again even if the handler does nothing. A handler
    // that writes the file itself must set it.
    need.retry = fetch(installer, id, file, handler, stop);
    handler.on_event(event);
    if (need.retry)
        if (auto version = read_version_metadata(file)) return *std::move(version);
    if (damaged) throw *damaged;
    throw VersionNotFound(id);
}

template <class T>
void inherit(std::optional<T>& own, std::optional<T>& inherited) {
    if (!own) own = std::move(inherited);
}

// The same file in another version. Natives count apart: some versions list one name in both roles.
bool replaces(const VersionLibrary& a, const VersionLibrary& b) {
    // The library's version is not in the key: org.lwjgl:lwjgl:3.2.3 replaces
    // org.lwjgl:lwjgl:3.2.2.
    const auto key = [](const VersionLibrary& library) {
        const maven::Gav& name = library.name;
        return std::tie(name.group(), name.artifact(), name.classifier(), name.extension());
    };
    return key(a) == key(b) && a.natives.has_value() == b.natives.has_value();
}

void inherit(VersionMetadata& own, VersionMetadata parent) {
    inherit(own.type, parent.type);
    inherit(own.java_version, parent.java_version);
    inherit(own.asset_index, parent.asset_index);
    inherit(own.main_class, parent.main_class);
    inherit(own.minecraft_arguments, parent.minecraft_arguments);
    // Moves over the keys that own lacks; a key that both have keeps own's value.
    own.downloads.merge(parent.downloads);
    own.logging.merge(parent.logging);

    // Must come before the move below, which would otherwise append libraries that own already
    // replaces.
    std::erase_if(parent.libraries, [&](const VersionLibrary& library) {
        return std::ranges::any_of(own.libraries, [&](const VersionLibrary& o) { return replaces(o, library); });
    });
    std::ranges::move(parent.libraries, std::back_inserter(own.libraries));

    if (parent.arguments) {
        // Here the parent's come first: {"--a"} in the parent and {"--loader", "yes"} in own give
        // {"--a", "--loader", "yes"}.
        if (own.arguments) {
            std::ranges::move(own.arguments->game, std::back_inserter(parent.arguments->game));
            std::ranges::move(own.arguments->jvm, std::back_inserter(parent.arguments->jvm));
        }
        own.arguments = std::move(parent.arguments);
    }
}

}  // namespace

Hierarchy load_hierarchy(const Installer& installer, Handler& handler, std::stop_token stop) {
    Hierarchy out;
    std::set<std::string> seen;
    for (std::optional<std::string> id = installer.version; id;) {
        // A version that leads back to itself, as A to B to A, would loop forever; the second A
        // fails to insert.
        if (!seen.insert(*id).second) throw Internal("the version inherits from itself", *id);
        VersionMetadata version = load(installer, *id, handler, stop);
        // Done before merging, so that a library excluded here cannot displace an ancestor's.
        std::erase_if(version.libraries, [](const VersionLibrary& library) { return !allowed(library.rules); });
        if (out.jar_owner.empty() && version.downloads.contains("client")) out.jar_owner = *id;

        // Taken before the version is moved away; the merged result is left without a parent.
        id = std::exchange(version.inherits_from, {});
        if (seen.size() == 1) out.version = std::move(version);
        else inherit(out.version, std::move(version));
    }
    return out;
}

}  // namespace tillvane::moj
