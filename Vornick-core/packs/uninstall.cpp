#include "Vornick-core/packs/uninstall.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/modpack.h"

namespace Vornick_core {

void uninstall_game(Launcher& launcher, const std::string& instance_id, const InUse& in_use, base::Removal how,
                    const std::function<void(const packwiz::Manifest&)>& remove_loader) {
    packwiz::Manifest installed;
    try {
        installed = installed_pack(launcher, instance_id);
    } catch (const CoreError&) {}  // it goes with the game
    launcher.instances.uninstall_game(instance_id, in_use, how);
    launcher.instances.change(
        instance_id, [](Instance& now) { now.behind_share = now.share && now.share->published_version.has_value(); });
    std::error_code ignored;
    const packwiz::InstallPlace place = install_place(launcher.paths, instance_id);
    fs::remove_all(place.staging(), ignored);
    fs::remove(place.stopped(), ignored);
    try {
        remove_loader(installed);
    } catch (const CoreError&) {}  // a loader that stays does no harm
}

}  // namespace Vornick_core
