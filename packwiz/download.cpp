/*
 * Downloads a file and returns it only if its digest fits the expected one.
 */
#include "packwiz/download.h"

#include "packwiz/hash.h"

namespace packwiz {

http::IncomingFile::Finished download(const http::Request& request, const base::fs::path& target, base::DigestKind kind,
                                      const std::string& digest, const http::Retries& retries,
                                      const std::stop_token& stop, const http::OnBytes& on_bytes) {
    auto file = http::download(request, target, kind, retries, stop, on_bytes);
    // `digest` has to be of the `kind` that the download was asked for, or an intact file is
    // refused.
    if (!digest.empty() && !same_digest(digest, file.digest)) throw CorruptDownload();
    return file;
}

}  // namespace packwiz
