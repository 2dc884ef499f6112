#include "tillvane/files.h"

#include "tillvane/error.h"

#include "base/digest.h"
#include "base/file.h"

#include <utility>

#include <sys/stat.h>

namespace tillvane {

bool file_matches(const std::filesystem::path& file, std::optional<std::uint32_t> size,
                  const std::optional<std::string>& sha1) {
    struct stat status = {};
    if (::stat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return false;
    if (size ? status.st_size != *size : status.st_size == 0) return false;
    return !sha1 || base::hex_digest(base::DigestKind::sha1, base::read_file(file)) == *sha1;
}

void download_all(const download::Batch& batch, const download::OnProgress& on_progress, std::stop_token stop) {
    if (auto failed = batch.download(on_progress, std::move(stop)); !failed.empty())
        throw DownloadFailed(std::move(failed));
}

}  // namespace tillvane
