#include "Vornick-core/packs/image_cache.h"

#include "base/file.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

using namespace Vornick_core::image_cache;
using namespace std::literals;
namespace fs = std::filesystem;

TEST_CASE("a copy is named by the digest of the whole address and a usual extension") {
    CHECK(cache_path("/cache", "https://a/logo.PNG?size=64") == "/cache/e4464e4f7fa6ed6ac6491384c7a8b021ebea780d.png");
    const struct {
        const char *address, *extension;
    } cases[] = {
        {"https://a/banner.jpeg", ".jpg"},
        {"https://a/logo", ".img"},
        {"https://a/.png", ".img"},
        {"https://a/logo.tiff", ".img"},
        {"https://a/b.gif/#x", ".gif"},
        {"https://a/b.svg?c=d.png", ".svg"},
        {"C:\\a.b\\icon", ".img"},
        {"/a/..", ".img"},
        {"", ".img"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.address);
        CHECK(cache_path("/cache", c.address).extension() == c.extension);
    }
}

TEST_CASE("copies are renewed after a day, and kept when that fails") {
    testing::StandIn server;
    server.serve("/a.png", {.body = "first", .type = "image/png"});
    const std::string address = server.url("/a.png");
    const base::PrivateFolder home(fs::temp_directory_path());
    const fs::path folder = home.path() / "image-cache";
    const auto age = [&](auto by) {
        fs::last_write_time(cache_path(folder, address), fs::file_time_type::clock::now() - by);
    };

    CHECK(!cached_image(folder, address));
    REQUIRE(cache_image(folder, address) == cache_path(folder, address));
    age(23h);
    CHECK(cache_image(folder, address));
    CHECK(server.requests().size() == 1);

    age(25h);
    server.serve("/a.png", {.body = "second"});
    CHECK(cache_image(folder, address));
    CHECK(base::read_file(*cached_image(folder, address)) == "second");

    for (const testing::Reply& failure : {testing::Reply{.status = 404}, testing::Reply{.body = ""},
                                          testing::Reply{.body = std::string((10 << 20) + 1, 'x')}}) {
        age(25h);
        server.serve("/a.png", failure);
        CHECK(!cache_image(folder, address));
        CHECK(base::read_file(*cached_image(folder, address)) == "second");
    }
}

TEST_CASE("images are taken from regular files too") {
    const base::PrivateFolder home(fs::temp_directory_path());
    const fs::path image = home.path() / "icon.png";
    base::replace_file(image, std::string(10 << 20, 'x'));
    CHECK(fetch(image)->size() == 10 << 20);
    base::replace_file(image, std::string((10 << 20) + 1, 'x'));
    CHECK(!fetch(image));
    CHECK(!fetch("/dev/zero"));
    CHECK(!fetch("HTTP://localhost/"));
    CHECK(!fetch(home.path()));
}
