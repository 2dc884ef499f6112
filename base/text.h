// Unicode text in UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace base {

std::string_view trim(std::string_view);  // without white space at both ends
std::string lower(std::string_view);      // every script, not only ASCII

}  // namespace base
