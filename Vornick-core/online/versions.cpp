/*
 * Asks the services for game and loader versions and brings their answers into common lists.
 * loader_versions() picks the helper for a loader, and the helpers turn the errors of their
 * libraries into RemoteError. pin_stable() and supported_loaders() are built on it and catch that
 * error, so a service that fails costs them a choice and not the whole call. The stop token is
 * handed down to the requests.
 */
#include "Vornick-core/online/versions.h"

#include "Vornick-core/error.h"
#include "base/cancelled.h"
#include "base/http.h"
#include "base/services.h"
#include "base/text.h"
#include "base/threads.h"
#include "tillvane/fabric/meta.h"
#include "tillvane/forge/versions.h"
#include "tillvane/loader_error.h"

#include <algorithm>
#include <chrono>
#include <future>

namespace Vornick_core {
namespace {

// Names only the fields that are used; others in the reply, such as a version's url, are passed
// over. A version that lacks one of the two makes the whole manifest fail to decode.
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
    std::vector<Version> versions;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Manifest::versions>("versions")};
        return {"MojManifest", fields};
    }
};

std::vector<LoaderVersionInfo> fabric_for_game(tillvane::fabric::ApiKind service, const std::string& game_version,
                                               const std::stop_token& stop) {
    // A blank game version has no loaders, and this answers so before a request is made.
    if (base::trim(game_version).empty()) return {};
    std::vector<LoaderVersionInfo> out;
    try {
        // Entries without an intermediary are left out, and the order of the service is kept,
        // which pin_stable() relies on.
        for (const auto& entry : tillvane::fabric::Api(service).raw_request_game_loader_versions(game_version, stop))
            if (entry.intermediary)
                out.push_back({entry.loader.version,
                               tillvane::fabric::schema::is_stable(entry.loader.version, entry.loader.stable)});
    } catch (const tillvane::fabric::RequestError& error) { throw RemoteError(error.what()); }
    return out;
}

std::vector<LoaderVersionInfo> forge_like_versions(bool neoforge, const std::string& game_version,
                                                   const std::stop_token& stop) {
    std::vector<LoaderVersionInfo> out;
    try {
        // Requests the repository as a whole; the game version only selects from it afterwards.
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

std::vector<McVersion> minecraft_versions(bool include_snapshots, std::stop_token stop) {
    const std::string url = base::service("mojang-meta") + "/mc/game/version_manifest_v2.json";
    Manifest manifest;
    try {
        const http::Response reply = http::send({.url = url, .user_agent = "VornickLauncher"}, stop);
        // A reply with a bad status arrives here like any other, so it is turned away before its
        // body is taken for a manifest.
        if (!reply.ok()) throw RemoteError(url + " -> " + http::reason(reply.status));
        manifest = json::from_text<Manifest>(reply.body);
    } catch (const http::Error& error) { throw RemoteError(error.what()); } catch (const json::Error& error) {
        throw RemoteError("decode " + url + ": " + error.what());
    }

    std::vector<McVersion> out;
    for (Manifest::Version& version : manifest.versions)
        if (include_snapshots || version.type == "release")
            out.push_back({std::move(version.id), std::move(version.type)});
    return out;
}

std::vector<LoaderVersionInfo> loader_versions(LoaderKind loader, const std::string& game_version,
                                               std::stop_token stop) {
    switch (loader) {
        // Leaves the switch for the empty list at the end, without any request.
        case LoaderKind::vanilla: break;
        case LoaderKind::neo_forge: return forge_like_versions(true, game_version, stop);
        case LoaderKind::forge: return forge_like_versions(false, game_version, stop);
        case LoaderKind::fabric: return fabric_for_game(tillvane::fabric::ApiKind::Fabric, game_version, stop);
        case LoaderKind::quilt: return fabric_for_game(tillvane::fabric::ApiKind::Quilt, game_version, stop);
    }
    return {};
}

LoaderVersion pin_stable(LoaderKind loader, const std::string& game_version, const LoaderVersion& wanted) {
    if (loader == LoaderKind::vanilla || !std::holds_alternative<StableLoader>(wanted)) return wanted;
    // One limit for the whole lookup, however many requests it makes. Running out of time arrives
    // as base::Cancelled, which is caught like a failed request and leaves the list empty.
    const base::TimeLimit limit(std::chrono::seconds(10));
    std::vector<LoaderVersionInfo> versions;
    try {
        versions = loader_versions(loader, game_version, limit.token());
    } catch (const RemoteError&) {
    } catch (const base::Cancelled&) {}
    if (versions.empty()) return wanted;
    // The list is newest first, so the first stable entry is the newest: of 0.17.0-beta.1, 0.16.9
    // (stable) and 0.15.11 it is 0.16.9. If none is marked stable, the newest of all is taken.
    const auto stable = std::ranges::find_if(versions, &LoaderVersionInfo::stable);
    return ExactLoader{(stable == versions.end() ? versions.front() : *stable).version};
}

std::vector<std::string> supported_loaders(const std::string& game_version, std::stop_token stop) {
    // Runs on several threads at once and refers to the parameters, which outlive the futures
    // below. Only RemoteError means "no versions"; any other exception is kept in the future and
    // thrown again by get().
    const auto has_versions = [&](LoaderKind loader) {
        try {
            return !loader_versions(loader, game_version, stop).empty();
        } catch (const RemoteError&) { return false; }
    };
    // All at once: without network each takes as long as its time limit.
    std::vector<std::pair<std::string, std::future<bool>>> asked;
    // Without std::launch::async the calls could be put off until get() and then run one after
    // another.
    for (const char* name : {"fabric", "quilt", "forge", "neoforge"})
        asked.emplace_back(name, std::async(std::launch::async, has_versions, parse_loader_kind(name)));
    std::vector<std::string> out = {"vanilla"};
    // Waits in the order of asking, so the names come out in the same order whichever service
    // answers first.
    for (auto& [name, found] : asked)
        if (found.get()) out.push_back(name);
    return out;
}

}  // namespace Vornick_core
