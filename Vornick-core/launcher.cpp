/*
 * Joins the settings file, the session's tokens, the content providers and the caches behind one
 * object. Settings are read from disk at each use rather than kept in memory, and changes go
 * through change_settings(), which protects the credentials before the file is written. The
 * session's tokens are the one state kept here, under a mutex. Where a key or a worker count is
 * needed, unreadable settings fall back to a default instead of stopping the work.
 */
#include "Vornick-core/launcher.h"

#include "Vornick-core/error.h"
#include "Vornick-core/record_file.h"
#include "base/services.h"
#include "packwiz/providers/curseforge/curseforge.h"
#include "packwiz/providers/modrinth/modrinth.h"

#include <algorithm>
#include <array>

namespace Vornick_core {
namespace {

// Shared by cache_size() and clear_cache(), so that what is measured is also what is cleared. The
// cache of modpacks is not among them.
std::array<fs::path, 3> caches(const Paths& paths) {
    return {paths.modrinth_cache_dir(), paths.curseforge_cache_dir(), paths.image_cache_dir()};
}

}  // namespace

LauncherSettings Launcher::settings() const { return read_record<LauncherSettings>(paths.settings_file()); }

LauncherSettings Launcher::settings_for_page() const {
    LauncherSettings out = settings();
    out.github_token.reset();
    out.git_host_tokens.clear();
    const auto key = out.curseforge_api_key ? out.curseforge_api_key->text_at_hand() : std::nullopt;
    // The key is wrapped again as plain text, because the page shows it in the clear.
    out.curseforge_api_key = key ? std::optional(Secret{*key}) : std::nullopt;
    return out;
}

void Launcher::change_settings(const std::function<void(LauncherSettings&)>& edit) {
    const auto edit_and_protect = [&](LauncherSettings& settings) {
        // The edit runs first, so credentials it sets are protected too, as are those that
        // somebody wrote into the file in plain text.
        edit(settings);
        if (settings.curseforge_api_key) settings.curseforge_api_key->protect();
        if (settings.github_token) settings.github_token->protect();
        for (auto& [host, token] : settings.git_host_tokens) token.protect();
    };
    change_record<LauncherSettings>(paths.settings_file(), edit_and_protect, {.mode = 0600});
}

LauncherSettings Launcher::save_settings(const json::Changes<LauncherSettings>& changes) {
    LauncherSettings saved;
    change_settings([&](LauncherSettings& stored) {
        // Changes are applied to a copy, so if apply() throws, `stored` is untouched. The tokens
        // are then taken back from `stored`: the page was given none, and its empty fields must
        // not erase them.
        saved = stored;
        changes.apply(saved);
        saved.github_token = stored.github_token;
        saved.git_host_tokens = stored.git_host_tokens;
        stored = saved;
    });
    return saved;
}

std::optional<std::string> Launcher::session_git_token(GitHost host) const {
    // The token is returned as a copy, so nothing refers into the map once the lock is released.
    const std::lock_guard lock(tokens_lock_);
    const auto found = session_tokens_.find(host);
    if (found == session_tokens_.end()) return std::nullopt;
    return found->second;
}

void Launcher::set_session_git_token(GitHost host, std::optional<std::string> token) {
    const std::lock_guard lock(tokens_lock_);
    if (token) session_tokens_[host] = *std::move(token);
    else session_tokens_.erase(host);
}

std::string Launcher::cf_key() const {
    try {
        const auto key = settings().curseforge_api_key;
        const auto text = key ? key->text() : std::nullopt;
        // A key of nothing but blanks counts as not set and falls through to the deployment's.
        if (is_set(text)) return *text;
    } catch (const CoreError&) {
        // Without readable settings the deployment's key serves.
    }
    return base::service("curseforge-key");
}

std::unique_ptr<packwiz::Provider> Launcher::provider(packwiz::Source source, packwiz::Urgency urgency,
                                                      std::stop_token stop) const {
    if (source == packwiz::Source::curseforge)
        return std::make_unique<packwiz::curseforge::Curseforge>(
            packwiz::Access{paths.curseforge_cache_dir(), cf_key(), urgency, std::move(stop)});
    return std::make_unique<packwiz::modrinth::Modrinth>(
        packwiz::Access{paths.modrinth_cache_dir(), {}, urgency, std::move(stop)});
}

packwiz::Installer Launcher::pack_installer() const {
    packwiz::Installer installer{.curseforge_key = cf_key()};
    constexpr std::uint64_t most_workers = 256;  // each is a thread; more can only be written by hand
    try {
        // Zero becomes 1, since no worker would fetch nothing, and 4294967295 becomes 256.
        installer.workers = std::clamp<std::uint64_t>(settings().download_concurrency, 1, most_workers);
    } catch (const CoreError&) {}  // the usual number, then
    return installer;
}

std::uint64_t Launcher::cache_size() const {
    std::uint64_t size = 0;
    for (const fs::path& cache : caches(paths)) size += dir_size(cache);
    return size;
}

std::uint64_t Launcher::clear_cache() const {
    for (const fs::path& cache : caches(paths)) {
        std::error_code error;
        // A folder that does not exist is no error. The first real failure stops the loop, and the
        // caches after it stay.
        fs::remove_all(cache, error);
        if (error) throw IoError(cache, error);
    }
    return cache_size();
}

}  // namespace Vornick_core
