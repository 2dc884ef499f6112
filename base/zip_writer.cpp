/*
 * Writes a zip archive front to back without ever going back, so sizes and checksums follow each
 * file's content. For each file, begin() puts a header, write() sends bytes through the shared
 * Deflater, and end() puts the sizes and adds a record to directory_; finish() puts that directory
 * and the end records. The output goes through put(), whose running size_ gives the offsets that
 * the records hold. With one Deflater for the whole archive, an entry must end before the next
 * begins, and without finish() the archive is incomplete.
 */
#include "base/zip_writer.h"

#include "base/archive.h"
#include "base/cancelled.h"
#include "base/file.h"
#include "base/text.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <zlib.h>

namespace base {
namespace {

constexpr std::uint64_t too_large = 0xFFFFFFFF;  // what stands in place of a number that needs the "zip64" forms

// Lowest byte first, as zip wants it: number(22, 2) gives the bytes 16 00. At most 8 bytes can be
// asked for, since a shift by 64 is undefined.
std::string number(std::uint64_t value, int bytes) {
    std::string out;
    for (int i = 0; i < bytes; ++i) out += static_cast<char>(value >> 8 * i);
    return out;
}

// In the two forms of MS-DOS, and as seconds since 1970 for the programs that know the field.
std::string time_fields(std::time_t time) {
    constexpr std::time_t year_1980 = 315532800;  // before which there was no MS-DOS
    time = std::max(time, year_1980);
    std::tm utc = {};
    ::gmtime_r(&time, &utc);
    // Five bits are left for the seconds, so they count in steps of two. Years count from 1980 and
    // months from 1: 1 January 1980 gives 0 << 9 | 1 << 5 | 1, which is 33.
    return number(utc.tm_hour << 11 | utc.tm_min << 5 | utc.tm_sec / 2, 2) +
           number((utc.tm_year - 80) << 9 | (utc.tm_mon + 1) << 5 | utc.tm_mday, 2) + number(time, 4);
}
std::string_view dos_time(std::string_view fields) { return fields.substr(0, 4); }
// The field's 5 bytes are a flag that says a modification time follows, and its four bytes.
std::string unix_time(std::string_view fields) { return "UT" + number(5, 2) + '\1' + std::string(fields.substr(4)); }

// What all files have in common: names are in UTF-8, the content is deflated, and its sizes follow it.
std::string common_fields(bool large, std::string_view dos_time) {
    // 0x0808 is bit 3, for sizes after the content, and bit 11, for names in UTF-8. Version 45 is
    // the first to know "zip64".
    return number(large ? 45 : 20, 2) + number(0x0808, 2) + number(Z_DEFLATED, 2) + std::string(dos_time);
}

}  // namespace

// Content in the only form that every program reads, "deflate": a row of blocks, each compressed or as it is.
class ZipWriter::Deflater {
public:
    Deflater() {
        if (deflateInit2(&stream_, level(Packing::well), Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK)
            throw std::bad_alloc();
    }
    ~Deflater() { deflateEnd(&stream_); }
    Deflater(const Deflater&) = delete;

    void begin(Packing packing) {
        // One stream serves all files. The reset comes first, so that deflateParams() finds no
        // input of the previous file to compress at the old level.
        deflateReset(&stream_);
        deflateParams(&stream_, level(packing), Z_DEFAULT_STRATEGY);
        gaps_only_ = packing == Packing::gaps;
    }

    template <class Put>
    void write(std::string_view bytes, const Put& put) {
        if (!gaps_only_) return compress(bytes, Z_NO_FLUSH, put);
        while (!bytes.empty()) {
            // With 10 bytes of data, 40 zeros and 5 more bytes, gap is 10 and end is 50: 10 bytes
            // go out plain, 40 compressed, and the next round writes the last 5 plain. Where
            // nothing is found, min() turns npos into the end of the bytes.
            const std::size_t gap = std::min(bytes.find(shortest_gap), bytes.size());
            write_plain(bytes.substr(0, gap), put);
            const std::size_t end = std::min(bytes.find_first_not_of('\0', gap), bytes.size());
            // A full flush ends on a whole byte, where a plain block can follow. It also makes
            // zlib forget what came before: it does not know of the plain blocks in between, so
            // references across them would point to the wrong place.
            if (end > gap) compress(bytes.substr(gap, end - gap), Z_FULL_FLUSH, put);
            bytes.remove_prefix(end);
        }
    }

    template <class Put>
    void store(std::string_view bytes, const Put& put) {
        // Brings out what zlib still holds, up to a whole byte, before plain blocks go past it.
        // With gaps_only_ each compress() has done so already.
        if (!gaps_only_) compress({}, Z_FULL_FLUSH, put);
        write_plain(bytes, put);
    }

    template <class Put>
    void end(const Put& put) {
        // Needed in every mode, as it writes the block marked as last; those of write_plain() are
        // not.
        compress({}, Z_FINISH, put);
    }

private:
    static int level(Packing packing) { return packing == Packing::well ? 6 : 1; }

    template <class Put>
    static void write_plain(std::string_view bytes, const Put& put) {
        while (!bytes.empty()) {
            // A plain block's length has 16 bits, so 70000 bytes become blocks of 65535 and 4465.
            // The zero byte before each says "not the last, not compressed", and the length is
            // followed by its complement.
            const std::string_view block = bytes.substr(0, 0xFFFF);
            put('\0' + number(block.size(), 2) + number(~block.size(), 2));
            put(block);
            bytes.remove_prefix(block.size());
        }
    }

    template <class Put>
    void compress(std::string_view bytes, int flush, const Put& put) {
        stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
        stream_.avail_in = static_cast<uInt>(bytes.size());
        // A full buffer may mean that more output is waiting, so the same call is repeated until
        // some room is left.
        do {
            char out[16 << 10];
            stream_.next_out = reinterpret_cast<Bytef*>(out);
            stream_.avail_out = sizeof out;
            deflate(&stream_, flush);
            put({out, sizeof out - stream_.avail_out});
        } while (stream_.avail_out == 0);
    }

    // A gap costs some ten bytes, and ends the block before it.
    static constexpr std::string_view shortest_gap{"\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0",
                                                   32};

    z_stream stream_ = {};
    bool gaps_only_ = false;
};

// What is known of a file between begin() and end(); the sums grow with each write().
struct ZipWriter::Entry {
    std::string name;
    std::uint64_t begin = 0;  // in the archive
    bool large = false;       // may need "zip64" numbers
    std::uint32_t crc = 0;
    std::uint64_t packed = 0, size = 0;
};

ZipWriter::ZipWriter(Sink sink, std::time_t time_of_files)
    : sink_(std::move(sink)), deflater_(std::make_unique<Deflater>()), time_(time_fields(time_of_files)) {}

// Defined here, where Deflater is complete, as the unique_ptr needs to delete it. It writes
// nothing.
ZipWriter::~ZipWriter() = default;

// Gathers small pieces so that the sink is called for 256 KiB or more at a time. size_ includes
// what is still waiting and so is the offset of the next byte.
void ZipWriter::put(std::string_view bytes) {
    waiting_ += bytes;
    size_ += bytes.size();
    if (waiting_.size() < 256 << 10) return;
    sink_(waiting_);
    waiting_.clear();
}

ZipWriter::Entry ZipWriter::begin(const std::string& given_name, std::uint64_t size, Packing packing) {
    // The header must settle the width of the sizes before the content is packed. The 16 MiB of
    // margin are for content that gets longer by packing.
    Entry entry{.name = as_utf8(given_name), .begin = size_, .large = size > too_large - (16 << 20)};
    // Compared after as_utf8(), so two names that become the same are refused too, before a byte
    // of the entry is put.
    if (!names_.insert(entry.name).second) throw ArchiveError("the archive has a file of this name already");
    if (entry.name.size() > 0xFFFF) throw ArchiveError("the name is too long");
    const std::string unknown = number(entry.large ? too_large : 0, 4);
    const std::string extra =
        unix_time(time_) + (entry.large ? number(1, 2) + number(16, 2) + number(0, 8) + number(0, 8) : "");
    put("PK\3\4" + common_fields(entry.large, dos_time(time_)) + number(0, 4) + unknown + unknown +
        number(entry.name.size(), 2) + number(extra.size(), 2) + entry.name + extra);
    deflater_->begin(packing);
    return entry;
}

// The checksum and entry.size count the bytes as given, entry.packed what comes out. contents_
// runs over all files: once it exceeds half of what most_content() gives for the archive's size so
// far, bytes are stored as they are, which makes the archive grow along with its contents.
void ZipWriter::write(Entry& entry, std::string_view bytes) {
    entry.crc =
        static_cast<std::uint32_t>(::crc32_z(entry.crc, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
    entry.size += bytes.size();
    contents_ += bytes.size();
    const auto add = [&](std::string_view packed) {
        entry.packed += packed.size();
        put(packed);
    };
    // Whoever opens the archive would refuse it.
    if (contents_ > most_content(size_) / 2) deflater_->store(bytes, add);
    else deflater_->write(bytes, add);
}

void ZipWriter::end(Entry& entry) {
    deflater_->end([&](std::string_view packed) {
        entry.packed += packed.size();
        put(packed);
    });
    // Follows entry.large and not `large` below, because the header already put tells readers
    // which width to expect.
    const int width = entry.large ? 8 : 4;
    put("PK\7\10" + number(entry.crc, 4) + number(entry.packed, width) + number(entry.size, width));

    // A small file that begins beyond 4 GiB needs the large form just for its offset, and so in
    // the directory alone. All three numbers then hold the marker, and the extra field has them in
    // the order size, packed size, offset.
    const bool large = entry.large || entry.begin >= too_large;
    const auto field = [&](std::uint64_t value) { return number(large ? too_large : value, 4); };
    std::string extra = unix_time(time_);
    if (large)
        extra +=
            number(1, 2) + number(24, 2) + number(entry.size, 8) + number(entry.packed, 8) + number(entry.begin, 8);
    // A regular file that its owner may write and others may read. It goes into the upper half of
    // the attributes, and the 3 in the version's upper byte marks them as those of Unix.
    constexpr std::uint32_t mode = 0100644;
    directory_ += "PK\1\2" + number(3 << 8 | 45, 2) + common_fields(large, dos_time(time_)) + number(entry.crc, 4) +
                  field(entry.packed) + field(entry.size) + number(entry.name.size(), 2) + number(extra.size(), 2) +
                  number(0, 2 + 2 + 2) + number(std::uint64_t(mode) << 16, 4) + field(entry.begin) + entry.name + extra;
    ++entries_;
}

void ZipWriter::add(const std::string& name, std::string_view bytes) {
    Entry entry = begin(name, bytes.size(), Packing::well);
    write(entry, bytes);
    end(entry);
}

void ZipWriter::add_file(const std::string& name, const fs::path& path, std::stop_token stop, Packing packing) {
    const OpenFile file(path);
    std::uint64_t left = file.size();
    std::vector<char> buffer(256 << 10);
    std::string_view bytes = file.read(buffer);  // some files can be opened, but not read
    Entry entry = begin(name, left, packing);
    // Cut to the size that begin() was told, so a file that grows cannot outgrow its header. One
    // that shrinks ends the loop early, and end() puts the sizes counted so far.
    while (!(bytes = bytes.substr(0, left)).empty()) {
        throw_if_cancelled(stop);
        write(entry, bytes);
        left -= bytes.size();
        bytes = file.read(buffer);
    }
    end(entry);
}

void ZipWriter::finish() {
    // Taken before the directory is put, so it is the directory's offset; `end` is where the large
    // end record goes, if there is one.
    const std::uint64_t begin = size_;
    put(directory_);
    const std::uint64_t directory = size_ - begin, end = size_;
    // The limits themselves count as too large, because 0xFFFF and 0xFFFFFFFF are the markers.
    if (entries_ >= 0xFFFF || begin >= too_large || directory >= too_large) {
        // 44 is the record's length after its first 12 bytes. The locator that follows gives this
        // record's offset, and readers look for it right before the old end record.
        put("PK\6\6" + number(44, 8) + number(3 << 8 | 45, 2) + number(45, 2) + number(0, 4 + 4) + number(entries_, 8) +
            number(entries_, 8) + number(directory, 8) + number(begin, 8));
        put("PK\6\7" + number(0, 4) + number(end, 8) + number(1, 4));
    }
    // With 70001 entries the old record says 65535 and the large one has the true count.
    const std::uint64_t count = std::min<std::uint64_t>(entries_, 0xFFFF);
    put("PK\5\6" + number(0, 2 + 2) + number(count, 2) + number(count, 2) + number(std::min(directory, too_large), 4) +
        number(std::min(begin, too_large), 4) + number(0, 2));
    // The remainder goes out however small it is.
    sink_(waiting_);
    waiting_.clear();
}

bool is_packed(const fs::path& file) {
    constexpr std::string_view endings[] = {".jar", ".zip", ".mca", ".mcr", ".mcc", ".png",
                                            ".jpg", ".ogg", ".mp3", ".mp4", ".gz",  ".7z"};
    // Goes by the last ending alone, in any case: "r.0.0.MCA" counts as packed, a file without an
    // ending does not.
    return std::ranges::count(endings, ascii_lower(file.extension().string())) > 0;
}

}  // namespace base
