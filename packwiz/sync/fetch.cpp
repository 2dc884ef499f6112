#include "packwiz/sync/fetch.h"

#include "base/cancelled.h"
#include "base/threads.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/request.h"
#include "packwiz/whole_file.h"

namespace packwiz {
namespace {

namespace fs = base::fs;

constexpr int most_failures = 48;
constexpr std::size_t most_asked_at_once = 32;

std::string server_of(const std::string& url) { return url.substr(0, url.find('/', url.find("//") + 2)); }

}  // namespace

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
    const std::string server = server_of(url);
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

void Servers::leave_silent(const std::vector<Planned>& plan, const std::string& curseforge_key,
                           const std::stop_token& stop) {
    std::map<std::string, std::string> urls;  // one of each server
    for (const Planned& planned : plan)
        if (!local_path(planned.url)) urls.emplace(server_of(planned.url), planned.url);
    const std::vector servers(urls.begin(), urls.end());
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + players_patience;
    const base::TimeLimit limit(players_patience, stop);
    parallel_run(servers, most_asked_at_once, limit.token(), [&](const auto& server, const std::stop_token& late) {
        try {
            return first_answer(server.second, curseforge_key, late).ok();
        } catch (const http::Error&) {
        } catch (const base::Cancelled&) {}
        const std::lock_guard lock(mutex_);
        if (Clock::now() >= end) failures_[server.first] = most_failures;  // others may only have dropped this one
        return false;
    });
    base::throw_if_cancelled(stop);
}

http::Response first_answer(const std::string& url, const std::string& curseforge_key, const std::stop_token& stop) {
    http::Request wanted = request(url, curseforge_key);
    wanted.total_limit = players_patience;
    http::Response answer;
    struct Begun {};
    try {
        answer = http::receive(
            std::move(wanted),
            [&](const http::Response& head, std::string_view bytes) {
                answer = head;
                answer.body = bytes;
                throw Begun();
            },
            stop);
    } catch (const Begun&) {}
    return answer;
}

http::IncomingFile::Finished fetch_planned(const Planned& planned, const std::string& url, const fs::path& target,
                                           const std::string& curseforge_key, http::Retries retries, Servers& servers,
                                           const std::stop_token& stop) try {
    const std::string &hash = planned.hash, &format = planned.hash_format;
    retries.after_nothing = !is_of_nothing(format, hash);  // hardly any file is meant to be empty
    http::Request wanted = request(url, curseforge_key);
    if (servers.can_do_without(planned.path)) {
        retries.attempts = 1;
        wanted.connect_limit = wanted.stall_limit = players_patience;
    }
    http::Retries once = retries;
    once.attempts = 1;
    std::optional<http::IncomingFile::Finished> arrived;
    http::retry(retries, stop, [&] {
        servers.ask(url, [&] { arrived.emplace(http::download(wanted, target, digest_kind(format), once, stop)); });
    });
    auto file = with_own_line_ends(*std::move(arrived), planned, target);
    if (same_digest(hash, file.digest)) return file;
    check_is_whole(file.file.path(), planned.path);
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
