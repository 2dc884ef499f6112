#include "Vornick-core/export/pack_choice.h"

#include "Vornick-core/export/export.h"
#include "Vornick-core/export/export_fixture.h"

#include <doctest/doctest.h>
#include <fmt/ranges.h>

using namespace Vornick_core;

namespace {

struct Choices : Exports {
    // What a usual pack has and, with "?", what it would ask about.
    std::string pack(ExportSelection selection) {
        const Offer offer = offered_files(launcher, "a", selection);
        const PackChoice choice = offer.choice(selection);
        std::set<std::string> out;
        for (const OfferedFile& file : offer.files)
            if (const PackPart part = choice.part(file); part != PackPart::left_out)
                out.insert(file.found.path + (part == PackPart::in_doubt ? "?" : ""));
        return fmt::format("{}", fmt::join(out, " "));
    }
    std::string pack() { return pack(default_selection(launcher, "a")); }

    void leave_out(const std::string& name) {
        ExportSelection selection = default_selection(launcher, "a");
        std::erase(selection.mods, name);
        selection.known_mods.push_back(name);
        const ExportConfig saved = save_export_config(launcher, "a", {.id = "share", .selection = selection});
        forget_export_config(launcher, "a", saved.id);  // which changes nothing
    }
    // What a selection becomes when somebody ticks and unticks some of what it takes.
    ExportSelection changed(const ExportSelection& shown, std::vector<std::string> ticked,
                            std::vector<std::string> unticked) {
        return change_setup(launcher, "a", {.selection = shown}, {std::move(ticked), std::move(unticked)})
            .setup.selection;
    }
    void rename(const std::string& from, const std::string& to) { fs::rename(game("a") / from, game("a") / to); }
    void forget_mod(const std::string& path) {
        change_record<UserContent>(launcher.paths.user_content("a"), [&](UserContent& own) {
            std::erase_if(own.items, [&](const UserItem& item) { return item.path == path; });
        });
    }
};

}  // namespace

TEST_CASE_FIXTURE(Choices, "what was left out stays private under any name") {
    write("a", "scripts/open.zs", "open to all");
    const auto replace = [&](const std::string& path, const std::string& now, const std::string& text) {
        fs::remove(game("a") / path);
        forget_mod(path);
        write("a", now, text);
    };
    struct {
        const char *before, *after, *expected;
        bool is_provided = false;
    } cases[] = {
        {"shaderpacks/ComplementaryReimagined_r5.2.1.zip", "shaderpacks/ComplementaryReimagined_r5.2.2.zip",
         "scripts/open.zs"},
        {"mods/kit1.2.jar", "mods/kit1.3.jar", "scripts/open.zs"},
        {"mods/entity_features_fabric_1.20.1-1.2.jar", "mods/entity_features_1.20.1-fabric-2.0.jar", "scripts/open.zs",
         true},
        {"mods/lamps.jar", "mods/own-build.jar", "mods/own-build.jar? scripts/open.zs", true},
        {"scripts/private.zs", "scripts/other.zs", "scripts/open.zs scripts/other.zs?"},
    };
    for (const auto& [before, after, expected, is_provided] : cases) {
        CAPTURE(after);
        if (is_provided) install_mod("modrinth", fs::path(before).filename());
        else write("a", before, std::string("private ") + before);
        leave_out(before);
        CHECK(pack() == "scripts/open.zs");
        replace(before, after, std::string("new ") + after);
        CHECK(pack() == expected);
        write("a", "scripts/z.zs", "later");
        CHECK(pack() == expected + std::string(" scripts/z.zs"));  // nobody asks about that
        fs::remove(game("a") / "scripts/z.zs");
        fs::remove(game("a") / after);
        pack();
    }
}

TEST_CASE_FIXTURE(Choices, "a private file stays so wherever it goes, and its copies, too") {
    write("a", "scripts/open.zs", "open to all");
    write("a", "scripts/private.zs", "private");
    write("a", "mods/own.jar", "my own");
    leave_out("scripts/private.zs");
    leave_out("mods/own.jar");
    rename("scripts/private.zs", "scripts/a.zs");
    CHECK(pack() == "scripts/open.zs");
    write("a", "scripts/a.zs", "private and edited");
    CHECK(pack() == "scripts/open.zs");
    rename("scripts/a.zs", "scripts/b.zs");
    fs::copy_file(game("a") / "scripts/b.zs", game("a") / "scripts/copy.zs");
    rename("mods/own.jar", "mods/own.jar.disabled");
    CHECK(pack() == "scripts/open.zs");
    write("a", "mods/own.jar", "another build");
    CHECK(pack() == "scripts/open.zs");
    ExportSelection theirs = default_selection(launcher, "a");
    theirs.files.push_back("mods/own-1.2.jar");  // another mod, which is not here
    CHECK(pack(theirs) == "scripts/open.zs");
    const auto by_name = [&] { return pack(export_configs(launcher.paths, "a").at(0).selection); };
    save_export_config(launcher, "a", {.selection = {.files = {"scripts/open.zs"}}});
    CHECK(by_name() == "scripts/open.zs");
    write("a", "scripts/b.zs", "private and edited again");
    write("a", "scripts/open.zs", "private and edited again");  // over a file that is in the pack
    CHECK(pack() == "scripts/open.zs?");
    CHECK(by_name() == "");
    const PackRequest read_before{.instance_id = "a", .selection = {.files = {"scripts/open.zs"}}, .with_doubts = true};
    CHECK(content_of(read_before).in_doubt == std::vector<std::string>{"scripts/open.zs"});
}

TEST_CASE_FIXTURE(Choices, "a private file stays so under a name that was chosen before") {
    write("a", "scripts/open.zs", "open to all");
    write("a", "scripts/private.zs", "private");
    leave_out("scripts/private.zs");
    const ExportSelection chosen{.files = {"scripts/open.zs", "scripts/gone.zs"}};
    CHECK(pack(chosen) == "scripts/open.zs");
    rename("scripts/private.zs", "scripts/gone.zs");
    CHECK(pack(chosen) == "scripts/open.zs");

    write("a", "kubejs/open.js", "open to all, too");
    const auto shared = change_saved_setup(launcher, "a", "share", {.unticked = {"scripts/open.zs", "scripts"}});
    write("a", "scripts/new.zs", "in a folder that was left out");
    CHECK(pack(shared.setup.selection) == "kubejs/open.js");
    rename("scripts/new.zs", "kubejs/open.js");
    CHECK(pack(shared.setup.selection) == "kubejs/open.js?");
}

TEST_CASE_FIXTURE(Choices, "what belongs to private files is asked about") {
    for (const char* path : {"scripts/open/a.zs", "scripts/mine/a.zs", "scripts/mine/b.zs", "resourcepacks/mine.zip",
                             "shaderpacks/mine_r1.zip"})
        write("a", path, path);
    const std::string open = "scripts/open/a.zs";
    for (const char* path :
         {"scripts/mine/a.zs", "scripts/mine/b.zs", "resourcepacks/mine.zip", "shaderpacks/mine_r1.zip"})
        leave_out(path);
    CHECK(pack() == open);
    const std::pair<const char*, bool> cases[] = {
        {"scripts/mine/c.zs", true},  // all in that folder was left out
        {"scripts/mine/deep/c.zs", true},
        {"scripts/open/c.zs", false},
        {"resourcepacks/mine/textures/lamp.png", true},  // unpacked
        {"resourcepacks/other/textures/lamp.png", false},
        {"shaderpacks/mine_r1.zip.txt", true},  // its settings, by the game
    };
    for (const auto& [path, is_asked] : cases) {
        CAPTURE(path);
        write("a", path, std::string("new ") + path);
        const std::string now = pack();
        CHECK(now.find(path) != now.npos);
        CHECK((now.find(path + std::string("?")) != now.npos) == is_asked);
        fs::remove(game("a") / path);
        pack();
    }
}

TEST_CASE_FIXTURE(Choices, "a choice holds for what there will be, and other choices do not change it") {
    ExportSelection nothing_there = default_selection(launcher, "a");
    const std::string lamps = install_mod("modrinth", "lamps.jar");
    write("a", "kubejs/a.js", "new");
    CHECK(pack(nothing_there) == "kubejs/a.js mods/lamps.jar");

    const std::string shared = save_export_config(launcher, "a", {.name = "all", .selection = nothing_there}).id;
    write("a", "kubejs/b.js", "more");
    nothing_there.known_mods = {lamps, "kubejs/b.js"};
    save_export_config(launcher, "a", {.name = "for a server", .selection = nothing_there});
    const auto saved = export_configs(launcher.paths, "a");
    CHECK(pack(saved.at(0).selection) == "kubejs/a.js kubejs/b.js mods/lamps.jar");
    CHECK(pack(saved.at(1).selection) == "kubejs/a.js");
}

TEST_CASE_FIXTURE(Choices, "a choice is what was ticked and unticked, and keeps what nobody spoke of") {
    const std::string lamps = install_mod("modrinth", "lamps.jar"), maps = install_mod("modrinth", "maps.jar");
    for (const char* path : {"scripts/a.zs", "scripts/b.zs", "config/a.toml", "config/b.toml"}) write("a", path, path);
    const ExportSelection shown{.mods = {lamps, "mods/far.jar"},
                                .files = {"scripts/", "mods", "kubejs", "config/far.toml"},
                                .known_mods = {lamps, maps}};
    using Names = std::vector<std::string>;
    const auto choose = [&](const Names& ticked, const Names& unticked) {
        const ExportSelection now = changed(shown, ticked, unticked);
        return fmt::format("{} | {} | {}", fmt::join(now.mods, " "), fmt::join(now.files, " "),
                           fmt::join(now.known_mods, " "));
    };
    const std::string mods = "mods/lamps.jar mods/far.jar", far = "mods kubejs config/far.toml",
                      known = "mods/lamps.jar mods/maps.jar";
    CHECK(choose({}, {}) == mods + " | scripts " + far + " | " + known);
    CHECK(choose({maps, "config/a.toml"}, {"scripts/b.zs"}) ==
          mods + " mods/maps.jar | scripts " + far + " mods/maps.jar config/a.toml | " + known + " scripts/b.zs");
    CHECK(choose({}, {lamps, "mods/far.jar", "scripts", "scripts/a.zs", "scripts/b.zs"}) ==
          " | " + far + " | " + known + " scripts/a.zs scripts/b.zs");

    write("a", "kubejs/new.js", "came while somebody unticked the empty folder");
    CHECK(pack(changed(shown, {}, {"kubejs"})) == "mods/lamps.jar scripts/a.zs scripts/b.zs");
    leave_out("scripts/b.zs");
    fs::remove(game("a") / "scripts/b.zs");
    write("a", "scripts/c.zs", "it may be the private one");
    const std::string others = "kubejs/new.js mods/lamps.jar scripts/a.zs scripts/c.zs";
    CHECK(pack(changed(shown, {}, {})) == others + "?");  // asked about, although ticked
    CHECK(pack(changed(shown, {"scripts/c.zs"}, {})) == others);
}

TEST_CASE_FIXTURE(Choices, "what a player changes of the shared setup is changed on record, and nothing else is") {
    const std::string lamps = install_mod("modrinth", "lamps.jar"), maps = install_mod("modrinth", "maps.jar");
    write("a", "scripts/a.zs", "a");
    write("a", "config/a.toml", "a");
    const std::string usual = pack();
    // It came with somebody else's pack.
    store_export_config(launcher.paths, "a", {.id = "export-1", .selection = {.files = {"logs"}}, .sign = true});
    const auto change = [&](const SetupChanges& changes) {
        return change_saved_setup(launcher, "a", "share", changes).setup;
    };
    const ExportConfig first = change({});
    CHECK(first.name == "My Pack (shared)");
    CHECK_FALSE(first.sign);
    CHECK(pack(first.selection) == usual);
    CHECK(export_configs(launcher.paths, "a").size() == 1);

    // As from lists that are older than the changes before.
    change({.unticked = {lamps}});
    change({.ticked = {"config/a.toml"}, .optional = {{{maps, {.description = "for travellers"}}}}});
    change({.unticked = {"scripts/a.zs", "scripts"}, .sign = true});
    change({.ticked = {lamps}});
    const ExportConfig saved = export_configs(launcher.paths, "a").at(1);
    CHECK(pack(saved.selection) == "config/a.toml mods/lamps.jar mods/maps.jar");
    CHECK(saved.selection.optional.at(maps).description == "for travellers");
    CHECK(saved.sign);
    CHECK(change({}) == saved);
}

TEST_CASE_FIXTURE(Choices, "what is ticked again stays in the pack under its next names, too") {
    write("a", "mods/kit1.2.jar", "one");
    const auto choose = [&](const std::vector<std::string>& ticked, const std::vector<std::string>& unticked) {
        change_saved_setup(launcher, "a", "share", {ticked, unticked});
    };
    const auto shared = [&] { return pack(export_configs(launcher.paths, "a").at(0).selection); };
    choose({}, {"mods/kit1.2.jar"});
    rename("mods/kit1.2.jar", "mods/kit1.3.jar");
    CHECK(shared() == "");
    choose({"mods/kit1.3.jar"}, {});
    CHECK(shared() == "mods/kit1.3.jar");
    rename("mods/kit1.3.jar", "mods/kit1.4.jar");
    CHECK(shared() == "mods/kit1.4.jar");
}

TEST_CASE_FIXTURE(Choices, "what is unticked stays out of the pack, whatever it was or will be called") {
    const auto choose = [&](const std::vector<std::string>& ticked, const std::vector<std::string>& unticked) {
        change_saved_setup(launcher, "a", "share", {ticked, unticked});
    };
    const auto shared = [&] { return pack(configured_export(launcher, "a", "share").request.selection); };
    for (const auto& [first, second] :
         {std::pair("mods/kit1.2.jar", "mods/kit1.3.jar"), {"kubejs/a.js", "kubejs/b.js"}}) {
        CAPTURE(first);
        write("a", first, std::string("one of ") + first);
        choose({}, {first});
        choose({first}, {});
        rename(first, second);
        SUBCASE("unticked under its next name") {
            CHECK(shared() == second);
            choose({}, {second});
        }
        SUBCASE("unticked while it gets its next name") { choose({}, {first}); }
        CHECK(shared() == "");
        rename(second, first);
        for (const ExportNode& folder : export_tree(launcher, "a", "share").files)
            CHECK(folder.part == PackPart::left_out);
        CHECK(shared() == "");
    }
}

TEST_CASE_FIXTURE(Choices, "what lies deep in a chosen folder stays private after its setup is gone") {
    write("a", "config/deep/er/token.toml", "private");
    write("a", "config/deep/er/open.toml", "open to all");
    ExportSelection settings;
    settings.files = {"config"};
    settings.known_mods = {"config/deep/er/token.toml"};
    forget_export_config(launcher, "a", save_export_config(launcher, "a", {.id = "share", .selection = settings}).id);
    rename("config/deep/er/token.toml", "config/other.toml");
    settings.known_mods.clear();
    CHECK(pack(settings) == "config/deep/er/open.toml");
}

TEST_CASE_FIXTURE(Choices, "without a record of what is private, the setups tell, and else it is asked about") {
    const std::string lamps = install_mod("modrinth", "lamps.jar");
    write("a", "scripts/open.zs", "open to all");
    write("a", "scripts/private.zs", "private");
    const fs::path record = launcher.paths.known_files("a");
    const ExportSelection before{.mods = {lamps}, .files = {"scripts/open.zs"}, .known_mods = {lamps}};
    // As older launchers left it. What came with somebody's pack is no word of the player's.
    for (const auto& [id, expected] : {std::pair("share", ""), {"export-1", " scripts/private.zs?"}}) {
        fs::remove(record);
        store_export_config(launcher.paths, "a", {.id = id, .selection = before});
        forget_export_config(launcher, "a", id);
        CHECK(pack() == std::string("mods/lamps.jar scripts/open.zs") + expected);
    }

    base::replace_file(record, "{");
    CHECK(pack() == "mods/lamps.jar? scripts/open.zs? scripts/private.zs?");
    ExportSelection selection = default_selection(launcher, "a");
    selection.known_mods.push_back("mods/lamps-1.0.jar");  // left out, and gone; nobody knows whether it was this one
    CHECK(pack(selection) == "mods/lamps.jar? scripts/open.zs? scripts/private.zs?");
}
