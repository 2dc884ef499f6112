// A pack that the computers of its authors publish in turn, and a friend who plays it. What was left out stays private,
// and the friend loses nothing that no author took out.
#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/export/export.h"
#include "Vornick-core/export/export_tree.h"
#include "Vornick-core/packs/installed_pack.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/sharing/clone.h"
#include "Vornick-core/sharing/publish.h"
#include "Vornick-core/sharing/relink.h"
#include "Vornick-core/sharing/share_state.h"
#include "Vornick-core/sharing/shared_pack.h"
#include "Vornick-core/story_fixture.h"
#include "base/zip.h"
#include "testing/git_hosts.h"
#include "testing/packwiz_pack.h"
#include "testing/zip.h"

#include <algorithm>

using namespace Vornick_core;

namespace {

using Words = std::set<std::string>;

// "mods/b.jar" of "mods/b.jar.disabled".
std::string plain(const std::string& path) {
    // The suffix has nine characters. A path without it comes back as it is.
    return path.ends_with(".disabled") ? path.substr(0, path.size() - 9) : path;
}

// One thing that an author has: a mod, a script, a setting. It keeps its word in its bytes whatever its file is called.
std::string word_in(const std::string& text) {
    // Takes the first "word-" that has a digit behind it, with all its digits, so "word-12" is not
    // mistaken for "word-1". In "word-x word-7" the first hit has no digits and the search goes on
    // to "word-7". This works on the raw bytes of a jar, too: a zip keeps the names of its entries
    // uncompressed, and jar() calls one of them after the word.
    for (std::size_t start = 0; (start = text.find("word-", start)) != text.npos; start += 5)
        if (const std::size_t end = text.find_first_not_of("0123456789", start + 5); end != start + 5)
            return text.substr(start, end - start);
    return "";
}

// Runs in a process of its own that run() starts, with its orders in environment variables; an
// ordinary run of the tests skips it. SHARE_FOLDER, SHARE_AUTHOR, SHARE_DO and SHARE_ON have to be
// set, since the null that getenv() returns otherwise cannot become a path or a string.
TEST_CASE("does one thing to a shared pack for another test, whose disk fails" * doctest::skip()) {
    if (const char* home = std::getenv("PACK_HOME")) ::setenv("HOME", home, 1);
    const fs::path folder = std::getenv("SHARE_FOLDER");
    // The server lives in the parent process. The SharingStory constructor has written
    // services.json for this one, which takes it up before the launcher is made.
    base::use_services(base::read_file(folder / "services.json"));
    Launcher launcher(folder / std::getenv("SHARE_AUTHOR"));
    launcher.set_session_git_token(GitHost::github, testing::GitHosts::token);
    const std::string what = std::getenv("SHARE_DO"), on = std::getenv("SHARE_ON");
    try {
        if (what == "starts") finish_installations(launcher);
        if (what == "publishes") {
            PublishRequest request{.instance_id = "a"};
            // SHARE_ON carries one agreed name on each line, as publish() gathers them in
            // last_agreed. An empty one gives no names.
            std::istringstream agreed(on);
            for (std::string line; std::getline(agreed, line);) request.agreed_on.push_back(line);
            publish_pack(launcher, request, [](const PublishProgress&) {});
        }
        if (what == "synchronises") sync_from_shared(launcher, "a", [](const LaunchProgress&) {}, {});
        if (what == "relinks") relink_share(launcher, "a", on);
        if (what == "disconnects") disconnect_share(launcher, "a");
        if (what == "updates all") update_content(launcher, "a", {}, {}, {});
    } catch (const std::exception& error) {
        // The message is printed first and the exception then thrown on, so that this test case
        // fails in the child process.
        std::fprintf(stderr, "failed: %s\n", error.what());
        throw;
    }
}

// One computer with its launcher, and beside it what the test expects of it. The launcher holds
// the real state; the sets are the test's own record, which a step has to keep up to date with
// what it does. `folder` must stay ahead of `launcher`, which is built from it.
struct Author {
    std::string name;
    fs::path folder;
    Launcher launcher{folder};
    Words left_out = {};                          // what they keep to themselves
    std::map<std::string, Words> kept_from = {};  // the same of what each other setup is without
    Words taken_out = {};  // what they removed or switched off since they last had all of the pack
    bool follows = false;  // has all that the repository holds
    std::map<std::string, std::string> covered = {};  // what was where they put a copy of something else

    fs::path game() const { return launcher.paths.instance_game_dir("a"); }
    // Where each thing is.
    std::map<std::string, std::string> things() const {
        std::map<std::string, std::string> out;
        // When two files carry the same word, the later one in the walk wins. Files without a word
        // do not count.
        for (const auto& [path, bytes] : files_below(game()))
            if (const std::string word = word_in(bytes); !word.empty()) out[word] = path;
        return out;
    }
};

// Plays random steps on real launchers and a local Git host, and records in the authors' sets what
// has to stay private and what may be missing. check(), publish(), synchronise(), play() and
// export_it() hold the real files against these records. Things are known by their words and not
// by their paths, so a renamed or rebuilt file still counts as the same thing.
struct SharingStory : Packs {
    explicit SharingStory(Story& s)
        : story(s), session(folder.path(), true), authors{{{"ann", folder.path() / "ann"},
                                                           {"ben", folder.path() / "ben"},
                                                           {"cat", folder.path() / "cat"}}} {
        content.set_limits(false);
        base::replace_file(folder.path() / "services.json", server.services());
        for (Author& author : authors) {
            author.launcher.paths.ensure_base();
            author.launcher.set_session_git_token(GitHost::github, testing::GitHosts::token);
            // Without an instance, cat gets no further than join() in tell() until there is a
            // publication to install.
            if (author.name == "cat") continue;  // joins the others later
            // At most one of ann and ben starts from a pack, since has_pack stays set. The other
            // one gets the plain instance below.
            if (!has_pack && story.happens(30)) {
                story.tell(author.name + " installs a pack");
                has_pack = true;
                if (story.happens(50)) {
                    publish_packwiz_beneath();
                    create_packwiz_instance(author.launcher, {.name = "a", .url = beneath.url()});
                    sync_modpack(author.launcher, "a", SyncMode::update, [](const LaunchProgress&) {}, {});
                } else {
                    install_modpack(author.launcher, publish_pack_beneath(), {}, [](const Instance&) {}, progress(),
                                    {});
                }
                // The plain instance below is created unlocked, and join() unlocks as well:
                // authors work with modpack_locked off however they came by their instance.
                author.launcher.instances.change("a", [](Instance& now) { now.modpack_locked = false; });
                continue;
            }
            author.launcher.instances.create({.id = "a",
                                              .name = "My Pack",
                                              .minecraft_version = "1.20.1",
                                              .loader = LoaderKind::fabric,
                                              .loader_version = ExactLoader{"0.16.9"},
                                              .modpack_locked = false});
        }
    }

    // --- Things ---

    std::string new_word() { return "word-" + std::to_string(++words); }

    // How authors call the versions of their mods.
    std::string file_name(const std::string& word, int version) const {
        const std::string number = std::to_string(version);
        // The word's number picks the manner, which therefore stays the same for all versions of a
        // mod. word-7 has 7 % 5 = 2 and is "word-7_r5.2.3.jar" in version 3. word-5 keeps one file
        // name through all its versions, while word-3 changes its pattern between odd and even
        // ones.
        switch (std::stoi(word.substr(5)) % 5) {
            case 0: return word + ".jar";
            case 1: return word + "-1." + number + ".jar";
            case 2: return word + "_r5.2." + number + ".jar";
            case 3:
                return version % 2 ? word + "_fabric_1.20.1-1." + number + ".jar"
                                   : word + "_1.20.1-fabric-2." + number + ".jar";
            default: return word + "kit1." + number + ".jar";
        }
    }
    // Another build gives other bytes, while the id and the name of the entry keep the word.
    static std::string jar(const std::string& word, const std::string& build) {
        return testing::make_zip({{"fabric.mod.json", R"({"schemaVersion":1,"id":")" + word + R"(","version":"1"})"},
                                  {word + ".txt", build}});
    }
    PublishedFile publish_mod(const std::string& word, const std::string& type = "") {
        // An empty type keeps the one from before, so the first publication of a word has to bring
        // its type.
        if (!type.empty()) types[word] = type;
        // The version is raised here first; the bytes and the file name then both use the new
        // number.
        const std::string number = std::to_string(++versions[word]), bytes = jar(word, "version " + number);
        const testing::ContentFile newest{.name = file_name(word, versions[word]), .bytes = bytes, .version = number};
        const PublishedFile file =
            content.publish("modrinth", {.title = word, .type = types[word], .files = {newest}, .id = word})
                .files.back();
        // Kept by its path on the server, without the server's address, since synchronise() takes
        // these files away and serves them again by path.
        offered[file.url.substr(server.url().size())] = bytes;
        return file;
    }
    // What an author began with, with newer mods each time.
    testing::PackArchive next_beneath() {
        // The same four words serve every version: two mods from the provider, a script and a jar
        // that the pack brings itself. A newer pack thus updates these things and adds none.
        if (pack_words.empty())
            for (int i = 0; i < 4; ++i) pack_words.push_back(new_word());
        testing::PackArchive pack{.provider = "modrinth", .name = "a", .version = std::to_string(++pack_version)};
        for (int i = 0; i < 2; ++i) pack.files.push_back(publish_mod(pack_words[i], "mod"));
        pack.overrides = {{"scripts/" + pack_words[2] + ".txt", pack_words[2] + " v" + pack.version},
                          {"mods/" + file_name(pack_words[3], pack_version), jar(pack_words[3], pack.version)}};
        return pack;
    }
    PackVersion publish_pack_beneath() { return publish_pack(next_beneath(), "beneath"); }
    void publish_packwiz_beneath() {
        const testing::PackArchive pack = next_beneath();
        // Replaces the files of the former version, whose jar may have had another name.
        beneath.files = {pack.overrides.begin(), pack.overrides.end()};
        for (int i = 0; i < 2; ++i) {
            const PublishedFile& mod = pack.files[i];
            // The bytes have to be those that publish_mod() has put up for this version.
            // next_beneath() has just raised the versions, so the present number is the right one.
            beneath.add_mod(pack_words[i], file_name(pack_words[i], versions[pack_words[i]]),
                            jar(pack_words[i], "version " + std::to_string(versions[pack_words[i]])),
                            "[update.modrinth]\nmod-id = '" + mod.project_id + "'\nversion = '" + mod.version_id + "'");
        }
        beneath.publish(pack.version);
    }
    static void write(const fs::path& file, const std::string& bytes) {
        base::create_folders(file.parent_path());
        base::replace_file(file, bytes);
    }

    // --- What authors do to their instances ---

    void add(Author& author) {
        const std::string word = new_word();
        const std::string what =
            story.any_of<std::string>({"mod", "mod", "own mod", "script", "script", "pack", "own pack", "setting"});
        story.tell(author.name + " adds " + word + ", a " + what);
        if (what == "mod" || what == "pack") {
            const std::string type = what == "mod" ? "mod" : "resourcepack";
            publish_mod(word, type);
            install_content(author.launcher, "a", {word, type, packwiz::Source::modrinth}, {});
        } else if (what == "own mod") {
            write(author.game() / "mods" / file_name(word, 1), jar(word, "own"));
        } else {
            const std::string folder = what == "script"    ? story.any_of<std::string>({"scripts/", "scripts/deep/er/"})
                                       : what == "setting" ? story.any_of<std::string>({"config/", "config/deep/er/"})
                                                           : "resourcepacks/";
            write(author.game() / (folder + word + ".txt"), word);
        }
        // The path is read back from disk because the launcher decides where a provider's file
        // lands. For "scripts/deep/er/word-5.txt" the folder is "scripts".
        const std::string path = author.things().at(word), folder = path.substr(0, path.find('/'));
        // A new file comes in by itself while its folder is part of the setup. Once tick() has
        // switched off the whole folder, a new script there needs a tick of its own. Settings are
        // left as they are: publish() expects them only when the folder config is chosen.
        if (what == "mod" || what == "pack" || what == "setting" || chooses(author, folder)) return;
        story.tell("  and ticks it, since nothing else in " + folder + " is shared");
        tick(author, path, true);
    }

    void edit(Author& author) {
        const auto things = author.things();
        if (things.empty()) return;
        // Drawn from a list made before anything changes, so `word` and `path` stay valid while
        // files are moved. The cases below quietly do nothing when the thing does not suit them.
        const auto& [word, path] = *std::next(things.begin(), story.below(static_cast<int>(things.size())));
        const fs::path file = author.game() / path;
        const std::string build = std::to_string(++edits);
        const bool is_jar = plain(path).ends_with(".jar");
        switch (story.below(7)) {
            case 0:
                story.tell(author.name + " edits " + path);
                // The blank keeps the build number away from the word: "word-4 12" still reads as
                // word-4, where "word-412" would be another thing.
                write(file, is_jar ? jar(word, "own " + build) : word + " " + build);
                break;
            case 1: {
                // The last one is a folder that is called like a file.
                const std::string name =
                    story.any_of<std::string>({"renamed", "Ren&amed [1] #", "r%20\u00e4\"+;", is_jar ? "x" : "x.txt/"});
                // Cuts after the last slash and does not carry over ".disabled", so a jar that was
                // switched off is on again under its new name. With build 12, "scripts/word-5.txt"
                // may become "scripts/x.txt/12.txt".
                const std::string to = path.substr(0, path.rfind('/') + 1) + name + build + (is_jar ? ".jar" : ".txt");
                if (is_jar && is_content(path) && provided(author, plain(path))) break;  // it would only be missing
                story.tell(author.name + " renames " + path + " to " + to);
                base::create_folders((author.game() / to).parent_path());
                fs::rename(file, author.game() / to);
                if (is_jar && story.happens(30)) {
                    story.tell("  and edits it");
                    write(author.game() / to, jar(word, "own " + build));
                }
                break;
            }
            case 2:
                if (!is_jar) break;
                story.tell(author.name + " puts a build of their own in place of " + path);
                fs::remove(file);
                // The new path carries the old word, so whatever is expected of the thing, such as
                // staying private, is expected of this build as well.
                write(file.parent_path() / ("mybuild" + build + "-" + word + ".jar"), jar(word, "own " + build));
                break;
            case 3:
                if (!is_content(path)) break;
                story.tell(author.name + " switches " + path);
                // The last argument is true for a file that is switched off, which is thereby
                // switched on, and the reverse. The word goes to taken_out either way, which
                // excuses its absence until the author has all of the pack again.
                set_content_enabled(author.launcher, "a", plain(path), path != plain(path));
                author.taken_out.insert(word);
                break;
            case 4:
                if (is_managed(author, plain(path))) break;
                story.tell(author.name + " removes " + path);
                if (is_content(path)) remove_content(author.launcher, "a", plain(path));
                else fs::remove(file);
                author.taken_out.insert(word);
                break;
            case 5: {  // a copy of one in the place of another
                const auto& [other, there] = *std::next(things.begin(), story.below(static_cast<int>(things.size())));
                // Both must be jars or neither, and both must be content or neither. A place that
                // holds a provider's file is not taken.
                if (plain(there).ends_with(".jar") != is_jar || there == path ||
                    is_content(path) != is_content(there) || (is_content(there) && provided(author, plain(there))) ||
                    (author.left_out.contains(other) && !published().contains(word)))  // its place stays private
                    break;
                story.tell(author.name + " puts a copy of " + path + " in the place of " + there);
                write(author.game() / there, base::read_file(file));
                // The bytes with the other word are gone from this path. publish() looks here when
                // it leaves the path out, to know which thing used to be in it.
                author.covered[there] = other;
                author.taken_out.insert(other);
                break;
            }
            default:
                // Things without an entry here did not come from a provider, so there is no newer
                // version to offer.
                if (!versions.contains(word)) break;
                publish_mod(word);
                run(author, "updates all", "", 0);
        }
    }
    static bool is_content(const std::string& path) {
        return path.starts_with("mods/") || path.starts_with("resourcepacks/");
    }
    static bool provided(const Author& author, const std::string& path) {
        const auto mods = list_mods(author.launcher, "a");
        // The callers pass the path without ".disabled", to be compared with the one that
        // list_mods() gives.
        return std::ranges::any_of(mods, [&](const InstalledMod& mod) { return mod.path == path && mod.provider(); });
    }

    static bool is_managed(const Author& author, const std::string& path) {
        const auto mods = list_mods(author.launcher, "a");
        return std::ranges::any_of(mods, [&](const InstalledMod& mod) { return mod.path == path && mod.managed; });
    }

    // --- What they choose ---

    // As the page does: the setup of the next publication, without this file, or with it.
    void choose(Author& author) {
        const auto things = author.things();
        if (things.empty()) return;
        const auto& [word, path] = *std::next(things.begin(), story.below(static_cast<int>(things.size())));
        if (path != plain(path) && provided(author, plain(path))) return;  // it is no part of a pack
        const bool in = author.left_out.contains(word);
        if (!in && path.starts_with("config/") && !chooses(author, "config")) return;  // nor was it in
        story.tell(author.name + (in ? " ticks " : " leaves out ") + path);
        for (const auto& [at, bytes] : files_below(author.game()))  // there may be a build of their own beside it
            if (word_in(bytes) == word) tick(author, at, in);
        // Whatever is ticked is private no more. It leaves the records of the other setups, too,
        // so that export_it() does not object to finding it there.
        if (in)
            for (auto& [id, words] : author.kept_from) words.erase(word);
        if (in) author.left_out.erase(word);
        else author.left_out.insert(word);
    }
    static bool chooses(const Author& author, const std::string& folder) {
        // Looks at the stored setup. While none with the id "share" is stored, each folder except
        // config counts as chosen.
        for (const ExportConfig& config : export_configs(author.launcher.paths, "a"))
            if (config.id == "share") return std::ranges::count(config.selection.files, folder) > 0;
        return folder != "config";
    }
    void tick(Author& author, const std::string& path, bool in);

    // --- Sharing ---

    bool run(Author& author, const std::string& what, const std::string& on, int percent) {
        story.tell(author.name + " " + what + " " + on);
        // Updating is done in this process when the disk is not to fail. The other orders go
        // through the skipped test case.
        if (percent == 0 && what == "updates all") {
            update_content(author.launcher, "a", {}, {}, {});
            return true;
        }
        // Starts this same executable once more: -ns makes doctest run skipped cases, and -tc
        // picks the one near the top of this file by its name.
        base::Command command{{"/proc/self/exe", "-ns", "-tc=does one thing to a shared pack*"}};
        command.environment = {
            {"SHARE_FOLDER", folder.path()}, {"SHARE_AUTHOR", author.name}, {"SHARE_DO", what}, {"SHARE_ON", on}};
        const bool ended = session.run(story, command, {author.launcher.paths.instance_dir("a"), 60}, percent);
        // The same command with another order: a new process calls finish_installations() after
        // each run that was cut off, and sometimes after a complete one. What is returned still
        // speaks of the first run, so the callers know whether they can rely on its outcome.
        command.environment["SHARE_DO"] = "starts";
        if (!ended || story.happens(20)) session.run(story, command, {}, 0);
        return ended;
    }

    // What somebody has who clones the repository.
    const Tree& public_files() const {
        // The commit of the branch tells whether the copy in `cloned` still holds, so that the
        // many checks between two publications read the repository once. A ref that is not there
        // gives an empty text, and then the files are read anew each time.
        const std::string commit =
            base::read_file_if_present(hosts.repository("github", repository) / "refs/heads/main").value_or("");
        if (commit.empty() || commit != cloned_commit) cloned = hosts.files("github", repository);
        cloned_commit = commit;
        return cloned;
    }

    // Those that friends are to have.
    Words published_things() const {
        Words out;
        if (repository.empty()) return out;
        // For a .toml the path comes first, since a file that describes a provider's mod may have
        // the word in its name. Files outside these folders are passed over: an index names things
        // without being one of them.
        for (const auto& [path, bytes] : public_files())
            if (is_content(path) || path.starts_with("scripts/") || path.starts_with("config/"))
                out.insert(word_in(path.ends_with(".toml") ? path + bytes : bytes));
        out.erase("");
        return out;
    }

    // The things of the newest publication, by their bytes, names and what is written about them.
    Words published() const {
        Words out;
        if (repository.empty()) return out;
        // Takes each word in a text and not just the first; the 20 characters from a hit leave 15
        // for the digits. This is wider than published_things() because check() objects also to a
        // private thing that is merely mentioned somewhere in the repository.
        const auto add = [&](std::string_view text) {
            for (std::size_t at = text.find("word-"); at != text.npos; at = text.find("word-", at + 5))
                out.insert(word_in(std::string(text.substr(at, 20))));
            out.erase("");
        };
        for (const auto& [path, bytes] : public_files()) {
            add(path);
            add(bytes);
        }
        return out;
    }

    void publish(Author& author) {
        // Once there is a repository, an author without a share links to it first. The step then
        // ends without a publication.
        if (!repository.empty() && !author.launcher.instances.get("a").share) return relink(author);
        // Both have to be taken before anything is published, since check() compares the new state
        // with them.
        const Words before = published(), had = published_things();
        std::vector<std::string> agreed;
        bool replace = false;
        if (story.happens(15) && author.launcher.instances.get("a").share) {
            // The child process cannot be asked anything on the way, so it gets the names that
            // this author agreed to last time.
            run(author, "publishes", last_agreed[author.name], 100);
            for (Author& one : authors) one.follows = false;  // nobody knows whether it came that far
            // What is private has to stay so even when the publication was cut off. That
            // everything has arrived is not expected here, hence the return.
            check(author, before, had);
            return;
        }
        story.tell(author.name + " publishes");
        for (int question = 0;; ++question) {
            // Each round answers what the one before has asked. Six calls are allowed; a seventh
            // means that some answer was not accepted.
            Story::expect(question < 6, "the questions have no end");
            const PublishResult answer = Vornick_core::publish_pack(
                author.launcher, {.instance_id = "a", .agreed_on = agreed, .replace_newer = replace},
                [](const auto&) {});
            if (answer.share) repository = answer.share->repo_name;
            if (!answer.needs_confirm) break;
            if (answer.newer) {
                story.tell("  is told that there is a newer one");
                // An author who follows has published or synchronised last, and the publication of
                // another one clears the flag. So there can be nothing newer for them to be told
                // about.
                Story::expect(!author.follows, "their own publication is somebody else's");
                if (story.happens(20)) {
                    story.tell("  and replaces it");
                    replace = true;
                    // Replacing may drop whatever the others have published and this author lacks,
                    // so all of it is excused in check().
                    author.taken_out.insert(had.begin(), had.end());
                    continue;
                }
                // The step ends with the synchronisation. The author's own changes wait for a
                // later publication.
                synchronise(author);
                return;
            }
            // Each round agrees to just the names in the newest answer.
            agreed.clear();
            const Tree files = files_below(author.game());
            for (const auto& names : {answer.embedded, answer.personal})
                for (const std::string& name : names) {
                    story.tell("  is asked about " + name);
                    agreed.push_back(name);
                    // A file goes with a name when its path contains the name or when the name
                    // contains its word. If its word is one that the author has left out, the path
                    // is unticked before the next round, although the name is agreed to.
                    for (const auto& [path, bytes] : files)  // one that they would not give away
                        if (const std::string word = word_in(bytes);
                            author.left_out.contains(word) &&
                            (path.find(name) != path.npos || name.find(word) != name.npos)) {
                            story.tell("  and leaves it out");
                            tick(author, path, false);
                            // This file may stand in the place of another thing. Unticking the
                            // path then leaves that thing out as well, so its word has to join
                            // left_out, or the test would miss it among the things published.
                            if (const auto here = author.covered.find(path); here != author.covered.end())
                                author.left_out.insert(here->second);
                        }
                }
        }
        last_agreed[author.name].clear();
        for (const std::string& name : agreed) last_agreed[author.name] += name + '\n';
        author.follows = true;
        // From here on the others lack something of the repository, so being told of a newer
        // publication is right for them.
        for (Author& other : authors)
            if (&other != &author) other.follows = false;
        check(author, before, had);
        const Words now = published();
        // Each thing that the author still has must be public by now, with four exceptions: it is
        // switched off, its top folder is not chosen, it was left out, or it was withdrawn
        // earlier.
        for (const auto& [word, path] : author.things())
            Story::expect(path != plain(path) || !chooses(author, path.substr(0, path.find('/'))) ||
                              author.left_out.contains(word) || withdrawn.contains(word) || now.contains(word),
                          "friends never get " + path);
        // The launcher's own comparison has to agree with what it has only just published.
        Story::expect(!has_unpublished_changes(author.launcher, "a"), "there is still something to publish");
        author.taken_out.clear();
        // Publishes again without any agreement. Personal files must not come up a second time,
        // and the author's own publication must not count as newer. Embedded files are not looked
        // at.
        if (story.happens(20)) {
            const PublishResult again =
                Vornick_core::publish_pack(author.launcher, {.instance_id = "a"}, [](const auto&) {});
            Story::expect(again.personal.empty() && !again.newer,
                          "asks again about " + (again.personal.empty() ? "" : again.personal.front()));
        }
        if (story.happens(60)) play(*author.launcher.instances.get("a").share);
    }

    // The friend gets all that was published.
    void play(const PackShare& share) {
        story.tell("the friend plays");
        // The friend's instance is made once and only synchronised afterwards. It therefore goes
        // through the later publications as an existing installation, with the files of the
        // earlier ones in place.
        if (!fs::exists(launcher.paths.instance_dir("f")))
            create_packwiz_instance(launcher, {.name = "f", .url = share.pack_url});
        sync_modpack(launcher, "f", SyncMode::update, [](const LaunchProgress&) {}, {});
        Words got;
        // Compares by word, so a file may reach the friend under another name than it has in the
        // repository.
        for (const auto& [path, bytes] : tree("f")) got.insert(word_in(bytes));
        for (const std::string& word : published_things())
            Story::expect(got.contains(word), "the friend did not get " + word);
    }

    // Holds two rules after each publication, complete or not: no private thing becomes public,
    // and friends keep what no author took from them.
    void check(const Author& author, const Words& before, const Words& had) {
        const Words now = published();
        // Only words that are new in this publication count. One that was public before may still
        // be found after it has been left out.
        for (const std::string& word : now)
            Story::expect(before.contains(word) || !author.left_out.contains(word), word + " is public");
        const Words has = published_things();
        // A thing that friends had may go only because this author left it out or took it out.
        // Whatever is gone stays in `withdrawn` for the rest of the story, so publish() does not
        // demand it from another author who still has the file.
        for (const std::string& word : had) {
            Story::expect(has.contains(word) || author.left_out.contains(word) || author.taken_out.contains(word),
                          "friends lost " + word);
            if (!has.contains(word)) withdrawn.insert(word);
        }
    }

    void synchronise(Author& author) {
        if (!author.launcher.instances.get("a").share) return;
        const Words before = published();
        if (story.happens(15)) {
            story.tell("some mods cannot be had for a while");
            for (const auto& [path, bytes] : offered)
                if (story.happens(40)) server.serve(path, {.status = 404});
            run(author, "synchronises", "", 0);
            // Serves all files again with the bytes kept in `offered`, also those that had not
            // been taken away.
            for (const auto& [path, bytes] : offered) server.serve(path, {.body = bytes});
            author.follows = false;
            // Half of the time the step ends here, and later steps start from an instance that may
            // lack files. Otherwise the run below has to fetch what was missing.
            if (story.happens(50)) return;
        }
        bool ended = run(author, "synchronises", "", 20);
        if (ended && author.launcher.instances.get("a").behind_share)  // the disk did not take all
            ended = run(author, "synchronises", "", 0);
        Story::expect(published() == before, "a synchronisation published something");
        // An author whose run was cut off may lack something, so nothing is expected of the
        // instance and no flag is set.
        author.follows = ended;
        if (!ended) return;
        const auto things = author.things();
        for (const std::string& word : published_things())
            Story::expect(things.contains(word) || author.left_out.contains(word), "did not get " + word);
        // All of the pack is here again, so earlier removals no longer excuse a loss in the next
        // publication.
        author.taken_out.clear();
    }

    void relink(Author& author) {
        if (repository.empty()) return;
        run(author, "relinks", server.url("/github-web/someone/" + repository), 20);
        // The repository may hold things that this author does not have, so the next publication
        // may well be told of a newer one.
        author.follows = false;
    }

    void disconnect(Author& author) {
        if (!author.launcher.instances.get("a").share) return;
        run(author, "disconnects", "", 0);
        author.follows = false;
        // Links to the same repository at once, which keeps the story to a single one. If this run
        // is cut off and leaves no share, publish() links again.
        relink(author);
    }

    // Another setup. What only this one is without may still be shared.
    void make_setup(Author& author) {
        // There are two possible ids, and drawing one that exists deletes it, so setups come and
        // go during a story.
        const std::string id = "export-" + std::to_string(story.below(2));
        const auto configs = export_configs(author.launcher.paths, "a");
        if (std::ranges::count(configs, id, &ExportConfig::id)) {
            story.tell(author.name + " deletes " + id);
            forget_export_config(author.launcher, "a", id);
            return;
        }
        story.tell(author.name + " makes " + id);
        // A copy of the present state, which also replaces the record of a deleted setup with the
        // same id. Things left out of the shared pack later do not concern this setup, while
        // choose() erases a ticked word from both records.
        author.kept_from[id] = author.left_out;
        ExportSelection usual = default_selection(author.launcher, "a");
        if (const auto things = author.things(); !things.empty() && story.happens(50)) {
            const auto& [word, path] = *std::next(things.begin(), story.below(static_cast<int>(things.size())));
            story.tell("  without " + path);
            // The path is struck from the chosen ones but entered as known, which is also how
            // choose_settings() marks the settings that are to stay out.
            std::erase(usual.mods, path);
            usual.known_mods.push_back(plain(path));
        }
        save_export_config(author.launcher, "a",
                           {.id = id,
                            .name = id,
                            .format = story.any_of<ExportFormat>(
                                {ExportFormat::packwiz, ExportFormat::modrinth, ExportFormat::curseforge}),
                            .pack_name = id,
                            .version = "1",
                            .selection = std::move(usual)});
    }

    // All of the folder, as older launchers and other computers say it.
    void choose_settings(Author& author) {
        // share_config() comes first because it makes and stores the setup when there is none;
        // chooses() then has one to look at.
        ExportConfig config = share_config(author.launcher, author.launcher.instances.get("a"), "");
        if (chooses(author, "config")) return;
        story.tell(author.name + " chooses the folder config");
        // The settings that the author keeps private are noted before the folder is chosen as a
        // whole, and both are saved together. Without these entries nothing in the setup would
        // tell them from the rest of the folder.
        for (const auto& [word, path] : author.things())
            if (path.starts_with("config/") && author.left_out.contains(word))
                config.selection.known_mods.push_back(path);
        config.selection.files.push_back("config");
        save_export_config(author.launcher, "a", config);
    }

    // A friend who goes on with the pack.
    void join(Author& author) {
        // Until somebody has published there is nothing to install, and the step passes without
        // effect.
        if (repository.empty() || public_files().empty()) return;
        story.tell(author.name + " installs the pack and joins its authors");
        const std::string address = server.url("/github-raw/someone/" + repository + "/main/pack.toml");
        create_packwiz_instance(author.launcher, {.name = "a", .url = address});
        sync_modpack(author.launcher, "a", SyncMode::update, [](const LaunchProgress&) {}, {});
        author.launcher.instances.change("a", [](Instance& now) { now.modpack_locked = false; });
        // The instance was installed from the repository's own address; linking it to the same
        // repository makes a player of the pack one of its authors.
        relink(author);
    }

    void update_beneath(Author& author) {
        story.tell(author.name + " updates the pack beneath");
        // The flag goes before the update, so the author is not held to having the repository's
        // newest state afterwards.
        author.follows = false;  // it takes the place of what came from the repository
        if (std::holds_alternative<PackwizPack>(author.launcher.instances.get("a").pack)) {
            // The pack that cat has installed is the shared repository itself. It gets no new
            // version here, and the instance is only synchronised with it.
            if (author.name != "cat") publish_packwiz_beneath();
            sync_modpack(author.launcher, "a", SyncMode::update, [](const LaunchProgress&) {}, {});
        } else {
            update_modpack(author.launcher, "a", publish_pack_beneath().version_id, {}, progress(), {});
        }
    }

    void damage(Author& author) {
        const Paths& paths = author.launcher.paths;
        // Neither kind of damage happens before the drawn record exists. The author's sets stay as
        // they are: what was left out has to remain private even when the launcher has lost its
        // notes about it.
        const fs::path record = story.happens(50) ? paths.known_files("a") : paths.export_configs("a");
        if (!fs::exists(record)) return;
        if (story.happens(50)) {
            story.tell(author.name + "'s copy of the repository is lost");
            fs::remove_all(share_clone_folder(author.launcher.paths, "a"));
            return;
        }
        story.tell(author.name + "'s " + record.filename().string() + " is damaged");
        // An object that breaks off within its first key, so it cannot be read as JSON.
        base::replace_file(record, "{\"mods/");
    }

    void export_it(Author& author) {
        const Instance instance = author.launcher.instances.get("a");
        const std::vector<ExportConfig> configs = export_configs(author.launcher.paths, "a");
        if (configs.empty()) return;
        // Any stored setup may be drawn, the shared one included. That one is measured by
        // left_out, the others by what was left out when they were made.
        const std::string id = story.any_of(configs).id;
        story.tell(author.name + " exports " + id);
        const ConfiguredExport wanted = configured_export(author.launcher, "a", id);
        const fs::path archive = export_pack(author.launcher, wanted.request, wanted.signing, [](const auto&) {});
        const base::ZipFile zip(archive);
        for (const auto& entry : zip.entries()) {
            // The name of the entry goes first, so a word in the name counts before one in the
            // bytes.
            const std::string word = word_in(entry.name + zip.read(entry.name).value_or(""));
            // The other author may have published it: then this one has it, too.
            Story::expect(
                !(id == "share" ? author.left_out : author.kept_from[id]).contains(word) || published().contains(word),
                word + " is in the export");
        }
        share_on(archive, wanted.request.format);
        fs::remove(archive);
    }

    // Somebody makes a pack of their own of an exported one.
    void share_on(const fs::path& archive, ExportFormat format) {
        // `edits` numbers these folders, too, so each export meets a new launcher that knows
        // nothing of earlier ones.
        Launcher other(folder.path() / ("other" + std::to_string(++edits)));
        other.paths.ensure_base();
        other.set_session_git_token(GitHost::github, testing::GitHosts::token);
        std::string id;
        if (format == ExportFormat::packwiz) {
            id = create_packwiz_instance(other, {.url = extract_packwiz_pack(other.paths, archive)}).id;
            sync_modpack(other, id, SyncMode::update, [](const LaunchProgress&) {}, {});
        } else {
            const packwiz::Source source = format == ExportFormat::modrinth ? "modrinth" : "curseforge";
            id = install_modpack_file(other, archive, source, {}, [](const Instance&) {}, progress(), {}).id;
        }
        other.instances.change(id, [](Instance& now) { now.modpack_locked = false; });
        PublishRequest request{.instance_id = id};
        // The first call agrees to nothing, to see what the launcher asks. Files out of an export
        // have been given away already, so none may count as personal; the embedded ones are
        // agreed to in a second call.
        PublishResult result = Vornick_core::publish_pack(other, request, [](const auto&) {});
        Story::expect(result.personal.empty(), "what somebody else exported is taken for private");
        request.agreed_on = result.embedded;
        if (result.needs_confirm) result = Vornick_core::publish_pack(other, request, [](const auto&) {});
        Words shared;
        // Only files in folders count: an index beside them can name a thing whose file is absent.
        // Path and bytes each give a word, since a copy may carry one in its name and another
        // inside.
        for (const auto& [path, bytes] : hosts.files("github", result.share.value().repo_name))
            if (path.find('/') != path.npos) shared.insert({word_in(path), word_in(bytes)});  // it may be a copy
        // Settings are exempt, as the folder config is not part of a setup unless it is chosen.
        // Everything else that came with the export has to be in the new repository.
        for (const auto& [path, bytes] : files_below(other.paths.instance_game_dir(id)))
            Story::expect(path.starts_with("config/") || shared.contains(word_in(bytes)),
                          "an exported pack that is shared lacks " + path);
    }

    void tell(int steps) {
        for (int step = 0; step < steps; ++step) {
            Author& author = authors[story.below(3)];
            // This is where cat enters the story. The step is used up even when there is nothing
            // to join yet.
            if (!fs::exists(author.launcher.paths.instance_config("a"))) {
                join(author);
                continue;
            }
            // Of 100 numbers, 25 add, 25 edit, 13 choose, 22 publish, 5 synchronise, 4 relink, one
            // disconnects and one damages. With a pack installed, the last four go to
            // update_beneath() half of the time; otherwise 96 chooses the settings folder, 97
            // makes or deletes a setup, and 98 and 99 export.
            const int what = story.below(100);
            if (what < 25) add(author);
            else if (what < 50) edit(author);
            else if (what < 63) choose(author);
            else if (what < 85) publish(author);
            else if (what < 90) synchronise(author);
            else if (what < 94) relink(author);
            else if (what < 95) disconnect(author);
            else if (what < 96) damage(author);
            else if ((has_pack || author.name == "cat") &&
                     !std::holds_alternative<NoPack>(author.launcher.instances.get("a").pack) && story.happens(50))
                update_beneath(author);
            else if (what < 97) choose_settings(author);
            else if (what < 98) make_setup(author);
            else export_it(author);
        }
    }

    Story& story;
    const Session session;
    testing::GitHosts hosts{server};
    testing::PackwizPack beneath{server, "/beneath"};
    // tell() draws an index from 0 to 2, so the size has to match.
    std::array<Author, 3> authors;
    std::string repository;
    Words withdrawn;  // by an author: the others do not bring it back by themselves
    // The commit at which `cloned` was read. Both are mutable because public_files() renews them
    // within const checks.
    mutable std::string cloned_commit;
    mutable Tree cloned;
    std::map<std::string, std::string> last_agreed;
    std::map<std::string, std::string> offered;  // files of providers, by their addresses
    std::map<std::string, int> versions;
    std::map<std::string, std::string> types;
    std::vector<std::string> pack_words;
    // `edits` makes builds, new file names and the folders of share_on() distinct, so it must only
    // ever grow.
    int words = 0, edits = 0, pack_version = 0;
    bool has_pack = false;
};

// As the page does it.
void SharingStory::tick(Author& author, const std::string& path, bool in) {
    const std::string id = shared_setup(author.launcher.instances.get("a"));
    SetupChanges changes;
    (in ? changes.ticked : changes.unticked).push_back(path);
    // Says of a file whether it will be in the pack after this change, and of a folder whether
    // anything below it will. It gets itself as an argument since a lambda has no name to call
    // itself by. For the topmost nodes the answer is dropped: what counts are the folders entered
    // in changes.unticked.
    const auto is_on = [&](const auto& self, const ExportNode& node) -> bool {
        // The tree still shows the stored choice, so the file in question answers with `in` and
        // the others with what is stored.
        if (!node.is_dir) return node.rel_path == path ? in : node.part != PackPart::left_out;
        bool is_used = false;
        // Unlike ||, this visits each child even after one is in use, which is needed because any
        // folder below may have to be unticked as well.
        for (const ExportNode& child : node.children) is_used |= self(self, child);
        // Unticking the last used file in scripts/deep/er enters er, then deep, and then scripts
        // if nothing else in it is used. From then on chooses() finds scripts missing from the
        // setup, and add() has to tick a new script itself.
        if (!is_used && node.part != PackPart::left_out) changes.unticked.push_back(node.rel_path);
        return is_used;
    };
    for (const ExportNode& node : export_tree(author.launcher, "a", id).files) is_on(is_on, node);
    change_saved_setup(author.launcher, "a", id, changes);
}

}  // namespace

TEST_CASE("what was left out of a shared pack stays private, and friends lose nothing that nobody took out") {
    // Each story gets a SharingStory of its own, so its launchers, counters and records start
    // afresh.
    tell_stories("sharing", {9, 13, 15}, 12, [](Story& story, int steps) { SharingStory(story).tell(steps); });
}
