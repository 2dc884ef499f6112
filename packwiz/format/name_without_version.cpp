/*
 * Reduces a file name to the words that tell which mod it is. The name is put in lower case, loses
 * its endings and is cut at separators; words that look like versions, commits, loaders or release
 * kinds are dropped, and the others are joined with "-". The helpers work on views into the
 * lower-case copy, which has to outlive them.
 */
#include "packwiz/format/name_without_version.h"

#include "base/text.h"

#include <algorithm>
#include <array>

namespace packwiz {
namespace {

constexpr std::string_view separators = " +-_()[]:/";  // a title may have the last two
constexpr std::string_view digits = "0123456789";

template <std::size_t n>
bool is_among(const std::array<std::string_view, n>& words, std::string_view word) {
    return std::ranges::find(words, word) != words.end();
}

bool is_loader(std::string_view word) {
    return is_among(std::array<std::string_view, 4>{"fabric", "forge", "neoforge", "quilt"}, word);
}

// "1.20.x", "5", "2.0b", "v3", "mc1.20.1"; but neither "3d" nor "32x".
bool is_version(std::string_view word) {
    // A prefix is removed only before a digit, so "rain" keeps its "r". The size check comes
    // first, as it keeps the index within the word.
    for (const std::string_view beginning : {"mc", "v", "r"})
        if (word.size() > beginning.size() && word.starts_with(beginning) &&
            digits.find(word[beginning.size()]) != digits.npos) {
            word.remove_prefix(beginning.size());
            break;
        }
    // front() needs a word that is not empty: the caller skips empty ones, and removing a prefix
    // leaves at least its digit.
    if (digits.find(word.front()) == digits.npos) return false;
    return word.find('.') != word.npos || word.find_first_not_of(digits) == word.npos;
}

// "a1b2c3d" of a build's commit.
bool is_commit(std::string_view word) {
    // The digit is required because plain words can consist of hex letters, such as "defaced".
    return word.size() >= 7 && word.find_first_not_of("0123456789abcdef") == word.npos &&
           word.find_first_of(digits) != word.npos;
}

bool tells_version(std::string_view word) {
    constexpr std::array<std::string_view, 13> kinds = {"alpha",  "beta",      "build", "final",   "hotfix",
                                                        "mc",     "minecraft", "pre",   "release", "rc",
                                                        "stable", "snapshot",  "v"};
    // Digits and dots at the end are cut off before the lookup, so "rc1" is found as "rc".
    return is_version(word) || is_commit(word) || is_loader(word) ||
           is_among(kinds, word.substr(0, word.find_last_not_of("0123456789.") + 1));  // "beta.2" too
}

// "mod1.2" is "mod", as some write no separator.
std::string_view without_attached_version(std::string_view word) {
    // In "kit1.2" the rest is "1.2", whose dot at 1 marks a version, so "kit" stays. "map2" has no
    // dot in its rest and is kept whole.
    const std::size_t name = word.find_last_not_of("0123456789.");
    if (name == word.npos) return word;
    const std::string_view rest = word.substr(name + 1);
    return rest.find('.', 1) == rest.npos ? word : word.substr(0, name + 1);
}

std::string_view without_endings(std::string_view name) {
    // The order matters: ".disabled" has to go first to uncover the ".jar" before it. A name that
    // is nothing but an ending is kept.
    for (const std::string_view ending : {".disabled", ".pw.toml", ".jar", ".zip"})
        if (name.size() > ending.size() && name.ends_with(ending)) name.remove_suffix(ending.size());
    return name;
}

}  // namespace

std::string name_without_version(std::string_view filename) {
    const std::string lower = base::lower(filename);
    const std::string_view whole = without_endings(lower);
    std::string name;
    for (std::size_t start = 0; start < whole.size();) {
        // After the last separator the search gives npos. Without min(), `end + 1` would wrap to 0
        // and the loop would start over.
        const std::size_t end = std::min(whole.find_first_of(separators, start), whole.size());
        const std::string_view word = whole.substr(start, end - start);
        start = end + 1;
        if (word.empty()) continue;
        // What a name begins with belongs to it ("fabric-api", "2048"), except for versions of several numbers.
        const bool counts = name.empty() ? !is_version(word) || word.find('.') == word.npos : !tells_version(word);
        if (!counts) continue;
        if (!name.empty()) name += '-';
        name += without_attached_version(word);
    }
    // If no word counts, as in "1.20.1.jar", the name without its endings is used.
    return name.empty() ? std::string(whole) : name;
}

}  // namespace packwiz
