/*
 * Compares dotted versions as lists of numbers, so that 1.10 ranks above 1.9, which plain text
 * order would reverse. Both public functions parse through numbers() and read an empty list as "no
 * such version".
 */
#include "packwiz/providers/game_versions.h"

#include "base/number.h"

#include <algorithm>
#include <cstdint>
#include <utility>

namespace packwiz {
namespace {

// Empty for a text that is no dotted number.
std::vector<std::uint32_t> numbers(std::string_view text) {
    std::vector<std::uint32_t> out;
    while (true) {
        // The last part has no dot after it, so npos is cut to the text's size, which also ends
        // the loop. "1." leaves an empty last part and is rejected.
        const std::size_t end = std::min(text.find('.'), text.size());
        const auto number = base::whole_number<std::uint32_t>(text.substr(0, end));
        if (!number) return {};
        out.push_back(*number);
        if (end == text.size()) return out;
        text.remove_prefix(end + 1);
    }
}

}  // namespace

// A list that merely goes on is the newer one: 1.20 is older than 1.20.1. An unreadable `than`
// gives an empty list, and nothing is less than that.
bool is_older(std::string_view version, std::string_view than) {
    const auto number = numbers(version);
    return !number.empty() && number < numbers(than);
}

void sort_mc_versions_desc(std::vector<std::string>& versions) {
    std::vector<std::pair<std::vector<std::uint32_t>, std::string>> keyed;
    for (std::string& version : versions) {
        auto key = numbers(version);
        keyed.emplace_back(std::move(key), std::move(version));
    }
    // An empty key is less than any other, so unreadable texts land last, in descending text order
    // among themselves.
    std::ranges::stable_sort(keyed, [](const auto& a, const auto& b) {
        return a.first != b.first ? a.first > b.first : a.first.empty() && a.second > b.second;
    });
    versions.clear();
    // Only neighbours are compared, so 1.20, 01.20, 1.20 all stay.
    for (auto& [key, version] : keyed)
        if (versions.empty() || versions.back() != version) versions.push_back(std::move(version));
}

}  // namespace packwiz
