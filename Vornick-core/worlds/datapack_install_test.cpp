#include "Vornick-core/worlds/datapack_install.h"

#include "Vornick-core/error.h"
#include "Vornick-core/worlds/datapacks.h"
#include "base/services.h"
#include "testing/content_services.h"

#include <doctest/doctest.h>

using namespace Vornick_core;
using namespace Vornick_core::saves;

namespace {

struct World {
    base::PrivateFolder folder;
    Launcher launcher{folder.path()};
    testing::StandIn server;
    testing::ContentServices content{server};
    // Saved while the members are built, before the constructor's body puts the server's addresses
    // in place. The destructor restores it for the tests that follow.
    const std::string services = base::services_document();

    // In memory, if there is any, nothing has a trash.
    explicit World(bool on_disk = true)
        : folder(!on_disk && fs::exists("/dev/shm") ? "/dev/shm" : fs::temp_directory_path()) {
        base::use_services(server.services());
        launcher.instances.create({.id = "i", .minecraft_version = "1.20.1"});
        base::create_folders(launcher.paths.instance_saves_dir("i") / "w");
    }
    ~World() { base::use_services(services); }

    // Gives the file's name or the error's message, so that one comparison covers both. Exceptions
    // of other types pass through and fail the test.
    std::string install(const std::string& source, const std::string& project,
                        const std::optional<std::string>& version = {}) {
        try {
            return install_datapack(launcher, "i", "w", source, project, version);
        } catch (const CoreError& error) { return error.what(); }
    }
    // One string for the whole list, such as "sky-2.zip=Sky 5|" for version 5. A datapack too many
    // or a former one left behind shows up in the same comparison.
    std::string installed() const {
        std::string names;
        for (const DatapackInfo& one :
             list_datapacks(launcher.paths.instance_saves_dir("i"), launcher.paths.datapacks_index("i"), "w"))
            names += one.filename + "=" + one.title.value_or("") + " " + one.version_id.value_or("") + "|";
        return names;
    }
};

}  // namespace

TEST_CASE("a datapack is installed, and replaced by its other versions") {
    World world;
    // Both providers use the same world, which is why the round ends by removing the datapack.
    for (const std::string source : {"modrinth", "curseforge"}) {
        CAPTURE(source);
        const auto sky = world.content.publish(source, {.title = "Sky",
                                                        .type = "datapack",
                                                        .files = {{.name = "sky-1.zip", .loaders = {"datapack"}},
                                                                  {.name = "sky-2.zip", .loaders = {"datapack"}}}});
        const std::string newest = sky.files[1].version_id;
        // No version is named, so the newer of the two files is expected.
        CHECK(world.install(source, sky.id) == "sky-2.zip");
        CHECK(world.installed() == "sky-2.zip=Sky " + newest + "|");

        const fs::path saves = world.launcher.paths.instance_saves_dir("i");
        // Switched off, the file has another name on the disk. The next install must still find it
        // and remove it, or the list would show two.
        set_datapack_enabled(saves, "w", "sky-2.zip", false);
        // An older version asked for by its id replaces the newer one: the choice counts, not the
        // age.
        CHECK(world.install(source, sky.id, sky.files[0].version_id) == "sky-1.zip");
        CHECK(world.installed() == "sky-1.zip=Sky " + sky.files[0].version_id + "|");
        remove_datapack(saves, "w", "sky-1.zip", world.launcher.paths.datapacks_index("i"));
    }
}

TEST_CASE("the player's own datapack of the same name goes to the trash") {
    World world;
    const auto caves = world.content.publish(
        "modrinth", {.title = "Caves", .type = "datapack", .files = {{.name = "caves.zip", .loaders = {"datapack"}}}});
    const fs::path own = datapacks_dir(world.launcher.paths.instance_saves_dir("i"), "w") / "caves.zip";
    base::create_folders(own.parent_path());
    base::replace_file(own, "own");
    // The first round moves the player's file to the trash. The second finds the file of the
    // first, which is recorded and unchanged, and must replace it without a second copy in the
    // trash.
    for (int i = 0; i < 2; ++i) CHECK(world.install("modrinth", caves.id) == "caves.zip");
    const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash/files";
    // This needs a trash without a caves.zip from before, as a further one would get a number in
    // its name.
    CHECK(base::read_file(trash / "caves.zip") == "own");
    CHECK_FALSE(fs::exists(trash / "caves.2.zip"));
}

TEST_CASE("what the player made of a provider's datapack is never lost") {
    // The same story with a trash and without one, since an edited file ends up in a different
    // place.
    for (const bool on_disk : {true, false}) {
        World world(on_disk);
        // Asked of the folder itself, not of `on_disk`: where /dev/shm does not exist, the second
        // round is on the disk too and has a trash.
        const bool has_trash = world.folder.path().parent_path() != "/dev/shm";
        const fs::path datapacks = datapacks_dir(world.launcher.paths.instance_saves_dir("i"), "w");
        // The title serves as the id, so publishing the same name again changes the project
        // instead of adding another.
        const auto publish = [&](const std::string& name, const std::string& file, const std::string& bytes) {
            world.content.publish("modrinth", {.title = name,
                                               .type = "datapack",
                                               .files = {{.name = file, .bytes = bytes, .loaders = {"datapack"}}},
                                               .id = name});
        };
        for (const std::string name : {"updated", "replaced", "removed", "untouched"}) {
            publish(name, name + ".zip", "1");
            CHECK(world.install("modrinth", name) == name + ".zip");
            // Now three of the files differ from what was recorded at the install, and just
            // "untouched" could be fetched again as it is.
            if (name != "untouched") base::replace_file(datapacks / (name + ".zip"), "edited");
        }
        // These two get a file with a new name, so the former file is dealt with after the new one
        // is in place. "replaced" keeps its name, so its edited file must step aside before the
        // new one is committed.
        for (const std::string name : {"updated", "untouched"}) publish(name, name + "-2.zip", "2");
        for (const std::string name : {"updated", "replaced", "untouched"}) world.install("modrinth", name);
        remove_datapack(world.launcher.paths.instance_saves_dir("i"), "w", "removed.zip",
                        world.launcher.paths.datapacks_index("i"));

        std::map<std::string, std::string> files,
            expected = {{"updated-2.zip", "2"}, {"replaced.zip", "1"}, {"untouched-2.zip", "2"}};
        const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash/files";
        if (has_trash) {
            for (const char* name : {"updated.zip", "replaced.zip", "removed.zip"})
                CHECK(base::read_file(trash / name) == "edited");
            // An unchanged file is deleted, not moved: it can be fetched again and would just fill
            // the trash.
            CHECK_FALSE(fs::exists(trash / "untouched.zip"));
        } else {  // where the page asks before it removes
            // Without a trash the edited file stays beside the new one under a name that switches
            // it off. When the former files are cleared up, it is met again and must stay.
            for (const char* name : {"updated.zip.disabled", "replaced.zip.disabled"}) expected[name] = "edited";
        }
        for (const auto& file : fs::directory_iterator(datapacks))
            files[file.path().filename()] = base::read_file(file.path());
        // Compares the whole folder, so a file left over fails the test as well as one that is
        // missing.
        CHECK(files == expected);
    }
}

TEST_CASE("a datapack for a world that is gone makes no new one") {
    World world;
    const auto sky = world.content.publish(
        "modrinth", {.title = "Sky", .type = "datapack", .files = {{.name = "sky.zip", .loaders = {"datapack"}}}});
    const fs::path saves = world.launcher.paths.instance_saves_dir("i");
    // This removes just an empty folder, which "w" still is, as nothing has been installed.
    fs::remove(saves / "w");
    CHECK(world.install("modrinth", sky.id) == "modpack error: world not found");
    // Installing makes the folders it needs, so a check that came too late would leave a new "w"
    // here.
    CHECK(fs::is_empty(saves));
}

TEST_CASE("a datapack that does not fit or is not what it should be leaves the world alone") {
    World world;
    // The file is for 1.16.5 and the instance has 1.20.1, so the provider's list comes back empty.
    const auto old = world.content.publish(
        "modrinth", {.title = "Old",
                     .type = "datapack",
                     .files = {{.name = "old.zip", .game_versions = {"1.16.5"}, .loaders = {"datapack"}}}});
    // The name has no slash and would stay in its folder, but the check for names refuses the two
    // dots all the same.
    const auto evil = world.content.publish(
        "modrinth", {.title = "Evil", .type = "datapack", .files = {{.name = "a..b.zip", .loaders = {"datapack"}}}});
    const auto changed = world.content.publish(
        "modrinth",
        {.title = "Changed", .type = "datapack", .files = {{.name = "changed.zip", .loaders = {"datapack"}}}});
    const auto by_hand = world.content.publish(
        "curseforge", {.title = "By hand",
                       .type = "datapack",
                       .files = {{.name = "hand.zip", .loaders = {"datapack"}, .manual_only = true}}});
    CHECK(world.install("curseforge", by_hand.id) == "modpack error: hand.zip can only be downloaded by hand, from " +
                                                         base::service("curseforge-web") + "/projects/" + by_hand.id +
                                                         "/files/" + by_hand.files[0].version_id);
    CHECK(world.install("modrinth", old.id) == "modpack error: No datapack version for Minecraft 1.20.1");
    CHECK(world.install("modrinth", evil.id) == "modpack error: invalid datapack name");
    const std::string url = changed.files[0].url;
    world.server.serve(url.substr(url.find('/', 8)), {.body = "other bytes"});
    CHECK(world.install("modrinth", changed.id) == "modpack error: Downloaded file failed hash verification");
    // After four refused installs the list must be empty: neither a file nor an entry was left.
    CHECK(world.installed() == "");
}
