/*
 * Checks how saved export configurations behave: ids and creation times given on saving,
 * replacement in place, deletion, and the JSON form with its defaults. The storage test works in a
 * private temporary folder, so no real configuration is touched.
 */
#include "Vornick-core/export/export_config.h"

#include "base/file.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("export configurations are saved, replaced in their place and deleted") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path());
    // A blank id, not only an empty one, has to count as missing.
    ExportConfig config{.id = " ", .name = "One"};
    const ExportConfig first = store_export_config(paths, "a", config);
    // The same blank configuration again. Both calls usually fall into one second, where only the
    // added number keeps the ids apart.
    const ExportConfig second = store_export_config(paths, "a", config);
    CHECK(first.id.starts_with("export-"));
    CHECK(first.created_at > 0);
    CHECK(second.id != first.id);

    config = first;
    config.name = "Other";
    // Zero stands for unknown, so the stored time has to survive the replacement.
    config.created_at = 0;
    CHECK(store_export_config(paths, "a", config).created_at == first.created_at);
    const auto configs = export_configs(paths, "a");
    REQUIRE(configs.size() == 2);
    // The replaced one is still first, and its neighbour is untouched.
    CHECK(configs[0].name == "Other");
    CHECK(configs[1] == second);

    delete_export_config(paths, "a", first.id);
    // Deleting what is not there must neither throw nor remove anything else.
    delete_export_config(paths, "a", "unknown");
    CHECK(export_configs(paths, "a") == std::vector{second});
    CHECK(export_configs(paths, "b").empty());
}

TEST_CASE("an export configuration needs little, and is written with all of its keys") {
    // Holds just the required keys, and "other", an unknown key that has to be passed over.
    const char* least =
        R"({"id":"a","name":"b","format":"modrinth","pack_name":"c","version":"1","other":1,"selection":)"
        R"({"optional":{"mods/b.jar":{}},"flavor_groups":[{"id":"g","choices":[{"id":"x"}]}]}})";
    // Compares only up to "params", so that the sharing settings can gain keys without touching
    // this test. An omitted "default" is true for an optional file but false for a choice.
    CHECK(
        json::to_text(json::from_text<SharedConfigFile>(least))
            .starts_with(
                R"({"id":"a","name":"b","format":"modrinth","pack_name":"c","author":"","version":"1","selection":{"mods":[],)"
                R"("files":[],"known_mods":[],"optional":{"mods/b.jar":{"default":true,"description":""}},"flavor_groups":[)"
                R"({"id":"g","name":"","description":"","side":"both","choices":[{"id":"x","name":"","description":"",)"
                R"("default":false}]}],"flavor_assignments":{}},"created_at":0,"unsup":false,"sign":false,"sign_format":"",)"
                R"("params":{)"));
}
