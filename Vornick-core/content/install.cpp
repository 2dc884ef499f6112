#include "Vornick-core/content/install.h"

#include "Vornick-core/content/arriving.h"
#include "Vornick-core/content/plan.h"
#include "Vornick-core/error.h"

#include <utility>

namespace Vornick_core {

json::Fields InstallResult::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&InstallResult::item>("item"),
        json::required<&InstallResult::dependencies>("dependencies"),
    };
    return {"InstallResult", fields};
}

InstallResult install_content(const Launcher& launcher, const std::string& instance_id, const WantedContent& wanted,
                              const std::stop_token& stop) {
    const ArrivingContent arriving(launcher, instance_id);
    return with_io_errors([&] {
        return with_modpack_errors([&] {
            check_instance(launcher, instance_id);
            finish_placement(launcher, instance_id, stop);
            const Plan plan(launcher, instance_id, wanted, stop);
            std::vector<UserItem> placed = place(launcher, instance_id, plan.fetch(NewContent::As::wanted));

            InstallResult result{.item = as_installed(placed.front())};
            if (const auto& project = plan.chosen_project()) {
                result.item.title = project->title;
                result.item.description = project->description;
                result.item.icon_url = project->icon_url;
            }
            for (std::size_t i = 1; i < placed.size(); ++i) result.dependencies.push_back(std::move(placed[i].name));
            return result;
        });
    });
}

std::vector<BlockedMod> blocked_content(const Launcher& launcher, const std::string& instance_id,
                                        const WantedContent& wanted, const std::stop_token& stop) {
    const ArrivingContent arriving(launcher, instance_id);  // its installation is next
    return with_io_errors([&] {
        return with_modpack_errors([&] {
            check_instance(launcher, instance_id);
            return Plan(launcher, instance_id, wanted, stop).blocked();
        });
    });
}

}  // namespace Vornick_core
