/*
 * Downloads a version's file and holds it against one digest. expected() picks that digest both
 * for the fetch and for the later check, so the two judge by the same hash. Without a digest the
 * fetch settles for a check that the file is whole, while is_file_of() answers no.
 */
#include "packwiz/providers/fetch.h"

#include "packwiz/hash.h"
#include "packwiz/request.h"
#include "packwiz/whole_file.h"

namespace packwiz {
namespace {

struct Expected {
    base::DigestKind kind = base::DigestKind::sha1;
    std::string digest;  // empty: the provider gave none
};

// An empty SHA-512 counts as missing and falls through to SHA-1, which may turn out empty too.
Expected expected(const ResolvedVersion& version) {
    if (version.sha512 && !version.sha512->empty()) return {base::DigestKind::sha512, *version.sha512};
    return {base::DigestKind::sha1, version.sha1.value_or("")};
}

}  // namespace

base::PendingFile fetch_file(const ResolvedVersion& version, const base::fs::path& target,
                             const std::string& curseforge_key, const std::stop_token& stop,
                             const http::OnBytes& on_bytes) {
    if (version.manual_only) throw Error("the author of " + version.filename + " forbids to fetch it from here");
    const auto [kind, digest] = expected(version);
    try {
        auto file =
            http::download(request(version.url, curseforge_key), target, kind, {.after_nothing = true}, stop, on_bytes);
        // CorruptDownload is no http::Error, so it passes the handlers below unchanged.
        if (digest.empty()) check_is_whole(file.file.path(), version.filename);
        else if (!same_digest(digest, file.digest)) throw CorruptDownload();
        return std::move(file.file);
    } catch (const http::Refused& refusal) {
        std::string_view code = refusal_code(version.url, refusal.status);
        // A refused file does not prove a bad key: that code stays only when
        // lacks_curseforge_key() confirms it.
        if (code == "curseforge-key" && !lacks_curseforge_key(curseforge_key, stop)) code = "download";
        throw NetworkError("download -> " + std::string(refusal.what()), code);
    } catch (const http::Error& error) { throw NetworkError("download -> " + std::string(error.what())); }
}

bool is_file_of(const ResolvedVersion& version, const base::fs::path& file) {
    const auto [kind, digest] = expected(version);
    // Taking an error code keeps a missing file from throwing, and hashing starts only once the
    // file is known to exist.
    std::error_code missing;
    return !digest.empty() && base::fs::is_regular_file(file, missing) &&
           same_digest(digest, base::file_digest(kind, file));
}

}  // namespace packwiz
