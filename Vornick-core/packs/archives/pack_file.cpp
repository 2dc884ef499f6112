#include "Vornick-core/packs/archives/pack_file.h"

#include "Vornick-core/error.h"
#include "base/names.h"
#include "base/text.h"
#include "base/zip.h"
#include "packwiz/format/address.h"

#include <algorithm>
#include <set>

namespace Vornick_core {

json::Fields PackFileKind::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PackFileKind::kind>("kind"),
        json::required<&PackFileKind::source>("source"),
        json::required<&PackFileKind::unsup>("unsup"),
    };
    return {"PackFileKind", fields};
}

std::optional<std::string> folder_of_pack(const std::vector<std::string>& names, std::string_view index) {
    std::set<std::string> found;
    for (const std::string& name : names) {
        const bool is_content = ('/' + name).find("/overrides/") != std::string::npos;
        if (packwiz::last_name(name) == index && !is_content && base::is_safe_path(name))
            found.insert(packwiz::base_url(name));
    }
    std::vector<std::string> packs;  // what lies in the folder of another one belongs to that
    for (const std::string& folder : found)
        if (packs.empty() || !folder.starts_with(packs.back())) packs.push_back(folder);
    if (packs.empty()) return std::nullopt;
    if (packs.size() == 1) return packs.front();
    std::string folders;
    for (const std::string& folder : packs) folders += (folders.empty() ? "" : ", ") + folder;
    throw ModpackError("the file holds several packs: " + folders +
                       ". Put the folder of the one that you want into a ZIP of its own, and open that");
}

PackFileKind detect_pack_file(const std::filesystem::path& path) {
    const PackFileKind mrpack{"mrpack", packwiz::Source::modrinth};
    if (base::ascii_lower(path.extension().string()) == ".mrpack") return mrpack;

    std::vector<std::string> names;
    with_io_errors([&] { base::OpenFile{path}; });
    try {
        const base::ZipFile zip(path);
        for (const base::ZipFile::Entry& entry : zip.entries()) {
            std::string name = entry.name;
            std::ranges::replace(name, '\\', '/');
            names.push_back(std::move(name));
        }
    } catch (const base::ZipError& error) { throw BadPackFile("not a valid zip: " + std::string(error.what())); }

    if (const auto folder = folder_of_pack(names, "pack.toml"))
        return {"packwiz", std::nullopt, std::ranges::count(names, *folder + "unsup.toml") > 0};
    if (folder_of_pack(names, "modrinth.index.json")) return mrpack;
    if (folder_of_pack(names, "manifest.json")) return {"curseforge", packwiz::Source::curseforge};
    throw ModpackError("unrecognized pack file (expected a packwiz, CurseForge, or Modrinth pack)");
}

}  // namespace Vornick_core
