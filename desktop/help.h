#pragma once

#include <string>

namespace desktop {

std::string help_text();     // what `Vornick help` prints
std::string version_text();  // what `Vornick version` prints

}  // namespace desktop
