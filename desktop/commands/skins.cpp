#include "Vornick-core/error.h"
#include "Vornick-core/skins/library.h"
#include "Vornick-core/skins/profile.h"
#include "base/folders.h"
#include "base/new_file.h"
#include "base/text.h"
#include "desktop/app_state.h"
#include "desktop/calls/accounts.h"
#include "desktop/commands/all.h"
#include "desktop/commands/removal.h"
#include "desktop/open.h"

namespace desktop {

namespace skins = Vornick_core::skins;

namespace {

skins::AccountSkins list_skins(AppState& state, const call::ListSkins& args) {
    return skins::list_skins(state.launcher, args.account_id);
}

skins::AccountSkins seed_current_skin(AppState& state, const call::SeedCurrentSkin& args) {
    return skins::seed_current_skin(state.launcher, args.account_id);
}

skins::SkinProfile skin_profile(AppState& state, const call::SkinProfile& args) {
    return skins::worn_skin(state.launcher, args.account_id);
}

void set_cape(AppState& state, const call::SetCape& args) {
    state.launcher.accounts.with_token(args.account_id,
                                       [&](const std::string& token) { skins::set_cape(token, args.cape_id); });
}

skins::SavedSkin create_preset(AppState& state, const call::CreatePreset& args) {
    if (!args.data && !args.url) throw Vornick_core::ModpackError("No texture provided");
    return skins::create_preset(state.launcher, args.account_id, {args.name, args.model, args.cape_id},
                                args.data ? args.data->text : skins::download_texture(*args.url));
}

skins::SavedSkin update_preset(AppState& state, const call::UpdatePreset& args) {
    const skins::SkinChoice choice{args.name, args.model, args.cape_id};
    const auto png = args.data ? std::optional(args.data->text) : std::nullopt;
    if (args.wear.value_or(false))
        return skins::update_worn_skin(state.launcher, args.account_id, args.skin_id, choice, png);
    return skins::update_preset(state.launcher, args.account_id, args.skin_id, choice, png);
}

skins::SavedSkin duplicate_skin(AppState& state, const call::DuplicateSkin& args) {
    return skins::duplicate_skin(state.launcher, args.account_id, args.skin_id, args.name);
}

void delete_skin(AppState& state, const call::DeleteSkin& args) {
    skins::delete_skin(state.launcher, args.account_id, args.skin_id, removal(args.for_good));
}

void apply_saved_skin(AppState& state, const call::ApplySavedSkin& args) {
    skins::apply_saved_skin(state.launcher, args.account_id, args.skin_id);
}

std::string export_skin(AppState&, const call::ExportSkin& args) {
    const std::string png =
        http::is_web_address(args.source) ? skins::download_texture(args.source) : base::read_file(args.source);
    const auto folder = base::downloads();
    if (!folder) throw std::runtime_error("unknown path");
    base::create_folders(*folder);
    const std::string name = base::simple_name(args.name);
    base::NewFile file(*folder / ((name.empty() ? "skin" : name) + ".png"));
    file.write(png);
    const auto written = file.commit();
    try {
        open_with_system(*folder);
    } catch (const std::exception&) {}  // the skin is saved all the same
    return written.string();
}

}  // namespace

Commands skin_commands() {
    return {list_skins,    seed_current_skin, skin_profile, set_cape,         create_preset,
            update_preset, duplicate_skin,    delete_skin,  apply_saved_skin, export_skin};
}

}  // namespace desktop
