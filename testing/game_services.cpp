/*
 * Serves the metadata, libraries, assets and Java runtime that a Minecraft launcher downloads, out
 * of a map from path to bytes. The constructor first registers the routes, then builds each
 * version from its parts upwards: a file is published, its hash, size and address go into the
 * document that names it, and that document is published in turn. Changing a part therefore means
 * publishing again what refers to it. Request handlers and publishing methods share one store
 * behind a mutex, and the handlers hold their own reference to it. The server is held by plain
 * reference and must outlive the use of this object.
 */
#include "testing/game_services.h"

#include "base/digest.h"
#include "base/file.h"
#include "base/text.h"
#include "testing/zip.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <map>
#include <mutex>

namespace testing {

// Splits the name at its colons. At least three parts must be there, as the first three are read
// unchecked; a fourth becomes a suffix of the file name, and a fifth would be ignored.
std::string repository_path(const std::string& name) {
    std::vector<std::string> parts{""};
    for (const char c : name) {
        // Dots turn into folders only while the first part is being read. In
        // "org.lwjgl:lwjgl:3.3.1" the dots of the version come when there are three parts, and
        // stay.
        if (c == ':') parts.emplace_back();
        else parts.back() += c == '.' && parts.size() == 1 ? '/' : c;
    }
    return parts[0] + "/" + parts[1] + "/" + parts[2] + "/" + parts[1] + "-" + parts[2] +
           (parts.size() > 3 ? "-" + parts[3] : "") + ".jar";
}

namespace {

using Json = GameServices::Json;

std::string sha1(const std::string& bytes) { return base::hex_digest(base::DigestKind::sha1, bytes); }

// The name goes into the JSON text unescaped, so it must be a plain word such as "linux".
Json only_on(const char* os) {
    return Json::parse(R"([{"action":"allow","os":{"name":")" + std::string(os) + R"("}}])");
}

const Json new_game_arguments = Json::parse(R"([
    "--username", "${auth_player_name}", "--version", "${version_name}", "--gameDir", "${game_directory}",
    "--assetsDir", "${assets_root}", "--assetIndex", "${assets_index_name}", "--uuid", "${auth_uuid}",
    "--accessToken", "${auth_access_token}", "--clientId", "${clientid}", "--xuid", "${auth_xuid}",
    "--userType", "${user_type}", "--versionType", "${version_type}",
    {"rules": [{"action": "allow", "features": {"is_demo_user": true}}], "value": "--demo"},
    {"rules": [{"action": "allow", "features": {"has_custom_resolution": true}}],
     "value": ["--width", "${resolution_width}", "--height", "${resolution_height}"]}])");

// Copies new_game_arguments and so must stand below it: these objects are initialised in the order
// of their definitions. "Singleplayer" adds a rule on the feature "is_quick_play_singleplayer"
// with the values "--quickPlaySingleplayer" and "${quickPlaySingleplayer}".
const Json newest_game_arguments = [] {
    Json all = new_game_arguments;
    for (const char* place : {"Singleplayer", "Multiplayer"}) {
        const std::string name = std::string("quickPlay") + place;
        Json rule{{"action", "allow"}};
        rule["features"]["is_quick_play_" + base::ascii_lower(place)] = true;
        all.push_back({{"rules", {rule}}, {"value", {"--" + name, "${" + name + "}"}}});
    }
    return all;
}();

const Json new_jvm_arguments = Json::parse(R"([
    {"rules": [{"action": "allow", "os": {"name": "osx"}}], "value": ["-XstartOnFirstThread"]},
    {"rules": [{"action": "allow", "os": {"arch": "x86"}}], "value": "-Xss1M"},
    "-Djava.library.path=${natives_directory}", "-Dminecraft.launcher.brand=${launcher_name}",
    "-Dminecraft.launcher.version=${launcher_version}", "-cp", "${classpath}"])");

const Json newest_jvm_arguments = Json::parse(R"([
    "-Djava.library.path=${natives_directory}/java", "-Djna.tmpdir=${natives_directory}/jna",
    "-Dorg.lwjgl.system.SharedLibraryExtractPath=${natives_directory}/lwjgl",
    "-Dio.netty.native.workdir=${natives_directory}/netty", "-Dminecraft.launcher.brand=${launcher_name}",
    "-Dminecraft.launcher.version=${launcher_version}", "-cp", "${classpath}"])");

}  // namespace

// The mutex guards the three members after it. It is not recursive, so code that holds it must not
// call publish() or answer().
struct GameServices::Store {
    std::mutex mutex;
    std::map<std::string, std::string> files;  // by path
    std::map<std::string, Json> versions;
    // "latest" is fixed here; publishing a version changes the list alone.
    Json manifest = {{"latest", {{"release", "1.20.1"}, {"snapshot", "26.2"}}}, {"versions", Json::array()}};

    // The body is copied under the lock, so replacing a file cannot disturb an answer in the
    // making. The ETag is the quoted SHA-1 of the bytes and changes with them.
    Reply answer(const std::string& path) {
        const std::lock_guard lock(mutex);
        const auto found = files.find(path);
        if (found == files.end()) return {.status = 404};
        return {.body = found->second, .etag = '"' + sha1(found->second) + '"'};
    }
};

GameServices::GameServices(StandIn& server) : store_(std::make_shared<Store>()), server_(server) {
    for (const char* service : {"/mojang-meta/*", "/mojang-data/*", "/mojang-libraries/*", "/mojang-assets/*"})
        server.answer(service, [store = store_](const Request& request) { return store->answer(request.path()); });

    // One jar stands for both the client and the server download of each version made here.
    const Json client = publish("/mojang-data/client.jar", base::read_file(GAME_JAR));
    const auto document = [&](const char* id, const char* type, const char* java, int major, Json assets) {
        // A braced list is evaluated from left to right, so assets["id"] is read before the next
        // entry moves assets away.
        return Json{{"id", id},
                    {"type", type},
                    {"time", "2023-06-12T13:25:51+00:00"},
                    {"releaseTime", "2023-06-12T13:25:51+00:00"},
                    {"minimumLauncherVersion", 21},
                    {"complianceLevel", 1},
                    {"javaVersion", {{"component", java}, {"majorVersion", major}}},
                    {"assets", assets["id"]},
                    {"assetIndex", std::move(assets)},
                    {"downloads", {{"client", client}, {"server", client}}},
                    {"mainClass", "net.minecraft.client.main.Main"}};
    };
    const auto logging = [&](const std::string& id) {
        Json file = publish("/mojang-data/" + id, "<Configuration/>");
        file["id"] = id;
        return Json{
            {"client", {{"argument", "-Dlog4j.configurationFile=${path}"}, {"file", file}, {"type", "log4j2-xml"}}}};
    };
    // A library whose native code stands in archives of its own, for the launcher to unpack.
    const auto old_natives = [&](const std::string& name, const std::string& file) {
        Json library{{"name", name}, {"extract", {{"exclude", {"META-INF/"}}}}};
        for (const std::string os : {"linux", "osx", "windows"}) {
            // Windows has its word size in the classifier: the archive is "natives-windows-64",
            // while "natives" says "natives-windows-${arch}", which fits once 64 is filled in. For
            // linux and osx the two texts are equal.
            const std::string classifier = "natives-" + os + (os == "windows" ? "-64" : "");
            library["natives"][os] = os == "windows" ? "natives-windows-${arch}" : classifier;
            // The classifier has to become the fourth part, so the name must have exactly three:
            // "org.lwjgl:lwjgl:3.2.2" leads to
            // "org/lwjgl/lwjgl/3.2.2/lwjgl-3.2.2-natives-linux.jar".
            const std::string path = repository_path(name + ":" + classifier);
            // This reference is good for one pass only: ordered_json keeps its members in a
            // vector, so adding the next system's keys may move them.
            Json& download = library["downloads"]["classifiers"][classifier];
            download = publish(
                "/mojang-libraries/" + path,
                make_zip({{"META-INF/MANIFEST.MF", "Manifest-Version: 1.0\n"}, {file, os + " code of " + name}}));
            download["path"] = path;
        }
        return library;
    };
    const auto with_rules = [](Json library, const char* rules) {
        library["rules"] = Json::parse(rules);
        return library;
    };
    // Allows every system and then takes osx out again, which relies on the last matching rule
    // deciding.
    constexpr const char* not_osx = R"([{"action":"allow"},{"action":"disallow","os":{"name":"osx"}}])";

    // Versions are published from old to new because publish_version() puts a new id at the front:
    // the manifest ends up with 26.2 first and b1.7.3 last.
    Json beta =
        document("b1.7.3", "old_beta", "jre-legacy", 8, publish_assets("pre-1.6", 3, {{"map_to_resources", true}}));
    beta["minecraftArguments"] =
        "${auth_player_name} ${auth_session} --gameDir ${game_directory} --assetsDir ${game_assets}";
    beta["libraries"] = {publish_library("net.minecraft:launchwrapper:1.5"),
                         old_natives("org.lwjgl.lwjgl:lwjgl-platform:2.9.0", "liblwjgl64.so")};
    publish_version(beta);

    const std::string old_arguments =
        "--username ${auth_player_name} --version ${version_name} --gameDir ${game_directory} "
        "--assetsDir ${assets_root} --assetIndex ${assets_index_name} --uuid ${auth_uuid} "
        "--accessToken ${auth_access_token}";
    Json old = document("1.6.4", "release", "jre-legacy", 8, publish_assets("legacy", 3, {{"virtual", true}}));
    old["minecraftArguments"] =
        "--username ${auth_player_name} --session ${auth_session} --version ${version_name} "
        "--gameDir ${game_directory} --assetsDir ${game_assets} --uuid ${auth_uuid} --accessToken ${auth_access_token}";
    old["libraries"] = beta["libraries"];
    publish_version(old);

    // document() makes a fresh object, so nothing set for 1.6.4 carries over; arguments, logging
    // and libraries have to be set again.
    old = document("1.7.10", "release", "jre-legacy", 8, publish_assets("1.7.10", 5));
    old["minecraftArguments"] = old_arguments + " --userProperties ${user_properties} --userType ${user_type}";
    old["logging"] = logging("client-1.7.xml");
    // The Twitch library is ruled out on linux although it lists an archive for linux, so a
    // launcher that looks at "natives" without the rules would unpack twitch.so there.
    old["libraries"] = {publish_library("com.mojang:netty:1.8.8"), publish_library("org.lwjgl.lwjgl:lwjgl:2.9.1"),
                        old_natives("org.lwjgl.lwjgl:lwjgl-platform:2.9.1", "liblwjgl64.so"),
                        with_rules(old_natives("tv.twitch:twitch-platform:5.16", "twitch.so"),
                                   R"([{"action":"allow"},{"action":"disallow","os":{"name":"linux"}}])")};
    publish_version(old);

    old = document("1.12.2", "release", "jre-legacy", 8, publish_assets("1.12", 5));
    old["minecraftArguments"] = old_arguments + " --userType ${user_type} --versionType ${version_type}";
    old["logging"] = logging("client-1.12.xml");
    // The rules pick one of two releases of the same library: osx gets 2.9.2 and no native
    // archive, other systems get 2.9.4 with its natives.
    old["libraries"] = {
        with_rules(publish_library("org.lwjgl.lwjgl:lwjgl:2.9.4-nightly-20150209"), not_osx),
        with_rules(publish_library("org.lwjgl.lwjgl:lwjgl:2.9.2-nightly-20140822"),
                   R"([{"action":"allow","os":{"name":"osx"}}])"),
        with_rules(old_natives("org.lwjgl.lwjgl:lwjgl-platform:2.9.4-nightly-20150209", "liblwjgl64.so"), not_osx)};
    publish_version(old);

    // The same names twice: once for the classes, once for the native code.
    Json middle = document("1.16.5", "release", "jre-legacy", 8, publish_assets("1.16", 5));
    middle["arguments"] = {{"game", new_game_arguments}, {"jvm", new_jvm_arguments}};
    middle["logging"] = logging("client-1.12.xml");
    // A reader that keeps one entry for each name would lose either the "artifact" with the
    // classes or the "classifiers" with the native code.
    middle["libraries"] = {
        publish_library("org.lwjgl:lwjgl:3.2.2"), old_natives("org.lwjgl:lwjgl:3.2.2", "liblwjgl.so"),
        publish_library("org.lwjgl:lwjgl-glfw:3.2.2"), old_natives("org.lwjgl:lwjgl-glfw:3.2.2", "libglfw.so")};
    publish_version(middle);

    // Here native code is an ordinary artifact whose name has a fourth part, such as
    // "org.lwjgl:lwjgl:3.3.1:natives-linux". It has neither "natives" nor "extract"; the rule
    // alone ties it to a system.
    const auto new_natives = [&](const std::string& name, const char* os) {
        Json library = publish_library(name + ":natives-" + os);
        library["rules"] = only_on(os);
        return library;
    };
    Json recent = document("1.20.1", "release", "java-runtime-gamma", 17, publish_assets("5", 8));
    recent["arguments"] = {{"game", newest_game_arguments}, {"jvm", new_jvm_arguments}};
    recent["logging"] = logging("client-1.12.xml");
    recent["libraries"] = {publish_library("org.lwjgl:lwjgl:3.3.1"), new_natives("org.lwjgl:lwjgl:3.3.1", "linux"),
                           new_natives("org.lwjgl:lwjgl:3.3.1", "windows")};
    publish_version(recent);

    recent = document("26.2", "release", "java-runtime-epsilon", 25, publish_assets("31", 8));
    // The suggested arguments mix both forms: "-XX:+UseZGC" depends on a range of Windows
    // versions, "-Xmx4G" applies without a rule.
    recent["arguments"] = {{"game", newest_game_arguments},
                           {"jvm", newest_jvm_arguments},
                           {"default-user-jvm", Json::parse(R"([{"rules":[{"action":"allow","os":{"name":"windows",
                               "versionRange":{"min":"10.0.17134"}}}],"value":["-XX:+UseZGC"]}, "-Xmx4G"])")}};
    recent["logging"] = logging("client-1.21.2.xml");
    recent["libraries"] = {publish_library("org.lwjgl:lwjgl:3.4.1"), new_natives("org.lwjgl:lwjgl:3.4.1", "linux"),
                           new_natives("org.lwjgl:lwjgl:3.4.1", "windows")};
    publish_version(recent);

    const auto runtime_file = [&](const std::string& path, const std::string& bytes, bool executable) {
        return Json{{"type", "file"},
                    {"executable", executable},
                    {"downloads", {{"raw", publish("/mojang-data/java/" + path, bytes)}}}};
    };
    // A link's target is relative to the folder of the link: from legal/java.desktop,
    // "../java.base/LICENSE" leads to legal/java.base/LICENSE.
    const Json files{{"files",
                      {{"bin", {{"type", "directory"}}},
                       {"bin/java", runtime_file("bin/java", "#!/bin/sh\nexec java \"$@\"\n", true)},
                       {"legal/java.base/LICENSE", runtime_file("legal/java.base/LICENSE", "License\n", false)},
                       {"legal/java.desktop/LICENSE", {{"type", "link"}, {"target", "../java.base/LICENSE"}}}}}};
    // The three components below share this one runtime, so its name says 17.0.15 even where a
    // version document asks for major version 8 or 25.
    const Json runtime{{"availability", {{"group", 8700}, {"progress", 100}}},
                       {"manifest", publish("/mojang-meta/java/manifest.json", files.dump())},
                       {"version", {{"name", "17.0.15"}, {"released", "2025-05-19T08:24:16+00:00"}}}};
    Json runtimes;
    for (const char* component : {"jre-legacy", "java-runtime-gamma", "java-runtime-epsilon"})
        runtimes["linux"][component] = {runtime};
    // A component may be listed without any runtime, so readers must not take the first entry
    // unchecked.
    runtimes["linux"]["minecraft-java-exe"] = Json::array();
    publish("/mojang-meta/v1/products/java-runtime/2ec0cc96c44e5a76b9c8b7c39df7210883d12871/all.json", runtimes.dump());
}

GameServices::~GameServices() = default;

// Publishing at a known path replaces the bytes, but descriptions already copied into other
// documents keep the old hash and size. That is how a mismatch arises if the documents are not
// renewed.
Json GameServices::publish(const std::string& path, std::string bytes) {
    // Hash and size must be taken before the bytes are moved into the store.
    Json file{{"sha1", sha1(bytes)}, {"size", bytes.size()}, {"url", server_.url(path)}};
    const std::lock_guard lock(store_->mutex);
    store_->files[path] = std::move(bytes);
    return file;
}

// The jar contains the library's name, so libraries of different names differ in content and hash.
Json GameServices::publish_library(const std::string& name) {
    const std::string path = repository_path(name);
    Json artifact = publish("/mojang-libraries/" + path, make_zip({{"library.txt", name}}));
    artifact["path"] = path;
    return {{"name", name}, {"downloads", {{"artifact", artifact}}}};
}

// What `more` holds, such as {"virtual": true}, stays beside "objects" in the index; null means
// nothing extra. With a count of zero the index gets no "objects" at all.
Json GameServices::publish_assets(const std::string& id, int count, Json more) {
    Json index = more.is_null() ? Json::object() : std::move(more);
    std::uint32_t total = 0;
    for (int i = 0; i < count; ++i) {
        // The number makes the contents differ and the dots vary the length: 0, 7919 and 15838
        // dots for the first three, then 23757, and 1676 for the fifth, where the remainder wraps.
        // Equal numbers give equal bytes, so the indexes of different versions share these files.
        const std::string bytes =
            "resource " + std::to_string(i) + std::string(static_cast<std::size_t>(i) * 7919 % 30'000, '.');
        const std::string hash = sha1(bytes);
        publish("/mojang-assets/" + hash.substr(0, 2) + "/" + hash, bytes);
        index["objects"]["minecraft/sounds/" + std::to_string(i) + ".ogg"] = {{"hash", hash}, {"size", bytes.size()}};
        total += static_cast<std::uint32_t>(bytes.size());
    }
    // The index is written out after the loop, since its hash must cover every object. "totalSize"
    // counts the resources without the index: 10 + 7929 + 15848 = 23787 for three.
    Json entry = publish("/mojang-meta/assets/" + id + ".json", index.dump());
    entry["id"] = id;
    entry["totalSize"] = total;
    return entry;
}

// The document must have "id" and the other keys copied below, because reading a missing key of a
// constant Json is undefined.
void GameServices::publish_version(const Json& document) {
    const std::string id = document["id"];
    Json entry = publish("/mojang-meta/versions/" + id + ".json", document.dump());
    entry.erase("size");
    for (const char* key : {"id", "type", "time", "releaseTime", "complianceLevel"}) entry[key] = document[key];

    // The text is made under the lock but published after it is released, as publish() takes the
    // same mutex and would otherwise block forever.
    std::string manifest;
    {
        const std::lock_guard lock(store_->mutex);
        Json& versions = store_->manifest["versions"];
        const auto old = std::ranges::find_if(versions, [&](const Json& version) { return version["id"] == id; });
        if (old != versions.end()) *old = entry;
        else versions.insert(versions.begin(), entry);
        store_->versions[id] = document;
        manifest = store_->manifest.dump();
    }
    publish("/mojang-meta/mc/game/version_manifest_v2.json", manifest);
}

// Answers a copy, which a test can change and hand to publish_version(). An unknown id throws
// std::out_of_range.
Json GameServices::version(const std::string& id) const {
    const std::lock_guard lock(store_->mutex);
    return store_->versions.at(id);
}

}  // namespace testing
