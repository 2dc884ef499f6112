#include "Vornick-core/packs/archives/override_files.h"

#include "Vornick-core/error.h"
#include "base/cancelled.h"
#include "base/digest.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>

namespace Vornick_core {
namespace {

// Most packs bring thousands of small files. To find one again takes longer than to write it.
constexpr std::size_t most_of_one = 64 << 10, most_of_all = 32 << 20;

std::vector<std::string> with_slash(std::vector<std::string> folders) {
    for (std::string& folder : folders) {
        while (folder.ends_with('/')) folder.pop_back();
        folder += '/';
    }
    return folders;
}

}  // namespace

OverrideFiles::OverrideFiles(base::fs::path archive, const std::vector<std::string>& folders,
                             const std::stop_token& stop) try
    : archive_(std::move(archive)) {
    const std::vector<std::string> prefixes = with_slash(folders);
    std::size_t kept = 0;
    Reader reader(archive_);
    while (const base::ArchiveEntry* entry = reader.archive.next()) {
        const std::size_t position = reader.next++;
        base::throw_if_cancelled(stop);
        const auto prefix =
            std::ranges::find_if(prefixes, [&](const std::string& one) { return entry->name.starts_with(one); });
        if (entry->kind != base::ArchiveEntry::Kind::file || prefix == prefixes.end()) continue;
        const std::string path = entry->name.substr(prefix->size());
        const std::size_t folder = prefix - prefixes.begin();
        const auto other = files_.find(path);
        if (!packwiz::ContentFolder::accepts(path) || (other != files_.end() && other->second.folder > folder))
            continue;
        base::Digest digest(base::DigestKind::sha512);
        std::string content;
        std::size_t size = 0;
        reader.archive.read([&](std::string_view bytes) {
            base::throw_if_cancelled(stop);
            digest.add(bytes);
            size += bytes.size();
            if (size <= most_of_one) content += bytes;
        });
        File& file = files_[path] = {folder, position, digest.hex(), std::nullopt};
        if (size > most_of_one || kept + size > most_of_all) continue;
        kept += size;
        file.bytes = std::move(content);
    }
} catch (const base::ArchiveError& error) { throw ModpackError("read archive entry: " + std::string(error.what())); }

std::vector<packwiz::Planned> OverrideFiles::plan() const {
    std::vector<std::pair<std::size_t, packwiz::Planned>> files;
    for (const auto& [path, file] : files_) {
        std::optional<packwiz::ManagedMod> content = packwiz::content_at(path);
        if (content) {
            content->side = "client";
            content->source = "local";
        }
        files.push_back({file.position,
                         {.path = path, .hash = file.sha512, .hash_format = "sha512", .content = std::move(content)}});
    }
    std::ranges::sort(files, {}, &std::pair<std::size_t, packwiz::Planned>::first);
    std::vector<packwiz::Planned> out;
    for (auto& [position, file] : files) out.push_back(std::move(file));
    return out;
}

OverrideFiles::Reader& OverrideFiles::reader_at(std::size_t position) {
    std::unique_ptr<Reader>* reader = nullptr;
    {
        const std::lock_guard lock(mutex_);
        reader = &readers_[std::this_thread::get_id()];
    }
    if (!*reader || (*reader)->next > position) *reader = std::make_unique<Reader>(archive_);
    while ((*reader)->next <= position && (*reader)->archive.next()) ++(*reader)->next;
    return **reader;
}

http::IncomingFile::Finished OverrideFiles::take(const std::string& path, const base::fs::path& target,
                                                 const std::stop_token& stop) {
    const File& from = files_.at(path);
    http::IncomingFile file(target, base::DigestKind::sha512);
    if (from.bytes) {
        file.add(*from.bytes);
    } else {
        reader_at(from.position).archive.read([&](std::string_view bytes) {
            base::throw_if_cancelled(stop);
            file.add(bytes);
        });
    }
    return file.finish();
}

}  // namespace Vornick_core
