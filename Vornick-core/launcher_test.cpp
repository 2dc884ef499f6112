/*
 * Tests the launcher on real files in a private folder: how settings are read, saved and repaired,
 * how credentials are kept, and how the caches are measured and cleared. Most tests write a
 * settings file by hand, call the launcher, then look at the result or at the file itself. Because
 * the launcher reads the file anew at each use, one Core can serve a whole row of cases. Tests
 * that replace the services document put the earlier one back at the end.
 */
#include "Vornick-core/launcher.h"

#include "Vornick-core/error.h"
#include "base/file.h"
#include "base/secrets.h"
#include "base/services.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

// `folder` is declared first because the launcher's root lies inside it. That root, "data", is not
// created here, so a test can see whether the launcher creates it.
struct Core {
    base::PrivateFolder folder{fs::temp_directory_path()};
    Launcher launcher{folder.path() / "data"};

    // Goes round the launcher, so the text may be damaged or hold credentials in the clear. The
    // root has to be made first, as nothing else may have done so.
    void write(const std::string& settings) {
        base::create_folders(launcher.paths.root());
        base::replace_file(launcher.paths.settings_file(), settings);
    }
    std::string file() { return base::read_file(launcher.paths.settings_file()); }
};

void save(Core& core, const std::string& changes) {  // as the page does
    core.launcher.save_settings(json::from_text<json::Changes<LauncherSettings>>(changes));
}

}  // namespace

TEST_CASE("settings: reading creates nothing, saving writes every key") {
    Core core;
    CHECK(core.launcher.settings() == LauncherSettings{});
    // Reading must leave no trace: the defaults come from memory, not from a file written on the
    // way.
    CHECK_FALSE(fs::exists(core.launcher.paths.root()));
    // Sets three fields, yet the file below must hold the defaults of the others as well.
    core.launcher.change_settings([](LauncherSettings& s) {
        s.default_resolution = {1920, 1080};
        s.instance_folders = {{"f", "Földer"}};
        s.manual_download_folders = {};
    });
    // Compared to the letter, so a change in the order of keys, a name, a default or the
    // indentation shows up here. The umlaut is written as it is, not escaped.
    CHECK(core.file() == R"({
  "default_max_memory_mb": 4096,
  "default_min_memory_mb": 512,
  "java_path": null,
  "java_policy": "auto",
  "keep_open": true,
  "theme": "ambrel-grey",
  "accent_color": null,
  "pack_url": null,
  "dev_mode": false,
  "curseforge_api_key": null,
  "github_token": null,
  "forge_tokens": {},
  "selected_instance": null,
  "pre_launch_command": null,
  "post_exit_command": null,
  "launch_behavior": "keep",
  "default_resolution": [
    1920,
    1080
  ],
  "start_minimized": false,
  "console_on_launch": false,
  "console_on_crash": true,
  "console_on_quit": false,
  "record_playtime": true,
  "show_playtime": true,
  "playtime_in_hours": false,
  "discord_rpc": true,
  "reduce_motion": false,
  "locale": "en",
  "pseudo_localize": false,
  "high_contrast": false,
  "close_to_tray": false,
  "show_featured": true,
  "instance_folders": [
    {
      "id": "f",
      "name": "Földer",
      "color": null,
      "collapsed": false
    }
  ],
  "auto_update": true,
  "last_version": null,
  "download_concurrency": 16,
  "manual_download_folders": []
})");
}

TEST_CASE("settings: what a file may hold") {
    Core core;
    // An empty array is taken as settings with every field left out, and an unknown key is passed
    // over.
    for (const char* text : {"{}", " [] \n", R"({"unknown":[{}]})"}) {
        core.write(text);
        CHECK(core.launcher.settings() == LauncherSettings{});
    }
    // Each text is faulty in its own way: empty, followed by more, begun with a byte order mark,
    // of the wrong type, or with a field doubled, null or missing.
    struct {
        const char* text;
        const char* error;
    } cases[] = {
        {"", "EOF while parsing a value"},
        {"{} x", "trailing characters"},
        {"\xEF\xBB\xBF{}", "expected value"},
        {"7", "expected struct LauncherSettings"},
        {R"({"theme":"a","theme":"b"})", "duplicate field `theme`"},
        {R"({"keep_open":null})", "invalid type: null"},
        {R"({"instance_folders":[{"id":"a"}]})", "missing field `name`"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        core.write(c.text);
        // If nothing is thrown the word "none" stays, and the check of the beginning fails.
        std::string error = "none";
        try {
            core.launcher.settings();
        } catch (const SerializationError& e) { error = e.what(); }
        CHECK(error.starts_with("failed to (de)serialize " + core.launcher.paths.settings_file().string() + ": "));
        CHECK_MESSAGE(error.find(c.error) != std::string::npos, error);
    }
}

// Two files are damaged in turn. The second gets the ending "-2", so the first one set aside is
// not overwritten.
TEST_CASE("settings: a damaged file is set aside by the next change") {
    Core core;
    core.write("{");
    core.launcher.change_settings([](LauncherSettings& settings) { settings.theme = "moss"; });
    CHECK(core.launcher.settings().theme == "moss");
    core.write("[");
    save(core, "{}");
    CHECK(core.launcher.settings() == LauncherSettings{});
    CHECK(base::read_file(core.launcher.paths.root() / "settings.json.damaged") == "{");
    CHECK(base::read_file(core.launcher.paths.root() / "settings.json.damaged-2") == "[");
}

TEST_CASE("credentials are protected in the file, and tokens never leave for the page") {
    Core core;
    core.write(R"({"curseforge_api_key":" my key ","github_token":"old token","forge_tokens":{"gitlab":"lab token"}})");
    // The blanks around the key come back too: it is used exactly as written, not trimmed.
    CHECK(core.launcher.cf_key() == " my key ");

    const LauncherSettings page = core.launcher.settings_for_page();
    // Both searches must end at the same place, so the first key that ends in `token` is followed
    // by null. "forge_tokens" does not match, because of its s.
    CHECK(json::to_text(page).find("token\"") == json::to_text(page).find("token\":null"));
    CHECK(json::to_text(page).find(R"("forge_tokens":{})") != std::string::npos);
    CHECK(page.curseforge_api_key->stored == " my key ");
    // Sends empty tokens, as a page would that was given none; the stored ones must survive this.
    save(core, R"({"theme":"other","github_token":null,"forge_tokens":{}})");

    // Only the theme was really changed, yet the plain credentials are gone from the file, since
    // each save protects whatever it finds.
    for (const char* secret : {"my key", "old token", "lab token"})
        CHECK(core.file().find(secret) == std::string::npos);
    const LauncherSettings stored = core.launcher.settings();
    CHECK(stored.theme == "other");
    CHECK(stored.github_token->text() == "old token");
    CHECK(stored.git_host_tokens.at("gitlab").text() == "lab token");
    CHECK(core.launcher.cf_key() == " my key ");

    // Unlike the tokens, the key is known to the page, so a null from there does remove it.
    save(core, R"({"curseforge_api_key":null})");
    CHECK_FALSE(core.launcher.settings().curseforge_api_key);
}

TEST_CASE("a credential that cannot be read here stays until the user sets another") {
    Core core;
    std::string foreign = base::protect("key");
    // Changes one character three quarters of the way in, such as index 30 of 40. Choosing between
    // A and B makes sure that it really differs.
    foreign[foreign.size() * 3 / 4] = foreign[foreign.size() * 3 / 4] == 'A' ? 'B' : 'A';
    // The rest means nothing if the altered text can still be revealed, so the test stops here in
    // that case.
    REQUIRE_FALSE(base::reveal(foreign));
    core.launcher.change_settings([&](LauncherSettings& s) { s.curseforge_api_key = Secret{foreign}; });
    CHECK_FALSE(core.launcher.settings_for_page().curseforge_api_key);
    // The page was shown no key and does not mention it, so the unreadable one must stay in the
    // file unchanged.
    save(core, R"({"theme":"other"})");
    CHECK(core.launcher.settings().curseforge_api_key->stored == foreign);
    save(core, R"({"curseforge_api_key":"new"})");
    CHECK(core.launcher.cf_key() == "new");
}

TEST_CASE("without a key of the user's own the deployment's serves") {
    const std::string before = base::services_document();
    base::use_services(R"({"curseforge-key":"deployed"})");
    Core core;
    // No key, a file that cannot be read, and a key of blanks alone: three ways to end at the
    // deployment's.
    for (const char* settings : {"{}", "{", R"({"curseforge_api_key":"  "})"}) {
        core.write(settings);
        CHECK(core.launcher.cf_key() == "deployed");
    }
    base::use_services(before);
}

TEST_CASE("as many files are fetched at once as the settings say, within reason") {
    // Covers both ends of the range, a value within it that passes as it is, and a damaged file,
    // which leaves the installer's own 16.
    const struct {
        const char* settings;
        std::size_t workers;
    } cases[] = {
        {R"({"download_concurrency":0})", 1},
        {R"({"download_concurrency":24})", 24},
        {R"({"download_concurrency":4294967295})", 256},
        {"{", 16},
    };
    Core core;
    for (const auto& [settings, workers] : cases) {
        CAPTURE(settings);
        core.write(settings);
        CHECK(core.launcher.pack_installer().workers == workers);
    }
}

TEST_CASE("a token for this run reaches every thread but no file") {
    Core core;
    core.launcher.set_session_git_token(GitHost::gitlab, "t");
    CHECK(core.launcher.session_git_token(GitHost::gitlab) == "t");
    // Tokens are kept by host, so one for GitLab says nothing about GitHub.
    CHECK_FALSE(core.launcher.session_git_token(GitHost::github));
    // Giving no token removes the entry, rather than storing an empty one.
    core.launcher.set_session_git_token(GitHost::gitlab, std::nullopt);
    CHECK_FALSE(core.launcher.session_git_token(GitHost::gitlab));
}

TEST_CASE("the caches are measured and cleared") {
    Core core;
    const Paths& paths = core.launcher.paths;
    // The folders do not exist yet; measuring and clearing must take that as empty, not as a
    // failure.
    CHECK(core.launcher.cache_size() == 0);
    CHECK(core.launcher.clear_cache() == 0);
    const fs::path kept = paths.modpack_cache_dir() / "a.zip";
    // Five bytes go into each of three files, but the one in the modpack cache is not counted,
    // which makes 10 and not 15.
    for (const fs::path& file : {paths.modrinth_cache_dir() / "a/b", paths.image_cache_dir() / "c", kept}) {
        base::create_folders(file.parent_path());
        base::replace_file(file, "12345");
    }
    // Both links lead from a cleared cache to the kept file or its folder. Following them would
    // raise the size above 10, and clearing through them would delete the file checked last.
    fs::create_symlink(kept, paths.image_cache_dir() / "link");
    fs::create_directory_symlink(kept.parent_path(), paths.image_cache_dir() / "links");
    CHECK(core.launcher.cache_size() == 10);
    CHECK(core.launcher.clear_cache() == 0);
    CHECK_FALSE(fs::exists(paths.image_cache_dir()));
    CHECK(fs::exists(kept));
}
