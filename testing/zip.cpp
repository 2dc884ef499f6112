#include "testing/zip.h"

#include <stdexcept>

#include <archive.h>
#include <archive_entry.h>

namespace testing {

std::string make_zip(const std::vector<std::pair<std::string, std::string>>& files) {
    std::string out;
    const auto append = [](archive*, void* data, const void* bytes, std::size_t size) {
        static_cast<std::string*>(data)->append(static_cast<const char*>(bytes), size);
        return static_cast<la_ssize_t>(size);
    };
    archive* const zip = archive_write_new();
    archive_write_set_format_zip(zip);
    archive_write_set_bytes_in_last_block(zip, 1);
    bool good = archive_write_open(zip, &out, nullptr, append, nullptr) == ARCHIVE_OK;
    for (const auto& [name, bytes] : files) {
        archive_entry* const entry = archive_entry_new();
        archive_entry_set_pathname(entry, name.c_str());
        archive_entry_set_filetype(entry, name.ends_with('/') ? AE_IFDIR : AE_IFREG);
        archive_entry_set_perm(entry, 0644);
        archive_entry_set_size(entry, static_cast<la_int64_t>(bytes.size()));
        good = good && archive_write_header(zip, entry) == ARCHIVE_OK &&
               archive_write_data(zip, bytes.data(), bytes.size()) == static_cast<la_ssize_t>(bytes.size());
        archive_entry_free(entry);
    }
    good = archive_write_close(zip) == ARCHIVE_OK && good;
    archive_write_free(zip);
    if (!good) throw std::runtime_error("the zip archive could not be made");
    return out;
}

}  // namespace testing
