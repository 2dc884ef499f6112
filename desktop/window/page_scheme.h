// What the web view gets to load: the page's own files, local images and dropped files, all from one origin.
#pragma once

#include "base/threads.h"
#include "desktop/window/drops.h"

#include <webkit2/webkit2.h>

#include <deque>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace desktop {

inline constexpr char page_address[] = "page://launcher/";

// An address below page_address leads to:
//   /...              a file of the page
//   /local/PATH       an image below one of the image folders; PATH is absolute, each component percent-encoded.
//                     Links that lead out of the instance's folder are not followed
//   /web/ADDRESS      an image of the web, percent-encoded as one component. The page loads none by
//                     itself, as its view would draw whatever a server sends
//   /dropped          the paths of the files last dropped, as a JSON list
//   /dropped/NUMBER   the contents of one of them
class PageScheme {
public:
    PageScheme(std::vector<std::filesystem::path> image_folders, const Drops& drops)
        : image_folders_(std::move(image_folders)), drops_(drops) {}

    void serve(WebKitWebContext*);

private:
    void answer(WebKitURISchemeRequest*, const std::string& path);
    void answer_from_web(WebKitURISchemeRequest*, const std::string& address);
    void fetch_next(const std::string& host);

    struct Host {
        int loading = 0;
        std::deque<std::pair<WebKitURISchemeRequest*, std::string>> waiting = {};  // with their addresses
    };

    std::vector<std::filesystem::path> image_folders_;
    const Drops& drops_;
    std::optional<base::Workers> fetchers_;  // begun with the first image of the web
    std::map<std::string, Host> hosts_;      // that images are wanted of
};

// Whether a path lies below a folder, by their names alone.
bool is_below(const std::filesystem::path& folder, const std::filesystem::path& path);

}  // namespace desktop
