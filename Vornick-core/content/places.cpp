#include "Vornick-core/content/places.h"

#include "base/services.h"
#include "packwiz/content_kinds.h"

#include <fmt/format.h>

namespace Vornick_core {

std::string folder_for(std::string_view project_type) {
    return std::string(packwiz::kind_of_type(project_type).folder);
}

std::string download_page(const packwiz::VersionRef& file, const std::optional<packwiz::Project>& project) {
    if (!project || !project->url)
        return fmt::format("{}/projects/{}/files/{}", base::service("curseforge-web"), file.project_id,
                           file.version_id);
    std::string_view url = *project->url;
    while (url.ends_with('/')) url.remove_suffix(1);
    return fmt::format("{}/download/{}", url, file.version_id);
}

void check_may_be_fetched(const packwiz::ResolvedVersion& version, const std::string& project_id,
                          const std::optional<packwiz::Project>& project) {
    if (version.manual_only)
        throw packwiz::Error(fmt::format("{} can only be downloaded by hand, from {}", version.filename,
                                         download_page({project_id, version.version_id}, project)));
}

}  // namespace Vornick_core
