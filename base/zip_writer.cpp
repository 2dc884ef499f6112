#include "base/zip_writer.h"

#include "base/cancelled.h"
#include "base/file.h"
#include "base/text.h"

#include <cerrno>
#include <memory>
#include <vector>

#include <archive.h>
#include <archive_entry.h>

namespace base {

ZipWriter::ZipWriter(Sink sink, std::time_t time_of_files)
    : sink_(std::move(sink)), time_(time_of_files), archive_(archive_write_new()) {
    archive_write_set_format_zip(archive_);
    archive_write_set_options(archive_, "zip:compression=deflate,zip:compression-level=6,zip:hdrcharset=UTF-8");
    archive_write_set_bytes_per_block(archive_, 64 << 10);
    archive_write_set_bytes_in_last_block(archive_, 1);
    check(archive_write_open(archive_, this, nullptr, pass_on, nullptr));
}

ZipWriter::~ZipWriter() {
    sink_ = [](std::string_view) {};  // the library completes the archive now, and leaks memory when it must not
    archive_write_free(archive_);
}

ssize_t ZipWriter::pass_on(::archive*, void* data, const void* bytes, std::size_t size) {
    auto& writer = *static_cast<ZipWriter*>(data);
    try {
        if (!writer.failure_) writer.sink_({static_cast<const char*>(bytes), size});
    } catch (...) { writer.failure_ = std::current_exception(); }  // must not pass through the C library
    return static_cast<ssize_t>(size);
}

void ZipWriter::check(int result) {
    if (failure_) std::rethrow_exception(failure_);
    if (result < ARCHIVE_OK) throw ArchiveError(archive_error_string(archive_));
}

void ZipWriter::begin(const std::string& given_name, std::uint64_t size) {
    const std::string name = as_utf8(given_name);
    if (!names_.insert(name).second) throw ArchiveError("the archive has a file of this name already");
    const std::unique_ptr<archive_entry, decltype(&archive_entry_free)> entry(archive_entry_new(), archive_entry_free);
    archive_entry_set_pathname_utf8(entry.get(), name.c_str());
    archive_entry_set_filetype(entry.get(), AE_IFREG);
    archive_entry_set_perm(entry.get(), 0644);
    archive_entry_set_mtime(entry.get(), time_, 0);
    archive_entry_set_size(entry.get(), static_cast<la_int64_t>(size));
    check(archive_write_header(archive_, entry.get()));
}

void ZipWriter::write(std::string_view bytes) {
    const la_ssize_t count = archive_write_data(archive_, bytes.data(), bytes.size());
    check(count < 0 ? static_cast<int>(count) : ARCHIVE_OK);
}

void ZipWriter::add(const std::string& name, std::string_view bytes) {
    begin(name, bytes.size());
    if (!bytes.empty()) write(bytes);
}

void ZipWriter::add_file(const std::string& name, const fs::path& path, std::stop_token stop) {
    const OpenFile file(path);
    std::uint64_t left = file.size();
    begin(name, left);
    std::vector<char> buffer(256 << 10);
    while (left > 0) {
        throw_if_cancelled(stop);
        const std::string_view bytes = file.read(buffer).substr(0, left);
        if (bytes.empty()) break;
        write(bytes);
        left -= bytes.size();
    }
}

void ZipWriter::finish() { check(archive_write_close(archive_)); }

}  // namespace base
