#include "java/version.h"

#include "base/number.h"
#include "base/text.h"

#include <algorithm>

namespace java {
namespace {

constexpr auto number = base::whole_number<std::uint32_t>;

// Takes the text up to the next "." off its front.
std::string_view next_piece(std::string_view& text) {
    const std::string_view piece = text.substr(0, text.find('.'));
    text.remove_prefix(std::min(text.size(), piece.size() + 1));
    return piece;
}

}  // namespace

std::uint32_t major_for_minecraft(std::string_view game_version) {
    std::string_view rest = game_version;
    const std::string_view first = next_piece(rest);
    if (first != "1") return number(first).value_or(0) >= 26 ? 25 : 21;  // releases are named after years since 26.1
    const std::uint32_t minor = number(next_piece(rest)).value_or(0);
    if (minor <= 16) return 8;
    if (minor == 17) return 16;
    if (minor > 20) return 21;
    // 1.20.5 was the first to need Java 21, its pre-releases ("5-pre1") included.
    const std::string_view patch = rest.substr(0, rest.find_first_not_of("0123456789"));
    return minor == 20 && number(patch).value_or(0) >= 5 ? 21 : 17;
}

std::optional<Version> parse_version(std::string_view printed) {
    while (!printed.empty()) {
        const std::string_view line = printed.substr(0, printed.find('\n'));
        printed.remove_prefix(std::min(printed.size(), line.size() + 1));
        const std::size_t begin = line.find('"'), end = line.find('"', begin + 1);
        if (begin == std::string_view::npos || end == std::string_view::npos) continue;

        const std::string_view quoted = line.substr(begin + 1, end - begin - 1);
        std::string_view major = base::trim(quoted);
        if (major.starts_with("1.")) {
            major.remove_prefix(2);
            major = major.substr(0, major.find_first_of("._-"));
        } else {
            major = major.substr(0, major.find_first_of("+-._"));
        }
        return Version{std::string(quoted), number(major)};
    }
    return std::nullopt;
}

}  // namespace java
