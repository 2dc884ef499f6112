#include "Vornick-core/content/fit.h"

#include "Vornick-core/error.h"
#include "base/text.h"

namespace Vornick_core {

Fit fit_for(const Launcher& launcher, const std::string& instance_id, std::string_view project_type) {
    Fit out{.game_version = "1.21.1"};  // only an unknown instance has none of its own
    if (project_type == "datapack") out.loader = "datapack";
    try {
        const Instance instance = launcher.instances.get(instance_id);
        out.game_version = instance.minecraft_version;
        if (project_type == "mod" && instance.loader != LoaderKind::vanilla)
            out.loader = base::ascii_lower(display_name(instance.loader));
    } catch (const CoreError&) {}
    return out;
}

}  // namespace Vornick_core
