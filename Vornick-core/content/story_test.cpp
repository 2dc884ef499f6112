// The player's own content, changed at random by them and by a launcher whose disk fails.
#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/packs/installed_pack.h"
#include "Vornick-core/story_fixture.h"
#include "testing/zip.h"

#include <algorithm>

using namespace Vornick_core;

namespace {

TEST_CASE("changes one thing for another test, whose disk fails" * doctest::skip()) {
    if (const char* home = std::getenv("PACK_HOME")) ::setenv("HOME", home, 1);
    const fs::path folder = std::getenv("CONTENT_FOLDER");
    base::use_services(base::read_file(folder / "services.json"));
    Launcher launcher(folder / "data");
    const std::string what = std::getenv("CONTENT_DO"), on = std::getenv("CONTENT_ON");
    try {
        if (what == "starts") finish_installations(launcher);
        if (what == "installs") install_content(launcher, "a", {on, "mod", "modrinth"}, {});
        if (what == "removes") remove_content(launcher, "a", on);
        if (what == "switches on" || what == "switches off")
            set_content_enabled(launcher, "a", on, what == "switches on");
        if (what == "updates all") update_content(launcher, "a", {}, {}, {});
    } catch (const std::exception& error) {
        std::fprintf(stderr, "failed: %s\n", error.what());
        throw;
    }
}

struct ContentStory : Packs {
    explicit ContentStory(Story& s) : story(s), session(folder.path(), s.happens(50)) {
        story.tell(session.trash().empty() ? "without a trash" : "with a trash");
        content.set_limits(false);
        base::replace_file(folder.path() / "services.json", server.services());
        launcher.instances.create({.id = "a",
                                   .name = "a",
                                   .minecraft_version = "1.20.1",
                                   .loader = LoaderKind::fabric,
                                   .modpack_locked = false});
        for (const std::string name : {"lamps", "doors", "stairs"}) publish(name);
    }

    static std::string jar(const std::string& id, const std::string& text) {
        return testing::make_zip({{"mcmod.info", "[{\"modid\":\"" + id + "\"}]"}, {"text", text}});
    }

    // The next version. Doors need lamps.
    void publish(const std::string& name) {
        const std::string number = std::to_string(++newest[name]), bytes = jar(name, name + " " + number);
        const std::string file = name + (name == "stairs" ? "" : "-" + number) + ".jar";
        testing::ContentFile published{.name = file, .bytes = bytes, .version = number};
        if (name == "doors") published.dependencies = {"lamps"};
        content.publish("modrinth", {.title = name, .files = {published}, .id = name});
        names[bytes] = name;
        story.tell(file + " comes out");
    }

    // Where the mods lie.
    std::map<std::string, std::vector<std::string>> mods() {
        std::map<std::string, std::vector<std::string>> found;
        for (const auto& [path, bytes] : tree("a"))
            if (const auto name = names.find(bytes); name != names.end() && !path.ends_with(".part"))
                found[name->second].push_back(path);
        return found;
    }
    // Also a build of the player's own.
    bool has_lamps() {
        const Tree all = tree("a");
        return std::ranges::any_of(all, [](const auto& file) {
            return file.first.starts_with("mods/lamps") || file.first.starts_with("mods/own-lamps");
        });
    }
    static bool is_off(const std::string& path) { return path.ends_with(".disabled"); }
    static std::string plain(const std::string& path) { return is_off(path) ? path.substr(0, path.size() - 9) : path; }

    void play() {
        const auto there = mods();
        const std::string name = story.any_of<std::string>({"lamps", "doors", "stairs"});
        const auto found = there.find(name);
        if (story.happens(20)) {
            const std::string path = "mods/own-" + name + ".jar";
            story.tell("the player writes " + path);
            return player.write(path, [&](const std::string& text) { return jar(name, text); });
        }
        if (found == there.end()) return;
        const std::string lies = found->second[0];
        const std::string path = story.happens(60) ? lies : is_off(lies) ? plain(lies) : lies + ".disabled";
        story.tell("the player writes " + path);
        player.write(path);
    }

    void change() {
        const auto before = mods();
        const std::string name = story.any_of<std::string>({"lamps", "doors", "stairs"});
        const auto found = before.find(name);
        std::string what = "updates all", on;
        if (found == before.end()) {
            what = "installs";
            on = name;
        } else if (story.happens(50)) {
            on = plain(found->second[0]);
            what = story.happens(30) ? "removes" : is_off(found->second[0]) ? "switches on" : "switches off";
            // Removing takes the player's own file beside that one, too.
            if (what == "removes" && fs::exists(game("a") / on) && fs::exists(game("a") / (on + ".disabled"))) return;
        }
        run(what, on, 60);
        check(before, what, name);
    }

    void run(const std::string& what, const std::string& on, int percent) {
        story.tell("the launcher " + what + " " + on);
        base::Command command{{"/proc/self/exe", "-ns", "-tc=changes one thing for another test*"}};
        command.environment = {{"CONTENT_FOLDER", folder.path()}, {"CONTENT_DO", what}, {"CONTENT_ON", on}};
        session.run(story, command, {launcher.paths.instance_dir("a"), 25}, percent);
        command.environment["CONTENT_DO"] = "starts";
        session.run(story, command, {}, 0);  // as every launch does before the game
        player.check_nothing_is_lost();
    }

    void check(const std::map<std::string, std::vector<std::string>>& before, const std::string& what,
               const std::string& on) {
        const auto now = mods();
        for (const auto& [name, paths] : now) {
            const auto is_on = [&](const std::string& path) { return !is_off(path); };
            Story::expect(std::ranges::count_if(paths, is_on) < 2, name + " is there twice");
            const bool has_come = name == "doors" && what == "installs" && on == name;
            Story::expect(!has_come || has_lamps(), name + " came without what it needs");
        }
        const bool is_new = what == "installs" && now.contains(on);
        Story::expect(!is_new || !fs::exists(game("a") / ("mods/own-" + on + ".jar")),
                      on + " is there twice, one its own");
        for (const auto& [name, paths] : before) {
            if (name == on && what != "updates all") continue;
            const auto there = now.find(name);
            Story::expect(there != now.end(), name + " is gone");
            Story::expect(is_off(there->second[0]) == is_off(paths[0]), name + " was switched");
        }
    }

    void tell(int steps) {
        for (int step = 0; step < steps; ++step) {
            if (story.happens(40)) play();
            if (story.happens(40)) publish(story.any_of<std::string>({"lamps", "doors", "stairs"}));
            change();
        }
        const auto before = mods();
        run("updates all", "", 0);
        check(before, "updates all", "");
        for (const auto& [name, paths] : mods()) {
            Story::expect(paths.size() == 1, name + " is there twice");
            const std::string bytes = base::read_file(game("a") / paths[0]);
            Story::expect(bytes == jar(name, name + " " + std::to_string(newest[name])), "still there: " + paths[0]);
        }
    }

    Story& story;
    const Session session;
    Player player{game("a"), session.trash()};
    std::map<std::string, int> newest;         // versions
    std::map<std::string, std::string> names;  // by bytes
};

}  // namespace

TEST_CASE("whatever becomes of the player's own content, nothing of theirs is lost") {
    tell_stories("own content", {5, 12, 44, 48}, 5, [](Story& story, int steps) { ContentStory(story).tell(steps); });
}
