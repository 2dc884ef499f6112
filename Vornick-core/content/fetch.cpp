#include "Vornick-core/content/fetch.h"

#include "Vornick-core/content/places.h"
#include "base/names.h"
#include "base/number.h"
#include "packwiz/providers/fetch.h"

namespace Vornick_core {
namespace {

UserItem record(const FoundContent& found, const std::optional<packwiz::Project>& project) {
    const packwiz::ResolvedVersion& version = found.version;
    UserItem item{.name = project ? project->title : version.filename,
                  .filename = version.filename,
                  .path = found.path(),
                  .category = folder_for(found.project_type),
                  .source = std::string(found.source.name()),
                  .version = version.version_number};
    if (found.source == packwiz::Source::curseforge) {
        item.curseforge_id = base::whole_number<std::int64_t>(found.project_id);
        item.curseforge_file = base::whole_number<std::int64_t>(version.version_id);
    } else {
        item.modrinth_id = found.project_id;
        item.modrinth_version = version.version_id;
    }
    return item;
}

}  // namespace

std::string FoundContent::path() const { return folder_for(project_type) + '/' + version.filename; }

std::optional<BlockedMod> blocked_file(const FoundContent& found, const std::optional<packwiz::Project>& project) {
    const packwiz::ResolvedVersion& version = found.version;
    if (!version.manual_only) return std::nullopt;
    return BlockedMod{.id = found.project_id + ':' + version.version_id,
                      .project_id = found.project_id,
                      .file_id = version.version_id,
                      .filename = version.filename,
                      .name = project ? project->title : version.filename,
                      .url = download_page({found.project_id, version.version_id}, project),
                      .sha1 = version.sha1};
}

NewContent fetch_content(const Launcher& launcher, const std::string& instance_id, const FoundContent& found,
                         const std::optional<packwiz::Project>& project, const ManualFiles& manual_files,
                         NewContent::As as, const std::stop_token& stop) {
    const packwiz::ResolvedVersion& version = found.version;
    if (!base::is_plain_name(version.filename)) throw packwiz::Error("the provider sent an unsafe file name");
    const fs::path target = launcher.paths.instance_game_dir(instance_id) / found.path();
    const auto given = manual_files.find(version.filename);
    if (version.manual_only && given != manual_files.end())
        return {.item = record(found, project),
                .file = copy_manual_file(given->second, version.sha1, target).file,
                .as = as};
    check_may_be_fetched(version, found.project_id, project);
    try {
        return {.item = record(found, project),
                .file = packwiz::fetch_file(version, target, launcher.cf_key(), stop),
                .as = as};
    } catch (const packwiz::CorruptDownload&) { throw packwiz::Error("Downloaded file failed hash verification"); }
}

}  // namespace Vornick_core
