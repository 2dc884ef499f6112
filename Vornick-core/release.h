// The launcher's own releases, as its web site tells of them. There may be no such site.
#pragma once

#include "base/json.h"

#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace Vornick_core::remote {

// The newest release; a text that the site leaves out is empty.
struct VersionManifest {
    std::string version, notes;
    std::string url;  // the page to download it from

    static json::Fields json_fields();
};

// How the newest release compares to the running version.
struct UpdateCheck {
    bool available = false;
    std::string version;  // the newest when there is a newer one, else the running one
    std::string current_version;
    std::optional<std::string> notes;  // in Markdown

    static json::Fields json_fields();
};

// Why nothing can be said of newer releases; nothing when they can be asked for.
std::optional<std::string> no_releases();

// All throw CoreError.
VersionManifest latest_version(const std::stop_token& = {});
UpdateCheck check_for_update(const std::string& running, const std::stop_token& = {});
std::string download_page(const std::stop_token& = {});    // of the newest release: an address for a browser
std::string fetch_changelog(const std::stop_token& = {});  // in Markdown

// Compares number by number; whatever is not one counts as 0.
bool is_newer_version(std::string_view candidate, std::string_view running);

}  // namespace Vornick_core::remote
