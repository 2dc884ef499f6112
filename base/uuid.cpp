/*
 * Brings a UUID to one form by stripping it down to 32 digits and setting the hyphens anew; random
 * ones take the same path.
 */
#include "base/uuid.h"

#include "base/digest.h"
#include "base/text.h"

namespace base {

std::optional<std::string> parse_uuid(std::string_view text) {
    constexpr std::size_t hyphens[] = {8, 13, 18, 23};
    constexpr std::string_view urn = "urn:uuid:";
    if (text.starts_with(urn) && text.size() == urn.size() + 36) text.remove_prefix(urn.size());
    if (text.size() == 38 && text.front() == '{' && text.back() == '}') text = text.substr(1, 36);

    std::string digits = ascii_lower(text);
    if (text.size() == 36) {
        for (const std::size_t at : hyphens)
            if (text[at] != '-') return std::nullopt;
        // From the last to the first, so that the earlier positions still hold. A hyphen elsewhere
        // stays and fails the test for digits.
        for (std::size_t i = std::size(hyphens); i-- > 0;) digits.erase(hyphens[i], 1);
    }
    if (digits.size() != 32) return std::nullopt;
    if (digits.find_first_not_of("0123456789abcdef") != digits.npos) return std::nullopt;
    for (const std::size_t at : hyphens) digits.insert(at, 1, '-');
    return digits;
}

std::string random_uuid() {
    std::string bytes = random_bytes(16);
    // The upper half of byte 6 becomes 4, the version; the top bits of byte 8 become 10, so its
    // first digit is 8, 9, a or b.
    bytes[6] = static_cast<char>((bytes[6] & 0x0f) | 0x40);
    bytes[8] = static_cast<char>((bytes[8] & 0x3f) | 0x80);
    return *parse_uuid(hex(bytes));
}

}  // namespace base
