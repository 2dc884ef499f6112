// The pack that an instance shares, as its files are now.
#pragma once

#include "Vornick-core/export/pack_content.h"

#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// The configuration with this id or, for a blank one, that of the instance's share. Makes a usual one when there is
// none: others that the instance has may have come with somebody's pack.
ExportConfig share_config(const Launcher&, const Instance&, const std::string& config_id);
// The same without making one.
std::optional<ExportConfig> published_config(const Launcher&, const Instance&);
// Takes over the configuration that came with the shared copy. The pack's name stays, also where this instance has
// another one; it follows the instance's where it did before, or where both are the same.
void take_over_config(const Launcher&, const Instance&, ExportConfig);

enum class Purpose {
    publish,  // with files that may be private, for the player to be asked about
    compare,
};
// `shown`: see PackRequest.
PackContent shared_content(const Launcher&, const Instance&, const ExportConfig&, Purpose, const std::stop_token&,
                           std::optional<PathSet> shown = {});

struct SharedPack {
    std::vector<packwiz::PackFile> files;  // without those of files_beside_pack()
    std::string signature;                 // of all files and of the parameters
    std::string index_hash;
};

// The same content, configuration, version and parameters always give the same pack.
SharedPack shared_pack(const Launcher&, const Instance&, PackContent, const ExportConfig&, const std::string& version,
                       const SharePackParams&, const std::stop_token& = {});

// `digests`: of each file by its path, as SHA-256.
std::string pack_signature(const std::map<std::string, std::string>& digests, const SharePackParams&);

std::string next_pack_version(std::string_view version);  // "1.2.3" becomes "1.2.4"
std::string first_pack_version(const ExportConfig&);

}  // namespace Vornick_core
