/*
 * Writes server lists as the game would, through testing::write_nbt(), and checks what
 * list_servers() shows of them and what write_servers() leaves in the file. A case that edits
 * first reads the list, then passes that reading as `known` beside the list it wants, so that
 * changes made in between can be told apart. Most expectations go through names(), which shows
 * order and omissions in one string; where tags matter, the file itself is compared.
 */
#include "Vornick-core/servers/server_list.h"

#include "Vornick-core/error.h"
#include "base/services.h"
#include "testing/java_nbt.h"

#include <doctest/doctest.h>

using namespace Vornick_core;
using namespace Vornick_core::saves;
using namespace std::literals;

namespace {

// The members build on one another in this order: the launcher needs the folder, and the file's
// path comes from the launcher. The services document is saved at the start and put back at the
// end, so a case may replace it without changing the next.
struct Servers {
    base::PrivateFolder folder{fs::temp_directory_path()};
    const std::string services = base::services_document();
    Launcher launcher{folder.path()};
    const fs::path file = launcher.paths.instance_servers_file("guild");

    Servers() { base::create_folders(file.parent_path()); }
    ~Servers() { base::use_services(services); }

    std::string names() const {
        std::string names;
        for (const ServerEntry& server : list_servers(launcher, "guild")) names += server.name + '|';
        return names;
    }
};

}  // namespace

TEST_CASE("the game's server list is read, and the game reads ours") {
    const Servers in;
    CHECK(list_servers(in.launcher, "guild").empty());
    // The root tag "version" is expected to be gone after writing, while unknown tags inside an
    // entry, such as "lastSeen", must survive. The name has a surrogate pair and a NUL, which
    // Java's modified UTF-8 encodes differently from plain UTF-8.
    const std::vector<std::string> tags = {"int version=1",
                                           "list servers=3",
                                           "string name=Caf\\u00e9 \\ud83c\\udf0d\\u0000",
                                           "string ip=a.example",
                                           "string icon=iVBO",
                                           "int acceptTextures=1",
                                           "end",
                                           "string name=Direct",
                                           "string ip=b.example",
                                           "byte hidden=1",
                                           "long lastSeen=7",
                                           "end",
                                           "string name=Plain",
                                           "string ip=c.example",
                                           "byte hidden=0",
                                           "end"};
    // After the rename both kinds have the same file name, so only the content can tell a packed
    // file from a plain one.
    for (const char* kind : {"plain", "gz"}) {
        testing::write_nbt(in.file.parent_path() / kind, tags);
        fs::rename(in.file.parent_path() / kind, in.file);
        CHECK(in.names() == "Café \U0001F30D\0|Plain|"s);
    }
    const auto known = list_servers(in.launcher, "guild");
    auto servers = known;
    CHECK(json::to_text(servers[1]) == R"({"name":"Plain","ip":"c.example","featured":false,"starred":false})");
    std::swap(servers[0], servers[1]);
    write_servers(in.launcher, "guild", servers, known);
    // Hidden "Direct" was second in the file and stays second, while the two visible entries trade
    // places around it.
    CHECK(testing::print_nbt(in.file) ==
          "list servers=3\n"
          "string name=Plain\nstring ip=c.example\nbyte hidden=0\nend\n"
          "string name=Direct\nstring ip=b.example\nbyte hidden=1\nlong lastSeen=7\nend\n"
          "string name=Caf\\u00e9 \\ud83c\\udf0d\\u0000\nstring ip=a.example\n"
          "string icon=iVBO\nint acceptTextures=1\nend\n"
          "end\n");
}

TEST_CASE("what the player and the game did to the list meanwhile both count") {
    const Servers in;
    const auto server = [](const char* name) { return ServerEntry{.name = name, .ip = name}; };
    write_servers(in.launcher, "guild", {server("A"), server("B"), server("C"), server("D")}, {});
    const auto known = list_servers(in.launcher, "guild");
    write_servers(in.launcher, "guild", {server("G"), server("A"), server("C"), server("D"), server("H")},
                  known);  // the game

    // The player, who does not know, removed A, renamed C and added two, one of which the game has added as well.
    write_servers(in.launcher, "guild", {server("D"), server("B"), server("c"), server("E"), server("G")}, known);
    // B is wanted, but it was known and the game has removed it, so it stays gone. G is in both
    // lists and appears once. H, which the player never saw, is kept behind the wanted ones.
    CHECK(in.names() == "D|c|E|G|H|");
}

TEST_CASE("a file with more servers than anybody has is no server list") {
    const Servers in;
    std::vector<std::string> tags = {"list servers=6000"};
    for (int i = 0; i < 6000; ++i) tags.insert(tags.end(), {"string name=x", "string ip=x", "end"});
    testing::write_nbt(in.file, tags);
    CHECK(in.names() == "");
}

TEST_CASE("an empty server list, and one that cannot be written") {
    const Servers in;
    write_servers(in.launcher, "guild", {}, {});
    // 3 bytes for the nameless root, 10 for the list's type and name, 5 for its element type and
    // count, and 1 for the end make 19.
    CHECK(base::read_file(in.file) == "\x0A\0\0\x09\0\7servers\0\0\0\0\0\0"s);
    // An NBT string has a 16-bit length, at most 65,535 bytes, so this icon cannot be written. The
    // old file must remain as it was.
    CHECK_THROWS_AS(
        write_servers(in.launcher, "guild", {{.name = "x", .ip = "y", .icon = std::string(70'000, 'a')}}, {}),
        ModpackError);
    CHECK(fs::file_size(in.file) == 19);
}

TEST_CASE("a server list that nobody understands is kept beside the new one") {
    const Servers in;
    base::replace_file(in.file, "damaged");
    CHECK(in.names() == "");
    // "New" is known and missing from the file, yet it is written: an unreadable file does not
    // count as the game having removed it.
    write_servers(in.launcher, "guild", {{.name = "New", .ip = "n"}}, {{.name = "New", .ip = "n"}});
    CHECK(in.names() == "New|");
    CHECK(base::read_file(in.file.string() + ".damaged") == "damaged");
}

TEST_CASE("a featured instance shows its server first, and keeps the player's own entry for it") {
    Servers in;
    base::use_services(
        R"({"featured":[{"id":"guild","name":"Guild","pack_url":"https://x/pack.toml","mc_version":"1.21.1",
        "loader":"fabric","loader_version":"","server":{"name":"The Guild","ip":"play.example"}}]})");
    // Another port makes another server, whereas blanks, capitals and the default port 25565 make
    // no difference to "play.example".
    write_servers(in.launcher, "guild",
                  {{.name = "Other", .ip = "play.example:25566"}, {.name = "Mine", .ip = " PLAY.example:25565 "}}, {});
    CHECK(in.names() == "Other|Mine|");
    in.launcher.instances.create({.id = "guild", .name = "Guild", .featured = true});
    CHECK(in.names() == "The Guild|Other|");

    const auto known = list_servers(in.launcher, "guild");
    auto servers = known;
    CHECK(servers[0].featured);
    CHECK(servers[0].starred);
    servers.push_back({.name = "Third", .ip = "t"});
    write_servers(in.launcher, "guild", servers, known);
    CHECK(in.names() == "The Guild|Other|Third|");
    in.launcher.change_settings([](LauncherSettings& settings) { settings.show_featured = false; });
    // "Mine" comes back in its old place, so the write above kept it although it was not in the
    // list, and did not store the featured server.
    CHECK(in.names() == "Other|Mine|Third|");
}
