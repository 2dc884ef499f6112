// A server's message of the day as text with the game's codes: "§c" and so on.
#pragma once

#include "base/json.h"

#include <string>
#include <string_view>

namespace Vornick_core::ping {

// `message` may be a text, a list, or an object with further ones in it.
std::string motd_text(const json::Value& message);

std::string strip_formatting(std::string_view);  // without codes

// A member of an object; null for anything else.
const json::Value* member(const json::Value&, std::string_view key);

}  // namespace Vornick_core::ping
