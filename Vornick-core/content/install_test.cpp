#include "Vornick-core/content/install.h"

#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/content_fixture.h"
#include "Vornick-core/packs/modpack.h"
#include "testing/content_services.h"
#include "testing/packwiz_pack.h"
#include "testing/zip.h"

#include "base/services.h"

#include <doctest/doctest.h>

#include <algorithm>

using namespace Vornick_core;
using testing::ContentFile;

namespace {

using Rows = std::vector<std::string>;
using Files = std::map<std::string, std::string>;

struct Installs : ContentFixture {
    testing::StandIn server;
    testing::ContentServices content{server};

    explicit Installs(bool on_disk = false) : ContentFixture(on_disk) { base::use_services(server.services()); }

    // A mod of Modrinth whose id is its title; each file holds its name.
    testing::PublishedProject publish(const std::string& title, std::vector<ContentFile> mods = {},
                                      const std::string& provider = "modrinth") {
        if (mods.empty()) mods = {{.name = title + "-1.jar"}};
        for (ContentFile& file : mods) {
            if (file.bytes.empty()) file.bytes = file.name;
            file.version = file.name;
        }
        return content.publish(provider,
                               {.title = title, .files = std::move(mods), .id = provider == "modrinth" ? title : ""});
    }

    // The names of the dependencies, or the error.
    std::string install(const std::string& project, const std::optional<std::string>& version = {},
                        const std::string& type = "mod", const std::string& source = "modrinth") {
        try {
            std::string names;
            for (const std::string& name :
                 install_content(launcher, "a", {project, type, source, version}, {}).dependencies)
                names += (names.empty() ? "" : " ") + name;
            return names;
        } catch (const CoreError& error) { return error.what(); }
    }
    // What was updated, and what failed with the reason.
    Rows update(const std::optional<std::set<std::string>>& keys = {}) {
        UpdateResult result = update_content(launcher, "a", keys, {}, {});
        for (const ContentFailure& one : result.failed) result.updated.push_back(one.name + ": " + one.reason);
        return result.updated;
    }
};

}  // namespace

TEST_CASE_FIXTURE(Installs, "a project comes with what it requires") {
    publish("Alone");
    publish("Circle", {{.name = "circle.jar", .dependencies = {"Back"}}});
    publish("Back", {{.name = "back.jar", .dependencies = {"Circle", "Back"}}});
    for (int i = 0; i < 7; ++i)
        publish("C" + std::to_string(i),
                {{.name = "c" + std::to_string(i) + ".jar", .dependencies = {"C" + std::to_string(i + 1)}}});
    publish("C7");
    publish("Two", {{.name = "two.jar", .dependencies = {"OfPack", "Alone", "SameFile", "Gone"}}});
    for (const char* name : {"OfPack", "SameFile", "Gone"}) publish(name);
    record_pack({{.name = "x", .filename = "x.jar", .path = "mods/x.jar", .modrinth_id = "OfPack"},
                 {.name = "SameFile", .filename = "SameFile-1.jar", .path = "mods/SameFile-1.jar"}});

    CHECK(install("Alone") == "");
    CHECK(install("Circle") == "Back");
    CHECK(install("C0") == "C1 C2 C3 C4 C5");
    // A record whose file the player deleted provides nothing.
    install("Gone");
    fs::remove(game / "mods/Gone-1.jar");
    CHECK(install("Two") == "Gone");
    CHECK(own().size() == 11);
    CHECK(files().size() == 11);
}

TEST_CASE_FIXTURE(Installs, "when a dependency fails nothing is installed") {
    publish("Old", {{.name = "old.jar", .game_versions = {"1.7.10"}}});
    publish("NeedsOld", {{.name = "a.jar", .dependencies = {"Old"}}});
    publish("NeedsNobody", {{.name = "b.jar", .dependencies = {"Nobody"}}});
    const auto broken = publish("Broken");
    server.serve(broken.files[0].url.substr(server.url().size()), {.body = "something else"});
    publish("NeedsBroken", {{.name = "c.jar", .dependencies = {"Fine", "Broken"}}});
    publish("Fine");
    const auto by_hand = publish("ByHand", {{.name = "hand.jar", .manual_only = true}}, "curseforge");
    const auto needs_it = publish("NeedsByHand", {{.name = "d.jar", .dependencies = {by_hand.id}}}, "curseforge");

    const std::string failed = " is required and could not be installed: ";
    CHECK(install("NeedsOld") == "modpack error: Old" + failed + "No mod version for Minecraft 1.20.1 / fabric");
    CHECK(install("NeedsNobody").starts_with("modpack error: Nobody" + failed));
    CHECK(install("NeedsBroken") == "modpack error: Broken" + failed + "Downloaded file failed hash verification");
    const std::string refused = install(needs_it.id, {}, "mod", "curseforge");
    CHECK(refused.starts_with("modpack error: ByHand" + failed + "hand.jar can only be downloaded by hand, from "));
    CHECK(refused.ends_with("/download/" + by_hand.files[0].version_id));
    CHECK(files().empty());
    CHECK(own().empty());
}

TEST_CASE_FIXTURE(Installs, "what may not be fetched is downloaded by the player") {
    const std::string jar = testing::make_zip({{"a", "1"}}), newer = testing::make_zip({{"a", "2"}});
    const auto by_hand = publish("ByHand", {{.name = "hand.jar", .bytes = jar, .manual_only = true}}, "curseforge");
    const auto mod = publish("Needs", {{.name = "needs.jar", .dependencies = {by_hand.id}}}, "curseforge");
    WantedContent wanted{mod.id, "mod", "curseforge"};

    const auto blocked = blocked_content(launcher, "a", wanted, {});
    REQUIRE(blocked.size() == 1);
    CHECK(blocked[0].name == "ByHand");
    CHECK(blocked[0].url.ends_with("/download/" + by_hand.files[0].version_id));

    write("somewhere/download", "half of it");
    wanted.manual_files["hand.jar"] = game / "somewhere/download";
    CHECK_THROWS_AS(install_content(launcher, "a", wanted, {}), ModpackError);
    CHECK(files().empty());
    write("somewhere/download", jar);
    install_content(launcher, "a", wanted, {});
    CHECK(files() == Files{{"mods/hand.jar", jar}, {"mods/needs.jar", "needs.jar"}});
    CHECK(content_updates(launcher, "a", {}).updates.empty());

    content.publish("curseforge",
                    {.title = "ByHand",
                     .files = {{.name = "hand-2.jar", .bytes = newer, .version = "2", .manual_only = true}},
                     .id = by_hand.id});
    const auto updates = content_updates(launcher, "a", {}).updates;
    REQUIRE(updates.size() == 1);
    CHECK(updates[0].key == "curseforge:" + by_hand.id);
    REQUIRE(updates[0].blocked.size() == 1);
    CHECK(update().at(0).starts_with("ByHand: modpack error: hand-2.jar can only be downloaded by hand, from "));
    write("somewhere/download", newer);
    CHECK(update_content(launcher, "a", {}, {{updates[0].blocked[0].filename, game / "somewhere/download"}}, {})
              .updated == Rows{"ByHand"});
    CHECK(files().at("mods/hand-2.jar") == newer);

    server.serve("/curseforge/mods", {.status = 403});
    const ContentUpdates unknown = content_updates(launcher, "a", {});
    CHECK(unknown.updates.empty());
    REQUIRE(unknown.failed.size() == 2);
    CHECK_FALSE(unknown.failed[0].code.empty());  // the page has words for it
}

TEST_CASE("a file that the player put there goes to the trash when a project brings one of its name") {
    Installs in(true);
    in.publish("Changed", {{.name = "changed.jar"}});
    in.write("mods/changed.jar", "by the player");
    CHECK(in.install("Changed") == "");
    CHECK(in.files() == Files{{"mods/changed.jar", "changed.jar"}});
    const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash/files";
    CHECK(base::read_file(trash / "changed.jar") == "by the player");
}

TEST_CASE_FIXTURE(Installs, "where there is no trash, it stays beside the project's, switched off") {
    if (folder.path().parent_path() != "/dev/shm") return;  // which has none
    publish("Changed", {{.name = "changed.jar"}});
    write("mods/changed.jar", "by the player");
    CHECK(install("Changed") == "");
    CHECK(files() == Files{{"mods/changed.jar", "changed.jar"}, {"mods/changed.jar.disabled", "by the player"}});
}

TEST_CASE("what the player put in place of a project's file is never lost") {
    for (const bool on_disk : {true, false}) {
        Installs in(on_disk);
        const bool has_trash = in.folder.path().parent_path() != "/dev/shm";
        for (const char* name : {"Renamed", "Same", "SameOff", "Unknown", "Removed", "Untouched"}) {
            in.publish(name, {{.name = std::string(name) + ".jar"}});
            CHECK(in.install(name) == "");
            if (name != std::string("Untouched")) in.write("mods/" + std::string(name) + ".jar", "by the player");
        }
        set_content_enabled(in.launcher, "a", "mods/SameOff.jar", false);
        std::vector<UserItem> own = in.own();
        std::ranges::find(own, "Unknown", &UserItem::name)->hash.clear();  // as in older records
        in.record_own(own);
        in.publish("Build", {{.name = "Build.jar"}});
        CHECK(in.install("Build") == "");
        set_content_enabled(in.launcher, "a", "mods/Build.jar", false);
        in.write("mods/Build.jar", "by the player");  // stays on, the project's off
        in.publish("Build", {{.name = "Build-2.jar"}});
        in.publish("Renamed", {{.name = "Renamed-2.jar"}});
        in.publish("Untouched", {{.name = "Untouched-2.jar"}});
        for (const char* name : {"Same", "SameOff", "Unknown"})
            in.publish(name, {{.name = std::string(name) + ".jar", .bytes = "newer"}});
        CHECK(in.update().size() == 6);
        remove_content(in.launcher, "a", "mods/Removed.jar");

        Files files = {{"mods/Renamed-2.jar", "Renamed-2.jar"},    {"mods/Same.jar", "newer"},
                       {"mods/SameOff.jar.disabled", "newer"},     {"mods/Unknown.jar", "newer"},
                       {"mods/Build.jar", "by the player"},        {"mods/Build-2.jar.disabled", "Build-2.jar"},
                       {"mods/Untouched-2.jar", "Untouched-2.jar"}};
        const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash/files";
        if (has_trash) {
            for (const char* name : {"Renamed.jar", "Same.jar", "SameOff.jar.disabled", "Unknown.jar", "Removed.jar"})
                CHECK(base::read_file(trash / name) == "by the player");
            CHECK(!fs::exists(trash / "Untouched.jar"));
        } else {
            for (const char* name : {"Renamed.jar", "Same.jar", "SameOff (2).jar", "Unknown.jar"})
                files["mods/" + std::string(name) + ".disabled"] = "by the player";
        }
        CHECK(in.files() == files);
    }
}

TEST_CASE_FIXTURE(Installs, "a build under the name of the pack's switched-off mod stays beside both") {
    publish("Lamps", {{.name = "lamps.jar"}});
    record_pack({{.name = "Lamps", .filename = "lamps.jar", .path = "mods/lamps.jar", .modrinth_id = "Lamps"}});
    write("mods/lamps.jar.disabled", "pack's");
    write("mods/lamps.jar", "by the player");
    CHECK(install("Lamps") == "");
    CHECK(files() == Files{{"mods/lamps.jar", "lamps.jar"},
                           {"mods/lamps.jar.disabled", "pack's"},
                           {"mods/lamps (2).jar.disabled", "by the player"}});
}

TEST_CASE_FIXTURE(Installs, "a file never takes the place of another project's") {
    publish("Lamps", {{.name = "core.jar", .bytes = "lamps"}});
    publish("Doors", {{.name = "core.jar", .bytes = "doors"}});
    publish("House", {{.name = "house.jar", .dependencies = {"Doors"}}});
    install("Lamps");
    const std::string refusal =
        "modpack error: core.jar is already the file of Lamps; remove that first to install Doors";
    CHECK(install("Doors") == refusal);
    CHECK(install("House") == refusal);
    CHECK(files() == Files{{"mods/core.jar", "lamps"}});

    // The other provider's version of the same does.
    const auto lamps = publish("Lamps", {{.name = "core.jar", .bytes = "lamps, too"}}, "curseforge");
    CHECK(install(lamps.id, {}, "mod", "curseforge") == "");
    CHECK(files() == Files{{"mods/core.jar", "lamps, too"}});
    CHECK(own().size() == 1);
}

TEST_CASE_FIXTURE(Installs, "what is required may be there from the other provider") {
    const auto lamps = publish("Lamps", {{.name = "l.jar"}}, "curseforge");
    const auto doors = publish("Doors", {{.name = "d.jar"}}, "curseforge");
    record_pack({{.name = "d.jar",  // all that some packs say
                  .filename = "d.jar",
                  .path = "mods/d.jar",
                  .source = "curseforge",
                  .curseforge_id = std::stoll(doors.id)}});
    install(lamps.id, {}, "mod", "curseforge");
    for (const char* name : {"Lamps", "Doors", "Other"}) publish(name);
    publish("House", {{.name = "house.jar", .dependencies = {"Lamps", "Doors", "Other"}}});
    CHECK(install("House") == "Other");
}

TEST_CASE_FIXTURE(Installs, "a mod that is there under another name is not there twice") {
    const std::string jar = testing::make_zip({{"fabric.mod.json", R"({"id": "lamps"})"}});
    publish("BetterLamps", {{.name = "better.jar", .bytes = jar}});
    publish("House", {{.name = "house.jar", .dependencies = {"BetterLamps"}}});
    record_pack({{.name = "Lamps", .filename = "lamps.jar", .path = "mods/lamps.jar"}});
    write("mods/lamps.jar", jar);
    CHECK(install("House") == "");
    CHECK(files() == Files{{"mods/lamps.jar", jar}, {"mods/house.jar", "house.jar"}});

    const auto lock = [&](bool locked) {
        launcher.instances.change("a", [&](Instance& instance) { instance.modpack_locked = locked; });
    };
    lock(true);
    CHECK(install("BetterLamps") == "modpack error: Unlock the modpack to change a modpack mod's version");
    lock(false);
    CHECK(install("BetterLamps") == "");
    CHECK(files() ==
          Files{{"mods/lamps.jar.disabled", jar}, {"mods/better.jar", jar}, {"mods/house.jar", "house.jar"}});
}

TEST_CASE_FIXTURE(Installs, "each type has its place, and the result tells all") {
    const auto pack = content.publish("curseforge", {.title = "Soft Grass",
                                                     .type = "resourcepack",
                                                     .files = {{.name = "grass.zip", .loaders = {}}},
                                                     .description = "Softer."});
    const InstallResult got =
        install_content(launcher, "a", {pack.id, "resourcepack", "curseforge", pack.files[0].version_id}, {});
    CHECK(json::to_text(got.item) ==
          R"({"name":"Soft Grass","filename":"grass.zip","path":"resourcepacks/grass.zip","side":"client",)"
          R"("category":"resourcepacks","enabled":true,"managed":false,"source":"curseforge","project_id":")" +
              pack.id + R"(","version_id":")" + pack.files[0].version_id + R"(","version":")" + *got.item.version +
              R"(","title":"Soft Grass","description":"Softer.","icon_url":")" + *got.item.icon_url + "\"}");
    CHECK(list() == Rows{"+resourcepacks/grass.zip"});

    publish("Old", {{.name = "old.jar", .game_versions = {"1.7.10"}}});
    CHECK(install("Old", {}, "shader") == "modpack error: No shader version for Minecraft 1.20.1");
    CHECK(install("Old", "none").starts_with("modpack error: "));
    CHECK_THROWS_AS(install_content(launcher, "gone", {"Old", "mod", "modrinth"}, {}), InstanceNotFound);
    CHECK(!fs::exists(launcher.paths.instance_dir("gone")));
    publish("Sly", {{.name = "../../sly.jar"}});
    CHECK(install("Sly") == "modpack error: the provider sent an unsafe file name");
}

TEST_CASE_FIXTURE(Installs, "updates take what is newer and change nothing else") {
    for (const char* name : {"On", "Off", "Same", "Current", "Broken", "Other"}) {
        publish(name, {{.name = std::string(name) + (name == std::string("Same") ? ".jar" : "-1.jar")}});
        CHECK(install(name) == "");
    }
    write("mods/dropped.jar");
    for (const char* name : {"mods/Off-1.jar", "mods/Same.jar"}) set_content_enabled(launcher, "a", name, false);
    CHECK(update().empty());

    for (const char* name : {"On", "Off", "Broken", "Other"}) publish(name, {{.name = std::string(name) + "-2.jar"}});
    publish("Same", {{.name = "Same.jar", .bytes = "newer"}});
    const auto broken = publish("Broken", {{.name = "Broken-3.jar"}});
    server.serve(broken.files[0].url.substr(server.url().size()), {.body = "something else"});
    CHECK(update(std::set<std::string>{}).empty());
    CHECK(update(std::set<std::string>{"modrinth:On", "modrinth:Off", "modrinth:Same", "curseforge:Other"}) ==
          Rows{"On", "Off", "Same"});
    CHECK(files() == Files{{"mods/On-2.jar", "On-2.jar"},
                           {"mods/Off-2.jar.disabled", "Off-2.jar"},
                           {"mods/Same.jar.disabled", "newer"},
                           {"mods/Current-1.jar", "Current-1.jar"},
                           {"mods/Broken-1.jar", "Broken-1.jar"},
                           {"mods/Other-1.jar", "Other-1.jar"},
                           {"mods/dropped.jar", ""}});
    const std::string corrupt = "Broken: modpack error: Downloaded file failed hash verification";
    CHECK(update() == Rows{"Other", corrupt});
    CHECK(files()["mods/Broken-1.jar"] == "Broken-1.jar");
    CHECK(own().size() == 6);

    server.serve("/modrinth/version_files/update", {.status = 403});
    const Rows failed = update();
    CHECK(failed.size() == 6);
    CHECK(failed.at(0).ends_with(": modpack error: network error: versions -> 403 Forbidden"));
}

TEST_CASE_FIXTURE(Installs, "an update comes with what the newer version requires, or not at all") {
    publish("Gone", {{.name = "gone.jar", .game_versions = {"1.7.10"}}});
    for (const char* name : {"Lamps", "Lights", "Doors"}) {
        publish(name);
        install(name);
    }
    publish("Library");
    for (const char* name : {"Lamps", "Lights"})
        publish(name, {{.name = std::string(name) + "-2.jar", .dependencies = {"Library"}}});
    publish("Doors", {{.name = "Doors-2.jar", .dependencies = {"Gone"}}});
    CHECK(update() == Rows{"Lamps", "Lights",
                           "Doors: modpack error: Gone is required and could not be installed: "
                           "No mod version for Minecraft 1.20.1 / fabric"});
    CHECK(list() == Rows{"+mods/Doors-1.jar", "+mods/Lamps-2.jar", "+mods/Library-1.jar", "+mods/Lights-2.jar"});
}

TEST_CASE_FIXTURE(Installs, "what the instance has no need of holds up neither an installation nor an update") {
    publish("ForgeLibrary", {{.name = "forge-library.jar", .loaders = {"forge"}}});
    publish("Old Library", {{.name = "old-library-1.jar", .game_versions = {"1.20"}}});
    const auto by_hand = publish("ByHand", {{.name = "by-hand-2.jar", .manual_only = true}}, "curseforge");
    write("mods/old-library-1.jar", "by the player");
    write("mods/renamed.jar", testing::make_zip({{"fabric.mod.json", R"({"id": "by_hand"})"}}));
    const Files players = files();

    const ContentFile needs_both{
        .name = "Lamps-2.jar", .loaders = {"fabric", "forge"}, .dependencies = {"ForgeLibrary", "Old Library"}};
    publish("Lamps");
    const auto doors = publish("Doors", {}, "curseforge");
    CHECK(install("Lamps") == "");
    CHECK(install(doors.id, {}, "mod", "curseforge") == "");
    publish("Lamps", {needs_both});
    content.publish(
        "curseforge",
        {.title = "Doors", .files = {{.name = "Doors-2.jar", .dependencies = {by_hand.id}}}, .id = doors.id});
    for (const ContentUpdate& newer : content_updates(launcher, "a", {}).updates) CHECK(newer.blocked.empty());
    CHECK(update() == Rows{"Lamps", "Doors"});
    CHECK(files().size() == players.size() + 2);
    for (const auto& [path, bytes] : players) CHECK(files().at(path) == bytes);

    remove_content(launcher, "a", "mods/Lamps-2.jar");
    CHECK(install("Lamps") == "");
    CHECK(files().size() == players.size() + 2);
}

TEST_CASE_FIXTURE(Installs, "a library comes in its version for the instance's loader") {
    const auto library = publish("Library", {{.name = "library-fabric.jar"},
                                             {.name = "library-quilt.jar", .loaders = {"quilt"}},
                                             {.name = "library-forge.jar", .loaders = {"forge"}}});
    const std::string for_forge = "Library@" + library.files[2].version_id;
    publish("Lamps", {{.name = "lamps.jar", .loaders = {"fabric", "forge"}, .dependencies = {for_forge}}});
    CHECK(install("Lamps") == "Library");
    CHECK(files().contains("mods/library-fabric.jar"));

    // These loaders play the mods of others, which need their libraries all the same.
    const struct {
        LoaderKind kind;
        std::string name, other;
    } cases[] = {{LoaderKind::quilt, "quilt", "fabric"}, {LoaderKind::neo_forge, "neoforge", "forge"}};
    for (const auto& [kind, name, other] : cases) {
        launcher.instances.change("a", [&](Instance& instance) { instance.loader = kind; });
        publish("For-" + other, {{.name = other + ".jar", .loaders = {other}}});
        publish("On-" + name, {{.name = name + ".jar", .loaders = {name}, .dependencies = {"For-" + other}}});
        CHECK(install("On-" + name).ends_with("No mod version for Minecraft 1.20.1 / " + name));
    }
}

TEST_CASE_FIXTURE(Installs, "a look for updates asks about many mods at once") {
    for (const char* name : {"Lamps", "Lights", "Doors", "Bells"}) {
        const auto mod = publish(name, {}, "curseforge");
        CHECK(install(mod.id, {}, "mod", "curseforge") == "");
        content.publish("curseforge", {.title = name, .files = {{.name = std::string(name) + "-2.jar"}}, .id = mod.id});
    }
    fs::remove_all(launcher.paths.curseforge_cache_dir());
    const std::size_t before = server.requests("/curseforge/mods/files").size();
    CHECK(content_updates(launcher, "a", {}).updates.size() == 4);
    CHECK(server.requests("/curseforge/mods/files").size() - before <= 2);  // what is newest, and what is installed
}

TEST_CASE_FIXTURE(Installs, "mods are named that have no version for the instance's game") {
    for (const char* name : {"Lamps", "Doors"}) {
        publish(name);
        install(name);
    }
    publish("Grass", {{.name = "grass.zip"}});
    install("Grass", {}, "resourcepack");
    launcher.instances.change("a", [](Instance& instance) { instance.minecraft_version = "26.2"; });
    publish("Doors", {{.name = "Doors-2.jar", .game_versions = {"26.2"}}});
    CHECK(content_updates(launcher, "a", {}).unavailable == Rows{"Lamps"});
    const UpdateResult result = update_content(launcher, "a", {}, {}, {});
    CHECK(result.updated == Rows{"Doors"});
    CHECK(result.unavailable == Rows{"Lamps"});
}

TEST_CASE_FIXTURE(Installs, "what is removed during its update does not come back") {
    publish("Lamps");
    install("Lamps");
    publish("Library");
    const auto newer = publish("Lamps", {{.name = "lamps-2.jar", .dependencies = {"Library"}}});
    server.answer(newer.files[0].url.substr(server.url().size()), [&](const testing::Request&) {
        remove_content(launcher, "a", "mods/Lamps-1.jar");
        return testing::Reply{.body = "lamps-2.jar"};
    });
    CHECK(update().empty());
    CHECK(files().empty());
    CHECK(own().empty());
}

TEST_CASE_FIXTURE(Installs, "a mod of the pack in other versions and back") {
    const auto lamps = publish("Lamps", {{.name = "lamps-a.jar"}, {.name = "lamps-b.jar"}, {.name = "lamps-c.jar"}});
    const std::string a = lamps.files[0].version_id, b = lamps.files[1].version_id;
    testing::PackwizPack pack(server);
    const auto publish_pack = [&](const std::string& letter) {
        pack.metafiles.clear();
        pack.add_mod("Lamps", "lamps-" + letter + ".jar", "pack's " + letter,
                     "[update.modrinth]\nmod-id = \"Lamps\"\nversion = \"" + letter + "\"");
        pack.publish(letter);
    };
    const auto sync = [&] { sync_modpack(launcher, "a", SyncMode::update, [](const auto&) {}, {}); };
    launcher.instances.change("a", [&](Instance& i) { i.pack = PackwizPack{.url = pack.url()}; });
    publish_pack("a");
    sync();
    CHECK(list() == Rows{"+mods/lamps-a.jar pack"});

    CHECK(install("Lamps", b) == "");
    CHECK(list() == Rows{"-mods/lamps-a.jar pack", "+mods/lamps-b.jar"});
    CHECK(install("Lamps", a) == "");
    CHECK(list() == Rows{"-mods/lamps-a.jar pack", "+mods/lamps-a.jar"});
    CHECK(files() == Files{{"mods/lamps-a.jar", "lamps-a.jar"}, {"mods/lamps-a.jar.disabled", "pack's a"}});
    CHECK(own().size() == 1);

    set_modpack_locked(launcher, "a", true);
    CHECK(files() == Files{{"mods/lamps-a.jar", "pack's a"}});
    CHECK(list() == Rows{"+mods/lamps-a.jar pack"});
    CHECK(own().empty());
    for (const auto& version : {std::optional<std::string>(), std::optional(b)})
        CHECK(install("Lamps", version) == "modpack error: Unlock the modpack to change a modpack mod's version");

    // What is not the pack's comes and goes as ever.
    publish("Doors", {{.name = "doors-1.jar", .dependencies = {"Lamps"}}});
    CHECK(install("Doors") == "");
    publish("Doors", {{.name = "doors-2.jar"}});
    CHECK(update() == Rows{"Doors"});
    set_content_enabled(launcher, "a", "mods/doors-2.jar", false);
    CHECK(list() == Rows{"-mods/doors-2.jar", "+mods/lamps-a.jar pack"});
    remove_content(launcher, "a", "mods/doors-2.jar");
    CHECK(files() == Files{{"mods/lamps-a.jar", "pack's a"}});

    // The pack goes on, locked or not; the player's version stays the active one.
    for (const bool locked : {true, false}) {
        CAPTURE(locked);
        set_modpack_locked(launcher, "a", locked);
        if (!locked) CHECK(install("Lamps", a) == "");
        publish_pack(locked ? "b" : "c");
        sync();
        CHECK(list() ==
              (locked ? Rows{"+mods/lamps-b.jar pack"} : Rows{"-mods/lamps-c.jar pack", "+mods/lamps-a.jar"}));
        CHECK(files().size() == (locked ? 1 : 2));
    }
    set_modpack_locked(launcher, "a", true);
    CHECK(files() == Files{{"mods/lamps-c.jar", "pack's c"}});

    // The pack comes to the very version that the player has, who then goes on.
    set_modpack_locked(launcher, "a", false);
    CHECK(install("Lamps", b) == "");
    publish_pack("b");
    sync();
    CHECK(list() == Rows{"-mods/lamps-b.jar pack", "+mods/lamps-b.jar"});
    CHECK(update() == Rows{"Lamps"});
    CHECK(list() == Rows{"-mods/lamps-b.jar pack", "+mods/lamps-c.jar"});
    CHECK(files().size() == 2);
}
