// Unicode text in UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace base {

std::string_view trim(std::string_view);  // without white space at both ends
bool is_utf8(std::string_view);
std::string lower(std::string_view);      // every script, not only ASCII

}  // namespace base
