// What the page asks of the providers of content. Nothing is installed here.
#include "Vornick-core/content/fit.h"
#include "Vornick-core/error.h"
#include "base/text.h"
#include "desktop/app_state.h"
#include "desktop/calls/content.h"
#include "desktop/calls/modpacks.h"
#include "desktop/commands/all.h"

namespace desktop {

namespace {

using Vornick_core::with_modpack_errors;

// The page's records of one place, of versions as it offers them.
std::vector<packwiz::ContentVersion> offered(std::vector<packwiz::ResolvedVersion> versions) {
    return {std::make_move_iterator(versions.begin()), std::make_move_iterator(versions.end())};
}

// Those of earlier days show at once, and are asked for again for the next time.
packwiz::FilterOptions filter_options(AppState& state, const std::string& source, const std::string& project_type) {
    const auto refresh = [&] {
        state.background.start([&launcher = state.launcher, source, project_type](std::stop_token quitting) {
            launcher.provider(source, packwiz::Urgency::background, quitting)->filter_options(project_type);
        });
    };
    return with_modpack_errors([&] { return state.launcher.provider(source)->filter_options(project_type, refresh); });
}

std::vector<packwiz::SearchHit> search_modpacks(AppState& state, const call::SearchModpacks& args) {
    return with_modpack_errors([&] {
        return state.launcher.provider(args.source)
            ->search({.query = args.query, .project_type = "modpack", .filters = args.filters, .offset = args.offset});
    });
}

std::vector<packwiz::ContentVersion> modpack_versions(AppState& state, const call::ModpackVersions& args) {
    return with_modpack_errors(
        [&] { return offered(state.launcher.provider(args.source)->list_versions(args.project_id)); });
}

packwiz::FilterOptions modpack_filter_options(AppState& state, const call::ModpackFilterOptions& args) {
    return filter_options(state, args.source, "modpack");
}

std::vector<packwiz::SearchHit> search_content(AppState& state, const call::SearchContent& args) {
    const Vornick_core::Fit fit = fit_for(state.launcher, args.instance_id, args.project_type);
    return with_modpack_errors([&] {
        return state.launcher.provider(args.source)
            ->search({.query = args.query,
                      .project_type = args.project_type,
                      .filters = args.filters,
                      .offset = args.offset,
                      .game_version = fit.game_version,
                      .loader = fit.loader});
    });
}

packwiz::FilterOptions content_filter_options(AppState& state, const call::ContentFilterOptions& args) {
    return filter_options(state, args.source, args.project_type);
}

packwiz::Project content_detail(AppState& state, const call::ContentDetail& args) {
    auto project = state.launcher.provider(args.source)->project(args.project_id);
    if (!project) throw Vornick_core::ModpackError("Project not found");
    return *std::move(project);
}

std::vector<packwiz::ContentVersion> content_versions(AppState& state, const call::ContentVersions& args) {
    const Vornick_core::Fit fit = fit_for(state.launcher, args.instance_id, args.project_type);
    return with_modpack_errors([&] {
        return offered(
            state.launcher.provider(args.source)->list_versions(args.project_id, fit.game_version, fit.loader));
    });
}

std::string content_changelog(AppState& state, const call::ContentChangelog& args) {
    auto text = state.launcher.provider(args.source)->changelog({args.project_id, args.version_id});
    if (!text || base::trim(*text).empty()) return "_No changelog provided for this version._";
    return *std::move(text);
}

Vornick_core::ModInfo mod_info(AppState& state, const call::ModInfo& args) {
    return state.content_info.mod_info(args.instance_id, args.source, args.project_id, args.version_id);
}

}  // namespace

Commands provider_commands() {
    return {search_modpacks, modpack_versions, modpack_filter_options, search_content, content_filter_options,
            content_detail,  content_versions, content_changelog,      mod_info};
}

}  // namespace desktop
