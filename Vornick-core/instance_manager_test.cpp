/*
 * Runs InstanceManager on real folders and checks both what it answers and what is on disk
 * afterwards. Each case has a Store with a data folder of its own, so cases share nothing. What
 * the manager would not write itself, such as a broken record or a world without an instance, is
 * put there by hand. Failures of the disk are played out in a second process of this same program,
 * started by remove_from_disk, after which the case goes on with the folder it left.
 */
#include "Vornick-core/instance_manager.h"

#include "Vornick-core/error.h"
#include "base/file.h"
#include "base/process.h"
#include "testing/wait.h"

#include <doctest/doctest.h>

#include <cstdlib>

using namespace Vornick_core;

namespace {

// Fixed answers for InUse: idle lets a removal go ahead, busy has to stop it.
bool idle(const std::string&) { return false; }
bool busy(const std::string&) { return true; }

// The order of the members matters: `paths` is made from `folder` and `instances` from `paths`. A
// case may give another `folder`, and the other two follow it.
struct Store {
    base::PrivateFolder folder{fs::temp_directory_path()};
    Paths paths{folder.path()};
    InstanceManager instances{paths};

    Instance add(const std::string& name) {
        Instance instance;
        instance.name = name;
        instance.created_at = base::now();
        return instances.add(instance);
    }
    // Goes past the manager, so the text need not be a valid record, and one that is there is
    // replaced.
    void write(const std::string& id, const std::string& text) {
        base::create_folders(paths.instance_dir(id));
        base::replace_file(paths.instance_config(id), text);
    }
};

// Keeps the order of the listing, so that comparing the result checks the sorting too.
std::vector<std::string> names(const InstanceManager::Listing& listing) {
    std::vector<std::string> out;
    for (const Instance& instance : listing.instances) out.push_back(instance.name);
    return out;
}

// What a page would send: members that the text names are changed, and null empties an optional
// one.
json::Changes<Instance> changes(const std::string& text) { return json::from_text<json::Changes<Instance>>(text); }

}  // namespace

TEST_CASE("instances are listed for display") {
    Store store;
    CHECK(store.instances.list().instances.empty());
    for (const char* name : {"Über", "gamma", "Beta", "alpha", "zeta", "omega"}) store.add(name);
    store.instances.change("zeta", [](Instance& i) { i.pinned = true; });
    store.instances.change("omega", [](Instance& i) { i.featured = true; });
    // Neither this file nor the empty folder below has a record, so neither may turn up in the
    // list.
    base::replace_file(store.paths.instances_dir() / "file", "");
    fs::create_directory(store.paths.instances_dir() / "empty");
    // The featured one leads, then the pinned one. The rest go by lower-case name, which puts
    // "Beta" between "alpha" and "gamma"; "Über" comes last, as its first byte is above those of
    // plain letters.
    CHECK(names(store.instances.list()) == std::vector<std::string>{"omega", "zeta", "alpha", "Beta", "gamma", "Über"});
}

TEST_CASE("an unreadable record hides only itself and keeps its id") {
    Store store;
    store.add("Good");
    // JSON that breaks off after its first character.
    store.write("bad", "{");
    const auto listing = store.instances.list();
    CHECK(names(listing) == std::vector<std::string>{"Good"});
    REQUIRE(listing.unreadable.size() == 1);
    const std::string start = "failed to (de)serialize " + store.paths.instance_config("bad").string() + ": ";
    CHECK(listing.unreadable[0].starts_with(start));

    // The id "bad" is still held by the folder, though the list has no instance for it.
    CHECK(store.add("Bad").id == "bad-2");
    CHECK_THROWS_AS(store.instances.get("bad"), SerializationError);
    // An update has to read the record before it writes, so it fails and, as the next check shows,
    // leaves the file as it was.
    CHECK_THROWS_AS(store.instances.update("bad", changes(R"({"name":"Mine"})")), SerializationError);
    CHECK(base::read_file(store.paths.instance_config("bad")) == "{");
}

TEST_CASE("ids and names are made unique") {
    Store store;
    // All go into one store in this order, so later ids depend on earlier ones: "my_cool__pack"
    // would be "my-cool-pack" too and gets "-2". In "stra-e-2" the 2 is part of the name, and ß
    // has become one dash. The last two names leave nothing to make an id of.
    struct {
        const char* name;
        const char* id;
    } cases[] = {
        {" My Cool Pack! ", "my-cool-pack"},
        {"my_cool__pack", "my-cool-pack-2"},
        {"Straße 2", "stra-e-2"},
        {"!!!", "instance"},
        {"", "instance-2"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.name);
        CHECK(store.add(c.name).id == c.id);
    }
    // 300 letters are cut to the 64 an id may take from a name.
    CHECK(store.add(std::string(300, 'x')).id == std::string(64, 'x'));
    store.add("Pack");
    store.add("Pack (2)");
    // Both "Pack" and "Pack (2)" are taken, so 3 is the first free number.
    CHECK(store.add("Pack").name == "Pack (3)");
    // Differs from "Pack" by case, which is enough for a name. Its id is not free, though: "pack",
    // "pack-2" and "pack-3" belong to the three above.
    CHECK(store.add("pack").name == "pack");
    // Unlike add, create looks for no other id but refuses one that is taken.
    CHECK_THROWS_WITH_AS(store.instances.create(store.instances.get("pack")),
                         "an instance with id 'pack' already exists", InstanceExists);
}

TEST_CASE("a new instance leaves alone what has its name already, and is undone without it") {
    // Once on a disk with a trash and once on one without, where undo has to leave the files in
    // place.
    for (const bool has_trash : {true, false}) {
        CAPTURE(has_trash);
        const fs::path in_memory = "/dev/shm";  // has no trash
        if (!has_trash && !fs::exists(in_memory)) continue;
        Store store{.folder = base::PrivateFolder(has_trash ? fs::temp_directory_path() : in_memory)};
        const auto put_world = [&](const std::string& id) {
            const fs::path file = store.paths.instance_saves_dir(id) / "World/level.dat";
            base::create_folders(file.parent_path());
            base::replace_file(file, "played");
            return file;
        };
        // A folder with a world but no record: it holds the id "undone" and must come through
        // untouched.
        const fs::path others = put_world("undone");
        // The first is named "Undone", since no instance has that name, but gets the id
        // "undone-2". The second is named "Undone (2)", whose id would be "undone-2" as well, so
        // it becomes "undone-2-2".
        const std::string empty = store.add("Undone").id, filled = store.add("Undone").id;
        CHECK(empty == "undone-2");

        // Empty folders are not somebody's work, so this one is removed altogether.
        base::create_folders(store.paths.instance_saves_dir(empty));
        store.instances.undo(empty);
        CHECK_FALSE(fs::exists(store.paths.instance_dir(empty)));

        const fs::path copied_in = put_world(filled);
        // As if the installation had stopped halfway; undo has to clear the mark before the folder
        // goes to the trash.
        store.instances.change(filled, [](Instance& i) { i.installing = true; });
        store.instances.undo(filled);
        const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash/files" / filled;
        const fs::path now = has_trash ? trash : store.paths.instance_dir(filled);
        // The world's place within the instance stays the same, wherever the instance is now.
        CHECK(base::read_file(now / copied_in.lexically_relative(store.paths.instance_dir(filled))) == "played");
        CHECK(base::read_file(now / "instance.json").find("\"installing\": true") == std::string::npos);
        CHECK(fs::exists(copied_in) != has_trash);
        CHECK(base::read_file(others) == "played");
        if (has_trash) continue;

        // Where the trash was asked for and there is none, the call fails and does not delete
        // instead.
        CHECK_THROWS_AS(store.instances.uninstall_game(filled, idle, base::Removal::to_trash), base::Error);
        CHECK(fs::exists(copied_in));
    }
}

TEST_CASE("a custom instance") {
    Store store;
    // A name of blanks is trimmed to nothing and replaced by loader and version.
    const Instance first = store.instances.create_custom("  ", "1.20.1", LoaderKind::quilt, StableLoader{});
    CHECK(first.name == "Quilt 1.20.1");
    CHECK(first.id == "quilt-1-20-1");
    CHECK(first.icon == "builtin:box");
    CHECK_FALSE(first.modpack_locked);
    // Saving a record makes the game folder beside it.
    CHECK(fs::is_directory(store.paths.instance_game_dir(first.id)));
    CHECK(store.instances.get(first.id) == first);
    const Instance second = store.instances.create_custom("", "1.20.1", LoaderKind::quilt, StableLoader{});
    CHECK(second.name == "Quilt 1.20.1 (2)");
    // This 2 comes from the name "Quilt 1.20.1 (2)"; the id made of it was free.
    CHECK(second.id == "quilt-1-20-1-2");
}

TEST_CASE("the page changes what it names, as far as it may, and nothing else") {
    Store store;
    // The page's copy, which is out of date once the next statement has run.
    const std::string old = json::to_text(store.add("Old"));
    const Instance now = store.instances.change("old", [](Instance& i) {
        i.playtime_seconds = 60;
        i.last_played = base::now();
        i.pack = ModrinthPack{"p", "v"};
        i.share = PackShare{.repo_name = "r"};
        i.modpack_locked = false;
        i.minecraft_version = "1.21.4";
        i.max_memory_mb = 1024;
    });
    // Three members are named: two get values, and null clears the memory limit. What changed
    // since the page read its copy must stay.
    store.instances.update("old", changes(R"({"name":"New","notes":"n","max_memory_mb":null})"));
    Instance expected = now;
    expected.name = "New";
    expected.notes = "n";
    expected.max_memory_mb.reset();
    CHECK(store.instances.get("old") == expected);

    // A locked pack was updated meanwhile.
    expected = store.instances.change("old", [](Instance& i) { i.modpack_locked = true; });
    // Sends back the whole old record. The pack is locked now, so its Minecraft version stays, and
    // the old playtime does not replace the 60 seconds.
    store.instances.update("old", changes(old));
    CHECK(store.instances.get("old").minecraft_version == expected.minecraft_version);
    CHECK(store.instances.get("old").playtime_seconds == 60);
}

TEST_CASE("an id that is no plain name reaches no folder") {
    Store store;
    store.add("Minecraft");  // lies where the game folder of the id "" would
    // One of these would lead to a real instance by a detour, and the last two mean something in
    // Windows paths. They are refused as unknown ids, also by create, which needs no existing one.
    for (const char* id : {"", ".", "..", "../instances/minecraft", "a\\b", "c:"}) {
        CAPTURE(id);
        const std::string error = "instance '" + std::string(id) + "' was not found";
        Instance instance;
        instance.id = id;
        CHECK_THROWS_WITH_AS(store.instances.get(id), error.c_str(), InstanceNotFound);
        CHECK_THROWS_AS(store.instances.update(id, changes("{}")), InstanceNotFound);
        CHECK_THROWS_AS(store.instances.create(instance), InstanceNotFound);
        CHECK_THROWS_AS(store.instances.remove(id, idle), InstanceNotFound);
        CHECK_THROWS_AS(store.instances.uninstall_game(id, idle), InstanceNotFound);
        CHECK_THROWS_AS(store.instances.import_branding(id, "icon", "x.png"), InstanceNotFound);
    }
    CHECK(names(store.instances.list()) == std::vector<std::string>{"Minecraft"});
}

TEST_CASE("a copied folder is an instance of its own") {
    Store store;
    store.add("Original");
    // The copied record still says "original"; the folder's name has to win.
    fs::copy(store.paths.instance_dir("original"), store.paths.instance_dir("copy"), fs::copy_options::recursive);
    CHECK(store.instances.get("copy").id == "copy");
    store.instances.remove("copy", idle);
    // Had the copy kept the recorded id, this could have been the one removed.
    CHECK(store.instances.get("original").id == "original");
}

TEST_CASE("removing an instance") {
    Store store;
    store.add("Pack");
    const fs::path outside = store.folder.path() / "outside";
    base::replace_file(outside, "kept");
    // Deleting must take the link away and not what it points to.
    fs::create_symlink(outside, store.paths.instance_game_dir("pack") / "link");

    CHECK_THROWS_AS(store.instances.remove("pack", busy), InstanceInUse);
    CHECK_THROWS_AS(store.instances.uninstall_game("pack", busy), InstanceInUse);
    store.instances.change("pack", [](Instance& i) { i.featured = true; });
    CHECK_THROWS_WITH(store.instances.remove("pack", idle), "modpack error: Featured packs can't be deleted");
    store.instances.change("pack", [](Instance& i) { i.featured = false; });
    // The refused calls above must not have removed part of the folder.
    CHECK(fs::exists(store.paths.instance_game_dir("pack") / "link"));

    store.instances.remove("pack", idle);
    CHECK_FALSE(fs::exists(store.paths.instance_dir("pack")));
    // remove returns before the files are deleted, so the end of that has to be waited for.
    testing::wait_until([&] { return fs::is_empty(store.paths.removed_dir()); });
    CHECK(base::read_file(outside) == "kept");
    CHECK_THROWS_AS(store.instances.remove("pack", idle), InstanceNotFound);
    // change must fail at reading; if it saved, it would bring the folder back, which the next
    // check rules out.
    CHECK_THROWS_AS(store.instances.change("pack", [](Instance&) {}), InstanceNotFound);
    CHECK_FALSE(fs::exists(store.paths.instance_dir("pack")));
}

// Skipped in a normal run. remove_from_disk starts it by name, with -ns to lift the skip and the
// data folder in REMOVE_IN.
TEST_CASE("removes an instance for another test, on a disk that refuses" * doctest::skip()) {
    InstanceManager(Paths(std::getenv("REMOVE_IN"))).remove("pack", idle);
    // Ends the process at once, without waiting for work in the background, as if the launcher had
    // quit right after the removal. The code 0 tells the parent that remove returned and did not
    // throw.
    std::_Exit(0);
}

// Runs the case above in a new process with a library loaded that makes the disk fail. `fault` is
// the error, and `at` tells when it strikes: "1" at the move into the folder for removed
// instances, "2" after it. Whatever fails, the instance must be gone afterwards.
static void remove_from_disk(const Store& store, const char* fault, const char* at) {
    const base::Finished removal = base::run({{"/proc/self/exe", "-ns", "-tc=removes an instance for another test*"},
                                              {},
                                              {{"REMOVE_IN", store.folder.path()},
                                               {"LD_PRELOAD", DISK_FAULTS},
                                               {"ASAN_OPTIONS", "verify_asan_link_order=0"},
                                               {"DISK_FAULT", fault},
                                               {"DISK_FAULT_AT", at},
                                               {"DISK_FAULT_IN", store.paths.removed_dir() / ""}}});
    CHECK_MESSAGE(removal.code == 0, removal.out);
    CHECK_THROWS_AS(store.instances.get("pack"), InstanceNotFound);
}

TEST_CASE("an instance is gone as soon as it is taken away, and its files go later") {
    Store store;
    store.add("Pack");
    remove_from_disk(store, "EACCES", "2");  // after the folder has moved there
    // Proves that files were left over; otherwise the next step would have nothing to do.
    CHECK_FALSE(fs::is_empty(store.paths.removed_dir()));
    store.instances.finish_removals();  // at the next start
    CHECK(fs::is_empty(store.paths.removed_dir()));
}

TEST_CASE("an instance can be deleted where a full disk has no room to move it") {
    Store store;
    store.add("Pack");
    // The move itself fails here, so the folder has to be deleted without it. The checks are in
    // the function.
    remove_from_disk(store, "ENOSPC", "1");
}

TEST_CASE("uninstalling a game keeps the instance") {
    Store store;
    const Instance instance = store.add("Pack");
    base::replace_file(store.paths.modpack_manifest("pack"), "{}");
    base::replace_file(store.paths.user_content("pack"), "{}");
    // Belongs to the instance and not to the installed pack, so it must outlast the game.
    base::replace_file(store.paths.export_configs("pack"), "[]");
    store.instances.uninstall_game("pack", idle);
    CHECK(store.instances.get("pack") == instance);
    CHECK_FALSE(fs::exists(store.paths.instance_game_dir("pack")));
    CHECK_FALSE(fs::exists(store.paths.modpack_manifest("pack")));
    CHECK_FALSE(fs::exists(store.paths.user_content("pack")));
    CHECK(fs::exists(store.paths.export_configs("pack")));
}

TEST_CASE("an imported image takes the place of the last one of its kind") {
    Store store;
    store.add("Pack");
    const fs::path branding = store.paths.instance_branding_dir("pack");
    base::create_folders(branding);
    // One image of the kind to be replaced, one whose name merely begins like it, and one of
    // another kind.
    for (const char* name : {"icon.png", "iconic.png", "logo-1.png"}) base::replace_file(branding / name, "");
    const fs::path picked = store.folder.path() / "my.picture.JPEG";
    // The first three bytes are those of a JPEG. The file's name has a second dot and capitals, of
    // which the copy keeps a lower-case extension.
    base::replace_file(picked, "\xff\xd8\xff jpeg");

    const fs::path first = store.instances.import_branding("pack", "icon", picked);
    CHECK(first.extension() == ".jpeg");
    CHECK_FALSE(fs::exists(branding / "icon.png"));
    CHECK(fs::exists(branding / "iconic.png"));
    CHECK(fs::exists(branding / "logo-1.png"));

    // The source is the very file to be replaced, so it must be copied before the last one is
    // deleted.
    const fs::path again = store.instances.import_branding("pack", "icon", first);  // picks the current one
    CHECK(base::read_file(again) == "\xff\xd8\xff jpeg");
    CHECK_FALSE(fs::exists(first));

    // Its folder may be copied, also with a record that has whole paths.
    store.instances.change("pack", [&](Instance& i) { i.icon = again.string(); });
    // Callers get whole paths, while the record, checked below, holds none that leads through the
    // data folder.
    CHECK(store.instances.get("pack").icon == again.string());
    const std::string recorded = base::read_file(store.paths.instance_config("pack"));
    CHECK(recorded.find(store.folder.path().string()) == std::string::npos);
    fs::copy(store.paths.instance_dir("pack"), store.paths.instance_dir("copy"), fs::copy_options::recursive);
    const std::string copied = (store.paths.instance_branding_dir("copy") / again.filename()).string();
    CHECK(store.instances.get("copy").icon == copied);
    // Puts a whole path into the original's folder where the record had the 9 characters
    // "branding/". Even so, the copy has to find its own picture.
    store.write("copy", std::string(recorded).replace(recorded.find("branding/"), 9, branding.string() + '/'));
    CHECK(store.instances.get("copy").icon == copied);
    // A web address, a built-in picture and a path outside the instance are not its own files and
    // must come back unchanged, even with "branding/" in them.
    for (const char* other : {"https://example.org/branding/icon.png", "builtin:box", "/pictures/icon.png"}) {
        store.instances.change("pack", [&](Instance& i) { i.banner = other; });
        CHECK(store.instances.get("pack").banner == other);
    }

    CHECK_THROWS_AS(store.instances.import_branding("pack", "icon", store.folder.path() / "missing.tiff"), IoError);
    base::replace_file(picked, "<svg xmlns='http://www.w3.org/2000/svg'/>");  // which could hold up the page for good
    CHECK_THROWS_AS(store.instances.import_branding("pack", "icon", picked), ModpackError);
    // Both failed imports must have left the current picture in place.
    CHECK(fs::exists(again));
    CHECK_THROWS_WITH(store.instances.import_branding("pack", "Icon", picked),
                      "modpack error: unknown branding kind 'Icon'");
}
