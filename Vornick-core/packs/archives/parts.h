// The parts of a modpack that the user decides on before it is installed.
#pragma once

#include "Vornick-core/content/manual_files.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/json.h"

#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

struct Preflight {
    std::vector<OptionalComponent> optional;
    std::vector<BlockedMod> blocked;

    static json::Fields json_fields();
};

// A name for people, made of a file's: "mods/tiny_map-1.2-fabric.jar" is "Tiny Map".
std::string prettify_name(std::string_view path);

}  // namespace Vornick_core
