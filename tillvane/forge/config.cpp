/*
 * Derives the settings of a Forge or NeoForge installation from the loader version alone.
 * install_config() picks the rules of one of the two and gives nothing if no Maven name or no game
 * version follows from the text.
 */
#include "base/services.h"
#include "tillvane/forge/install.h"
#include "tillvane/forge/versions.h"

namespace tillvane::forge {

static std::optional<InstallConfig> neoforge_config(const std::string& version) {
    const auto numbers = parse_generic_version(version, true);
    // These versions use the artifact "forge" and must be kept out of the comparison below, where
    // 47.1.82 would count as later than 21.10.37.
    const bool for_1_20_1 = version == "47.1.82" || version.starts_with("1.20.1-");
    const auto gav = maven::Gav::make("net.neoforged", for_1_20_1 ? "forge" : "neoforge", version);
    if (!gav || !numbers) return std::nullopt;
    const bool patched = !for_1_20_1 && *numbers >= std::array<std::uint16_t, 3>{21, 10, 37};
    return InstallConfig{.game_version = game_version_of(version, true),
                         .gav = *gav,
                         .repo_url = base::service("neoforge-maven") + "/releases",
                         .check_processor_outputs = true,
                         .installed_check = patched ? InstalledCheck::PatchedClient : InstalledCheck::SrgAndMcpExtra};
}

static std::optional<InstallConfig> forge_config(const std::string& version) {
    const auto gav = maven::Gav::make("net.minecraftforge", "forge", version);
    if (!gav) return std::nullopt;
    InstallConfig config{
        .game_version = game_version_of(version, false), .gav = *gav, .repo_url = base::service("forge-maven")};

    // From "1.7.10-10.13.4.1614-1.7.10" this and the next cut leave "10.13.4.1614". Without a
    // hyphen, npos + 1 is 0 and the whole text stays.
    const std::string number = version.substr(version.find('-') + 1);
    // A number that cannot be read, as in "1.20.1-47x", keeps the defaults.
    if (const auto key = parse_version_key(number.substr(0, number.find('-')), 2)) {
        config.legacy_profile = *key <= VersionKey{14, 23, 5, 2847};
        config.check_processor_outputs = *key >= VersionKey{28, 1, 16};
        // The higher limit is tested first, since 32.0.20 also passes the lower one.
        if (*key >= VersionKey{32, 0, 20}) config.installed_check = InstalledCheck::SrgAndMcpExtra;
        else if (*key >= VersionKey{25, 0, 9}) config.installed_check = InstalledCheck::SrgAndGameExtra;
    }
    return config;
}

std::optional<InstallConfig> install_config(const std::string& version, bool neoforge) {
    auto config = neoforge ? neoforge_config(version) : forge_config(version);
    if (config && config->game_version.empty()) config.reset();
    return config;
}

}  // namespace tillvane::forge
