#include "tillvane/download/cache.h"

#include "base/digest.h"
#include "base/file.h"
#include "base/folders.h"
#include "base/json.h"

#include <optional>

namespace tillvane::download {
namespace {

struct CacheMeta {
    std::string url;
    std::optional<std::string> etag, last_modified;
    std::uint64_t size = 0;
    std::string sha1;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&CacheMeta::url>("url"),
            json::optional<&CacheMeta::etag>("etag"),
            json::optional<&CacheMeta::last_modified>("last_modified"),
            json::required<&CacheMeta::size>("size"),
            json::required<&CacheMeta::sha1>("sha1"),
        };
        return {"CacheMeta", fields};
    }
};

std::filesystem::path record_of(std::filesystem::path file) { return file += ".json"; }

std::filesystem::path cache_folder() {
    if (const auto home = base::cache_home()) return *home / "tillvane-cache";
    static const base::PrivateFolder temporary(std::filesystem::temp_directory_path());
    return temporary.path();
}

}  // namespace

std::filesystem::path cache_file(std::string_view url) {
    return cache_folder() / base::hex_digest(base::DigestKind::sha1, url);
}

bool is_cached(const std::filesystem::path& file, std::vector<http::Header>& if_changed) try {
    const auto text = base::read_file_if_present(record_of(file));
    const auto bytes = base::read_file_if_present(file);
    if (!text || !bytes) return false;
    const auto meta = json::from_text<CacheMeta>(*text);
    if (bytes->size() != meta.size || base::hex_digest(base::DigestKind::sha1, *bytes) != meta.sha1) return false;
    if (meta.etag) if_changed.emplace_back("If-None-Match", *meta.etag);
    if (meta.last_modified) if_changed.emplace_back("If-Modified-Since", *meta.last_modified);
    return true;
} catch (const json::Error&) { return false; } catch (const base::FileError&) {
    return false;  // fetching it again will tell what is wrong
}

void remember(const std::filesystem::path& file, const std::string& url, std::uint64_t size, const std::string& sha1,
              const http::Response& head) {
    const CacheMeta meta{url, head.header("etag"), head.header("last-modified"), size, sha1};
    base::replace_file(record_of(file), json::to_text(meta));
}

}  // namespace tillvane::download
