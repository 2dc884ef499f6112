/*
 * Tests that a player's choice lasts from one version of a pack to the next, and that undecided
 * parts follow the pack. Two of the cases call `among` and `choose_flavors` directly, with records
 * made by hand. The others go through `Friend`: a test lists the mods of a version, calls
 * `update`, compares the files in the mods folder, and does the same for the next version.
 * `update` puts the recorded choice back into the options and empties the list of mods, so each
 * version has to be listed in full.
 */
#include "packwiz/sync/parts.h"

#include "base/names.h"
#include "packwiz/sync/sync_fixture.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <random>

using namespace packwiz;
using Ids = std::vector<std::string>;

namespace {

// A player whose launcher keeps what each synchronisation made of their choice.
struct Friend : SyncFixture {
    // The text of unsup.toml for the next update. While it is empty, `update` serves none.
    std::string flavors;
    int version = 0;

    // The file name also serves as the content, so files with different names have different
    // bytes.
    void mod(const std::string& name, const std::string& filename, const std::string& more = "") {
        pack.add_mod(name, filename, filename, more);
    }
    // The mods that are there after an update.
    Ids update() {
        pack.publish(std::to_string(++version));
        if (!flavors.empty()) server.serve("/pack/unsup.toml", {.body = flavors});
        const Manifest installed = sync();
        // What was recorded becomes the choice for the next synchronisation. Without recorded
        // choices the optional parts in the options stay as the test set them.
        if (options.unsup) options.flavors = {installed.flavors.begin(), installed.flavors.end()};
        else if (const Ids wanted = installed.wanted_parts(); installed.choices)
            options.optional.metafiles.emplace(wanted.begin(), wanted.end());
        Ids mods;
        for (const auto& [path, text] : tree(game / "mods")) mods.push_back(path);
        // Runs with the choice that the first synchronisation recorded. The list of mods was taken
        // before, so it shows the result of the first run alone.
        sync();
        CHECK(server.requests().size() == (options.unsup ? 3 : 2));  // nothing is left to do
        // A mod that the test does not add again is thereby gone from the next version.
        pack.metafiles.clear();
        return mods;
    }
    void forget_choices() {  // as an older launcher left its record
        // Goes through the file on disk, where the next synchronisation finds its record.
        Manifest record = Manifest::load(options.manifest_path);
        record.choices.reset();
        record.flavor_groups.clear();
        record.save(options.manifest_path);
    }
};

const std::string optional = "[option]\noptional = true\n", suggested = optional + "default = true\n";

}  // namespace

TEST_CASE("a choice finds its part in another version of the pack") {
    // Makes an optional part whose id is its path. Without a project it has no provider id, and
    // its name must do.
    const auto file = [](const std::string& path, const std::string& project = "") {
        ManagedMod mod{.path = path};
        if (!project.empty()) mod.modrinth_id = project;
        return Part{path, signs_of(mod), true};
    };
    // Both share one project, so the provider's id cannot tell them apart: the file names have to.
    const Part rain = file("mods/rain-1.0.jar", "RAIN"), extra = file("mods/rain-extra-1.0.jar", "RAIN");
    // Lists no mods, so nothing counts as installed and the outcome rests on the answers alone.
    Manifest last{.pack_version = "1"};
    last.choices = {{rain.id, rain.signs, true}, {extra.id, extra.signs, false}};
    // `wanted` is in the order of `parts`. The first case swaps the two files, so an answer
    // matched by position would fail. In the third, fog has no answer and is not suggested, so it
    // stays out.
    const struct {
        const char* about;
        std::vector<Part> parts;
        std::vector<bool> wanted;
    } cases[] = {
        {"new versions", {file("mods/rain-extra-2.0.jar", "RAIN"), file("mods/rain-2.0.jar", "RAIN")}, {false, true}},
        {"another name", {file("mods/weather.jar", "RAIN")}, {true}},
        {"a provider that cannot be asked", {file("mods/Rain_2.0.jar"), file("mods/fog.jar")}, {true, false}},
        {"only the declined one is left", {file("mods/rain-extra-2.0.jar", "RAIN")}, {false}},
    };
    for (const auto& c : cases) {
        CAPTURE(c.about);
        // The ids name just the part that was wanted before. They bring no news, and the recorded
        // answers are used as they are.
        CHECK(PartChoice{{{rain.id}}, {last, {}}}.among(c.parts).wanted == c.wanted);
    }
}

TEST_CASE("what nobody asked about comes as the pack suggests, and stays when it becomes optional") {
    // `chosen` is what the options hold before the first update: nothing where the player was
    // never asked, an empty set where they were asked and took none. That is why drum.jar, though
    // suggested, comes in the first case only.
    const struct {
        std::optional<std::set<std::string>> chosen;
        bool by_older_launcher;
        Ids first, second;
    } cases[] = {
        {{}, false, {"drum.jar", "gears-1.0.jar"}, {"drum.jar", "gears-1.1.jar", "lamps.jar"}},
        {std::set<std::string>(), false, {"gears-1.0.jar"}, {"gears-1.1.jar", "lamps.jar"}},
        // Nobody can tell what its player was asked: nothing goes, and nothing comes.
        {std::set<std::string>(), true, {"gears-1.0.jar"}, {"gears-1.1.jar"}},
    };
    for (const auto& c : cases) {
        Friend player;
        player.options.optional.metafiles = c.chosen;
        player.mod("gears-1-0", "gears-1.0.jar");
        player.mod("drum", "drum.jar", suggested);
        CHECK(player.update() == c.first);
        // Without recorded choices, a suggested part that is neither installed nor chosen counts
        // as declined. This keeps lamps.jar out in the third case, while the second gets it as
        // something new.
        if (c.by_older_launcher) player.forget_choices();
        // Gears was required and is now optional without being suggested, under a new metafile and
        // file name. It can stay only by being recognised as installed.
        player.mod("gears", "gears-1.1.jar", optional);
        player.mod("drum", "drum.jar", suggested);
        player.mod("lamps", "lamps.jar", suggested);
        // Neither suggested nor installed before, so it must not come in any of the cases.
        player.mod("flute", "flute.jar", optional);
        CHECK(player.update() == c.second);
    }
}

TEST_CASE("a flavour stays chosen under another id, and one that is gone makes way for the default") {
    // The two texts give the same files to flavours with different ids, so a choice can be
    // followed from one to the other by the files alone.
    const std::string files = "[metafile.bright]\nflavors = 'bright'\n[metafile.dim]\nflavors = 'dim'\n",
                      new_files = "[metafile.bright]\nflavors = 'new_bright'\n[metafile.dim]\nflavors = 'new_dim'\n",
                      none = "{id = 'none', name = 'None'}", bright = "{id = 'bright', name = 'Bright'}",
                      dim = "{id = 'dim', name = 'Dim'}";
    // Each choice is TOML as it stands: a table with an id and a name, or a quoted id.
    const auto group = [](const std::string& id, const Ids& choices) {
        std::string text = "[flavor_groups." + id + "]\nchoices = [";
        for (const std::string& choice : choices) text += choice + ",";
        return text + "]\n";
    };
    // `first` and `second` are the unsup.toml of two versions, and `mods` is what lies there after
    // the second. In "never asked" the default moves from bright to dim, yet bright stays because
    // it is installed. In "gone" the dim file is in no group any more, so the refusal of bright
    // that came with it is dropped and bright comes as the default.
    const struct {
        const char* about;
        std::set<std::string> chosen;
        std::string first, second;
        Ids mods;
    } cases[] = {
        {"another id",
         {"dim"},
         group("look", {none, bright, dim}) + files,
         group("look", {"{id = 'new_none', name = 'None'}", "{id = 'new_bright', name = 'Bright'}",
                        "{id = 'new_dim', name = 'Dim'}"}) +
             new_files,
         {"dim.jar"}},
        {"another id, name and group",
         {"dim"},
         group("look", {none, bright, dim}) + files,
         group("light", {"'new_none'", "'new_bright'", "'new_dim'"}) + new_files,
         {"dim.jar"}},
        {"none of the files, under another id and name",
         {"none"},
         group("look", {bright, none}) + files,
         group("look", {"'new_bright'", "'nothing'"}) + new_files,
         {}},
        {"none of the files, and everything has another id",
         {"none"},
         group("look", {bright, none}) + files,
         group("light", {"'new_bright'", "'nothing'"}) + new_files,
         {}},
        {"an id that was another group's",
         {"off", "on_2"},
         group("a", {"'off'", "'on'"}) + group("b", {"'off_2'", "'on_2'"}) +
             "[metafile.dim]\nflavors = 'on'\n[metafile.bright]\nflavors = 'on_2'\n",
         group("b", {"'off'", "'on'"}) + "[metafile.dim]\nflavors = 'other'\n[metafile.bright]\nflavors = 'on'\n",
         {"bright.jar"}},
        {"gone",
         {"dim"},
         group("look", {none, bright, dim}) + files,
         group("look", {bright, none}) + "[metafile.bright]\nflavors = 'bright'\n[metafile.dim]\nflavors = 'other'\n",
         {"bright.jar"}},
        {"gone with its group", {"dim"}, group("look", {bright, dim}) + files, files, {"dim.jar"}},
        {"never asked", {}, group("look", {bright, dim}) + files, group("look", {dim, bright}) + files, {"bright.jar"}},
        {"required before",
         {},
         "[metafile]\n",
         group("look", {none, bright}) + "[metafile.bright]\nflavors = 'bright'\n",
         {"bright.jar", "dim.jar"}},
    };
    for (const auto& c : cases) {
        CAPTURE(c.about);
        Friend player;
        player.options.unsup = true;
        player.options.flavors = c.chosen;
        Ids mods;
        // Both versions have the same two mods, so any difference between them comes from the
        // flavours.
        for (const std::string& flavors : {c.first, c.second}) {
            player.flavors = flavors;
            player.mod("bright", "bright.jar");
            player.mod("dim", "dim.jar");
            mods = player.update();
        }
        // Only the state after the second version is compared.
        CHECK(mods == c.mods);
    }
}

TEST_CASE("optional parts of a pack with flavours keep their choice when their metafiles are renamed") {
    // Runs once with the recorded answers and once without them, where the choice has to be read
    // from the endings "_on" and "_off" of the ids.
    for (const bool by_older_launcher : {false, true}) {
        Friend player;
        player.options.unsup = true;
        // The ids are made of the metafile's name and an ending. Fog is suggested by the pack, so
        // its absence below shows that "_off" was heeded.
        player.options.flavors = {"rain-1-0_on", "fog-1-0_off"};
        player.mod("rain-1-0", "rain-1.0.jar", optional);
        player.mod("fog-1-0", "fog-1.0.jar", suggested);
        player.mod("gears-1-0", "gears-1.0.jar");
        CHECK(player.update() == Ids{"gears-1.0.jar", "rain-1.0.jar"});
        if (by_older_launcher) player.forget_choices();
        // All three get a new metafile name and a new file name, and gears turns from required to
        // optional.
        player.mod("rain", "rain-1.1.jar", optional);
        player.mod("fog", "fog-1.1.jar", suggested);
        player.mod("gears", "gears-1.1.jar", optional);
        CHECK(player.update() == Ids{"gears-1.1.jar", "rain-1.1.jar"});
        // The ids are now those of the renamed metafiles. Gears stays installed but is not among
        // them, since nobody decided about it.
        CHECK(player.options.flavors == std::set<std::string>{"fog_off", "rain_on"});
    }
}

TEST_CASE("what the player never decided follows the pack, and stays when it becomes optional") {
    // For each version: not in the pack, required, or optional, on or off by default.
    const struct {
        // One letter a version: '-' not in the pack, 'r' required, 'o' optional, 'e' optional and
        // on by default. `installed` has a 1 where the mod is there afterwards. In "-oe" it gives
        // 001: being off by default was no refusal, so the mod comes once the pack suggests it. In
        // "r-o" it gives 100: the mod went with the second version, so nothing is installed that
        // could stay.
        std::string versions, installed;
    } cases[] = {
        {"-ooro", "00011"}, {"-eo", "011"}, {"-oe", "001"},   {"ro", "11"},
        {"r-o", "100"},     {"r-e", "101"}, {"-e-o", "0100"},
    };
    for (const bool unsup : {false, true})
        for (const auto& c : cases) {
            CAPTURE(c.versions);
            Friend player;
            player.options.unsup = unsup;
            // Asked, with nothing chosen. While no choices are recorded, this would decline an
            // optional part, but each row begins with '-' or 'r', so the first version has none.
            player.options.optional.metafiles.emplace();
            std::string installed;
            for (const char version : c.versions) {
                // The length so far is the number of the version, from 0. It changes the names of
                // both metafile and file each time, so the mod has to be recognised by what
                // remains of them.
                const std::string number = std::to_string(installed.size());
                if (version != '-')
                    player.mod("lamps-" + number, "lamps-" + number + ".jar",
                               version == 'r'   ? ""
                               : version == 'o' ? optional
                                                : suggested);
                player.mod("gears", "gears.jar");
                // Gears is in each version, so a second file in the folder can only be lamps.
                installed += player.update().size() > 1 ? '1' : '0';
            }
            CHECK(installed == c.installed);
        }
}

TEST_CASE("a mod without a provider stays when it is renamed just as it becomes optional") {
    // The id inside the archive, gear_box, appears neither in the title nor in the first file
    // name.
    const std::string jar = testing::make_zip({{"fabric.mod.json", R"({"id":"gear_box"})"}});
    // In the first case the title stays the same. In the second, title and file name both change,
    // and only the id inside the installed archive resembles the new file name.
    const struct {
        const char *title, *filename;
    } cases[] = {{"Wheels", "turning-2.0.jar"}, {"Something else", "gear-box-2.0.jar"}};
    for (const auto& c : cases) {
        CAPTURE(c.title);
        Friend player;
        player.options.optional.metafiles.emplace();
        player.pack.add_mod("Wheels", "machines-1.0.jar", jar);
        player.update();
        player.pack.add_mod(c.title, c.filename, jar, optional);
        // `update` emptied the list, so the first entry is the mod just added. Its key is its path
        // in the pack, and changing that keeps the metafile's old path from giving the match.
        auto metafile = player.pack.metafiles.extract(player.pack.metafiles.begin());
        metafile.key() = "mods/renamed.pw.toml";
        player.pack.metafiles.insert(std::move(metafile));
        CHECK(player.update() == Ids{c.filename});
    }
}

TEST_CASE("a flavour stays chosen, whatever the author renames, reorders, drops and brings back") {
    struct Group {
        std::vector<std::set<int>> choices;  // the files of each
        std::optional<std::size_t> chosen;
    };
    // Each seed sets the numbers for one run over eight versions. A failed check prints the seed
    // and the version, which are enough to find the step again.
    for (unsigned seed = 1; seed <= 100; ++seed) {
        std::mt19937 random(seed);
        const auto below = [&](std::size_t count) { return random() % count; };
        std::vector<Group> groups;
        Manifest last;
        std::set<std::string> chosen;
        for (int version = 1, files = 0; version <= 8; ++version) {
            // New groups come in pairs, in the first version and in about a quarter of the later
            // ones. Each has three files of its own: with `files` at 3 the choices are {}, {3},
            // {3, 4} and {5}. One has no files and one contains another, which are the cases that
            // are hardest to tell apart.
            if (version == 1 || below(4) == 0)
                for (int i = 0; i < 2; ++i, files += 3)
                    groups.push_back({{{}, {files}, {files, files + 1}, {files + 2}}, {}});
            std::ranges::shuffle(groups, random);
            unsup::Resolution pack;
            std::map<std::string, ManagedMod> mods;
            // Points into `groups`, which grows and is shuffled only before this, so the pointers
            // hold until the version is done.
            std::vector<Group*> offered;
            std::set<std::string> taken;
            // In about a third of the versions all ids and metafile names get the version as an
            // ending, so none of them equals one from before.
            const std::string ending = below(3) == 0 ? "-" + std::to_string(version) : "";
            for (Group& group : groups) {
                // A group that is left out keeps its `chosen`, so the check below also covers its
                // return in a later version.
                if (below(5) == 0) continue;  // not in this version
                offered.push_back(&group);
                unsup::FlavorGroup flavors{.id = "group" + std::to_string(offered.size()) + ending};
                for (const std::set<int>& choice : group.choices) {
                    // As the editor names them: all groups have a "None", numbered in their order.
                    const std::string name = "choice" + std::to_string(flavors.choices.size()) + ending;
                    const auto is_taken = [&](const std::string& id) { return taken.contains(id); };
                    // The groups share their names, and the second "choice0" gets a number. As the
                    // groups are shuffled, the same id may stand for another group's choice in the
                    // next version.
                    const std::string id =
                        base::first_free(name, is_taken, [&](const std::string& n) { return name + "_" + n; });
                    taken.insert(id);
                    flavors.choices.push_back({.id = id, .name = name});
                    for (const int file : choice) {
                        const std::string mod = "mod" + std::string(1, static_cast<char>('a' + file % 26)) +
                                                std::string(1, static_cast<char>('a' + file / 26));
                        const std::string metafile = "mods/" + mod + ending + ".pw.toml";
                        // Has neither a title nor a provider's id, so path and metafile are all
                        // there is to recognise it by.
                        mods[metafile] = {.path = "mods/" + mod + "-" + std::to_string(version) + ".jar",
                                          .metafile = metafile};
                        pack.flavors[metafile].push_back(id);
                    }
                }
                pack.groups.push_back(std::move(flavors));
            }
            ChosenFlavors now = choose_flavors(pack, mods, chosen, {last, {}});
            // For a group that the player has decided, exactly the chosen flavour must be selected
            // and no other. Groups still undecided are passed over.
            for (std::size_t i = 0; i < offered.size(); ++i)
                for (std::size_t j = 0; j < offered[i]->choices.size() && offered[i]->chosen; ++j) {
                    CAPTURE(seed);
                    CAPTURE(version);
                    CHECK(now.ids.contains(pack.groups[i].choices[j].id) == (j == offered[i]->chosen));
                }
            if (version == 1 || below(5) == 0) {  // the player looks at all that is on offer, and changes some
                chosen.clear();
                for (std::size_t i = 0; i < offered.size(); ++i) {
                    const auto& choices = pack.groups[i].choices;
                    std::size_t choice = below(choices.size());
                    // Half of the time the player keeps what is selected, by moving on from the
                    // random start to the selected flavour. The loop ends because a group always
                    // has one selected.
                    if (below(2) == 0)
                        while (!now.ids.contains(choices[choice].id)) choice = (choice + 1) % choices.size();
                    offered[i]->chosen = choice;
                    chosen.insert(choices[choice].id);
                }
                // Runs again with the same record but the new choice, so what is recorded below is
                // what the player has just decided.
                now = choose_flavors(pack, mods, chosen, {last, {}});
            }
            // Becomes the record of this version: the mods that the selected flavours keep, and
            // the decisions. It is replaced only after both calls above have read the old one.
            last = {.pack_version = std::to_string(version)};
            for (const auto& [metafile, mod] : mods)
                if (unsup::keep_metafile(pack.flavors[metafile], now.ids)) last.mods.push_back(mod);
            last.flavors = now.decided;
            last.flavor_groups = now.groups;
            last.choices = now.answers;
            // Equal to the recorded flavours, so the next version takes them as ids of the last
            // one and not as a new choice.
            chosen = {now.decided.begin(), now.decided.end()};
        }
    }
}
