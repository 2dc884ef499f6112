/*
 * Lists a zip archive from the directory at its end, then unpacks single files on request. The
 * constructor finds the directory through find_directory() and walks its records into entries_;
 * read() looks a name up there, goes to the file's own header and checks the content against the
 * listed checksum. Source limits reads to the file and Bytes limits them to a record, so a wrong
 * length ends in damaged(). The archive is opened anew for each read(), so it must not change
 * while a ZipFile refers to it.
 */
#include "base/zip.h"

#include <algorithm>
#include <fstream>

#include <sys/stat.h>
#include <zlib.h>

namespace base {
namespace {

constexpr std::uint64_t in_large_form = 0xFFFFFFFF;  // the number stands in a field of 8 bytes elsewhere

[[noreturn]] void damaged() { throw ZipError("not a whole zip archive"); }

// Bytes of the archive, from which numbers and texts are taken one after another.
class Bytes {
public:
    explicit Bytes(std::string_view bytes) : left_(bytes) {}

    // The count is compared before anything is cut off, so a length from the archive cannot reach
    // past the record.
    std::string_view take(std::uint64_t count) {
        if (count > left_.size()) damaged();
        const std::string_view taken = left_.substr(0, count);
        left_.remove_prefix(count);
        return taken;
    }
    std::uint64_t number(int size) {
        const std::string_view taken = take(size);
        std::uint64_t value = 0;
        // Numbers stand with their lowest byte first, so the loop starts at the last one: the
        // bytes 16 00 give 0x0016, which is 22.
        for (int i = size; i-- > 0;) value = value << 8 | static_cast<unsigned char>(taken[i]);
        return value;
    }
    bool at_end() const { return left_.empty(); }

private:
    std::string_view left_;
};

class Source {
public:
    // Opened at its end, so that tellg() gives the size.
    explicit Source(const std::filesystem::path& path) : file_(path, std::ios::binary | std::ios::ate) {
        if (!file_) damaged();
        size_ = static_cast<std::uint64_t>(file_.tellg());
    }

    std::uint64_t size() const { return size_; }
    std::string read(std::uint64_t offset, std::uint64_t count) {
        // Written as a subtraction because offset + count could overflow; the first test keeps
        // size_ - offset from going below zero.
        if (offset > size_ || count > size_ - offset) damaged();
        std::string bytes(count, '\0');
        file_.seekg(static_cast<std::streamoff>(offset));
        if (!file_.read(bytes.data(), static_cast<std::streamsize>(count))) damaged();
        return bytes;
    }

private:
    std::ifstream file_;
    std::uint64_t size_ = 0;
};

// Where the list of entries is. Offsets count from where the archive begins, which may be after something else.
struct Directory {
    std::uint64_t begin, size, archive;
};

Directory find_directory(Source& source) {
    constexpr std::uint64_t end_size = 22, longest_comment = 0xFFFF, locator_size = 20, large_end_size = 56;
    // The end record has 22 bytes and a comment of up to 65535 after it, so it begins within the
    // last 65557 bytes. A shorter file is read whole.
    const std::uint64_t tail_begin = source.size() - std::min(source.size(), end_size + longest_comment);
    const std::string tail = source.read(tail_begin, source.size() - tail_begin);
    const std::size_t found = tail.rfind("PK\5\6");
    if (found == tail.npos) damaged();
    std::uint64_t end = tail_begin + found;
    Bytes record(std::string_view(tail).substr(found));
    // Skips the signature, the disk numbers and the entry counts. The counts are not needed, as
    // the list is read until its bytes run out.
    record.take(12);
    std::uint64_t size = record.number(4), offset = record.number(4);
    const std::string locator = end < locator_size ? "" : source.read(end - locator_size, locator_size);
    if (locator.starts_with("PK\6\7")) {  // the same again, for numbers that do not fit
        end = Bytes(std::string_view(locator).substr(8)).number(8);
        const std::string large = source.read(end, large_end_size);
        if (!large.starts_with("PK\6\6")) damaged();
        // The directory's size and offset are the last two numbers of the 56 bytes, at 40 and 48.
        Bytes numbers(std::string_view(large).substr(40));
        size = numbers.number(8);
        offset = numbers.number(8);
    }
    // Both tests are needed before the subtractions below, which would otherwise wrap around.
    if (size > end || offset > end - size) damaged();
    // The directory is taken to end where the end record begins. With that record at 350, a size
    // of 50 and a stated offset of 200, the directory begins at 300 and the archive at 100.
    return {end - size, size, end - size - offset};
}

// Those of its numbers that did not fit stand in a field of their own, in this order.
void read_large_numbers(Bytes extra, ZipFile::Entry& entry) {
    // Just the numbers that hold the marker have 8 bytes in the field. If the offset alone does,
    // the field's first 8 bytes are the offset.
    std::vector<std::uint64_t*> large;
    for (std::uint64_t* number : {&entry.size, &entry.packed_size, &entry.offset})
        if (*number == in_large_form) large.push_back(number);
    while (!large.empty()) {
        // Fields of other kinds are skipped by their length. If the right one is missing, the
        // bytes run out and this throws.
        const std::uint64_t kind = extra.number(2);
        Bytes field(extra.take(extra.number(2)));
        if (kind != 1) continue;
        for (std::uint64_t* number : large) *number = field.number(8);
        return;
    }
}

std::string inflated(const std::string& packed, std::uint64_t size) {
    constexpr std::uint64_t most_times = 1032;  // nothing gets smaller than that
    // Refuses an impossible size before memory is set aside for it: 10 packed bytes cannot become
    // 20000, as 20000 / 1032 is 19.
    if (size / most_times > packed.size()) damaged();
    std::string out(size, '\0');
    z_stream stream = {};
    // The negative window size means bare deflate data, without zlib's header and checksum.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) throw std::bad_alloc();
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    // The casts to uInt lose nothing, because read() lets through at most 1 GiB of content and 2
    // GiB packed.
    stream.avail_in = static_cast<uInt>(packed.size());
    stream.next_out = reinterpret_cast<Bytef*>(out.data());
    stream.avail_out = static_cast<uInt>(size);
    const int result = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    // The stream must end exactly when the output is full; a shorter or longer one does not match
    // the directory.
    if (result != Z_STREAM_END || stream.avail_out != 0) damaged();
    return out;
}

}  // namespace

ZipFile::ZipFile(std::filesystem::path path) : path_(std::move(path)) {
    constexpr std::uint64_t longest_directory = 256 << 20;
    Source source(path_);
    const Directory directory = find_directory(source);
    if (directory.size > longest_directory) throw ZipError("it has too many files");
    const std::string bytes = source.read(directory.begin, directory.size);
    // Each round takes one record field by field, so the order and widths of these calls are the
    // format itself. Changing one shifts everything after it.
    for (Bytes list(bytes); !list.at_end();) {
        if (list.take(4) != "PK\1\2") damaged();
        list.take(1);
        const bool is_unix = list.number(1) == 3;
        list.take(4);
        Entry entry = {};
        entry.method = static_cast<unsigned>(list.number(2));
        list.take(4);
        entry.checksum = list.number(4);
        entry.packed_size = list.number(4);
        entry.size = list.number(4);
        const std::uint64_t name_size = list.number(2), extra_size = list.number(2), comment_size = list.number(2);
        list.take(4);
        // The upper half of these 4 bytes is the Unix file mode, which counts only where is_unix
        // holds.
        const std::uint64_t mode = list.number(4) >> 16;
        entry.offset = list.number(4);
        entry.name = list.take(name_size);
        read_large_numbers(Bytes(list.take(extra_size)), entry);
        list.take(comment_size);
        // After read_large_numbers(), which recognizes a number that did not fit by its unchanged
        // marker.
        entry.offset += directory.archive;
        const bool is_link = is_unix && S_ISLNK(mode);
        if (!is_link && !entry.name.ends_with('/')) entries_.push_back(std::move(entry));
    }
}

std::optional<std::string> ZipFile::read(std::string_view name, std::uint64_t most) const {
    // Where a name occurs twice, the first entry is the one read.
    const auto entry = std::ranges::find(entries_, name, &Entry::name);
    if (entry == entries_.end()) return std::nullopt;
    // Whatever the caller allows, 1 GiB is the limit. Packed data may be up to twice as long as
    // `most`, since packing can also make content longer.
    most = std::min<std::uint64_t>(most, 1 << 30);
    if (entry->size > most || entry->packed_size > 2 * most) throw ZipError(entry->name + " is too long");
    Source source(path_);
    const std::string header = source.read(entry->offset, 30);
    if (!header.starts_with("PK\3\4")) damaged();
    // The lengths are taken from this header and not from the directory, because the extra fields
    // in the two places may differ in length.
    Bytes lengths(std::string_view(header).substr(26));
    const std::uint64_t name_size = lengths.number(2), extra_size = lengths.number(2);
    std::string content = source.read(entry->offset + header.size() + name_size + extra_size, entry->packed_size);
    if (entry->method == Z_DEFLATED) content = inflated(content, entry->size);
    else if (entry->method != 0) throw ZipError(entry->name + " is packed in an unknown way");
    if (::crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size()) != entry->checksum) damaged();
    return content;
}

}  // namespace base
