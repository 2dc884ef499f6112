/*
 * Builds packs of instance "a" and checks which files they list, whose references these are, and
 * which loader, icon or error comes out. A case puts files in place, shapes a request and builds
 * the content from it. The test server answers for the providers, so lookups can be made to fail
 * or be counted. Order matters within a case, since later builds reuse what earlier ones looked
 * up.
 */
#include "Vornick-core/export/pack_content.h"

#include "Vornick-core/export/export_fixture.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

using Texts = std::vector<std::string>;

// "mods/a.jar modrinth", "config/b" for an embedded one.
Texts list(const PackContent& content) {
    // The source is a variant whose index picks the ending: 0 is a file that the pack carries, 1
    // and 2 are references. The order here must follow the order of the alternatives.
    constexpr const char* from[] = {"", " modrinth", " curseforge"};
    Texts out;
    for (const packwiz::PackItem& item : content.items) out.push_back(item.path + from[item.source.index()]);
    return out;
}

template <class Action>
std::string failure(Action action) {
    // An empty text means that nothing was thrown. Exceptions other than CoreError pass through
    // and fail the case.
    try {
        action();
    } catch (const CoreError& error) { return error.what(); }
    return "";
}

}  // namespace

TEST_CASE_FIXTURE(Exports, "a pack refers to files that are exactly their provider's, and carries all others") {
    install_mod("modrinth", "a.jar");
    write("a", install_mod("modrinth", "changed.jar"), "other");
    install_mod("curseforge", "c.jar");
    // With the last argument set, the file is carried in a packwiz pack and still a reference in a
    // CurseForge one, as the lists below show.
    install_mod("curseforge", "forbidden.jar", "mod", true);
    write("a", "mods/own.jar", "own");
    write("a", "config/a.txt", "text");
    install_mod("modrinth", "pack.zip", "resourcepack");
    const std::string off = install_mod("modrinth", "off.jar");
    fs::rename(game("a") / off, game("a") / (off + ".disabled"));

    const Texts own = {"mods/changed.jar", "mods/forbidden.jar", "mods/own.jar"};
    PackContent content = content_of(request());
    CHECK(list(content) == Texts{"mods/a.jar modrinth", "mods/c.jar curseforge", "mods/changed.jar",
                                 "mods/forbidden.jar", "mods/own.jar", "resourcepacks/pack.zip modrinth"});
    CHECK(embedded_content(content) == Texts{"The changed.jar", "The forbidden.jar", "own.jar"});
    CHECK(list(content_of(request(ExportFormat::modrinth)))[1] == "mods/c.jar");
    CHECK(list(content_of(request(ExportFormat::curseforge))) ==
          Texts{"mods/a.jar", "mods/c.jar curseforge", "mods/changed.jar", "mods/forbidden.jar curseforge",
                "mods/own.jar", "resourcepacks/pack.zip"});

    server.forget_requests();
    CHECK(list(content_of(request())) == list(content));
    CHECK(server.requests().empty());

    check_unchanged(content);
    // Both texts have three bytes, so a comparison of sizes alone would not notice the change.
    write("a", "mods/own.jar", "new");
    CHECK(failure([&] { check_unchanged(content); }) ==
          "modpack error: mods/own.jar changed while the pack was made. Close the game and try again");
}

TEST_CASE_FIXTURE(Exports, "a lookup that fails ends the build, and only an unknown version is embedded") {
    install_mod("modrinth", "known.jar");
    // This build looks up known.jar while the server still answers. Later builds need no answer
    // for it, so the failure below is about new.jar alone.
    content_of(request());
    install_mod("modrinth", "new.jar");
    server.serve("/modrinth/versions*", {.status = 500});
    const std::string error = failure([&] { content_of(request()); });
    CHECK(error.starts_with("modpack error: where The new.jar comes from could not be looked up: "));

    // An empty list is an answer, unlike status 500: no version matches, and the file is carried.
    // The answer is kept too, so the repeat asks nothing.
    server.serve("/modrinth/versions*", {.body = "[]"});
    const Texts expected = {"mods/known.jar modrinth", "mods/new.jar"};
    CHECK(list(content_of(request())) == expected);
    server.forget_requests();
    CHECK(list(content_of(request())) == expected);
    CHECK(server.requests().empty());
}

TEST_CASE_FIXTURE(Exports, "what was chosen of a mod holds for its next version, and new mods are included") {
    const std::string old = install_mod("modrinth", "fabric-lamps-0.5.8+mc1.20.1.jar"),
                      removed = install_mod("modrinth", "x-1.jar");
    Texts gone = {old}, known = {old, removed};
    // emplace_back() returns the new element, so each name goes into both lists. These mods are
    // known and not chosen, which means that they were left out.
    for (const char* unwanted : {"other-1.0.jar", "plain.jar", "numbered-1.0.jar"})
        known.push_back(gone.emplace_back(install_mod("modrinth", unwanted)));
    PackRequest saved = request();
    saved.unsup = true;
    saved.selection = {.mods = {old, removed}, .known_mods = known, .optional = {{old, {false, "!"}}}};
    fs::remove(game("a") / removed);
    // doctest runs the case once for each subcase, with the old files deleted or only switched
    // off. Both must give the same pack.
    bool stays = false;
    SUBCASE("in place of the old one") {}
    SUBCASE("beside the old one, which is switched off") { stays = true; }
    for (const std::string& path : gone) {
        if (stays) fs::rename(game("a") / path, game("a") / (path + ".disabled"));
        else fs::remove(game("a") / path);
    }
    // The first is the successor of a chosen mod, the next three of ones left out, with a version
    // that rises, appears or vanishes. new.jar follows nothing and counts as new.
    for (const char* name :
         {"fabric-lamps-0.5.11+mc1.20.1.jar", "other-1.1.jar", "plain-2.0.jar", "numbered.jar", "new.jar"})
        install_mod("modrinth", name);

    fs::remove(launcher.paths.known_files("a"));  // older launchers had none: only the names tell
    const PackContent content = content_of(saved);
    CHECK(list(content) == Texts{"mods/fabric-lamps-0.5.11+mc1.20.1.jar modrinth", "mods/new.jar modrinth"});
    CHECK(content.items[0].option->description == "!");
    CHECK_FALSE(content.items[1].option);
    // Without known mods nothing can be told to be new, so new.jar drops out while the renamed mod
    // stays.
    saved.selection.known_mods.clear();  // as older configurations have it
    CHECK(list(content_of(saved)) == Texts{"mods/fabric-lamps-0.5.11+mc1.20.1.jar modrinth"});
}

TEST_CASE_FIXTURE(Exports, "a mod that no provider knows here is chosen or left out as it was elsewhere") {
    for (const char* path : {"mods/a.jar", "mods/b.jar", "mods/c.jar"}) write("a", path, "own");
    PackRequest wanted = request();
    // a.jar is chosen, b.jar was left out, and c.jar is not mentioned. Being unmentioned does not
    // bring in a file that no provider knows; choosing its folder does, yet b.jar stays out.
    wanted.selection = {.mods = {"mods/a.jar"}, .known_mods = {"mods/a.jar", "mods/b.jar"}};
    CHECK(list(content_of(wanted)) == Texts{"mods/a.jar"});
    wanted.selection.files = {"mods"};
    CHECK(list(content_of(wanted)) == Texts{"mods/a.jar", "mods/c.jar"});
    fs::rename(game("a") / "mods/b.jar", game("a") / "mods/b.jar.disabled");
    CHECK(list(content_of(wanted)) == Texts{"mods/a.jar", "mods/c.jar"});
}

TEST_CASE_FIXTURE(Exports, "a pack names the loader version that the instance plays with") {
    const auto loader = [&](LoaderKind kind, const LoaderVersion& version) {
        launcher.instances.change("a", [&](Instance& instance) {
            instance.loader = kind;
            instance.loader_version = version;
        });
        const ExportMeta meta = content_of(request()).meta;
        return meta.loader + ' ' + meta.loader_version.value_or("none");
    };
    const auto install = [&](const std::string& id) {
        const fs::path folder = launcher.paths.shared_dir() / "versions" / id;
        base::create_folders(folder);
        base::replace_file(folder / (id + ".json"), "{}");
    };
    server.serve("/fabric/*", {.status = 500});
    CHECK(failure([&] { loader(LoaderKind::fabric, StableLoader()); })
              .starts_with("modpack error: it is not known which Fabric version this instance needs. Play it once, or "
                           "choose a version in its settings"));
    // 0.16.10 must win over 0.9.1, which is greater when compared as text, and over 0.17.0, which
    // is for another game version. The NeoForge folder must not count as Forge.
    for (const char* id : {"fabric-1.20.1-0.9.1", "fabric-1.20.1-0.16.10", "fabric-1.21-0.17.0", "forge-1.20.1-47.2.0",
                           "neoforge-21.1.5"})
        install(id);
    CHECK(loader(LoaderKind::fabric, StableLoader()) == "fabric 0.16.10");
    CHECK(loader(LoaderKind::forge, StableLoader()) == "forge 47.2.0");
    // An exact version loses the game version in front and need not be installed: only 47.2.0 is.
    CHECK(loader(LoaderKind::forge, ExactLoader{"1.20.1-47.1.3"}) == "forge 47.1.3");
    CHECK(loader(LoaderKind::vanilla, StableLoader()) == "vanilla none");
}

TEST_CASE_FIXTURE(Exports, "nothing outside the instance is read") {
    const fs::path secret = folder.path() / "secret.png";
    // These bytes start like a real PNG, so where this image is refused below, the reason is its
    // place and not its contents.
    const std::string image = "\x89PNG\r\n\x1a\n...";
    base::replace_file(secret, image);
    const auto icon = [&](const fs::path& path) {
        launcher.instances.change("a", [&](Instance& instance) { instance.icon = path.string(); });
        return content_of(request()).icon;
    };
    CHECK_FALSE(icon(secret));
    CHECK_FALSE(icon(launcher.paths.instance_dir("a") / "minecraft/../../../../secret.png"));
    const fs::path branding = launcher.paths.instance_branding_dir("a");
    base::create_folders(branding);
    fs::create_symlink(secret, branding / "link.png");
    CHECK_FALSE(icon(branding / "link.png"));
    base::replace_file(branding / "text.png", "text");
    CHECK_FALSE(icon(branding / "text.png"));
    base::replace_file(branding / "icon.png", image);
    CHECK(icon(branding / "icon.png") == image);

    base::create_folders(game("a") / "config");
    fs::create_symlink(secret, game("a") / "config/link");
    PackRequest wanted = request();
    // A link within a chosen folder and paths that climb out are passed over without an error. A
    // mod that is itself such a link ends the build instead, as below.
    wanted.selection.files = {"config", "../../secret.png", "config/../../../../secret.png"};
    CHECK(list(content_of(wanted)).empty());

    const std::string mod = install_mod("modrinth", "a.jar");
    fs::remove(game("a") / mod);
    fs::create_symlink(secret, game("a") / mod);
    CHECK(failure([&] { content_of(request()); }) ==
          "modpack error: mods/a.jar is a link to a file outside the instance. Put the file itself there, or leave it "
          "out of the pack");
}

TEST_CASE_FIXTURE(Exports, "a pack keeps its icon while the icon's server is down") {
    const auto icon = [&] { return content_of(request()).icon; };
    launcher.instances.change("a", [&](Instance& instance) { instance.icon = server.url("/icon.png"); });
    CHECK_FALSE(icon());  // there is no such image
    // A failing server is not the same as a missing image: leaving the icon out here would let the
    // network change the pack.
    for (const int status : {0, 503}) {
        server.serve("/icon.png", {.status = status});
        CHECK_THROWS_AS(icon(), PackUnreachable);
    }
    const std::string image = "\x89PNG\r\n\x1a\n...";
    server.serve("/icon.png", {.body = image});
    CHECK(icon() == image);
    server.serve("/icon.png", {.status = 503});
    CHECK(icon() == image);
}

TEST_CASE_FIXTURE(Exports, "a pack that cannot be made tells why") {
    write("a", "config/back\\slash", "x");
    PackRequest wanted = request();
    wanted.selection.files = {"config"};
    CHECK(failure([&] { content_of(wanted); }) ==
          "modpack error: other computers cannot have a file called "
          "config/back\\slash. Rename it, or leave it out of the pack");
    // The file with the backslash is still chosen, so this message shows that the damaged list is
    // found first.
    base::replace_file(launcher.paths.user_content("a"), "{");
    CHECK(failure([&] {
              content_of(wanted);
          }).starts_with("modpack error: the list of the mods that you added to this instance is damaged"));
    fs::remove(launcher.paths.user_content("a"));
    base::replace_file(launcher.paths.modpack_manifest("a"), "{");
    CHECK(failure([&] { content_of(request()); }).starts_with("modpack error: parse manifest: "));
    CHECK(failure([&] { pack_content(launcher, {.instance_id = "gone"}); }) == "instance 'gone' was not found");
}
