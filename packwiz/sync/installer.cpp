#include "packwiz/sync/installer.h"

#include "base/cancelled.h"
#include "base/image_type.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/parallel.h"
#include "packwiz/request.h"
#include "packwiz/sync/fetch.h"

#include <algorithm>

namespace packwiz {

namespace {

// Documents name each other, and may come from a stranger: none may lead out of its pack, or to a pipe. False when
// there is no such file.
bool check_local(const base::fs::path& file) {
    const bool leads_out = std::ranges::find(file, "..") != file.end();
    std::error_code error;
    const auto type = base::fs::status(file, error).type();
    const bool is_readable = type == base::fs::file_type::regular || type == base::fs::file_type::not_found;
    if (leads_out || !is_readable)
        throw base::FileError(file, error ? error : std::make_error_code(std::errc::operation_not_permitted));
    return type == base::fs::file_type::regular;
}

std::optional<std::string> read_local(const base::fs::path& file, std::uint64_t most) {
    std::error_code error;
    if (check_local(file) && base::fs::file_size(file, error) > most)
        throw base::FileError(file, std::make_error_code(std::errc::file_too_large));
    return base::read_file_if_present(file);
}

// Nothing when it is not there, as far as the address tells.
std::optional<std::string> fetch(const std::string& url, const http::Retries& retries, const std::stop_token& stop,
                                 std::uint64_t most, std::chrono::seconds limit = Patience().limit) {
    if (const auto file = local_path(url)) return read_local(*file, most);
    http::Request request = packwiz::request(url);
    request.total_limit = limit;
    request.max_body = most;
    http::Response reply;
    http::retry(retries, stop, [&] {
        reply = http::send(request, stop);
        if (!reply.ok()) throw http::Refused(reply);
    });
    return std::move(reply.body);
}

std::optional<std::string> fetch_document(const std::string& url, const Patience& patience,
                                          const std::stop_token& stop) {
    return fetch(url, {patience.attempts}, stop, longest_document, patience.limit);
}

// Rewords what fetch() throws.
template <class Fetch>
auto with_errors(const std::string& url, Fetch fetch) {
    try {
        return fetch();
    } catch (const base::FileError& error) { throw IoError(error); } catch (const http::Refused& refusal) {
        throw NetworkError("GET " + url + " -> " + refusal.what());
    } catch (const http::Error& error) { throw NetworkError(error.what()); }
}

}  // namespace

std::string fetch_text(const std::string& url, const Patience& patience, const std::stop_token& stop) {
    return with_errors(url, [&] {
        if (auto text = fetch_document(url, patience, stop)) return *std::move(text);
        throw base::FileError(*local_path(url), std::make_error_code(std::errc::no_such_file_or_directory));
    });
}

std::optional<std::string> fetch_text_if_present(const std::string& url, const Patience& patience,
                                                 const std::stop_token& stop, bool was_there) {
    return with_errors(url, [&]() -> std::optional<std::string> {
        try {
            return fetch_document(url, patience, stop);
        } catch (const http::Refused& refusal) {
            if (refusal.status == 429 || refusal.status >= 500) throw;
            if (!was_there || refusal.status == 404 || refusal.status == 410) return std::nullopt;
            try {
                fetch_document(url + ".none", patience, stop);
            } catch (const http::Refused& other) {
                if (other.status == refusal.status) return std::nullopt;
            }
            throw;
        }
    });
}

http::IncomingFile::Finished copy_local(const base::fs::path& file, const base::fs::path& target, base::DigestKind kind,
                                        const std::stop_token& stop) {
    check_local(file);
    const base::OpenFile source(file);
    http::IncomingFile copy(target, kind);
    std::vector<char> buffer(64 << 10);
    for (std::string_view bytes; !(bytes = source.read(buffer)).empty(); copy.add(bytes))
        base::throw_if_cancelled(stop);
    return copy.finish();
}

std::optional<std::string> MetafileTexts::fetch(const std::string& url, const std::stop_token& stop) {
    auto text = with_errors(url, [&]() -> std::optional<std::string> {
        try {
            std::optional<std::string> found;
            http::retry(pack_retries, stop, [&] {
                servers_.ask(url, [&] { found = packwiz::fetch(url, {.attempts = 1}, stop, longest_metafile); });
            });
            return found;
        } catch (const http::Refused& refusal) {
            if (refusal.status != 404 && refusal.status != 410) throw;
            return std::nullopt;
        }
    });
    if (text && (size_ += text->size()) > most_metafiles) throw TooLong();
    return text;
}

std::string Installer::get(const std::string& url, const std::stop_token& stop) const {
    return fetch_text(url, {}, stop);
}

model::Pack Installer::fetch_pack(const std::string& url, const std::stop_token& stop) const {
    return model::read_pack(get(url, stop));
}

std::vector<std::optional<model::MetaFile>> Installer::fetch_metafiles(const std::string& base_url,
                                                                       const std::vector<std::string>& paths,
                                                                       const std::stop_token& stop) const {
    MetafileTexts texts;
    return parallel_run(paths, workers, stop, [&](const std::string& path, const std::stop_token&) {
        const auto text = texts.fetch(join_url(base_url, path), stop);
        return text ? std::optional(model::read_metafile(*text, path)) : std::nullopt;
    });
}

std::optional<std::string> Installer::find_pack_icon(const std::string& pack_url, const std::stop_token& stop) const {
    const std::string url = base_url(pack_url) + "icon.png";
    try {
        http::Request wanted = request(url);
        wanted.total_limit = std::chrono::seconds(30);  // somebody waits for the instance
        const http::Response reply = http::send(wanted, stop);
        return reply.ok() && !base::image_type(reply.body).empty() ? std::optional(url) : std::nullopt;
    } catch (const http::Error&) { return std::nullopt; }
}

}  // namespace packwiz
