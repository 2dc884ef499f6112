// What a pack says of itself.
#pragma once

#include "Vornick-core/launcher.h"
#include "base/json.h"

#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

struct ExportMeta {
    std::string name, author, version;
    std::string mc_version;
    std::string loader;  // as parse_loader_kind() reads it
    std::optional<std::string> loader_version;

    static json::Fields json_fields();
    bool operator==(const ExportMeta&) const = default;
};

// What `given` leaves open is the instance's own. An instance that plays with the latest loader gets the version that
// it has installed, so that players get the same; throws ModpackError when there is none and the newest cannot be
// learned.
ExportMeta complete_meta(const Launcher&, const Instance&, std::optional<ExportMeta> given,
                         const std::stop_token& = {});

}  // namespace Vornick_core
