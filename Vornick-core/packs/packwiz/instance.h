// Instances of packwiz packs. Their content comes with the first synchronisation.
#pragma once

#include "Vornick-core/launcher.h"
#include "Vornick-core/packs/packwiz/share.h"
#include "packwiz/sync/installer.h"

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct NewPackwizInstance {
    std::string name;  // blank: the pack's
    std::string url;   // of its pack.toml
    // Ids of the chosen OptionalComponents; none: what the pack suggests.
    std::optional<std::vector<std::string>> optional = std::vector<std::string>();
    bool unsup = false;                // with flavours, and signed when there is a key
    std::vector<std::string> flavors;  // ids of the chosen ones
    std::optional<std::string> public_key;
    PackInstallMeta meta;
};

// The Java arguments that the pack's author wants. They may do anything, and no signature covers them: an instance gets
// them only by PackInstallMeta, once the player has seen them.
std::vector<std::string> suggested_jvm_args(const packwiz::Installer&, const std::string& url,
                                            const std::stop_token& = {});

// All throw CoreError and base::Cancelled.
Instance create_packwiz_instance(Launcher&, const NewPackwizInstance&, const std::stop_token& = {});

// What the pack's author set for its players, where the instance has nothing of its own.
void fill_from_share(Instance&, const SharePackParams&);

// Takes over the news and the player count that the pack's author began to offer after the instance was made.
void follow_feeds(Launcher&, const std::string& instance_id, const std::stop_token& = {});

// To another address of the pack, such as another branch. Its game version and loader come with its files.
Instance switch_packwiz_pack(Launcher&, const std::string& instance_id, const std::string& url,
                             const std::stop_token& = {});
Instance set_packwiz_flavors(Launcher&, const std::string& instance_id, const std::vector<std::string>& flavors);

// A pack in a zip archive, unpacked for as long as an instance uses it; answers the address of its pack.toml.
std::string extract_packwiz_pack(const Paths&, const std::string& archive, const std::stop_token& = {});
// After the data folder was moved, with the packs in it. For the start of the launcher.
void find_moved_packs(Launcher&);
// Removes those that are a day old and that no instance uses.
void remove_unused_packs(const Launcher&);

}  // namespace Vornick_core
