/*
 * Checks and copies files, and runs download batches whose failures it turns into this program's
 * exceptions. A single cached file goes through download_all() as well, so it fails in the same
 * way as a whole batch.
 */
#include "tillvane/files.h"

#include "base/digest.h"

#include <utility>

#include <sys/stat.h>

namespace tillvane {

bool file_matches(const std::filesystem::path& file, std::optional<std::uint32_t> size,
                  const std::optional<std::string>& sha1) {
    struct stat status = {};
    // stat() follows symbolic links, so a link to a regular file counts, while a folder does not.
    if (::stat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return false;
    if (size ? status.st_size != *size : status.st_size == 0) return false;
    // Comes last because it has to read the whole file; a wrong length has already been sorted out
    // cheaply.
    return !sha1 || base::hex_digest(base::DigestKind::sha1, base::read_file(file)) == *sha1;
}

void place_copy(const std::filesystem::path& from, const std::filesystem::path& to) {
    base::create_folders(to.parent_path());
    base::PendingFile copy(to);
    copy.write(base::read_file(from));
    copy.commit(base::Flush::no);
}

void push(download::Batch& batch, const Download& download, const std::filesystem::path& file) {
    download::Entry& entry = batch.push(download.url, file);
    entry.size = download.size;
    entry.sha1 = download.sha1;
}

void download_all(const download::Batch& batch, const download::OnProgress& on_progress, std::stop_token stop) {
    auto failed = batch.download(on_progress, std::move(stop));
    // Disk errors go first: a single one in the list is thrown as FileFailed, even if other
    // entries failed in the network.
    for (const download::EntryError& error : failed)
        if (error.of_disk) throw FileFailed({error.file, error.reason}, error.code);
    if (!failed.empty()) throw DownloadFailed(std::move(failed));
}

std::filesystem::path download_cached(std::string url, std::stop_token stop) {
    download::Batch batch;
    const std::filesystem::path file = batch.push_cached(std::move(url)).file;
    download_all(batch, {}, std::move(stop));
    return file;
}

}  // namespace tillvane
