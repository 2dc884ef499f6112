/*
 * Makes JPEG copies of pictures and keeps them in a cache folder. The name of a copy is a hash of
 * the picture's path, time and size, so finding a file of that name is all the check that
 * thumbnail needs. Otherwise make_thumbnail feeds the picture to a GdkPixbufLoader in pieces; the
 * loader calls choose_size once it knows the dimensions, and the result goes through write_to into
 * a pending file that is committed last.
 */
#include "Vornick-core/screenshots/thumbnail.h"

#include "base/file.h"
#include "base/image_type.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <stdexcept>
#include <utility>
#include <vector>

#include <fmt/format.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

namespace Vornick_core {
namespace {

namespace fs = std::filesystem;

// Shifting gives the same bytes on every machine, so the names do not depend on its byte order.
std::string little_endian(std::uint64_t number) {
    std::string bytes;
    for (int i = 0; i < 8; ++i, number >>= 8) bytes += static_cast<char>(number);
    return bytes;
}

// A changed picture gets a new copy.
std::string cache_name(const std::string& path, bool large) {
    const auto written = std::chrono::file_clock::to_sys(fs::last_write_time(path)).time_since_epoch();
    // Times before 1970 count as 0, since the number is hashed as unsigned.
    const auto seconds = std::max<std::int64_t>(0, std::chrono::floor<std::chrono::seconds>(written).count());
    const std::uint64_t hash = name_hash(path + '\xFF' + little_endian(static_cast<std::uint64_t>(seconds)) +
                                         little_endian(fs::file_size(path)));
    return fmt::format("{:016x}_{}.jpg", hash, large ? 'l' : 's');
}

[[noreturn]] void fail(const GError* error) { throw std::runtime_error(error->message); }

// gdk-pixbuf is C code that no exception may cross, so a failed write travels through it as a
// GError.
gboolean write_to(const char* bytes, gsize size, GError** error, gpointer file) {
    try {
        static_cast<base::PendingFile*>(file)->write({bytes, size});
        return TRUE;
    } catch (const base::FileError& failure) {
        g_set_error_literal(error, G_FILE_ERROR, G_FILE_ERROR_FAILED, failure.what());
        return FALSE;
    }
}

// How large the copy is to be, and what the picture says of itself before anything is drawn.
struct Size {
    int side, width = 0, height = 0;

    bool is_too_large() const {
        constexpr std::int64_t most_pixels = 8 << 20;
        // Widened first, because the product of two ints can overflow.
        return std::int64_t{width} * height > most_pixels;
    }
};

void choose_size(GdkPixbufLoader* loader, int width, int height, gpointer data) {
    Size& size = *static_cast<Size*>(data);
    size.width = width;
    size.height = height;
    const double scale = double(size.side) / std::max({width, height, 1});
    const auto scaled = [&](int length) {
        // Zero hints to the loader that it need not draw the picture. Otherwise a side is at least
        // 1: at 4000×2 and a side of 480 the height would be 0.24 and round to nothing.
        return size.is_too_large() ? 0 : std::max(1, static_cast<int>(std::lround(length * scale)));
    };
    gdk_pixbuf_loader_set_size(loader, scaled(width), scaled(height));
}

// Draws raster pictures alone, whatever the file is called.
void make_thumbnail(const std::string& picture, int side, const fs::path& target) {
    const base::OpenFile source(picture);
    std::vector<char> buffer(64 << 10);
    std::string_view bytes = source.read(buffer);
    const std::string type(base::image_type(bytes));
    if (type.empty()) throw std::runtime_error("not a picture that can be previewed");

    g_autoptr(GError) error = nullptr;
    g_autoptr(GdkPixbufLoader) loader = gdk_pixbuf_loader_new_with_mime_type(type.c_str(), &error);
    if (!loader) fail(error);
    Size size{side};
    g_signal_connect(loader, "size-prepared", G_CALLBACK(choose_size), &size);
    bool is_good = true;
    // The first piece, read above to find the type, goes in before any more is read.
    for (; is_good && !bytes.empty(); bytes = source.read(buffer))
        is_good = gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(bytes.data()), bytes.size(), &error);
    // A loader has to be closed even after a failed write. It gets no place for an error then, as
    // the first one is already there.
    is_good = gdk_pixbuf_loader_close(loader, is_good ? &error : nullptr) && is_good;
    // Comes before the general failure, because giving up on the size can make the loader fail
    // too, with a less useful message.
    if (size.is_too_large())
        throw std::runtime_error(fmt::format("image too large to preview ({}×{})", size.width, size.height));
    if (!is_good) fail(error);

    GdkPixbuf* const small = gdk_pixbuf_loader_get_pixbuf(loader);
    base::PendingFile file(target);
    if (!gdk_pixbuf_save_to_callback(small, write_to, &file, "jpeg", &error, "quality", "82", nullptr)) fail(error);
    file.commit(base::Flush::no);
}

}  // namespace

fs::path thumbnail(const fs::path& cache, const std::string& screenshot, bool large) {
    try {
        fs::path copy = cache / cache_name(screenshot, large);
        if (fs::exists(copy)) return copy;
        base::create_folders(cache);
        make_thumbnail(screenshot, large ? 1600 : 480, copy);
        // The message of the code alone leaves out the paths that what() would add.
        return copy;
    } catch (const fs::filesystem_error& error) { throw std::runtime_error(error.code().message()); }
}

std::uint64_t name_hash(std::string_view bytes) {
    std::uint64_t v0 = 0x736f6d6570736575, v1 = 0x646f72616e646f6d, v2 = 0x6c7967656e657261, v3 = 0x7465646279746573;
    const auto round = [&] {
        v0 += v1, v1 = std::rotl(v1, 13) ^ v0, v0 = std::rotl(v0, 32);
        v2 += v3, v3 = std::rotl(v3, 16) ^ v2;
        v0 += v3, v3 = std::rotl(v3, 21) ^ v0;
        v2 += v1, v1 = std::rotl(v1, 17) ^ v2, v2 = std::rotl(v2, 32);
    };
    const auto add = [&](std::uint64_t word) {
        v3 ^= word;
        round();
        v0 ^= word;
    };
    std::uint64_t word = 0;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        // Without the cast to unsigned char, a byte from 0x80 up would be sign-extended and
        // overwrite the rest of the word.
        word |= static_cast<std::uint64_t>(static_cast<unsigned char>(bytes[i])) << i % 8 * 8;
        if (i % 8 == 7) add(std::exchange(word, 0));
    }
    // The last word holds the 0 to 7 bytes left over and the length modulo 256 on top. For 28
    // bytes that is three full words before, then four bytes and 28 in the highest.
    add(word | static_cast<std::uint64_t>(bytes.size()) << 56);
    v2 ^= 0xFF;
    for (int i = 0; i < 3; ++i) round();
    return v0 ^ v1 ^ v2 ^ v3;
}

}  // namespace Vornick_core
