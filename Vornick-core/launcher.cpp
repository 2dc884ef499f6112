#include "Vornick-core/launcher.h"

#include "Vornick-core/error.h"
#include "base/services.h"
#include "packwiz/providers/curseforge/curseforge.h"
#include "packwiz/providers/modrinth/modrinth.h"

#include <algorithm>
#include <array>

namespace Vornick_core {
namespace {

std::array<fs::path, 3> caches(const Paths& paths) {
    return {paths.modrinth_cache_dir(), paths.curseforge_cache_dir(), paths.image_cache_dir()};
}

}  // namespace

LauncherSettings Launcher::settings() const {
    const auto text = with_io_errors([&] { return base::read_file_if_present(paths.settings_file()); });
    if (!text) return {};
    try {
        return json::from_text<LauncherSettings>(*text);
    } catch (const json::Error& error) { throw SerializationError(paths.settings_file().string(), error.what()); }
}

LauncherSettings Launcher::settings_for_page() {
    LauncherSettings out = settings();
    out.github_token.reset();
    out.git_host_tokens.clear();
    const auto key = out.curseforge_api_key ? out.curseforge_api_key->text_at_hand() : std::nullopt;
    page_lacks_key_ = out.curseforge_api_key && !key;
    out.curseforge_api_key = key ? std::optional(Secret{*key}) : std::nullopt;
    return out;
}

LauncherSettings Launcher::settings_to_change() const {
    try {
        return settings();
    } catch (const SerializationError&) {
        with_io_errors([&] { base::set_aside(paths.settings_file()); });
        return {};
    }
}

void Launcher::change_settings(const std::function<void(LauncherSettings&)>& edit) {
    const std::lock_guard lock(settings_lock_);
    LauncherSettings changed = settings_to_change();
    edit(changed);
    write_settings(std::move(changed));
}

void Launcher::save_settings(LauncherSettings from_page) {
    const std::lock_guard lock(settings_lock_);
    const LauncherSettings stored = settings_to_change();
    from_page.github_token = stored.github_token;
    from_page.git_host_tokens = stored.git_host_tokens;
    if (!from_page.curseforge_api_key && page_lacks_key_) from_page.curseforge_api_key = stored.curseforge_api_key;
    else page_lacks_key_ = false;
    write_settings(std::move(from_page));
}

void Launcher::write_settings(LauncherSettings settings) const {
    if (settings.curseforge_api_key) settings.curseforge_api_key->protect();
    if (settings.github_token) settings.github_token->protect();
    for (auto& [host, token] : settings.git_host_tokens) token.protect();
    with_io_errors([&] {
        base::create_folders(paths.root());
        base::replace_file(paths.settings_file(), json::to_text(settings, true), 0600);
    });
}

std::optional<std::string> Launcher::session_git_token(GitHost host) const {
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
        if (is_set(text)) return *text;
    } catch (const CoreError&) {
        // Without readable settings the deployment's key serves.
    }
    return base::service("curseforge-key");
}

std::unique_ptr<packwiz::Provider> Launcher::provider(std::string_view source, packwiz::Urgency urgency,
                                                      std::stop_token stop) const {
    if (source == "curseforge")
        return std::make_unique<packwiz::curseforge::Curseforge>(
            packwiz::Access{paths.curseforge_cache_dir(), cf_key(), urgency, std::move(stop)});
    return std::make_unique<packwiz::modrinth::Modrinth>(
        packwiz::Access{paths.modrinth_cache_dir(), {}, urgency, std::move(stop)});
}

packwiz::Installer Launcher::pack_installer() const {
    packwiz::Installer installer{.curseforge_key = cf_key()};
    try {
        installer.workers = std::max<std::size_t>(1, settings().download_concurrency);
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
        fs::remove_all(cache, error);
        if (error) throw IoError(cache, error);
    }
    return cache_size();
}

}  // namespace Vornick_core
