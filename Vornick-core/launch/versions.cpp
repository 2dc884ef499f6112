/*
 * Asks the Mojang, Fabric, Quilt, Forge and NeoForge services for versions and turns their replies
 * into plain lists. loader_versions() sends each loader kind to one of two helpers, which
 * translate library errors into RemoteError. choose_versions() first checks the game version
 * against the manifest, then the wanted loader against its list, under one shared time limit.
 * supported_loaders() asks the same lists in parallel. Both depend on the difference between
 * NothingOffered, a definite no, and any other RemoteError, which leaves the question open.
 */
#include "Vornick-core/launch/versions.h"

#include "Vornick-core/error.h"
#include "base/cancelled.h"
#include "base/file.h"
#include "base/http.h"
#include "base/json_rows.h"
#include "base/names.h"
#include "base/services.h"
#include "base/text.h"
#include "base/threads.h"
#include "tillvane/download/download.h"
#include "tillvane/fabric/meta.h"
#include "tillvane/forge/versions.h"
#include "tillvane/installed_versions.h"
#include "tillvane/loader_error.h"

#include <algorithm>
#include <chrono>
#include <future>

namespace Vornick_core {

namespace fs = std::filesystem;

namespace {

struct Manifest {
    struct Version {
        std::string id, type;
        static json::Fields json_fields() {
            static constexpr json::Field fields[] = {
                json::required<&Version::id>("id"),
                json::required<&Version::type>("type"),
            };
            return {"MojVersion", fields};
        }
    };
    // Rows skips an entry that cannot be read as long as another can; a list with nothing but
    // unreadable entries is a decoding error.
    json::Rows<Version> versions;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Manifest::versions>("versions")};
        return {"MojManifest", fields};
    }
};

// There is nothing for the game version.
struct NothingOffered : RemoteError {
    using RemoteError::RemoteError;
};

// A reply of "not found" means that the loader has nothing for this game version, so it gets a
// type of its own; other failures stay a plain RemoteError.
std::vector<LoaderVersionInfo> fabric_for_game(tillvane::fabric::ApiKind service, const std::string& game_version,
                                               const std::stop_token& stop) {
    // A blank name would make a request without a version in it, so it is answered here with an
    // empty list.
    if (base::trim(game_version).empty()) return {};
    std::vector<LoaderVersionInfo> out;
    try {
        for (const auto& entry : tillvane::fabric::Api(service).raw_request_game_loader_versions(game_version, stop))
            out.push_back(
                {entry.loader.version, tillvane::fabric::schema::is_stable(entry.loader.version, entry.loader.stable)});
    } catch (const tillvane::fabric::RequestError& error) {
        if (error.not_found()) throw NothingOffered(error.what());
        throw RemoteError(error.what());
    }
    return out;
}

// The repository lists versions for many games at once, so it is requested whole and then narrowed
// to `game_version`.
std::vector<LoaderVersionInfo> forge_like_versions(bool neoforge, const std::string& game_version,
                                                   const std::stop_token& stop) {
    // Stands before the request, so the answer needs no network. choose_versions() recognises the
    // code "loader-ended" and passes this error on instead of swallowing it.
    if (!neoforge && tillvane::forge::has_lost_libraries(game_version))
        throw RemoteError("Forge no longer starts with Minecraft " + game_version, "loader-ended");
    std::vector<LoaderVersionInfo> out;
    try {
        const auto repo = tillvane::forge::Repo::request(neoforge, stop);
        for (const auto& [version, stable] : tillvane::forge::versions_for_game(repo, game_version))
            out.push_back({version, stable});
    } catch (const tillvane::LoaderError& error) { throw RemoteError("forge repo: " + std::string(error.what())); }
    return out;
}

}  // namespace

json::Fields McVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&McVersion::id>("id"),
        json::required<&McVersion::kind>("kind"),
    };
    return {"McVersion", fields};
}

json::Fields LoaderVersionInfo::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LoaderVersionInfo::version>("version"),
        json::required<&LoaderVersionInfo::stable>("stable"),
    };
    return {"LoaderVersionInfo", fields};
}

// `entry` refers into `batch`, so the batch has to live until the file is read. The order of the
// manifest is kept, which is what makes the result newest first.
std::vector<McVersion> minecraft_versions(bool include_snapshots, std::stop_token stop) {
    const std::string url = base::service("mojang-meta") + "/mc/game/version_manifest_v2.json";
    tillvane::download::Batch batch;
    tillvane::download::Entry& entry = batch.push_cached(url);
    entry.retries = 0;  // somebody waits for the list
    if (const auto failed = batch.download({}, stop); !failed.empty()) {
        const tillvane::download::EntryError& error = failed.front();
        // With a status the server did answer, and the error names the address and the refusal.
        // Without one there is only the download's own reason.
        if (error.status)
            throw RemoteError(url + " -> " + http::reason(error.status), http::refusal_code(error.status));
        throw RemoteError(error.reason, error.code);
    }
    Manifest manifest;
    try {
        manifest = json::from_text<Manifest>(with_io_errors([&] { return base::read_file(entry.file); }));
    } catch (const json::Error& error) {
        // Left in place, an unreadable copy could be served again by a later call without network.
        // A failed removal is ignored so that the decoding error is the one reported.
        std::error_code ignored;
        fs::remove(entry.file, ignored);  // the login page of a public network, perhaps
        throw RemoteError("decode " + url + ": " + error.what());
    }

    std::vector<McVersion> out;
    // The strings are moved out of the manifest, which is not used afterwards; the type is
    // compared before it is moved.
    for (Manifest::Version& version : manifest.versions)
        if (include_snapshots || version.type == "release")
            out.push_back({std::move(version.id), std::move(version.type)});
    return out;
}

// Vanilla has no loader, so it leaves the switch and gets the empty list at the end without a
// request.
std::vector<LoaderVersionInfo> loader_versions(LoaderKind loader, const std::string& game_version,
                                               std::stop_token stop) {
    switch (loader) {
        case LoaderKind::vanilla: break;
        case LoaderKind::neo_forge: return forge_like_versions(true, game_version, stop);
        case LoaderKind::forge: return forge_like_versions(false, game_version, stop);
        case LoaderKind::fabric: return fabric_for_game(tillvane::fabric::ApiKind::Fabric, game_version, stop);
        case LoaderKind::quilt: return fabric_for_game(tillvane::fabric::ApiKind::Quilt, game_version, stop);
    }
    return {};
}

// The result points into `versions`: it is valid while that vector lives and is not changed.
const LoaderVersionInfo* latest_loader(const std::vector<LoaderVersionInfo>& versions, bool stable) {
    const auto found = tillvane::latest(versions, stable, &LoaderVersionInfo::stable);
    return found == versions.end() ? nullptr : &*found;
}

namespace {

// Unless the versions cannot be had, or this one is installed already.
void check_game_version(const std::string& version, const fs::path& installed, const std::stop_token& stop) {
    std::error_code ignored;
    // The name is checked before it becomes part of a path, so that text with separators in it
    // cannot lead out of the folder. For "own" the file looked for is own/own.json.
    if (base::is_plain_name(version) && fs::exists(installed / version / (version + ".json"), ignored)) return;
    std::vector<McVersion> known;
    try {
        // Snapshots are included because an instance may be made for one; with releases alone they
        // would be refused as unknown.
        known = minecraft_versions(true, stop);
    } catch (const RemoteError&) { return; } catch (const IoError&) {
        return;
    }
    if (std::ranges::count(known, version, &McVersion::id) == 0) throw NoSuchVersion("Minecraft " + version);
}

}  // namespace

// The try block spans the whole function, so running out of time in either request ends in the
// handler below, which can still reach `wanted` because it is a parameter.
LoaderVersion choose_versions(LoaderKind loader, const std::string& game_version, const LoaderVersion& wanted,
                              const fs::path& installed) try {
    // One limit for both requests together: if the game list takes seven seconds, three are left
    // for the loader list.
    const base::TimeLimit limit(std::chrono::seconds(10));
    check_game_version(game_version, installed, limit.token());
    // Comes after the check, so a vanilla instance is also refused for a game version that does
    // not exist.
    if (loader == LoaderKind::vanilla) return wanted;

    const std::string name(display_name(loader)), game = " for Minecraft " + game_version;
    std::vector<LoaderVersionInfo> versions;
    try {
        // NothingOffered derives from RemoteError, so its handler has to come first. It leaves
        // `versions` empty, which then counts as "no such loader"; in the other order the wish
        // would pass unchecked.
        versions = loader_versions(loader, game_version, limit.token());
    } catch (const NothingOffered&) {
    } catch (const RemoteError& error) {
        if (error.code() == "loader-ended") throw;
        return wanted;
    }
    if (versions.empty()) throw NoSuchVersion(name + game);
    if (const auto* exact = std::get_if<ExactLoader>(&wanted)) {
        // The name is reduced to the form of the list and compared without regard to case:
        // "1.20.1-47.1.0" for game 1.20.1 finds "47.1.0". The list's own spelling is what the
        // instance keeps.
        const std::string named = base::ascii_lower(exact_loader(exact->value, game_version).value);
        const auto found = std::ranges::find_if(
            versions, [&](const LoaderVersionInfo& info) { return base::ascii_lower(info.version) == named; });
        if (found == versions.end()) throw NoSuchVersion(name + " " + exact->value + game);
        return ExactLoader{found->version};
    }
    if (!std::holds_alternative<StableLoader>(wanted)) return wanted;
    // The pointer cannot be null here, since an empty list has already thrown.
    return ExactLoader{latest_loader(versions, true)->version};
} catch (const base::Cancelled&) {
    return wanted;  // no answer in time
}

// The calls run side by side, but their answers are collected in the order asked, so the names
// come out in a fixed order whichever service is fastest.
std::vector<std::string> supported_loaders(const std::string& game_version, std::stop_token stop) {
    const auto may_have_versions = [&](LoaderKind loader) {
        try {
            return !loader_versions(loader, game_version, stop).empty();
        } catch (const NothingOffered&) { return false; } catch (const RemoteError&) {
            return true;  // whoever chooses it reads the reason
        }
    };
    // All at once: without network each takes as long as its time limit.
    std::vector<std::pair<std::string, std::future<bool>>> asked;
    for (const char* name : {"fabric", "quilt", "forge", "neoforge"})
        asked.emplace_back(name, std::async(std::launch::async, may_have_versions, parse_loader_kind(name)));
    std::vector<std::string> out = {"vanilla"};
    for (auto& [name, found] : asked)
        if (found.get()) out.push_back(name);
    return out;
}

}  // namespace Vornick_core
