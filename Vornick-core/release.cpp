#include "Vornick-core/release.h"

#include "Vornick-core/remote.h"
#include "base/json_rows.h"
#include "base/services.h"
#include "base/text.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <vector>

namespace Vornick_core::remote {

namespace {

std::string address(const char* document) {
    if (const auto reason = no_releases()) throw CoreError(*reason, "no-website");
    return base::service("website") + document;
}

std::vector<std::uint64_t> parts(std::string_view version) {
    version = base::trim(version);
    version.remove_prefix(std::min(version.find_first_not_of('v'), version.size()));
    std::vector<std::uint64_t> numbers;
    for (bool more = true; more;) {
        const std::size_t dot = version.find('.');
        std::string_view piece = version.substr(0, dot);
        if (piece.starts_with('+')) piece.remove_prefix(1);
        std::uint64_t number = 0;
        const auto [end, error] = std::from_chars(piece.data(), piece.data() + piece.size(), number);
        numbers.push_back(error == std::errc() && end == piece.data() + piece.size() ? number : 0);
        more = dot != version.npos;
        if (more) version.remove_prefix(dot + 1);
    }
    return numbers;
}

}  // namespace

json::Fields VersionManifest::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&VersionManifest::version>("version"),
        json::if_readable<&VersionManifest::notes>("notes"),
        json::if_readable<&VersionManifest::url>("url"),
    };
    return {"VersionManifest", fields};
}

json::Fields UpdateCheck::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&UpdateCheck::available>("available"),
        json::required<&UpdateCheck::version>("version"),
        json::required<&UpdateCheck::current_version>("current_version"),
        json::required<&UpdateCheck::notes>("notes"),
    };
    return {"UpdateCheck", fields};
}

std::optional<std::string> no_releases() {
    if (!base::service("website").empty()) return {};
    return "this launcher has no web site that tells of newer versions";
}

VersionManifest latest_version(const std::stop_token& stop) {
    return fetch_record<VersionManifest>(address("/version.json"), stop);
}

UpdateCheck check_for_update(const std::string& running, const std::stop_token& stop) {
    VersionManifest latest = latest_version(stop);
    const bool available = is_newer_version(latest.version, running);
    UpdateCheck check{available, available ? std::move(latest.version) : running, running, {}};
    if (!base::trim(latest.notes).empty()) check.notes = std::move(latest.notes);
    return check;
}

std::string download_page(const std::stop_token& stop) {
    std::string url = latest_version(stop).url;
    const std::string start = base::ascii_lower(std::string_view(url).substr(0, 8));
    if (!start.starts_with("http://") && start != "https://")
        throw CoreError("No download URL configured for the latest version");
    return url;
}

std::string fetch_changelog(const std::stop_token& stop) {
    std::string text = fetch_document(address("/changelog.md"), stop, "text/markdown, text/plain, */*");
    return base::is_utf8(text) ? text : base::latin_as_utf8(text);  // as web servers have it of old
}

bool is_newer_version(std::string_view candidate, std::string_view running) {
    std::vector<std::uint64_t> theirs = parts(candidate), ours = parts(running);
    theirs.resize(std::max(theirs.size(), ours.size()));
    ours.resize(theirs.size());
    return theirs > ours;
}

}  // namespace Vornick_core::remote
