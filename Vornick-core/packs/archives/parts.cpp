#include "Vornick-core/packs/archives/parts.h"

#include "base/text.h"
#include "packwiz/format/address.h"

#include <algorithm>

namespace Vornick_core {
namespace {

constexpr std::string_view separators = " +-_";

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Where a file's name ends and what tells its loader and versions begins.
std::size_t end_of_name(std::string_view stem) {
    const std::string lower = base::ascii_lower(stem);
    std::size_t end = stem.size();
    for (const char* marker : {"fabric", "forge", "neoforge", "quilt", "-mc", "+mc", "_mc", "mc1."})
        end = std::min(end, lower.find(marker));
    for (std::size_t i = 0; i < end && i + 1 < stem.size(); ++i)
        if (separators.find(stem[i]) != separators.npos && is_digit(stem[i + 1])) return i;
    return end;
}

}  // namespace

std::string prettify_name(std::string_view path) {
    const std::string_view name = packwiz::last_name(path);
    std::string_view stem = name;
    if (stem.ends_with(".jar") || stem.ends_with(".zip")) stem.remove_suffix(4);

    std::string_view head = stem.substr(0, end_of_name(stem));
    const std::size_t first = head.find_first_not_of(separators);
    head = first == head.npos ? name : head.substr(first, head.find_last_not_of(separators) - first + 1);

    std::string words(head);
    std::ranges::replace_if(
        words, [](char c) { return c == '-' || c == '_'; }, ' ');
    std::string out;
    for (std::string_view rest = base::trim(words); !rest.empty();) {
        const std::string_view word = base::first_word(rest);
        out += (out.empty() ? "" : " ") + base::capitalize_first(word);
        rest = base::trim(rest.substr(word.size()));
    }
    return out.empty() ? std::string(name) : out;
}

json::Fields Preflight::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Preflight::optional>("optional"),
        json::required<&Preflight::blocked>("blocked"),
    };
    return {"Preflight", fields};
}

}  // namespace Vornick_core
