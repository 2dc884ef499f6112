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

PackFileKind detect_pack_file(const std::filesystem::path& path) {
    const PackFileKind mrpack{"mrpack", packwiz::Source::modrinth};
    if (base::ascii_lower(path.extension().string()) == ".mrpack") return mrpack;

    std::set<std::string, std::less<>> names;  // in whatever folder of the archive
    with_io_errors([&] { base::OpenFile{path}; });
    try {
        const base::ZipFile zip(path);
        for (const base::ZipFile::Entry& entry : zip.entries()) {
            std::string name = entry.name;
            std::ranges::replace(name, '\\', '/');
            if (base::is_safe_path(name)) names.emplace(packwiz::last_name(name));
        }
    } catch (const base::ZipError& error) { throw ModpackError("not a valid zip: " + std::string(error.what())); }

    if (names.contains("pack.toml")) return {"packwiz", std::nullopt, names.contains("unsup.toml")};
    if (names.contains("modrinth.index.json")) return mrpack;
    if (names.contains("manifest.json")) return {"curseforge", packwiz::Source::curseforge};
    throw ModpackError("unrecognized pack file (expected a packwiz, CurseForge, or Modrinth pack)");
}

}  // namespace Vornick_core
