#include "Vornick-core/packs/content_ids.h"

namespace Vornick_core {

ContentIds resolve_ids(const std::string& source, const std::optional<std::string>& modrinth_id,
                       const std::optional<std::string>& modrinth_version, std::optional<std::int64_t> curseforge_id,
                       std::optional<std::int64_t> curseforge_file) {
    const auto text = [](std::optional<std::int64_t> id) {
        return id ? std::optional(std::to_string(*id)) : std::nullopt;
    };
    if (curseforge_id || source == "curseforge") return {"curseforge", text(curseforge_id), text(curseforge_file)};
    if (modrinth_id) return {"modrinth", modrinth_id, modrinth_version};
    return {"local", std::nullopt, std::nullopt};
}

}  // namespace Vornick_core
