/*
 * Exports instances in all three formats and mostly judges the archive by installing it again and
 * comparing the file trees. Other tests open the archive and look at its index, signature or
 * entries, or read the progress reports. The last ones check that equal input gives equal bytes
 * and that a failed export leaves no file. One test runs the signify-openbsd program, and another
 * lowers the process's file size limit for a moment.
 */
#include "Vornick-core/export/export.h"

#include "Vornick-core/export/export_file.h"
#include "Vornick-core/export/export_fixture.h"
#include "Vornick-core/export/signing_key.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "base/cancelled.h"
#include "base/process.h"
#include "base/zip.h"

#include <doctest/doctest.h>
#include <nlohmann/json.hpp>

#include <csignal>

#include <sys/resource.h>

using namespace Vornick_core;

namespace {

// Adds to the instance of Exports the way out and back in: writing packs, and installing them by
// the route that each format takes.
struct Exported : Exports {
    std::vector<fs::path> written;

    // Archives land in the export folder, which may lie outside the test's temporary folder, so
    // each one is removed here.
    ~Exported() {
        for (const fs::path& file : written) fs::remove(file);
    }

    fs::path write_pack(const PackRequest& wanted, const std::optional<Signing>& signing = {}) {
        // If the export throws, nothing is added to the list, so only finished archives are
        // removed later.
        written.push_back(export_pack(launcher, wanted, signing, [](const ExportProgress&) {}));
        return written.back();
    }

    Instance install_file(const fs::path& pack, const std::string& source, std::vector<std::string> optional = {}) {
        return install_modpack_file(launcher, pack, source, {.optional = std::move(optional)}, [](const Instance&) {},
                                    progress(), {});
    }
    // A packwiz pack is unpacked first and installed from the resulting address. Creating the
    // instance does not fetch its files; the sync does, so the instance is read again afterwards.
    Instance install_packwiz(const fs::path& pack, NewPackwizInstance wanted) {
        wanted.url = extract_packwiz_pack(launcher.paths, pack.string());
        const std::string id = create_packwiz_instance(launcher, wanted).id;
        sync_modpack(launcher, id, SyncMode::update, [](const LaunchProgress&) {}, {});
        return launcher.instances.get(id);
    }
};

// One text for game, loader and loader version, such as "1.20.1 Fabric 0.16.9". Without an exact
// loader version it ends in a space.
std::string versions(const Instance& instance) {
    const auto* const exact = std::get_if<ExactLoader>(&instance.loader_version);
    return instance.minecraft_version + ' ' + std::string(display_name(instance.loader)) + ' ' +
           (exact ? exact->value : "");
}

}  // namespace

TEST_CASE_FIXTURE(Exported, "a pack of any format installs as the instance that it was made of") {
    for (const char* provider : {"modrinth", "curseforge"}) {
        const std::string name = provider;
        install_mod(provider, name + ".jar");
        install_mod(provider, name + " pack.zip", "resourcepack");
        install_mod(provider, name + "-light.zip", "shader");
        // Its bytes no longer match the published file, so a download would bring back the wrong
        // contents and the pack has to carry it.
        write("a", install_mod(provider, name + "-changed.jar"), "changed");
        const std::string off = install_mod(provider, name + "-off.jar");
        // Switched off after it was installed: the record still names the old path, and the file
        // now ends in ".disabled".
        fs::rename(game("a") / off, game("a") / (off + ".disabled"));
    }
    // One optional mod of each provider, because each of the two index formats can offer only its
    // own provider's mod as a choice.
    const std::string at_modrinth = install_mod("modrinth", "optional-m.jar");
    const std::string at_curseforge = install_mod("curseforge", "optional-c.jar");
    write("a", "mods/own.jar", "own");
    write("a", "mods/own-off.jar.disabled", "own");
    // Accents, spaces, "#", "&" and "%" have to survive both the zip and the addresses of a
    // packwiz pack.
    write("a", "config/Ünï & co/#1 100%.toml", "a = 1");
    write("a", "config/empty", "");
    write("a", "options.txt", "lang:de_de");
    write("a", "logs/latest.log", "not chosen");

    PackRequest wanted = request();
    for (const char* path : {"config", "options.txt"}) wanted.selection.files.push_back(path);
    // The first is off by default and the second on. The two descriptions tell them apart after
    // the packwiz export.
    wanted.selection.optional = {{at_modrinth, {false, "one"}}, {at_curseforge, {true, "two"}}};
    // What a full copy should hold: everything but the logs, which were not chosen, and the
    // providers' switched-off mods. The endings "h-off" and "e-off" match modrinth-off and
    // curseforge-off, but not own-off, which is expected in the copy.
    Tree all = tree("a");
    std::erase_if(all, [&](const auto& file) {
        return file.first.ends_with("e-off.jar.disabled") || file.first.ends_with("h-off.jar.disabled") ||
               file.first.starts_with("logs/");
    });
    // 18 files were written: five for each provider, the two optional mods, and six others. Two
    // switched-off mods and the log are taken away.
    REQUIRE(all.size() == 15);
    const auto without = [&](const std::string& path) {
        Tree rest = all;
        rest.erase(path);
        return rest;
    };

    wanted.format = ExportFormat::modrinth;
    const fs::path mrpack = write_pack(wanted);
    CHECK(mrpack.filename().string().starts_with("My-Pack"));
    Instance copy = install_file(mrpack, "modrinth", {at_modrinth});
    CHECK(versions(copy) == "1.20.1 Fabric 0.16.9");
    CHECK(tree(copy.id) == all);
    // With no choice made, only the Modrinth mod is missing. The CurseForge one is among the
    // overrides and is installed in any case.
    CHECK(tree(install_file(mrpack, "modrinth").id) == without(at_modrinth));

    wanted.format = ExportFormat::curseforge;
    const fs::path zip = write_pack(wanted);
    const auto optional = preflight_file(launcher, zip, "curseforge").optional;
    // Only the CurseForge mod can be declined here; this time the Modrinth one is carried as a
    // file.
    REQUIRE(optional.size() == 1);
    copy = install_file(zip, "curseforge", {optional[0].id});
    CHECK(versions(copy) == "1.20.1 Fabric 0.16.9");
    CHECK(tree(copy.id) == all);
    CHECK(tree(install_file(zip, "curseforge").id) == without(at_curseforge));

    wanted.format = ExportFormat::packwiz;
    const fs::path packwiz = write_pack(wanted);
    // Packwiz can describe files of both providers, so both stay optional, with their descriptions
    // and defaults.
    const auto parts = optional_components(launcher.pack_installer(), extract_packwiz_pack(launcher.paths, packwiz));
    REQUIRE(parts.size() == 2);
    CHECK(parts[0].description == "two");
    CHECK(parts[0].chosen);
    CHECK_FALSE(parts[1].chosen);
    copy = install_packwiz(packwiz, {.optional = std::vector{parts[0].id, parts[1].id}});
    CHECK(versions(copy) == "1.20.1 Fabric 0.16.9");
    CHECK(tree(copy.id) == all);
    // The first part is the CurseForge mod, described as "two"; leaving out the other one drops
    // the Modrinth mod.
    CHECK(tree(install_packwiz(packwiz, {.optional = std::vector{parts[0].id}}).id) == without(at_modrinth));
}

TEST_CASE_FIXTURE(Exported, "a pack without any file still has the game version and the loader") {
    for (const LoaderKind kind : {LoaderKind::vanilla, LoaderKind::neo_forge, LoaderKind::forge, LoaderKind::quilt}) {
        launcher.instances.change("a", [&](Instance& instance) {
            instance.loader = kind;
            // The plain game gets a loader version too, which the export has to drop.
            instance.loader_version = ExactLoader{"47.2.0"};
        });
        const bool vanilla = kind == LoaderKind::vanilla;
        // Without a loader, versions() still puts a space after the name, hence the lone space.
        const std::string expected = "1.20.1 " + std::string(display_name(kind)) + (vanilla ? " " : " 47.2.0");
        CHECK(versions(install_file(write_pack(request(ExportFormat::modrinth)), "modrinth")) == expected);
        CHECK(versions(install_file(write_pack(request(ExportFormat::curseforge)), "curseforge")) == expected);
        CHECK(versions(install_packwiz(write_pack(request()), {})) == expected);
    }
}

TEST_CASE_FIXTURE(Exported, "the first NeoForge goes by the name that each format has for it") {
    launcher.instances.change("a", [&](Instance& instance) {
        instance.loader = LoaderKind::neo_forge;
        // This version has the game version in front. Packwiz and Modrinth want the bare number,
        // and CurseForge wants the game version in the loader's id.
        instance.loader_version = ExactLoader{"1.20.1-47.1.106"};
    });
    const auto document = [&](ExportFormat format, const char* name) {
        return base::ZipFile(write_pack(request(format))).read(name).value();
    };
    // The quotes belong to the search: they rule out a match within "1.20.1-47.1.106".
    CHECK(document(ExportFormat::packwiz, "pack.toml").find("neoforge = \"47.1.106\"") != std::string::npos);
    CHECK(document(ExportFormat::modrinth, "modrinth.index.json").find("\"47.1.106\"") != std::string::npos);
    CHECK(document(ExportFormat::curseforge, "manifest.json").find("\"neoforge-1.20.1-47.1.106\"") !=
          std::string::npos);
    // Reading the pack has to take the game version off again.
    CHECK(versions(install_file(write_pack(request(ExportFormat::curseforge)), "curseforge")) ==
          "1.20.1 NeoForge 47.1.106");
}

TEST_CASE_FIXTURE(Exported, "players choose among the flavours of a signed pack") {
    const std::string fast = install_mod("modrinth", "fast.jar"), nice = install_mod("curseforge", "nice.jar");
    // Belongs to no choice, so it must be installed whatever the player picks.
    install_mod("modrinth", "always.jar");
    PackRequest wanted = request();
    wanted.unsup = true;
    wanted.selection.flavor_groups = {{"look", "Look", " ", "client", {{"fast", "Fast"}, {"nice", "Nice"}}}};
    // Assignments go by the path of the content and name ids of choices, not of the group.
    wanted.selection.flavor_assignments = {{fast, {"fast"}}, {nice, {"nice"}}};
    const fs::path pack = write_pack(wanted, Signing{});

    const base::ZipFile zip(pack);
    const std::string key = public_key_text(signing_key(launcher.paths, "a"), packwiz::unsup::SignFormat::signify);
    // The signature is checked by a separate program, so that a mistake shared by signing and
    // verifying would not go unnoticed.
    const fs::path work = folder.path() / "signify";
    base::create_folders(work);
    base::replace_file(work / "pack.toml", zip.read("pack.toml").value());
    base::replace_file(work / "unsup.sig", zip.read("unsup.sig").value());
    // The program expects a comment line and then the key alone, so the word before the first
    // space of the key text is cut off.
    base::replace_file(work / "key.pub", "untrusted comment: key\n" + key.substr(key.find(' ') + 1) + "\n");
    base::Command verify{{"signify-openbsd", "-V", "-p", "key.pub", "-x", "unsup.sig", "-m", "pack.toml"}};
    verify.folder = work;
    CHECK(base::run(verify).code == 0);
    // The same signature has to fail for other contents; otherwise the success above would prove
    // little.
    base::replace_file(work / "pack.toml", "other");
    CHECK(base::run(verify).code != 0);

    const Instance copy = install_packwiz(pack, {.unsup = true, .flavors = {"nice"}, .public_key = key});
    // The choice "nice" brings its mod and the unassigned one, while the mod of "fast" stays out.
    CHECK(tree(copy.id) == Tree{{"mods/always.jar", "always.jar"}, {"mods/nice.jar", "nice.jar"}});

    // Once changed, the mod can no longer be downloaded as it is here, and a carried file cannot
    // depend on a choice.
    write("a", fast, "changed");
    CHECK_THROWS_WITH(write_pack(wanted),
                      "modpack error: The fast.jar cannot belong to a flavor: the pack has to carry its file, since it "
                      "cannot be downloaded as it is here. Update it, or always include it");
}

// As https://support.modrinth.com describes it.
TEST_CASE_FIXTURE(Exported, "a .mrpack has all that the format asks for") {
    // The space in the name is there for the check of the download address at the end.
    const std::string optional = install_mod("modrinth", "a b.jar");
    install_mod("modrinth", "c.jar");
    PackRequest wanted = request(ExportFormat::modrinth);
    // An empty spec is on by default, yet the index has to say "optional": the default does not
    // show in it.
    wanted.selection.optional[optional] = {};
    const base::ZipFile zip(write_pack(wanted));
    // The index comes before all other entries.
    CHECK(zip.entries().front().name == "modrinth.index.json");
    const auto index = nlohmann::json::parse(zip.read("modrinth.index.json").value());
    CHECK(index.at("formatVersion") == 1);
    CHECK(index.at("game") == "minecraft");
    CHECK(index.at("versionId") == "1.0.0");
    CHECK(index.at("name") == "My Pack");
    CHECK(index.at("dependencies") == nlohmann::json{{"minecraft", "1.20.1"}, {"fabric-loader", "0.16.9"}});
    REQUIRE(index.at("files").size() == 2);
    for (const auto& file : index.at("files")) {
        // Hashes and sizes are compared with the files in the game folder, so the index is tied to
        // what the instance really holds.
        const std::string path = file.at("path"), bytes = base::read_file(game("a") / path);
        CHECK(file.at("hashes").at("sha1") == base::hex_digest(base::DigestKind::sha1, bytes));
        CHECK(file.at("hashes").at("sha512") == base::hex_digest(base::DigestKind::sha512, bytes));
        CHECK(file.at("fileSize") == bytes.size());
        const std::string need = path == optional ? "optional" : "required";
        CHECK(file.at("env") == nlohmann::json{{"client", need}, {"server", need}});
        CHECK(file.at("downloads")[0].get<std::string>().find(' ') == std::string::npos);
    }
}

TEST_CASE_FIXTURE(Exported, "an export names the mods that it cannot leave to the player") {
    PackRequest wanted = request(ExportFormat::curseforge);
    for (const char* provider : {"modrinth", "curseforge"}) {
        const std::string mod = install_mod(provider, std::string(provider) + ".jar");
        // The request was made before the mods were installed, so its default selection does not
        // know them.
        wanted.selection.mods.push_back(mod);
        wanted.selection.optional[mod] = {};
    }
    std::vector<std::string> named;
    // Each report overwrites the names. The first one comes with empty lists, so what counts is
    // the last.
    written.push_back(
        export_pack(launcher, wanted, {}, [&](const ExportProgress& report) { named = report.not_optional; }));
    // CurseForge can download its own mod and leave the choice to the player; the Modrinth mod is
    // carried. The report uses the display name, not the path.
    CHECK(named == std::vector<std::string>{"The modrinth.jar"});
}

TEST_CASE_FIXTURE(Exported, "an export names the files that would take the place of the pack's own") {
    install_mod("modrinth", "torches_1.0.jar");
    // Where the packwiz export puts its own description of the mod above; the version is not part
    // of the name.
    constexpr const char* metafile = "mods/torches.pw.toml";
    for (const char* path : {"pack.toml", "icon.png", metafile}) write("a", path, "the player's");
    for (const ExportFormat format : {ExportFormat::packwiz, ExportFormat::modrinth}) {
        PackRequest wanted = request(format);
        // "mods" stands for the whole folder, so the player's file at the metafile's path is
        // chosen along with it.
        wanted.selection.files = {"pack.toml", "icon.png", "mods"};
        std::vector<std::string> named;
        written.push_back(
            export_pack(launcher, wanted, {}, [&](const ExportProgress& report) { named = report.left_out; }));
        const bool is_packwiz = format == ExportFormat::packwiz;
        // In a .mrpack the player's files lie below "overrides/" and cannot meet the pack's own,
        // so nothing is left out.
        CHECK(named == (is_packwiz ? std::vector<std::string>{metafile, "pack.toml"} : std::vector<std::string>()));
        const base::ZipFile pack(written.back());
        // The icon is no conflict for packwiz: the player's picture is in the pack at that path.
        CHECK(pack.read(is_packwiz ? "icon.png" : "overrides/pack.toml") == "the player's");
        // The entry at the contested path is the pack's, since it names the jar.
        if (is_packwiz) CHECK(pack.read(metafile).value_or("").find("torches_1.0.jar") != std::string::npos);
    }
}

TEST_CASE_FIXTURE(Exported, "the same instance gives the same bytes") {
    install_mod("modrinth", "a.jar");
    write("a", "mods/own.jar", "own");
    for (const ExportFormat format : {ExportFormat::packwiz, ExportFormat::modrinth, ExportFormat::curseforge}) {
        const fs::path first = write_pack(request(format));
        // Equal contents written anew, so a file's time of change must not find its way into the
        // archive.
        write("a", "mods/own.jar", "own");  // anew
        const fs::path second = write_pack(request(format));
        // The second archive takes a free name beside the first. Otherwise the comparison would
        // read one file twice.
        CHECK(first != second);
        CHECK(base::read_file(first) == base::read_file(second));
    }
}

TEST_CASE_FIXTURE(Exported, "an export that is cancelled, or finds no room, leaves nothing") {
    // Two files, so that work is left when the first bytes have been reported and the stop is
    // requested.
    for (const char* path : {"mods/1.jar", "mods/2.jar"}) write("a", path, "own");
    const auto files = [&] {
        return std::distance(fs::directory_iterator(export_folder(launcher.paths)), fs::directory_iterator());
    };
    // Counted and not assumed empty, because the folder may be the user's own downloads.
    const auto before = files();
    std::stop_source stop;
    const auto cancel = [&](const ExportProgress& report) {
        // The report made before the gathering has zero bytes; waiting for more makes the stop
        // come while the archive is being written.
        if (report.done_bytes > 0) stop.request_stop();
    };
    CHECK_THROWS_AS(export_pack(launcher, request(), {}, cancel, stop.get_token()), base::Cancelled);
    CHECK(files() == before);

    // Random bytes hardly compress, so the archive has to grow past the limit of 100,000 bytes.
    // The file is written before the limit is set, which would hold for it as well.
    write("a", "mods/large.jar", base::random_bytes(200'000));
    rlimit usual = {};
    ::getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered. The hard one stays, so the process can raise its limit again
    // without special rights.
    const rlimit small = {100'000, usual.rlim_max};
    // By default this signal ends the process. Ignored, it lets the write fail with an error,
    // which the export has to report as IoError.
    const auto on_excess = std::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &small);
    CHECK_THROWS_AS(write_pack(request()), IoError);
    ::setrlimit(RLIMIT_FSIZE, &usual);
    // The limit and the signal hold for the whole process, so both are put back for the tests that
    // follow.
    std::signal(SIGXFSZ, on_excess);
    CHECK(files() == before);
}
