#include "base/uuid.h"

namespace base {

std::optional<std::string> parse_uuid(std::string_view text) {
    constexpr std::size_t hyphens[] = {8, 13, 18, 23};
    constexpr std::string_view urn = "urn:uuid:";
    if (text.starts_with(urn) && text.size() == urn.size() + 36) text.remove_prefix(urn.size());
    if (text.size() == 38 && text.front() == '{' && text.back() == '}') text = text.substr(1, 36);

    std::string digits(text);
    if (text.size() == 36) {
        for (const std::size_t at : hyphens)
            if (text[at] != '-') return std::nullopt;
        for (std::size_t i = std::size(hyphens); i-- > 0;) digits.erase(hyphens[i], 1);
    }
    if (digits.size() != 32) return std::nullopt;
    for (char& c : digits) {
        if (c >= 'A' && c <= 'F') c += 'a' - 'A';
        if (!(c >= '0' && c <= '9') && !(c >= 'a' && c <= 'f')) return std::nullopt;
    }
    for (const std::size_t at : hyphens) digits.insert(at, 1, '-');
    return digits;
}

}  // namespace base
