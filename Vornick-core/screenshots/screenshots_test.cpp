/*
 * Tests the list of screenshots, their deletion and their small copies on real files below a
 * private temporary folder. Each case with the Pictures fixture gets a launcher and a cache of its
 * own, and writes its pictures where the launcher looks for them. The last case needs no files: it
 * pins the hash behind the names of the copies.
 */
#include "Vornick-core/screenshots/screenshots.h"

#include "Vornick-core/error.h"
#include "Vornick-core/screenshots/thumbnail.h"
#include "Vornick-core/worlds/stars.h"
#include "base/file.h"

#include <doctest/doctest.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

using namespace Vornick_core;
using namespace std::literals;

namespace {

// The folder comes first because the launcher and the cache path are initialised from it.
struct Pictures {
    const base::PrivateFolder folder{fs::temp_directory_path()};
    Launcher launcher{folder.path()};
    const std::filesystem::path cache = folder.path() / "thumbnails";

    // The content is PNG whatever the name says. A name may hold a folder, which is then created
    // as well.
    std::filesystem::path write(const std::string& instance, const std::string& name, int width = 4, int height = 2) {
        const auto path = folder.path() / "instances" / instance / "minecraft/screenshots" / name;
        base::create_folders(path.parent_path());
        g_autoptr(GdkPixbuf) picture = gdk_pixbuf_new(GDK_COLORSPACE_RGB, TRUE, 8, width, height);
        gdk_pixbuf_fill(picture, 0x336699FF);
        CHECK(gdk_pixbuf_save(picture, path.c_str(), "png", nullptr, nullptr));
        return path;
    }
    // Gives the path of the copy when nothing fails, so a caller can tell success by the cache
    // folder at the start.
    std::string failure(const std::filesystem::path& picture) {
        try {
            return thumbnail(cache, picture, false);
        } catch (const std::exception& error) { return error.what(); }
    }
};

}  // namespace

TEST_CASE_FIXTURE(Pictures, "screenshots of all instances: starred ones first, then the newest") {
    for (const char* id : {"a", "b"}) launcher.instances.create({.id = id, .name = id});
    const auto now = std::filesystem::file_time_type::clock::now();
    // Times hours apart make the order certain, however fast the files are written.
    std::filesystem::last_write_time(write("a", "old.PNG"), now - 2h);
    std::filesystem::last_write_time(write("b", "older.png"), now - 3h);
    write("b", "new.jpeg");
    write("a", "no picture.bmp");
    // This makes a folder with a picture's name, which must not be listed.
    write("a", "folder.png/inside.png");
    CHECK(stars::toggle(launcher.paths, "b", "screenshots", "older.png"));
    std::string names;
    for (const Screenshot& one : list_screenshots(launcher)) names += one.instance + "/" + one.name + "|";
    CHECK(names == "b/older.png|b/new.jpeg|a/old.PNG|");

    delete_screenshot(launcher.paths, "b", "new.jpeg");
    CHECK_THROWS_WITH(delete_screenshot(launcher.paths, "b", "new.jpeg"), "No such file or directory");
    for (const char* name : {"..", "../x.png", "a..b.png", "."})
        CHECK_THROWS_WITH(delete_screenshot(launcher.paths, "b", name), "invalid screenshot name");
}

TEST_CASE_FIXTURE(Pictures, "small copies are made once for each state of a picture") {
    const auto picture = write("a", "one.jpg", 400, 200);  // a PNG all the same
    const auto copy = thumbnail(cache, picture, false);
    int width = 0, height = 0;
    REQUIRE(gdk_pixbuf_get_file_info(copy.c_str(), &width, &height));
    // The longer side grows from 400 to 480, a factor of 1.2, so 200 becomes 240.
    CHECK(width == 480);
    CHECK(height == 240);
    // Other content shows whether the next call returns this file or draws it anew.
    base::replace_file(copy, "kept");
    CHECK(base::read_file(thumbnail(cache, picture, false)) == "kept");
    CHECK(thumbnail(cache, picture, true).filename().string().ends_with("_l.jpg"));
    // The name holds whole seconds, so a smaller step might not change it.
    std::filesystem::last_write_time(picture, std::filesystem::last_write_time(picture) - 5s);
    CHECK(thumbnail(cache, picture, false) != copy);

    // 4096×2160 are 8,847,360 pixels, more than the 8,388,608 allowed.
    CHECK(failure(write("a", "large.png", 4096, 2160)) == "image too large to preview (4096×2160)");
    CHECK(failure(folder.path() / "none.png") == "No such file or directory");
    // An SVG can keep whoever draws it busy for hours, also one that begins like another picture.
    const std::string svg = R"(<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>)";
    for (const std::string& text : {"no picture at all"s, svg, "<!--    WEBP-->" + svg}) {
        base::replace_file(picture, text);
        CHECK_FALSE(failure(picture).starts_with(cache.string()));
    }
    // The small copy, the large one, and the small one after the change of time. The failed
    // attempts left nothing behind.
    CHECK(std::distance(std::filesystem::directory_iterator(cache), {}) == 3);
}

TEST_CASE("small copies keep the names that they always had") {
    // The input is built as for a real copy: path, separator, then 1700000000 seconds and 12345
    // bytes as little-endian numbers. Another result would orphan the copies that users already
    // have.
    CHECK(name_hash("/data/s.png\xFF"
                    "\x00\xF1\x53\x65\0\0\0\0"
                    "\x39\x30\0\0\0\0\0\0"sv) == 0x3a6b94a7021168f4);
}
