/*
 * Reads the profiles in the app's database into candidates, one for each row that has the needed
 * texts. The numbers in `take` are positions in the SELECT at the end of scan_modrinth, so the two
 * must change together. filled and first_text turn empty or unfit values into none.
 */
#include "Vornick-core/import/candidate.h"
#include "Vornick-core/import/database.h"
#include "base/text.h"

#include <nlohmann/json.hpp>

namespace Vornick_core::import {
namespace {

std::optional<std::string> filled(std::string text) {
    if (text.empty()) return {};
    return text;
}

std::optional<std::string> first_text(const json::Value& list) {
    // Only the first entry counts: ["A", "B"] gives A, and an empty list gives none.
    if (!list.is_array() || list.empty() || !list.front().is_string()) return {};
    return filled(list.front().get<std::string>());
}

}  // namespace

std::vector<Candidate> scan_modrinth(const fs::path& data_folder) {
    std::vector<Candidate> out;
    std::error_code error;
    // Without the database there is nothing to import, which is no error.
    if (!fs::is_regular_file(data_folder / "app.db", error)) return out;
    const Database database(data_folder / "app.db");
    const auto take = [&](const Row& row) {
        // Path, name, game version and loader; a row that lacks one of them is left out.
        for (const int needed : {0, 1, 3, 4})
            if (!row.has_text(needed)) return;
        const fs::path path = data_folder / "profiles" / row.text(0);
        Candidate found{.source = "modrinth",
                        .key = row.text(0),
                        .name = row.text(1),
                        .minecraft = row.text(3),
                        .loader = base::lower(row.text(4)),
                        .loader_version = filled(row.text(5)),
                        .group = first_text(row.json(6)),
                        .path = path.string()};
        // Tried below the data folder first, then below the profile. An absolute icon path
        // replaces the folder it is joined to, so it is found at the first try.
        if (const fs::path icon = row.text(2); !icon.empty())
            for (const fs::path& folder : {data_folder, path})
                if (fs::is_regular_file(folder / icon, error)) {
                    found.icon = icon_data_uri(folder / icon);
                    break;
                }
        const std::string project = row.text(7), version = row.text(8);
        // Both or neither, because pack_of dereferences the version once a provider is set.
        if (!project.empty() && !version.empty()) {
            found.pack_provider = packwiz::Source::modrinth;
            found.pack_id = project;
            found.pack_version = version;
        }
        out.push_back(std::move(found));
    };
    database.each_row(
        "SELECT path, name, icon_path, game_version, mod_loader, mod_loader_version, groups, "
        "linked_project_id, linked_version_id FROM profiles",
        take);
    return out;
}

}  // namespace Vornick_core::import
