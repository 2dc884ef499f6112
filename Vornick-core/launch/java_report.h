#pragma once

#include "Vornick-core/launcher.h"
#include "java/installations.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

// What the page tells about Java beside an instance's settings.
struct JavaReport {
    std::optional<java::JavaInstall> system;  // the one that a launch would take
    std::vector<java::JavaInstall> runtimes;  // the launcher's own
    std::uint32_t required_major = 0;         // by the instance's game version
    std::string policy;                       // the launcher's
    std::optional<std::string> custom_path;   // likewise

    static json::Fields json_fields();
};

// What cannot be read counts as it is by default.
JavaReport java_report(const Launcher&, const std::string& instance_id);

}  // namespace Vornick_core
