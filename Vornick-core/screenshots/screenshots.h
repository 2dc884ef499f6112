// The pictures that players took.
#pragma once

#include "Vornick-core/launcher.h"
#include "base/json.h"
#include "base/trash.h"

#include <cstdint>
#include <string>
#include <vector>

namespace Vornick_core {

struct Screenshot {
    std::string name;
    std::string path;
    std::uint64_t modified = 0;  // milliseconds since 1970
    std::uint64_t size = 0;
    std::string instance;
    bool starred = false;

    static json::Fields json_fields();
};

// Of all instances: starred ones first, then the newest.
std::vector<Screenshot> list_screenshots(const Launcher&);

void delete_screenshot(const Paths&, const std::string& instance_id, const std::string& name,
                       base::Removal = base::Removal::to_trash_if_possible);

}  // namespace Vornick_core
