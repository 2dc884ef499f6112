/*
 * Asks a loader service for its game versions, its loaders and the profile a game starts with, and
 * decodes the JSON answers into records. Requests go through get(), which turns refusals and
 * failed transfers into RequestError, and decode() does the same for JSON that does not fit, so
 * callers can handle these failures alike. An Api holds nothing but its base address, so its calls
 * need no order.
 */
#include "tillvane/fabric/meta.h"

#include "base/http.h"
#include "base/json_rows.h"
#include "base/services.h"
#include "tillvane/download/download.h"
#include "tillvane/installed_versions.h"

#include <algorithm>
#include <array>

namespace tillvane::fabric {

std::string_view id_prefix(ApiKind kind) {
    // Indexed by the enumerator's value, so the order must follow ApiKind: LegacyFabric is 2 and
    // gives "legacyfabric". A new kind needs its entry here.
    static constexpr std::array<std::string_view, 4> prefixes = {"fabric", "quilt", "legacyfabric", "babric"};
    return prefixes[static_cast<std::size_t>(kind)];
}

namespace schema {

json::Fields Game::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Game::version>("version"),
        json::required<&Game::stable>("stable"),
    };
    return {"Game", fields};
}

json::Fields Loader::json_fields() {
    // Decoding fails without one of the first four. A "stable" that is absent or null stays empty,
    // and is_stable() then goes by the name.
    static constexpr json::Field fields[] = {
        json::required<&Loader::separator>("separator"), json::required<&Loader::build>("build"),
        json::required<&Loader::maven>("maven"),         json::required<&Loader::version>("version"),
        json::optional<&Loader::stable>("stable"),
    };
    return {"Loader", fields};
}

json::Fields GameLoader::json_fields() {
    static constexpr json::Field fields[] = {json::required<&GameLoader::loader>("loader")};
    return {"GameLoader", fields};
}

// A given flag wins over the name: "0.8-beta" with true is stable. Without one, "-beta" or "-pre"
// anywhere in the version makes it unstable.
bool is_stable(std::string_view version, std::optional<bool> flag) {
    return flag.value_or(version.find("-beta") == version.npos && version.find("-pre") == version.npos);
}

}  // namespace schema

Api::Api(ApiKind kind) : base_(base::service(id_prefix(kind))) {}

std::string Api::get(const std::string& path, std::stop_token stop) const {
    const std::string url = base_ + path;
    try {
        http::Response response = http::send(
            {.url = url, .headers = {{"accept", "application/json"}}, .user_agent = std::string(download::user_agent)},
            stop);
        // The status goes along so that not_found() can tell a missing version from a service in
        // trouble.
        if (response.status >= 400) throw RequestError(url + " -> " + http::reason(response.status), response.status);
        return std::move(response.body);
    } catch (const http::Error& error) { throw RequestError(url + ": " + error.what(), 0); }
}

// The error carries status 0, so an answer that cannot be decoded never counts as not_found().
template <class T>
static T decode(const std::string& body) {
    try {
        return json::from_text<T>(body);
    } catch (const json::Error& error) { throw RequestError(std::string("decode: ") + error.what(), 0); }
}

namespace {

// What these services say of a library beside its name, where the game's makers have "downloads".
struct ProfileLibrary {
    std::optional<std::uint32_t> size;
    std::optional<HexString> sha1;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&ProfileLibrary::size>("size"),
            json::optional<&ProfileLibrary::sha1>("sha1"),
        };
        return {"ProfileLibrary", fields};
    }
};
struct Profile {
    std::vector<ProfileLibrary> libraries;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::optional<&Profile::libraries>("libraries")};
        return {"Profile", fields};
    }
};

// Matches libraries by position, so both records must come from the same document.
void add_sizes_and_digests(const Profile& profile, VersionMetadata& version) {
    for (std::size_t i = 0; i < version.libraries.size(); ++i) {
        VersionLibrary& library = version.libraries[i];
        const auto& [size, sha1] = profile.libraries.at(i);
        // A download the document already describes is kept. Without a repository address no URL
        // can be built, and without size and digest there is nothing to add.
        if (library.downloads.artifact || !library.url || (!size && !sha1)) continue;
        library.downloads.artifact = {{}, {library.address_of(library.name), size, sha1}};
    }
}

}  // namespace

// The version is a single segment of the path, hence the encoding.
static std::string loaders_of(std::string_view game) { return "/versions/loader/" + http::percent_encode(game); }

std::vector<schema::Game> Api::raw_request_game_versions(std::stop_token stop) const {
    return decode<json::Rows<schema::Game>>(get("/versions/game", stop));
}

std::vector<schema::GameLoader> Api::raw_request_game_loader_versions(std::string_view game,
                                                                      std::stop_token stop) const {
    auto versions = decode<json::Rows<schema::GameLoader>>(get(loaders_of(game), stop));
    // The sort is stable, so entries of which neither is newer keep the service's order.
    std::ranges::stable_sort(versions, is_newer, [](const schema::GameLoader& entry) { return entry.loader.version; });
    return versions;
}

bool Api::raw_request_has_game_loader_versions(std::string_view game, std::stop_token stop) const {
    // Compares the raw text without decoding it: only a body of exactly "[]" means that there are
    // none.
    return get(loaders_of(game), stop) != "[]";
}

VersionMetadata Api::raw_request_game_loader_version_metadata(std::string_view game, std::string_view loader,
                                                              std::stop_token stop) const {
    const std::string body = get(loaders_of(game) + "/" + http::percent_encode(loader) + "/profile/json", stop);
    // The one body is decoded twice, because the size and digest stand directly in a library's
    // entry, where VersionMetadata does not take them from.
    auto version = decode<VersionMetadata>(body);
    add_sizes_and_digests(decode<Profile>(body), version);
    return version;
}

}  // namespace tillvane::fabric
