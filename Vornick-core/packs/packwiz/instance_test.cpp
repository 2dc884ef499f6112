/*
 * Tests the life of packwiz instances from the listing of optional parts through creation and
 * switching to the removal of unpacked archives. Each case builds a Core, which holds a temporary
 * folder, a launcher in it and a server with a sample pack. Cases publish the pack or serve single
 * files, then call the functions as the launcher would. Answers served later replace earlier ones
 * at the same path, which several cases use to change the pack between two calls.
 */
#include "Vornick-core/packs/packwiz/instance.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/export_config.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/archive.h"
#include "packwiz/format/address.h"
#include "packwiz/unsup/signing.h"
#include "testing/packwiz_pack.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

struct Core {
    // Declared first, so that it exists before the launcher inside it and is destroyed after it.
    base::PrivateFolder folder{fs::temp_directory_path()};
    // The blank and the percent sign have to survive the way from a path to a file address and
    // back.
    Launcher launcher{folder.path() / "data 100%"};
    testing::StandIn server;
    testing::PackwizPack pack{server};

    std::string zip(const std::vector<std::pair<std::string, std::string>>& files) {
        // The name is the same each time, so an archive has to be used before the next one is
        // made.
        const fs::path file = folder.path() / "pack.zip";
        base::replace_file(file, testing::make_zip(files));
        return file.string();
    }
};

// Has no [versions], and ends inside [index], so whatever is appended must open a table of its
// own.
const std::string least = "name = 'Local'\n[index]\nfile = 'index.toml'";

}  // namespace

TEST_CASE("a pack's optional parts for players are listed") {
    Core core;
    // The blank description must come out as null.
    core.pack.add_mod("lamps", "lamps.jar", "1", "[option]\noptional = true\ndefault = true\ndescription = ' '");
    // Without an [option] table the mod is not optional and must be missing from the list.
    core.pack.add_mod("always", "always.jar", "2");
    core.pack.add_mod("maps", "maps.jar", "3", "[option]\noptional = true\ndescription = 'Maps'");
    core.pack.publish("1");
    const packwiz::Installer installer = core.launcher.pack_installer();
    CHECK(json::to_text(optional_components(installer, core.pack.url())) ==
          R"([{"id":"mods/lamps.pw.toml","name":"lamps","description":null,"default":true,"side":"both",)"
          R"("category":"mods"},{"id":"mods/maps.pw.toml","name":"maps","description":"Maps","default":false,)"
          R"("side":"both","category":"mods"}])");
    // A blank address means no parts, whereas a pack that cannot be fetched is an error.
    CHECK(optional_components(installer, " ").empty());
    CHECK_THROWS_AS(optional_components(installer, core.pack.url("missing.toml")), ModpackError);
}

TEST_CASE("flavours are read from beside the pack; one without them offers its optional parts") {
    Core core;
    core.pack.add_mod("lamps", "lamps.jar", "1", "[option]\noptional = true");
    core.pack.publish("1");
    const packwiz::Installer installer = core.launcher.pack_installer();
    // There is no unsup.toml yet, so the optional mod itself becomes a group, with a choice to
    // turn it on.
    CHECK(flavor_groups(installer, core.pack.url()).at(0).choices.at(0).id == "lamps_on");
    // The group from this file comes first and the one for the lamps second. Its choices are bare
    // ids, so "dim" serves as the name, too.
    core.server.serve("/pack/unsup.toml", {.body = "[flavor_groups.light]\nchoices = ['bright', 'dim']"});
    const auto groups = flavor_groups(installer, core.pack.url());
    REQUIRE(groups.size() == 2);
    CHECK(groups[0].choices.at(1).name == "dim");
    // A broken file must not pass for a missing one, which would silently offer only the optional
    // parts.
    core.server.serve("/pack/unsup.toml", {.body = "[["});
    CHECK_THROWS_AS(flavor_groups(installer, core.pack.url()), ModpackError);
}

TEST_CASE("an instance of a packwiz pack takes what the pack, the link and the sharer say, in that order") {
    Core core;
    core.pack.publish("1");
    // The body and the type contradict each other on purpose. The icon is accepted here and
    // refused further down, so it is the content that counts.
    core.server.serve("/pack/icon.png", {.body = "GIF8", .type = "image/svg+xml"});
    // Some values compete with the link below: the minimum of 1 must lose to 512, while the
    // description and the maximum of 4096 fill gaps.
    core.server.serve(
        "/pack/Vornick.share.json",
        {.body =
             R"({"id":"x","name":"Export","format":"packwiz","pack_name":"","version":"","selection":{},"params":{"description":"shared","max_memory_mb":4096,
        "min_memory_mb":1,"jvm_args":["-Da"],"news_url":"https://news"}})"});
    // The blank name must give way to the pack's, and the blank key must count as none.
    NewPackwizInstance wanted{.name = "  ",
                              .url = core.pack.url(),
                              .optional = std::vector<std::string>{"mods/a.pw.toml"},
                              .public_key = " "};
    wanted.meta.min_memory_mb = 512;
    wanted.meta.icon = "/home/me/private.png";  // the link's writer may not know what lies there
    // The scheme in capitals must be accepted, and the address kept as it is written.
    wanted.meta.banner = "HTTPS://example.org/banner.png";
    // Two blank words, which must leave an empty list and not two empty arguments.
    wanted.meta.jvm_args = {{"", " "}};
    const Instance instance = create_packwiz_instance(core.launcher, wanted);
    // The id is made from the pack's name, and the returned instance must equal the stored one.
    CHECK(core.launcher.instances.get("lamps") == instance);
    CHECK(instance.name == "Lamps");
    CHECK(instance.minecraft_version == "1.20.1");
    CHECK(instance.loader == LoaderKind::fabric);
    CHECK(instance.loader_version == LoaderVersion(ExactLoader{"0.16.9"}));
    CHECK(instance.pack == PackSource(PackwizPack{core.pack.url()}));
    CHECK(instance.optional_mods == std::vector<std::string>{"mods/a.pw.toml"});
    CHECK(instance.unsup_flavors == std::vector<std::string>());
    CHECK(!instance.unsup_public_key);
    CHECK(instance.icon == core.pack.url("icon.png"));
    CHECK(instance.banner == wanted.meta.banner);
    CHECK(instance.notes == "shared");
    CHECK(instance.min_memory_mb == 512);
    CHECK(instance.max_memory_mb == 4096);
    CHECK(instance.extra_jvm_args.empty());  // nobody has seen the pack's
    // The author's arguments can still be asked for, so that they can be shown.
    CHECK(suggested_jvm_args(core.launcher.pack_installer(), core.pack.url()) == std::vector<std::string>{"-Da"});
    CHECK(instance.show_news);
    // The shared file also holds an export config, which is kept with the new instance.
    CHECK(export_configs(core.launcher.paths, instance.id).at(0).name == "Export");
    // Neither the link nor the author names a player count.
    CHECK(!instance.show_playercount);
    wanted.meta.jvm_args = {{"-Db"}};
    wanted.meta.icon = "data:image/svg+xml,<svg/>";
    core.server.serve("/pack/icon.png", {.body = "<svg/>", .type = "image/png"});
    const Instance other = create_packwiz_instance(core.launcher, wanted);
    CHECK(other.extra_jvm_args == std::vector<std::string>{"-Db"});
    // Neither source of an icon will do now: the link holds an SVG as data, and the pack's file is
    // one in spite of its type.
    CHECK(!other.icon);

    CHECK_THROWS_AS(create_packwiz_instance(core.launcher, {.url = core.server.url("/missing")}), ModpackError);
    // The key names its kind but lacks the key itself.
    CHECK_THROWS_WITH(
        create_packwiz_instance(core.launcher, {.url = core.pack.url(), .unsup = true, .public_key = "signify"}),
        "modpack error: public key must be 'ed25519 <base64>' or 'signify <base64>'");
    // The two refused calls have added nothing to the two instances made before.
    CHECK(core.launcher.instances.list().instances.size() == 2);
}

TEST_CASE("a pack for a Forge that no longer starts is refused, unless it brings what that lacks") {
    Core core;
    core.server.serve("/old/pack.toml", {.body = least + "\n[versions]\nminecraft = '1.5.2'\nforge = '7.8.1.738'"});
    // The only file lies in "mods", so nothing replaces what this Forge lacks.
    core.server.serve("/old/index.toml", {.body = "[[files]]\nfile = 'mods/lamps.zip'"});
    const NewPackwizInstance wanted{.url = core.server.url("/old/pack.toml")};
    CHECK_THROWS_WITH_AS(create_packwiz_instance(core.launcher, wanted),
                         "modpack error: Forge no longer starts with Minecraft 1.5.2", ModpackError);
    CHECK(core.launcher.instances.list().instances.empty());
    // The same pack with a file under "lib" is accepted.
    core.server.serve("/old/index.toml", {.body = "[[files]]\nfile = 'lib/asm-all-4.1.jar'"});
    CHECK(create_packwiz_instance(core.launcher, wanted).loader == LoaderKind::forge);
}

TEST_CASE("an instance of a pack is switched to another one, and to other flavours") {
    Core core;
    core.pack.publish("1");
    // Made with unsup, which the switch to another address must keep.
    const std::string id = create_packwiz_instance(core.launcher, {.url = core.pack.url(), .unsup = true}).id;
    core.server.serve("/other/pack.toml", {.body = least});
    const std::string other = core.server.url("/other/pack.toml");
    const Instance switched = switch_packwiz_pack(core.launcher, id, other);
    CHECK(switched.pack == PackSource(PackwizPack{other, true}));
    // Nothing has been synchronised, so the version changes at once. The new pack names none, and
    // this is what it then gets.
    CHECK(switched.minecraft_version == "1.21.1");
    CHECK(switched.loader == LoaderKind::vanilla);
    // The list is stored as given, with its duplicate.
    CHECK(set_packwiz_flavors(core.launcher, id, {"a", "a"}).unsup_flavors == std::vector<std::string>{"a", "a"});

    const Instance custom = core.launcher.instances.create_custom("c", "1.20", LoaderKind::vanilla, {});
    CHECK_THROWS_WITH(switch_packwiz_pack(core.launcher, custom.id, other),
                      "modpack error: instance is not a packwiz pack");
    CHECK_THROWS_AS(set_packwiz_flavors(core.launcher, custom.id, {}), ModpackError);
    // The refusal inside the change must leave the stored instance untouched.
    CHECK(core.launcher.instances.get(custom.id) == custom);
}

TEST_CASE("a pack in a zip archive is unpacked for its instance, and removed after it") {
    Core core;
    // Of two pack.toml files the one nearer the top must win. The entry with ".." points out of
    // the folder and must not be written there.
    const std::string archive = core.zip({{"My Päck/old/pack.toml", ""},
                                          {"My Päck/pack.toml", least},
                                          {"My Päck/icon.png", "GIF8"},
                                          {"../outside", "x"}});
    const std::string url = extract_packwiz_pack(core.launcher.paths, archive);
    // The folder's name is encoded as UTF-8: the blank becomes %20 and "ä" becomes %C3%A4.
    CHECK(url.ends_with("/My%20P%C3%A4ck/pack.toml"));
    CHECK(!fs::exists(core.launcher.paths.imported_dir() / "outside"));
    const Instance instance = create_packwiz_instance(core.launcher, {.url = url});
    CHECK(instance.name == "Local");
    // The icon beside the unpacked pack.toml was taken over, and the instance names a file that
    // can be read.
    CHECK(base::read_file(*instance.icon) == "GIF8");

    // No instance uses this second copy, but it is too new to be removed by the first call.
    const std::string unused = extract_packwiz_pack(core.launcher.paths, archive);
    remove_unused_packs(core.launcher);
    CHECK(fs::exists(*packwiz::local_path(unused)));
    // Makes every folder 25 hours old, past the limit of a day, so that from here on only being
    // used protects a pack.
    for (const auto& folder : fs::directory_iterator(core.launcher.paths.imported_dir()))
        fs::last_write_time(folder, fs::file_time_type::clock::now() - std::chrono::hours(25));
    remove_unused_packs(core.launcher);
    CHECK(fs::exists(*packwiz::local_path(url)));
    CHECK(!fs::exists(*packwiz::local_path(unused)));

    // Also in a data folder that has moved.
    fs::rename(core.folder.path() / "data 100%", core.folder.path() / "moved");
    // The stored address still leads to the old place. The removal runs first on purpose: it must
    // recognise the pack as used even before find_moved_packs has corrected the address.
    Launcher moved(core.folder.path() / "moved");
    remove_unused_packs(moved);
    find_moved_packs(moved);
    const std::string found = std::get<PackwizPack>(moved.instances.get(instance.id).pack).url;
    CHECK(found.starts_with(packwiz::local_url(core.folder.path() / "moved")));
    CHECK(fs::exists(*packwiz::local_path(found)));
}

TEST_CASE("an archive without a pack is refused and leaves nothing") {
    Core core;
    // Should the call succeed against expectation, its address is returned and shows up in the
    // failed check.
    const auto failure = [&](const std::string& file) -> std::string {
        try {
            return extract_packwiz_pack(core.launcher.paths, file);
        } catch (const CoreError& error) { return error.what(); }
    };
    CHECK(failure(core.zip({{"a", "b"}})) == "modpack error: no pack.toml found in the zip");
    // 80 MiB of one letter shrink to very little. The valid pack.toml beside them must not save
    // the archive.
    CHECK(failure(core.zip({{"pack.toml", least}, {"a", std::string(80 << 20, 'a')}})) ==
          "modpack error: not a valid zip: it holds far more than its size allows");
    base::replace_file(core.folder.path() / "no.zip", "text");
    CHECK(failure((core.folder.path() / "no.zip").string()).starts_with("modpack error: not a valid zip: "));
    // A file that cannot be opened is reported as an i/o error, not as a fault of the modpack.
    CHECK(failure("/missing") == "i/o error on /missing: No such file or directory");
    // Checked after all four failures, so none of them may leave a folder behind.
    CHECK(fs::is_empty(core.launcher.paths.imported_dir()));
}
