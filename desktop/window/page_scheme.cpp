#include "desktop/window/page_scheme.h"

#include "Vornick-core/packs/image_cache.h"
#include "base/cancelled.h"
#include "base/http.h"
#include "base/image_type.h"
#include "base/json.h"
#include "desktop/window/main_thread.h"
#include "desktop/window/page_files.h"

#include <gio/gunixinputstream.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <charconv>

namespace desktop {

namespace fs = std::filesystem;

namespace {

// The page runs its own scripts only, and talks to nobody but the launcher.
std::string content_security_policy() {
    return "default-src 'self'; img-src 'self' data: blob:; style-src 'self' 'unsafe-inline'; "
           "form-action 'none'; base-uri 'none'; object-src 'none'; frame-src 'none'; "
           "script-src 'self' " +
           std::string(page_script_sources());
}

void finish(WebKitURISchemeRequest* request, GInputStream* content, gint64 size, std::string_view media_type) {
    const std::string type(media_type);
    g_autoptr(WebKitURISchemeResponse) response = webkit_uri_scheme_response_new(content, size);
    webkit_uri_scheme_response_set_content_type(response, type.c_str());
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    soup_message_headers_append(headers, "Content-Type", type.c_str());  // style sheets are refused without it
    soup_message_headers_append(headers, "X-Content-Type-Options", "nosniff");
    if (type == "text/html")
        soup_message_headers_append(headers, "Content-Security-Policy", content_security_policy().c_str());
    webkit_uri_scheme_response_set_http_headers(response, headers);  // takes them over
    webkit_uri_scheme_request_finish_with_response(request, response);
}

void finish(WebKitURISchemeRequest* request, const std::string& content, std::string_view media_type) {
    g_autoptr(GInputStream) stream = g_memory_input_stream_new_from_data(g_memdup2(content.data(), content.size()),
                                                                         static_cast<gssize>(content.size()), g_free);
    finish(request, stream, static_cast<gint64>(content.size()), media_type);
}

void refuse(WebKitURISchemeRequest* request) {
    g_autoptr(GError) error = g_error_new_literal(G_IO_ERROR, G_IO_ERROR_NOT_FOUND, "not found");
    webkit_uri_scheme_request_finish_error(request, error);
}

// Where an open file lies, all links followed.
fs::path real_path(int file) {
    std::error_code error;
    return fs::read_symlink("/proc/self/fd/" + std::to_string(file), error);
}

// `home`, unless empty, is a folder that no link may lead out of.
void finish_with_file(WebKitURISchemeRequest* request, const fs::path& path, const fs::path& home, bool only_images) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // a pipe must not hold up the window
    if (file < 0) return refuse(request);
    g_autoptr(GInputStream) stream = g_unix_input_stream_new(file, TRUE);
    std::error_code error;
    const fs::path real_home = home.empty() ? home : fs::canonical(home, error);
    if (error || !is_below(real_home, real_path(file))) return refuse(request);
    struct stat about {};
    char head[16];
    const ssize_t got = fstat(file, &about) == 0 && S_ISREG(about.st_mode) ? pread(file, head, sizeof head, 0) : -1;
    if (got < 0) return refuse(request);
    const std::string_view type = base::image_type({head, static_cast<std::size_t>(got)});
    if (only_images && type.empty()) return refuse(request);
    finish(request, stream, about.st_size, only_images ? type : "application/octet-stream");
}

}  // namespace

bool is_below(const fs::path& folder, const fs::path& path) {
    const fs::path plain = path.lexically_normal();
    const auto [end, rest] = std::mismatch(folder.begin(), folder.end(), plain.begin(), plain.end());
    return end == folder.end() && rest != plain.end();
}

void PageScheme::serve(WebKitWebContext* context) {
    const std::string scheme(page_address, std::string_view(page_address).find(':'));
    const auto requested = [](WebKitURISchemeRequest* request, gpointer self) {
        g_autofree char* path = g_uri_unescape_string(webkit_uri_scheme_request_get_path(request), nullptr);
        if (path) static_cast<PageScheme*>(self)->answer(request, path);
        else refuse(request);
    };
    webkit_web_context_register_uri_scheme(context, scheme.c_str(), requested, this, nullptr);
    WebKitSecurityManager* security = webkit_web_context_get_security_manager(context);
    webkit_security_manager_register_uri_scheme_as_secure(security, scheme.c_str());
    webkit_security_manager_register_uri_scheme_as_cors_enabled(security, scheme.c_str());
}

void PageScheme::answer_from_web(WebKitURISchemeRequest* request, const std::string& address) {
    if (!http::is_web_address(address)) return refuse(request);
    const std::string host = address.substr(0, address.find('/', std::string_view("https://").size()));
    g_object_ref(request);
    hosts_[host].waiting.emplace_back(request, address);
    fetch_next(host);
}

// A host that does not answer holds up its own images, and not those of all others.
void PageScheme::fetch_next(const std::string& host) {
    constexpr int most_of_one = 6, most = 24;
    Host& now = hosts_[host];
    if (now.loading == most_of_one) return;
    if (now.waiting.empty()) {
        if (now.loading == 0) hosts_.erase(host);
        return;
    }
    const auto [request, address] = std::move(now.waiting.front());
    now.waiting.pop_front();
    ++now.loading;
    if (!fetchers_) fetchers_.emplace(most);
    fetchers_->post([this, request, address, host] {
        std::string image;
        try {
            image = Vornick_core::image_cache::fetch(address).value_or("");
        } catch (const base::Cancelled&) {}
        on_main_thread([this, request, host, image = std::move(image)] {
            const std::string_view type = base::image_type(image);
            if (type.empty()) refuse(request);
            else finish(request, image, type);
            g_object_unref(request);
            --hosts_[host].loading;
            fetch_next(host);
        });
    });
}

void PageScheme::answer(WebKitURISchemeRequest* request, const std::string& path) {
    constexpr std::string_view local = "/local", web = "/web/", dropped = "/dropped";
    if (path == dropped) {
        std::vector<std::string> paths;
        for (const fs::path& file : drops_.files()) paths.push_back(file.string());
        return finish(request, json::to_text(paths), "application/json");
    }
    if (path.starts_with("/dropped/")) {
        std::size_t number = 0;
        std::from_chars(path.data() + dropped.size() + 1, path.data() + path.size(), number);
        if (number >= drops_.files().size()) return refuse(request);
        return finish_with_file(request, drops_.files()[number], {}, false);
    }
    if (path.starts_with("/local/")) {
        const fs::path file = fs::path(path.substr(local.size())).lexically_normal();
        const auto folder = std::ranges::find_if(image_folders_, [&](const auto& f) { return is_below(f, file); });
        if (folder == image_folders_.end()) return refuse(request);
        // An instance's folder may lie on another disk, but what a pack has put into it must not lead elsewhere.
        const fs::path in_folder = file.lexically_relative(*folder);
        const fs::path home = in_folder.has_parent_path() ? *folder / *in_folder.begin() : *folder;
        return finish_with_file(request, file, home, true);
    }
    if (path.starts_with(web)) return answer_from_web(request, path.substr(web.size()));
    const std::string name = path == "/" ? "/index.html" : path;
    const auto content = page_file(name);
    if (!content) return refuse(request);
    finish(request, *content, page_file_type(name, *content));
}

}  // namespace desktop
