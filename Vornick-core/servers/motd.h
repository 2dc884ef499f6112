// A server's message of the day as text with the game's codes: "§c" and so on.
#pragma once

#include "base/json.h"

#include <string>
#include <string_view>

namespace Vornick_core::ping {

// How a part of the message looks; what it holds inherits it.
struct Style {
    std::string color;  // a code, or "#rrggbb"
    bool bold = false, italic = false, underlined = false, strikethrough = false, obfuscated = false;
};

// Appends a message, which may be a text, a list or an object with further ones in it.
void extract_motd(const json::Value& message, const Style& inherited, std::string& out);

std::string strip_formatting(std::string_view);  // without codes

// A member of an object; null for anything else.
const json::Value* member(const json::Value&, std::string_view key);

}  // namespace Vornick_core::ping
