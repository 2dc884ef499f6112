// What the page hears of operations on modpacks.
#pragma once

#include "Vornick-core/instance.h"
#include "base/json.h"

#include <cstdint>
#include <optional>
#include <string>

namespace desktop {

// On the pack of an instance that exists.
struct ModpackDone {
    std::string instance_id;
    std::optional<std::string> error;
    std::optional<std::string> error_code;
    bool cancelled = false;

    static json::Fields json_fields();
};

// On a pack that became an instance.
struct PackDone {
    std::string instance_id;  // also when it is gone again; the operation's key when there never was one
    std::optional<Vornick_core::Instance> instance;
    std::optional<std::string> error;
    std::optional<std::string> error_code;
    bool cancelled = false;

    static json::Fields json_fields();
};

// Looking into a pack before its installation.
struct PreflightProgress {
    std::string stage;  // "download", "optional" or "done"
    std::uint64_t current = 0, total = 0;

    static json::Fields json_fields();
};

}  // namespace desktop
