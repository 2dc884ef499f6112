// The instances in the data folder. Nothing is cached: every call sees what is on disk.
#pragma once

#include "Vornick-core/instance.h"
#include "Vornick-core/paths.h"
#include "base/changes.h"
#include "base/threads.h"
#include "base/trash.h"

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// Whether the instance's game runs or an operation works on it. Who starts either must make it known here before
// reading the instance; then nothing is removed under a game, and no game starts in a folder being removed.
using InUse = std::function<bool(const std::string& id)>;

// May be used from any thread. A record is read, changed and saved under a lock of its own.
class InstanceManager {
public:
    struct Listing {
        std::vector<Instance> instances;      // featured ones first, then pinned ones, then by name
        std::vector<std::string> unreadable;  // why a record is left out, with its path; it stays as it is
    };

    explicit InstanceManager(Paths paths) : paths_(std::move(paths)) {}

    Listing list() const;
    Instance get(const std::string& id) const;

    // Changes and saves the record as it is now, and returns it. `edit` is short and calls nothing of this class.
    Instance change(const std::string& id, const std::function<void(Instance&)>& edit);
    // Saves what the page may edit of its copy, which may be older than the record.
    void update(const std::string& id, const json::Changes<Instance>& from_page);

    Instance create(const Instance&);  // under the id it has
    // Under a free id and with a free name, both made of its name, in a new folder: whatever has the wanted name may
    // hold somebody's worlds. `content`, a folder on the same disk, becomes that one at once.
    Instance add(Instance);
    Instance add(Instance, const fs::path& content);
    // An instance without a pack. An empty name becomes one like "Fabric 1.21.1".
    Instance create_custom(std::string_view name, const std::string& minecraft_version, LoaderKind,
                           const LoaderVersion&);

    // Answers once the instance is gone; deleting its files goes on in the background.
    void remove(const std::string& id, const InUse&, base::Removal = base::Removal::for_good);
    // Removes the game folder, worlds included, and forgets the installed pack.
    void uninstall_game(const std::string& id, const InUse&, base::Removal = base::Removal::for_good);
    // Takes back an instance whose first installation came to nothing. What somebody has put into its game folder by
    // then goes to the trash with it; where there is none, the instance stays. Never fails.
    void undo(const std::string& id);
    // For the start of the launcher, which may have ended before all files were deleted.
    void finish_removals() const;

    // Copies an image into the instance's folder, in place of the last one of its kind: "icon", "banner" or "logo".
    fs::path import_branding(const std::string& id, std::string_view kind, const fs::path& source);
    Instance set_icon(const std::string& id, const fs::path& image);  // to a copy of it

private:
    std::string unique_name(const std::string& wanted) const;
    std::string unique_id(std::string_view name) const;
    base::Turn lock(const std::string& id) const;
    bool exists(const std::string& id) const;
    std::optional<Instance> find(const std::string& id) const;
    Instance load(const std::string& id) const;
    void save(const Instance&) const;
    void save(Instance, const fs::path& folder) const;
    // The record names the instance's own pictures by their place in its folder, which may move or be copied.
    void name_pictures(Instance&) const;
    void find_pictures(Instance&) const;

    Paths paths_;
};

}  // namespace Vornick_core
