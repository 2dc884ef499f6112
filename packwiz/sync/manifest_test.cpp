#include "packwiz/sync/manifest.h"

#include "packwiz/error.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;

struct Fixture {
    const base::PrivateFolder folder{base::fs::temp_directory_path()};
    const base::fs::path file = folder.path() / "instance" / "packwiz.json";

    Manifest read(const char* text) {
        base::create_folders(file.parent_path());
        base::replace_file(file, text);
        return Manifest::load(file);
    }
};

TEST_CASE_FIXTURE(Fixture, "a manifest comes back as it was saved, with all its keys") {
    CHECK(Manifest::load(file) == Manifest());
    Manifest manifest;
    manifest.pack_version = "1.2";
    manifest.complete = true;
    manifest.files = {{"mods/é.jar", {"ab", "sha1"}}, {"config/a", {"", "sha256"}}};
    manifest.mods = {{.name = "É", .filename = "é.jar", .path = "mods/é.jar", .curseforge_id = -1}};
    manifest.failures = {{"mods/b.jar", "hash mismatch"}};
    manifest.save(file);
    CHECK(Manifest::load(file) == manifest);

    Manifest().save(file);
    CHECK(base::read_file(file) == R"({
  "pack_version": "",
  "index_hash": "",
  "minecraft_version": null,
  "neoforge_version": null,
  "complete": false,
  "failed": [],
  "failures": [],
  "files": {},
  "mods": [],
  "optional": [],
  "flavors": []
})");
}

TEST_CASE_FIXTURE(Fixture, "older and damaged manifests") {
    CHECK(read("{}") == Manifest());
    CHECK(read(R"({"mods":[{"name":"A","filename":"a.jar","path":"mods/a.jar","side":"both","category":"mods"}]})")
              .mods.at(0)
              .source.empty());
    for (const char* text : {"", "{", "\xef\xbb\xbf{}", "{} x", R"({"flavors":null})", R"({"complete":1})",
                             R"({"failed":[],"failed":[]})", R"({"files":{"a":{"hash":""}}})"}) {
        CAPTURE(text);
        CHECK_THROWS_WITH_AS(read(text), doctest::Contains("parse manifest: "), Error);
    }
    CHECK_THROWS_AS(Manifest::load(folder.path()), IoError);
}

}  // namespace
