#pragma once

#include <string>

namespace desktop {

// A folder, a file or a web address, in the program that the user's system has for it.
void open_with_system(const std::string&);

}  // namespace desktop
