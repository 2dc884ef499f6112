/*
 * Fills both providers with nearly the same set of invented projects, which gives searches,
 * dependencies, packs and paging something to work on. Each round of the loop publishes one
 * provider's set through the project helper, and what publish returns carries the id and files
 * that later steps need. That fixes the order: the library comes before the lamps that depend on
 * it, and single mods come before the packs that contain their files. One PackArchive is reused
 * and changed from pack to pack, so its bytes have to be taken at the right moment.
 */
#include "testing/content_services.h"

namespace testing {

void ContentServices::publish_examples() {
    for (const std::string provider : {"modrinth", "curseforge"}) {
        const bool modrinth = provider == "modrinth";
        const auto project = [&](ContentProject made) { return publish(provider, std::move(made)); };
        // The two services name their categories differently, "optimization" here and
        // "Performance" there. CurseForge's category_id gives names outside its own list one
        // shared id, so a Modrinth name must not slip in on that side.
        const auto category = [&](const char* at_modrinth, const char* at_curseforge) {
            return std::vector<std::string>{modrinth ? at_modrinth : at_curseforge};
        };

        const auto library = project({.title = "Common Ground",
                                      .files = {{.name = "common-ground-3.jar", .version = "3"}},
                                      .description = "What several mods share.",
                                      .downloads = 900'000});
        const auto lamps = project({.title = "Evening Lamps",
                                    .files = {{.name = "evening-lamps-1.0.jar"},
                                              {.name = "evening-lamps-1.1.jar",
                                               .version = "1.1.0",
                                               .dependencies = {library.id},
                                               .changelog = "Lamps now swing in the wind."}},
                                    .description = "Lanterns, street lamps and candles for long evenings.",
                                    .author = "lampwright",
                                    .categories = category("decoration", "Decoration"),
                                    .downloads = 1'250'000});
        const auto swift = project({.title = "Swift Chunks",
                                    .files = {{.name = "swift-chunks-2.jar",
                                               .version = "2.0.0",
                                               .game_versions = {"1.20.1", "26.2"},
                                               .loaders = {"fabric", "quilt"}}},
                                    .description = "Draws the world in half the time.",
                                    .categories = category("optimization", "Performance"),
                                    .downloads = 3'400'000});
        // Only CurseForge's copy is manual_only, which leaves its downloadUrl null; the same file
        // at Modrinth keeps its address.
        const auto maps = project({.title = "Forbidden Maps",
                                   .files = {{.name = "forbidden-maps-1.jar", .manual_only = !modrinth}},
                                   .description = "Maps that only their author may hand out.",
                                   .categories = category("adventure", "Adventure"),
                                   .downloads = 75'000});
        project({.title = "Iron Works",
                 .files = {{.name = "iron-works-5.jar", .version = "5", .loaders = {"forge", "neoforge"}}},
                 .description = "Furnaces, belts and presses.",
                 .categories = category("adventure", "Technology"),
                 .downloads = 640'000});
        project({.title = "Painted Stone",
                 .type = "resourcepack",
                 .files = {{.name = "painted-stone.zip", .loaders = {"minecraft"}}},
                 .description = "Stone as if painted by hand.",
                 .categories = category("realistic", "Decoration"),
                 .downloads = 210'000});
        project({.title = "Soft Light",
                 .type = "shader",
                 .files = {{.name = "soft-light.zip", .loaders = {"iris"}}},
                 .description = "Warm light and long shadows.",
                 .categories = category("fantasy", "Decoration"),
                 .downloads = 530'000});
        project({.title = "More Villages",
                 .type = "datapack",
                 .files = {{.name = "more-villages.zip", .loaders = {"datapack"}}},
                 .description = "A village behind every hill.",
                 .downloads = 98'000});

        // A copy, so that marking it optional for the pack leaves the file in lamps as it was.
        auto optional = lamps.files.back();
        optional.optional = true;
        PackArchive pack{
            .provider = provider, .name = "Quiet Valley", .files = {library.files[0], swift.files[0], optional}};
        pack.overrides = {{"options.txt", "renderDistance:12\n"}, {"config/valley.json", "{\"quiet\":true}\n"}};
        // Taken now, while the pack holds three files. The lines below change the same object, and
        // the later bytes() call yields the 1.1 archive with maps as a fourth file.
        const std::string first = pack.bytes();
        pack.version = "1.1.0";
        pack.files.push_back(maps.files[0]);
        const char* ending = modrinth ? ".mrpack" : ".zip";
        project({.title = pack.name,
                 .type = "modpack",
                 .files = {{.name = std::string("quiet-valley-1.0") + ending, .bytes = first},
                           {.name = std::string("quiet-valley-1.1") + ending,
                            .bytes = pack.bytes(),
                            .version = pack.version,
                            .changelog = "Adds maps."}},
                 .description = "A calm pack: lamps, good light and room to build.",
                 .author = "valleyfolk",
                 .categories = category("adventure", "Adventure"),
                 .downloads = 480'000});
        // Enough for a second page.
        std::uint64_t downloads = 400'000;
        // With Quiet Valley these 23 make 24 packs, so pages of 20 leave 4 for the second.
        // Downloads are lowered before use and run from 383'000 to 9'000, which keeps this order
        // when sorted by them. A 24th title would take the unsigned count below zero, and it would
        // wrap to a huge number.
        for (const char* title : {"Amber Coast",    "Above the Clouds", "Beekeepers",    "Clockwork City",
                                  "Deep Roots",     "Ember and Ash",    "First Snow",    "Glass Harbour",
                                  "Hidden Rivers",  "Iron Autumn",      "Jade Islands",  "Kites",
                                  "Long Road Home", "Moonlit",          "Nine Kingdoms", "Old Machines",
                                  "Paper Lanterns", "Quarry",           "Red Desert",    "Salt and Sails",
                                  "Tall Trees",     "Under the Ice",    "Windmills"}) {
            // Only the name changes from here on; the version and the four files remain those of
            // Quiet Valley 1.1.
            pack.name = title;
            project({.title = title,
                     .type = "modpack",
                     .files = {{.name = std::string("pack") + ending, .bytes = pack.bytes()}},
                     .description = std::string(title) + ": a pack to look at, with the mods of Quiet Valley.",
                     .categories = category("adventure", "Technology"),
                     .downloads = downloads -= 17'000});
        }
    }
}

}  // namespace testing
