#include "Vornick-core/paths.h"

#include "Vornick-core/error.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("the base folders") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path() / "data");
    paths.ensure_base();
    paths.ensure_base();
    CHECK(fs::is_directory(paths.instances_dir()));
    CHECK((fs::status(paths.root()).permissions() & fs::perms::mask) == fs::perms::owner_all);

    const Paths blocked(folder.path() / "blocked");
    fs::create_directory(blocked.root());
    base::replace_file(blocked.shared_dir(), "");
    CHECK_THROWS_WITH_AS(blocked.ensure_base(),
                         ("i/o error on " + blocked.shared_dir().string() + ": Not a directory").c_str(), IoError);
    CHECK_FALSE(fs::exists(blocked.instances_dir()));
}

TEST_CASE("names of cached pack archives") {
    const Paths paths("/data");
    CHECK(paths.modpack_archive_cache("modrinth", "1.2 b-C") == "/data/shared/modpack-cache/modrinth-1_2_b-C.zip");
    CHECK(paths.modpack_archive_cache("curseforge", "äß/") == "/data/shared/modpack-cache/curseforge-___.zip");
}
