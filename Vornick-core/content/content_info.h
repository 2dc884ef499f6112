// Names, pictures and version numbers of what an instance holds, as its content list shows them.
#pragma once

#include "Vornick-core/launcher.h"
#include "packwiz/source.h"

#include <chrono>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

namespace Vornick_core {

struct ModInfo {
    std::optional<std::string> title, description, icon_url, version;

    static json::Fields json_fields();
};

// The page asks for one item after another. The first question fetches the answers for the whole list in a few
// requests; all others find them remembered.
class ContentInfo {
public:
    explicit ContentInfo(const Launcher& launcher) : launcher_(launcher) {}

    // What cannot be had is missing.
    ModInfo mod_info(const std::string& instance_id, packwiz::Source source, const std::string& project_id,
                     const std::optional<std::string>& version_id);

private:
    using List = std::pair<std::string, packwiz::Source>;  // an instance's id

    void fetch_list(const List&, packwiz::Provider&);

    const Launcher& launcher_;
    std::mutex mutex_;
    std::map<List, std::chrono::steady_clock::time_point> fetched_;
};

}  // namespace Vornick_core
