#include "tillvane/fabric/fabric.h"

#include "base/names.h"
#include "tillvane/error.h"
#include "tillvane/fabric/error.h"
#include "tillvane/installed_versions.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>

namespace tillvane::fabric {

// Fetches the loader's version file once the installer below finds it missing.
class InternalHandler : public Handler {
public:
    InternalHandler(Handler& outer, const Api& api, std::string id, std::string game, std::string loader,
                    std::stop_token stop)
        : outer_(outer), api_(api), id_(std::move(id)), game_(std::move(game)), loader_(std::move(loader)),
          stop_(stop) {}

    void on_event(Event& event) override {
        if (auto* need = std::get_if<event::NeedVersion>(&event); need && need->version == id_) {
            tell(event::FetchLoader{game_, loader_});
            VersionMetadata profile = request_profile();
            profile.id = id_;
            write_version_metadata(need->file, profile);
            tell(event::FetchedLoader{game_, loader_});
            need->retry = true;
        }
        outer_.on_event(event);
    }

private:
    void tell(Event event) { outer_.on_event(event); }

    VersionMetadata request_profile() const {
        try {
            return api_.raw_request_game_loader_version_metadata(game_, loader_, stop_);
        } catch (const RequestError& error) {
            if (error.not_found()) throw_not_found();
            throw Internal(error.what(), "request version metadata for game " + game_ + " and loader " + loader_);
        }
    }

    // The service refuses an unknown game version and an unknown loader version alike.
    [[noreturn]] void throw_not_found() const {
        bool game_is_known = false;
        try {
            game_is_known = api_.raw_request_has_game_loader_versions(game_, stop_);
        } catch (const RequestError& error) {
            if (!error.not_found())
                throw Internal(error.what(), "request if there are loader versions for game " + game_);
        }
        if (!game_is_known) throw GameVersionNotFound(game_);
        throw LoaderVersionNotFound(game_, loader_);
    }

    Handler& outer_;
    const Api& api_;
    const std::string id_, game_, loader_;
    const std::stop_token stop_;
};

static std::string choose_game(const Api& api, const Choice& wanted, std::stop_token stop) {
    if (wanted.kind == Choice::Kind::name) return wanted.name;
    const bool stable = wanted.kind == Choice::Kind::stable;
    try {
        for (const schema::Game& game : api.raw_request_game_versions(stop))
            if (game.stable || !stable) return game.version;
    } catch (const RequestError& error) { throw Internal(error.what(), "request all game versions"); }
    throw LatestVersionNotFound(std::nullopt, stable);
}

static std::string choose_loader(const Api& api, const Choice& wanted, const std::string& game,
                                 const std::vector<std::string>& installed, std::stop_token stop) {
    if (wanted.kind == Choice::Kind::name) return wanted.name;
    const bool stable = wanted.kind == Choice::Kind::stable;
    const auto ask = [&](std::stop_token in_time) -> std::optional<std::string> {
        try {
            const auto versions = api.raw_request_game_loader_versions(game, in_time);
            const auto found = latest(versions, stable, [](const schema::GameLoader& entry) {
                return schema::is_stable(entry.loader.version, entry.loader.stable);
            });
            if (found != versions.end()) return found->loader.version;
        } catch (const RequestError& error) {
            if (!error.not_found()) throw Internal(error.what(), "request loader versions for game " + game);
        }
        return std::nullopt;
    };
    const auto at_hand =
        latest(installed, stable, [](const std::string& version) { return schema::is_stable(version); });
    if (auto version = ask_or_use(at_hand == installed.end() ? std::nullopt : std::optional(*at_hand), stop, ask))
        return *std::move(version);
    throw LatestVersionNotFound(game, stable);
}

Game Installer::install_dyn(Handler& handler, std::stop_token stop) try {
    const Api api(api_kind);
    const std::string game = choose_game(api, game_version, stop);
    const std::string prefix = fmt::format("{}-{}-", id_prefix(api_kind), game);
    const std::string loader =
        choose_loader(api, loader_version, game, installed_versions(mojang.versions, prefix), stop);
    const std::string id = prefix + loader;
    if (!base::is_safe_path(id)) throw base::UnsafePath(id);

    mojang.version = id;
    if (!std::ranges::count(mojang.fetch_exclusions, id)) mojang.fetch_exclusions.push_back(id);
    InternalHandler internal(handler, api, id, game, loader, stop);
    return mojang.install_dyn(internal, stop);
} catch (...) { rethrow_as_loader_error(); }

}  // namespace tillvane::fabric
