#include "Vornick-core/packs/image_cache.h"

#include "base/digest.h"
#include "base/file.h"
#include "base/http.h"
#include "base/text.h"

#include <chrono>

namespace Vornick_core::image_cache {
namespace {

namespace fs = std::filesystem;
using namespace std::literals;

constexpr std::uint64_t size_limit = 10 << 20;
constexpr auto fresh_for = 24h;

// Of the address's path, so that the page's view knows what it loads. Anything unusual becomes "img".
std::string extension(std::string_view address) {
    address = address.substr(0, address.find_first_of("?#"));
    address = address.substr(0, address.find_last_not_of("/\\") + 1);
    address.remove_prefix(address.find_last_of("/\\") + 1);
    const std::size_t dot = address.rfind('.');
    std::string found;
    if (dot != 0 && dot != address.npos) found = base::ascii_lower(address.substr(dot + 1));
    if (found == "jpeg") return "jpg";
    for (const char* known : {"png", "jpg", "gif", "webp", "bmp", "ico", "svg"})
        if (found == known) return found;
    return "img";
}

bool is_fresh(const fs::path& file) {
    std::error_code missing;
    const auto age = fs::file_time_type::clock::now() - fs::last_write_time(file, missing);
    return !missing && age >= 0s && age < fresh_for;
}

// Nothing when the server has no such image.
std::optional<std::string> ask(const std::string& address, const std::stop_token& stop) {
    http::Response reply = http::send({.url = address,
                                       .user_agent = "VornickLauncher/" VORNICK_VERSION,
                                       .connect_limit = 10s,
                                       .total_limit = 30s,
                                       .max_body = size_limit},
                                      stop);
    if (http::refusal_code(reply.status) == "busy") throw http::Error(http::reason(reply.status));
    return reply.ok() ? std::optional(std::move(reply.body)) : std::nullopt;
}

}  // namespace

fs::path cache_path(const fs::path& folder, std::string_view address) {
    return folder / (base::hex_digest(base::DigestKind::sha1, address) + '.' + extension(address));
}

std::optional<fs::path> cached_image(const fs::path& folder, std::string_view address) {
    fs::path copy = cache_path(folder, address);
    std::error_code error;
    if (!fs::exists(copy, error)) return std::nullopt;
    return copy;
}

std::optional<fs::path> cache_image(const fs::path& folder, const std::string& address, std::stop_token stop) try {
    return fetch_image(folder, address, std::move(stop));
} catch (const http::Error&) { return std::nullopt; }

std::optional<fs::path> fetch_image(const fs::path& folder, const std::string& address, std::stop_token stop) {
    fs::path copy = cache_path(folder, address);
    if (is_fresh(copy)) return copy;
    const auto bytes = http::is_web_address(address) ? ask(address, stop) : fetch(address, stop);
    if (!bytes || bytes->empty()) return std::nullopt;
    try {
        base::create_folders(folder);
        base::PendingFile file(copy);
        file.write(*bytes);
        file.commit(base::Flush::no);
    } catch (const base::FileError&) { return std::nullopt; }
    return copy;
}

std::optional<std::string> fetch(const std::string& address, std::stop_token stop) {
    try {
        if (http::is_web_address(address)) {
            return ask(address, stop);
        } else if (std::error_code error; fs::is_regular_file(address, error) && fs::file_size(address) <= size_limit) {
            return base::read_file(address);
        }
    } catch (const http::Error&) {
    } catch (const std::system_error&) {}
    return std::nullopt;
}

}  // namespace Vornick_core::image_cache
