/*
 * Fetches the lists of Forge and NeoForge versions and answers questions about them.
 * Repo::request() downloads the maven metadata and collects the version names; choose_version()
 * and versions_for_game() then work on that Repo without further requests. version_prefix() leads
 * from a game version to the start of its loader versions, and game_version_of() leads back, so a
 * change to one naming rule usually concerns both. Versions are ranked by number arrays, since as
 * text "9" would come after "10".
 */
#include "tillvane/forge/versions.h"

#include "base/file.h"
#include "base/number.h"
#include "base/services.h"
#include "tillvane/download/download.h"
#include "tillvane/files.h"
#include "tillvane/loader_error.h"
#include "tillvane/maven/metadata.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <ranges>
#include <span>

namespace tillvane::forge {

// Without a hyphen find() gives npos, and substr() then returns the whole text.
static std::string_view before_hyphen(std::string_view text) { return text.substr(0, text.find('-')); }

static std::optional<std::string_view> after_hyphen(std::string_view text) {
    const std::size_t hyphen = text.find('-');
    if (hyphen == text.npos) return std::nullopt;
    return text.substr(hyphen + 1);
}

static bool contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

// Reads the first parts of a dotted version, at least `required` of them, into `numbers`.
static bool parse_parts(std::string_view text, std::size_t required, std::span<std::uint16_t> numbers) {
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        const std::size_t dot = text.find('.');
        const auto number = base::whole_number<std::uint16_t>(text.substr(0, dot));
        // An empty part or one beyond 65535 ends the parse, so "52..1" and "52.0.70000" are no
        // versions. `numbers` may be partly filled by then and must not be used.
        if (!number) return false;
        numbers[i] = *number;
        // The text has ended: "21" is enough where one part is required, but not where two are.
        if (dot == text.npos) return i + 1 >= required;
        text.remove_prefix(dot + 1);
    }
    // The span is full and what follows the last dot is not read. For three numbers "1.20.1."
    // therefore passes, while "1.20." fails on its empty third part.
    return true;
}

std::optional<std::array<std::uint16_t, 3>> parse_generic_version(std::string_view text, bool cut_at_hyphen) {
    std::array<std::uint16_t, 3> numbers{};
    if (!parse_parts(cut_at_hyphen ? before_hyphen(text) : text, 2, numbers)) return std::nullopt;
    return numbers;
}

std::optional<VersionKey> parse_version_key(std::string_view text, std::size_t required_parts) {
    VersionKey key{};
    if (!parse_parts(text, required_parts, key)) return std::nullopt;
    return key;
}

Repo Repo::request(bool neoforge, std::stop_token stop) try {
    std::vector<std::string> urls = {base::service("forge-maven") + "/net/minecraftforge/forge/maven-metadata.xml"};
    if (neoforge) {
        const std::string root = base::service("neoforge-maven") + "/releases/net/neoforged";
        // Two documents are needed because the versions for game 1.20.1 are listed under the
        // artifact name "forge".
        urls = {root + "/neoforge/maven-metadata.xml", root + "/forge/maven-metadata.xml"};
    }
    download::Batch batch;
    std::vector<std::filesystem::path> files;
    for (const std::string& url : urls) files.push_back(batch.push_cached(url).file);
    download_all(batch, {}, std::move(stop));

    Repo repo{neoforge, {}};
    for (std::size_t i = 0; i < urls.size(); ++i) {
        const std::string document = base::read_file(files[i]);
        maven::MetadataParser parser(document);
        const std::size_t before = repo.versions.size();
        while (const auto version = parser.next()) repo.versions.emplace_back(*version);
        // The count is compared for each document, so an empty list is noticed even when the other
        // one had versions.
        if (repo.versions.size() > before) continue;
        std::error_code ignored;
        // Removed so that a useless answer does not stay in the cache for the next request. A
        // failure to remove it must not hide the error thrown below.
        std::filesystem::remove(files[i], ignored);
        const bool is_list = document.find("<metadata") != document.npos;  // else the login page of a public network
        throw Internal("no version is listed", urls[i], is_list ? "" : "web-page");
    }
    return repo;
} catch (...) { rethrow_as_loader_error(); }

// How the versions for a game version begin; nothing when the repository cannot have any.
static std::optional<std::string> version_prefix(std::string_view game_version, bool neoforge) {
    // The closing hyphen keeps "1.2" from matching "1.20.1-47.1.0". This branch always gives a
    // value, which short_name() relies on.
    if (!neoforge) return game_version == "1.7.10-pre4" ? "1.7.10_pre4-" : std::string(game_version) + "-";

    const bool old_style = game_version.starts_with("1.");
    // "1.21.1" becomes "21.1" and then the prefix "21.1."; "1.21" becomes "21" and, with its
    // missing part as 0, "21.0.".
    if (old_style) game_version.remove_prefix(2);
    std::array<std::uint16_t, 3> numbers{};
    if (!parse_parts(game_version, old_style ? 1 : 2, numbers)) return std::nullopt;  // previews among others
    const auto [x, y, z] = numbers;
    // From 26 on the game has three numbers of its own: "26.1" gives "26.1.0.", and the loader's
    // number comes fourth.
    if (x >= 26) return fmt::format("{}.{}.{}.", x, y, z);
    if (x == 20 && y == 1) return "1.20.1-";
    return fmt::format("{}.{}.", x, y);
}

static bool is_neoforge_preview(std::string_view version) {
    return version.ends_with("-beta") || contains(version, "-alpha");
}

static std::optional<std::string> latest_version(const Repo& repo, const Version& wanted) {
    const auto prefix = version_prefix(wanted.text, repo.neoforge);
    if (!prefix) return std::nullopt;
    const bool avoid_previews = wanted.kind == Version::Kind::stable && repo.neoforge;

    const std::string* best = nullptr;
    std::pair<bool, VersionKey> best_rank{};
    for (const std::string& version : repo.versions) {
        if (!version.starts_with(*prefix)) continue;
        const auto key = parse_version_key(before_hyphen(std::string_view(version).substr(prefix->size())));
        // Version zero is never chosen: "21.0.0-beta" leaves "0" behind the prefix "21.0.". The
        // start value of `best_rank` alone would not ensure this, as {true, zeros} ranks above it.
        if (!key || *key == VersionKey{}) continue;
        const std::pair rank(avoid_previews && !is_neoforge_preview(version), *key);
        if (rank <= best_rank) continue;
        best = &version;
        best_rank = rank;
    }
    return best ? std::optional(*best) : std::nullopt;
}

static std::optional<std::string> named_version(const Repo& repo, std::string name) {
    if (repo.neoforge) name = neoforge_name(name);
    const auto& versions = repo.versions;
    auto found = std::find(versions.begin(), versions.end(), name);
    if (found == versions.end() && !repo.neoforge) {
        found = std::find_if(versions.begin(), versions.end(), [probe = name + "-"](std::string_view version) {
            const auto rest = after_hyphen(version);
            return version.starts_with(probe) || (rest && (std::string(*rest) + "-").starts_with(probe));
        });
    }
    return found == versions.end() ? std::nullopt : std::optional(*found);
}

std::optional<std::string> choose_version(const Repo& repo, const Version& wanted) {
    return wanted.kind == Version::Kind::name ? named_version(repo, wanted.text) : latest_version(repo, wanted);
}

std::string game_version_of(std::string_view version, bool neoforge) {
    if (!neoforge) {
        if (!contains(version, "-")) return {};
        const std::string_view game = before_hyphen(version);
        return game == "1.7.10_pre4" ? "1.7.10-pre4" : std::string(game);
    }
    // These come before the numeric rule, which would read 47 or 1 as the game's number.
    if (version == "47.1.82" || version.starts_with("1.20.1-")) return "1.20.1";
    if (version.starts_with("0.25w14craftmine.")) return "25w14craftmine";
    const auto numbers = parse_generic_version(version, true);
    if (!numbers) return {};
    const auto [x, y, z] = *numbers;
    // Up to 25 the leading "1." was left out and is put back: "21.1.172" gives "1.21.1",
    // "21.0.0-beta" gives "1.21".
    if (x <= 25) return y == 0 ? fmt::format("1.{}", x) : fmt::format("1.{}.{}", x, y);
    if (y == 0) return {};
    return z == 0 ? fmt::format("{}.{}", x, y) : fmt::format("{}.{}.{}", x, y, z);
}

std::string short_name(std::string_view version, std::string_view game_version) {
    const std::string prefix = *version_prefix(game_version, false);
    if (version.starts_with(prefix)) version.remove_prefix(prefix.size());
    // Some repeat it at their end: "-1.7.10", "-1.10.0" for 1.10, "-mc172" for 1.7.2.
    const std::string game(game_version);
    // For "1.7.2" this gives "172", as in the suffix "-mc172".
    std::string digits = game;
    std::erase(digits, '.');
    for (const std::string& suffix : {"-" + game, "-" + game + ".0", "-mc" + digits})
        if (version.ends_with(suffix)) version.remove_suffix(suffix.size());
    return std::string(version);
}

std::string neoforge_name(const std::string& version) {
    constexpr std::string_view game = "1.20.1-", odd = "47.1.82";  // that one has no game version in its repository
    if (version == odd || version == std::string(game) + std::string(odd)) return std::string(odd);
    // "47.1.106" gains the game version; a name that already has it, or belongs to another game
    // version, is returned unchanged.
    return version.starts_with("47.1.") ? std::string(game) + version : version;
}

bool has_lost_libraries(std::string_view game_version) {
    const auto numbers = parse_generic_version(game_version, true);
    // Arrays compare from the left: "1.5.2" is below 1.6.0, "1.12.2" is not. A text that does not
    // parse counts as not lost.
    return numbers && *numbers < std::array<std::uint16_t, 3>{1, 6, 0};
}

std::vector<ListedVersion> versions_for_game(const Repo& repo, std::string_view game_version) {
    const auto number = [](const ListedVersion& listed) {
        // A version without readable numbers gets zeros and so sorts to the end.
        return parse_version_key(before_hyphen(listed.version)).value_or(VersionKey{});
    };
    std::vector<ListedVersion> found;
    for (const std::string& version : std::views::reverse(repo.versions)) {
        if (game_version_of(version, repo.neoforge) != game_version) continue;
        // The preview test needs the full name, not the short one. Forge versions are listed as
        // stable whatever their ending.
        found.push_back({short_name(version, game_version), !repo.neoforge || !is_neoforge_preview(version)});
    }
    std::ranges::stable_sort(found, std::greater(), number);
    return found;
}

}  // namespace tillvane::forge
