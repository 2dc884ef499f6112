#pragma once

#include <charconv>
#include <optional>
#include <string_view>

namespace base {

// What decimal digits after at most one "+" say; nothing for any other text, or a number too large for T.
template <class T>
std::optional<T> whole_number(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    T number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || text.starts_with('-')) return std::nullopt;
    return number;
}

}  // namespace base
