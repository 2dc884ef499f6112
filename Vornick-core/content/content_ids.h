#pragma once

#include "Vornick-core/content/user_content.h"
#include "packwiz/source.h"
#include "packwiz/sync/manifest.h"

#include <optional>
#include <string>

namespace Vornick_core {

// Which version of which project a content file is, at the provider that it comes from.
struct ContentIds {
    std::optional<packwiz::Source> provider;  // none: no provider is known to have it, and there are no ids
    std::optional<std::string> project_id, version_id;
};

// From what "packwiz.json" and "user_content.json" say of a file.
ContentIds ids_of(const packwiz::ManagedMod&);
ContentIds ids_of(const UserItem&);

}  // namespace Vornick_core
