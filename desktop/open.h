#pragma once

#include <string>

namespace desktop {

// An address in the program that the user's system has for it, which comes to the front. On the window's thread. Throws
// when there is none.
void open_address(const std::string& address);

// A folder, a file or a web address, likewise. On any thread.
void open_with_system(const std::string&);

}  // namespace desktop
