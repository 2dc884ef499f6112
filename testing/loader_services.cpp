#include "testing/loader_services.h"

#include "base/digest.h"
#include "base/file.h"
#include "testing/zip.h"

#include <nlohmann/json.hpp>

namespace testing {
namespace {

using Json = GameServices::Json;
using Files = std::vector<std::pair<std::string, std::string>>;

std::string program(const std::string& name) { return base::read_file(std::string(LOADER_JARS "/") + name); }

std::string sha1(const std::string& bytes) { return base::hex_digest(base::DigestKind::sha1, bytes); }

// ---- The Fabric family ----

struct FabricLoader {
    const char* version;
    Json stable;  // null: the service does not say
};

// One Fabric-like service as data. Every game is combined with every loader, so Fabric's 3 games
// and 3 loaders give 9 profiles.
struct FabricService {
    const char *name, *artifact;
    std::vector<const char*> games;
    std::vector<FabricLoader> loaders;
    int refusal;
};

// Whose mods need no translation between the game's names.
bool is_readable(const std::string& game) { return game == "26.2"; }

// Works from the inside out: for each game and loader the libraries and a profile, then the game's
// list of loaders, and last the list of games. The lists keep the order of the table.
void serve_fabric(StandIn& server, const FabricService& service) {
    const std::string root = std::string("/") + service.name;
    // Stands for the paths that the service does not have: an empty list with its own refusal
    // code, 404 for Quilt and 400 for the others.
    server.serve(root + "/*", {.body = "[]", .status = service.refusal});
    // The returned url is the repository's root, not the file's address, so a client has to append
    // the path that follows from the coordinate.
    const auto library = [&](const std::string& name, const std::string& bytes) {
        server.serve(root + "/maven/" + repository_path(name), {.body = bytes, .type = "application/java-archive"});
        return Json{{"name", name}, {"url", server.url(root + "/maven/")}};
    };

    Json games = Json::array();
    for (const std::string game : service.games) {
        games.push_back({{"version", game}, {"stable", true}});
        const std::string intermediary = "net.fabricmc:intermediary:" + game;
        Json list = Json::array();
        for (const auto& [version, stable] : service.loaders) {
            const std::string name = std::string(service.artifact) + ":" + version;
            Json loader{{"separator", "."}, {"build", 1}, {"maven", name}, {"version", version}};
            // A null is left out, so a client meets a missing key instead of a null value.
            if (!stable.is_null()) loader["stable"] = stable;
            Json entry{{"loader", loader}, {"launcherMeta", {{"version", 2}}}};
            // Fabric's service names one that does not exist.
            const std::string named = is_readable(game) ? "net.fabricmc:intermediary:0.0.0" : intermediary;
            // Three outcomes: 1.20.1 names its own intermediary, 26.2 from Fabric names 0.0.0, and
            // 26.2 from Quilt, where stable is null, has no such key.
            if (!is_readable(game) || !stable.is_null())
                entry["intermediary"] = {{"maven", named}, {"version", game}, {"stable", true}};
            list.push_back(entry);

            Json libraries{library(name, program("loader.jar"))};
            if (!is_readable(game))
                libraries.insert(libraries.begin(), library(intermediary, make_zip({{"library.txt", intermediary}})));

            // For Fabric 0.16.9 on 1.20.1 the id is fabric-loader-0.16.9-1.20.1. The JVM argument
            // contains a space after the equals sign but is one argument, so splitting it at
            // spaces would break it.
            const Json profile{
                {"id", std::string(service.name) + "-loader-" + version + "-" + game},
                {"inheritsFrom", game},
                {"releaseTime", "2025-01-01T10:00:00+0000"},
                {"time", "2025-01-01T10:00:00+0000"},
                {"type", "release"},
                {"mainClass", "loader.Start"},
                {"arguments", {{"game", Json::array()}, {"jvm", {"-DFabricMcEmu= net.minecraft.client.main.Main "}}}},
                {"libraries", libraries}};
            server.serve(root + "/versions/loader/" + game + "/" + version + "/profile/json", {.body = profile.dump()});
        }
        server.serve(root + "/versions/loader/" + game, {.body = list.dump()});
    }
    server.serve(root + "/versions/game", {.body = games.dump()});
}

// ---- Forge and NeoForge ----

class Repository {
public:
    // The flag is kept beside the root path because installer_path chooses the Maven group by it.
    // The server is held by reference and has to outlive this object.
    Repository(StandIn& server, bool neoforge)
        : server_(server), neoforge_(neoforge), root_(neoforge ? "/neoforge-maven/releases/" : "/forge-maven/") {}

    // An entry of a list of libraries; the file itself is served.
    Json offered(const std::string& name, const std::string& bytes) const {
        const std::string path = repository_path(name);
        server_.serve(root_ + path, {.body = bytes, .type = "application/java-archive"});
        return entry(name, bytes, server_.url(root_ + path));
    }

    // The file is in the installer jar.
    static Json embedded(const std::string& name, const std::string& bytes, Files& jar) {
        // Adds to the caller's jar, so this has to run before the jar goes to serve_installer.
        // With its url empty, the entry offers no download and the file has to come from the
        // installer.
        jar.emplace_back("maven/" + repository_path(name), bytes);
        return entry(name, bytes, "");
    }

    // The jar is taken by value: the profile goes into a copy, and what the caller adds to its
    // list afterwards is not packed.
    void serve_installer(const std::string& version, const Json& profile, Files jar) const {
        jar.emplace_back("install_profile.json", profile.dump());
        server_.serve(installer_path(version, neoforge_), {.body = make_zip(jar), .type = "application/java-archive"});
    }

    // The last version is given as the latest, so the order matters and the list must not be
    // empty. The etag comes from the list's digest and thus changes with the versions.
    void serve_versions(const std::string& artifact, const std::vector<const char*>& versions) const {
        std::string list;
        for (const char* version : versions) list += std::string("<version>") + version + "</version>\n";
        server_.serve(root_ + artifact + "/maven-metadata.xml",
                      {.body = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<metadata><versioning><latest>" +
                               std::string(versions.back()) + "</latest><versions>\n" + list +
                               "</versions></versioning></metadata>\n",
                       .type = "text/xml",
                       .etag = "\"" + sha1(list) + "\""});
    }

private:
    static Json entry(const std::string& name, const std::string& bytes, const std::string& url) {
        const Json artifact{
            {"path", repository_path(name)}, {"url", url}, {"sha1", sha1(bytes)}, {"size", bytes.size()}};
        return {{"name", name}, {"downloads", {{"artifact", artifact}}}};
    }

    StandIn& server_;
    const bool neoforge_;
    const std::string root_;
};

// Up to 1.12.2: one file to copy, and the version document inside the profile.
void serve_legacy(const Repository& repository, const std::string& game, const std::string& version, Json more) {
    const std::string name = "net.minecraftforge:forge:" + version;
    const std::string file = "forge-" + version + "-universal.jar";
    Json info{{"id", game + "-Forge" + version},
              {"time", "2014-12-17T21:31:09-0600"},
              {"releaseTime", "1960-01-01T00:00:00-0700"},
              {"type", "release"},
              {"minecraftArguments", "--username ${auth_player_name} --version ${version_name} --tweakClass Forge"},
              {"mainClass", "loader.Start"},
              {"libraries",
               {{{"name", name}, {"url", "http://127.0.0.1:1/maven/"}},
                {{"name", "net.minecraft:launchwrapper:1.12"}, {"serverreq", true}}}}};
    // Adds or replaces top-level keys. The argument must be an object, even if an empty one, since
    // update throws on null.
    info.update(more);
    repository.serve_installer(
        version,
        {{"install",
          {{"profileName", "Forge"}, {"target", info["id"]}, {"path", name}, {"filePath", file}, {"minecraft", game}}},
         {"versionInfo", info}},
        {{file, program("loader.jar")}});
}

// The last ones for 1.12.2: the modern profile, without programs to run.
void serve_plain(const Repository& repository, const std::string& game, const std::string& version) {
    const std::string name = "net.minecraftforge:forge:" + version;
    Files jar;
    // Building the document also puts the loader into the jar, through embedded. The document is
    // packed next, under the name that the profile's "json" key gives with a leading slash.
    const Json document{
        {"id", game + "-forge"},       {"inheritsFrom", game},
        {"type", "release"},           {"minecraftArguments", "--username ${auth_player_name} --tweakClass Forge"},
        {"mainClass", "loader.Start"}, {"libraries", {Repository::embedded(name, program("loader.jar"), jar)}}};
    jar.emplace_back("version.json", document.dump());
    repository.serve_installer(version,
                               {{"spec", 0},
                                {"minecraft", game},
                                {"json", "/version.json"},
                                {"path", name},
                                {"data", Json::array()},
                                {"libraries", Json::array()},
                                {"processors", Json::array()}},
                               jar);
}

struct Modern {
    std::string game, version, loader;  // the loader's coordinate
    bool patched_only = false;          // one file is made instead of three
};

// Builds an installer whose processors make files out of the game's jar. The digests that they
// have to reach are computed here in advance, by joining the same inputs in the same order.
void serve_modern(const Repository& repository, const Modern& modern) {
    const std::string mappings = "20230612.114412", mapped = modern.game + "-" + mappings;
    const std::string srg = "net.minecraft:client:" + mapped + ":srg";
    const std::string extra = "net.minecraft:client:" + mapped + ":extra";
    const std::string patched =
        modern.patched_only ? "net.neoforged:minecraft-client-patched:" + modern.version : modern.loader + ":client";
    const std::string names = "net.minecraft:names:" + modern.game;
    const std::string names_text = "the names of " + modern.game, patch = "the patch of " + modern.version;
    const std::string renamed = base::read_file(GAME_JAR) + names_text;  // what the programs are to make

    Files jar = {{"data/client.patch", patch}};
    // Two of these are downloads and two lie in the installer, so a client meets both kinds in one
    // list.
    const Json libraries = {
        repository.offered("testing:processor:1.0", program("processor.jar")),
        Repository::embedded("testing:tools:1.0", program("tools.jar"), jar),
        repository.offered(names, names_text),
        Repository::embedded(modern.loader + ":universal", make_zip({{"library.txt", modern.loader}}), jar),
    };
    const auto processor = [](Json more) {
        Json out{{"jar", "testing:processor:1.0"}, {"classpath", {"testing:tools:1.0"}}};
        out.update(more);
        return out;
    };
    // The order matters, as the third step reads what the second makes. The first is marked for
    // the server and the second for the client; the last two name no side. A digest is given
    // either through a key of "data", as for RENAMED, or as a quoted literal, as for PATCHED. The
    // last step declares no outputs and so no digest.
    Json processors = {
        processor({{"sides", {"server"}}, {"args", {"--side", "server"}}}),
        processor({{"sides", {"client"}},
                   {"args",
                    {"--task", "RENAME", "--side", "{SIDE}", "--expect", R"('{SIDE} it\'s')", "--input",
                     "{MINECRAFT_JAR}", "--input", "[" + names + "]", "--output", "{RENAMED}"}},
                   {"outputs", {{"{RENAMED}", "{RENAMED_SHA}"}}}}),
        processor({{"args", {"--input", "{RENAMED}", "--input", "{PATCH}", "--output", "{PATCHED}"}},
                   {"outputs", {{"{PATCHED}", "'" + sha1(renamed + patch) + "'"}}}}),
        processor({{"args", {"--input", "{INSTALLER}", "--output", "[" + extra + "]"}}}),
    };
    // In these values square brackets mark a Maven coordinate, single quotes a literal, and a
    // leading slash a file inside the installer.
    const auto value = [](const std::string& client) { return Json{{"client", client}, {"server", "'unused'"}}; };
    const Json profile{{"spec", 1},
                       {"profile", "forge"},
                       {"version", modern.version},
                       {"minecraft", modern.game},
                       {"json", "/version.json"},
                       {"path", nullptr},
                       {"data",
                        {{"RENAMED", value("[" + srg + "]")},
                         {"RENAMED_SHA", value("'" + sha1(renamed) + "'")},
                         {"PATCHED", value("[" + patched + "]")},
                         {"PATCH", value("/data/client.patch")},
                         {"SIDE", value("'replaced'")}}},
                       {"processors", processors},
                       {"libraries", libraries}};

    // The loader.needs property joins the library paths of two files that the processors make, the
    // patched and the renamed jar, so both have to be stored where their coordinates say. The
    // client fills in the placeholders.
    const Json document{{"id", modern.game + "-loader"},
                        {"inheritsFrom", modern.game},
                        {"type", "release"},
                        {"mainClass", "loader.Start"},
                        {"arguments",
                         {{"game", {"--launchTarget", "client", "--fml.mcpVersion", mappings}},
                          {"jvm",
                           {"-DignoreList=bootstraplauncher,${version_name}.jar",
                            "-Dloader.needs=${library_directory}/" + repository_path(patched) +
                                "${classpath_separator}${library_directory}/" + repository_path(srg)}}}},
                        {"libraries", {repository.offered("testing:loader:" + modern.version, program("loader.jar"))}}};
    jar.emplace_back("version.json", document.dump());
    repository.serve_installer(modern.version, profile, jar);
}

}  // namespace

std::string installer_path(const std::string& version, bool neoforge) {
    const std::string loader = !neoforge                        ? "net.minecraftforge:forge:"
                               : version.starts_with("1.20.1-") ? "net.neoforged:forge:"
                                                                : "net.neoforged:neoforge:";
    return (neoforge ? "/neoforge-maven/releases/" : "/forge-maven/") +
           repository_path(loader + version + ":installer");
}

void serve_loaders(StandIn& server, GameServices& game) {
    serve_fabric(server, {"fabric",
                          "net.fabricmc:fabric-loader",
                          {"26.2", "1.20.1", "1.16.5"},
                          {{"0.17.0-beta.1", false}, {"0.16.9", true}, {"0.15.11", false}},
                          400});
    // Empty braces leave "stable" null. Neither the first entry nor the greatest one when compared
    // as text, 0.9.2 in both cases, is the newest version.
    serve_fabric(server, {"quilt",
                          "org.quiltmc:quilt-loader",
                          {"26.2", "1.20.1"},
                          {{"0.9.2", {}}, {"0.27.0-beta.2", {}}, {"0.26.3", {}}, {"0.27.0-beta.10", {}}},
                          404});
    serve_fabric(server, {"legacyfabric", "net.fabricmc:fabric-loader", {"1.12.2", "1.7.10"}, {{"0.16.9", true}}, 400});
    serve_fabric(server, {"babric", "babric:fabric-loader", {"b1.7.3"}, {{"0.15.6", true}}, 400});

    const Repository forge(server, false), neoforge(server, true);
    // The legacy profiles name this library without a url.
    game.publish_library("net.minecraft:launchwrapper:1.12");
    serve_legacy(forge, "1.5.2", "1.5.2-7.8.1.738", Json::object());
    serve_legacy(forge, "1.7.10", "1.7.10-10.13.4.1614-1.7.10", Json::object());
    serve_legacy(forge, "1.12.2", "1.12.2-14.23.5.2847", {{"inheritsFrom", "1.12.2"}});
    serve_plain(forge, "1.12.2", "1.12.2-14.23.5.2860");
    for (const auto& [minecraft, version] :
         {std::pair{"1.16.5", "1.16.5-36.2.39"}, {"1.20.1", "1.20.1-47.1.0"}, {"1.20.1", "1.20.1-47.2.0"}})
        serve_modern(forge, {minecraft, version, std::string("net.minecraftforge:forge:") + version});
    // A version added above has to be added here too, and the last one becomes the latest.
    forge.serve_versions("net/minecraftforge/forge",
                         {"1.5.2-7.8.1.738", "1.7.10-10.13.4.1614-1.7.10", "1.12.2-14.23.5.2847", "1.12.2-14.23.5.2860",
                          "1.16.5-36.2.39", "1.20.1-47.1.0", "1.20.1-47.2.0"});

    serve_modern(neoforge, {"1.20.1", "1.20.1-47.1.106", "net.neoforged:forge:1.20.1-47.1.106"});
    for (const char* version : {"26.2.0.4", "26.2.0.5-beta"})
        serve_modern(neoforge, {"26.2", version, std::string("net.neoforged:neoforge:") + version, true});
    neoforge.serve_versions("net/neoforged/neoforge", {"26.2.0.4", "26.2.0.5-beta"});
    // 47.1.82 is listed without the game's version, and no installer is served for it here.
    neoforge.serve_versions("net/neoforged/forge", {"47.1.82", "1.20.1-47.1.106"});
}

}  // namespace testing
