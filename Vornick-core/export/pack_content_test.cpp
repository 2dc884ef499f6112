#include "Vornick-core/export/pack_content.h"

#include "Vornick-core/export/export_fixture.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

using Texts = std::vector<std::string>;

// "mods/a.jar modrinth", "config/b" for an embedded one.
Texts list(const PackContent& content) {
    constexpr const char* from[] = {"", " modrinth", " curseforge"};
    Texts out;
    for (const packwiz::PackItem& item : content.items) out.push_back(item.path + from[item.source.index()]);
    return out;
}

template <class Action>
std::string failure(Action action) {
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
    write("a", "mods/own.jar", "new");
    CHECK(failure([&] { check_unchanged(content); }) ==
          "modpack error: mods/own.jar changed while the pack was made. Close the game and try again");
}
