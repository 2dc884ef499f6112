#include "packwiz/sync/fetch.h"

#include "base/archive.h"
#include "base/text.h"
#include "packwiz/error.h"
#include "packwiz/hash.h"
#include "packwiz/request.h"

namespace packwiz {
namespace {

namespace fs = base::fs;

bool is_whole_archive(const fs::path& file) try {
    base::Archive archive(file);
    while (archive.next()) archive.read([](std::string_view) {});
    return true;
} catch (const base::ArchiveError&) { return false; }

// Where a text begins to say something.
std::string_view without_remarks(std::string_view text) {
    for (;;) {
        text = text.substr(std::min(text.find_first_not_of("\xef\xbb\xbf \t\r\n"), text.size()));
        const std::string_view end = text.starts_with("<!--") ? "-->" : text.starts_with("<?") ? "?>" : "";
        const std::size_t at = end.empty() ? text.npos : text.find(end);
        if (at == text.npos) return text;
        text.remove_prefix(at + end.size());
    }
}

}  // namespace

void check_is_no_page(std::string_view text) {
    const std::string begin = base::ascii_lower(without_remarks(text).substr(0, 14));
    if (begin.starts_with("<!doctype html") || begin.starts_with("<html"))
        throw NetworkError("a web page came in its place", "web-page");
}

http::IncomingFile::Finished with_own_line_ends(http::IncomingFile::Finished file, const Planned& planned,
                                                const fs::path& target) {
    const std::string &hash = planned.hash, &format = planned.hash_format;
    const fs::path& arrived = file.file.path();
    if (hash.empty() || same_digest(hash, file.digest) || base::OpenFile(arrived).size() > longest_text) return file;
    const auto text = as_written(base::read_file(arrived), format, hash);
    if (!text) return file;
    http::IncomingFile own(target, digest_kind(format));
    own.add(*text);
    return own.finish();
}

void Servers::ask(const std::string& url, const std::function<void()>& fetch) {
    constexpr int most_failures = 48;
    const std::string server = url.substr(0, url.find('/', url.find("//") + 2));
    const auto note = [&](bool has_answered) {
        const std::lock_guard lock(mutex_);
        int& failures = failures_[server];
        failures = has_answered ? 0 : failures + 1;
    };
    if (const std::lock_guard lock(mutex_); failures_[server] >= most_failures)
        throw NetworkError(server + " does not answer", "unreachable");
    try {
        fetch();
        note(true);
    } catch (const http::Error& error) {
        note(error.code() != "unreachable");
        throw;
    }
}

http::IncomingFile::Finished fetch_planned(const Planned& planned, const std::string& url, const fs::path& target,
                                           const std::string& curseforge_key, http::Retries retries, Servers& servers,
                                           const std::stop_token& stop) try {
    const std::string &hash = planned.hash, &format = planned.hash_format;
    retries.after_nothing = !is_of_nothing(format, hash);  // hardly any file is meant to be empty
    http::Retries once = retries;
    once.attempts = 1;
    std::optional<http::IncomingFile::Finished> arrived;
    http::retry(retries, stop, [&] {
        servers.ask(url, [&] {
            arrived.emplace(http::download(request(url, curseforge_key), target, digest_kind(format), once, stop));
        });
    });
    auto file = with_own_line_ends(*std::move(arrived), planned, target);
    if (same_digest(hash, file.digest)) return file;
    std::vector<char> buffer(16 << 10);
    const bool is_page = planned.path.ends_with(".html") || planned.path.ends_with(".htm");
    if (!is_page) check_is_no_page(base::OpenFile(file.file.path()).read(buffer));
    const bool is_archive = planned.path.ends_with(".jar") || planned.path.ends_with(".zip");
    if (is_archive && !is_whole_archive(file.file.path())) throw NetworkError("it arrived damaged", "download");
    return file;
} catch (const http::Refused& refusal) {
    const std::string reason = "GET " + url + " -> " + refusal.what();
    if (refusal.status == 404 || refusal.status == 410) throw FileGone(reason);
    const std::string_view code = refusal_code(url, refusal.status);
    throw NetworkError(reason, code == "busy" || code == "curseforge-key" ? code : "download");
} catch (const http::Error& error) {
    if (error.code() == "no-address") throw FileGone(error.what());
    throw NetworkError(error.what());
}

}  // namespace packwiz
