/*
 * Parses, checks and prints Maven coordinates. Gav::parse only splits the text; it hands the parts
 * to Gav::make, as with_classifier does, so one set of checks covers both. text() and file() then
 * join the parts without checking again, and the JSON codec turns a refused text into an error.
 */
#include "tillvane/maven/maven.h"

#include <algorithm>

namespace tillvane::maven {
namespace {

// Refusing ".." anywhere keeps a part from naming a parent folder once it stands in a path; it
// also refuses "1..2". Slashes, colons and "@" are not among the signs, so a part cannot be split
// again when its text is parsed.
bool is_part(std::string_view part) {
    constexpr std::string_view signs = "*+-._";
    return !part.empty() && part.find("..") == part.npos && std::all_of(part.begin(), part.end(), [&](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               signs.find(c) != signs.npos;
    });
}

}  // namespace

std::optional<Gav> Gav::make(std::string group, std::string artifact, std::string version, std::string classifier,
                             std::string extension) {
    // A dot at an end of the group would become a slash there.
    if (!is_part(group) || group.front() == '.' || group.back() == '.') return std::nullopt;
    if (!is_part(artifact) || !is_part(version) || !is_part(extension)) return std::nullopt;
    if (!classifier.empty() && !is_part(classifier)) return std::nullopt;
    Gav out;
    out.group_ = std::move(group);
    out.artifact_ = std::move(artifact);
    out.version_ = std::move(version);
    out.classifier_ = std::move(classifier);
    out.extension_ = std::move(extension);
    // Measured on the printed form, so the separators count, and an extension of "jar" does not.
    if (out.text().size() >= 65'536) return std::nullopt;
    return out;
}

std::optional<Gav> Gav::parse(std::string_view text) {
    std::string extension = "jar";
    // The extension is cut off first, so a colon behind the "@" ends up in it and is refused by
    // make.
    if (const std::size_t at = text.find('@'); at != text.npos) {
        extension = text.substr(at + 1);
        text = text.substr(0, at);
    }
    std::string parts[4];
    for (std::size_t i = 0;; ++i) {
        const std::size_t colon = text.find(':');
        // Refuses a fifth part, an empty part before a colon, and nothing after the last colon:
        // "a:b:1:" leaves an empty text for the fourth round. Too few parts pass this loop, but
        // "a:b" leaves the version empty, which make refuses.
        if (i == 4 || colon == 0 || text.empty()) return std::nullopt;
        parts[i] = text.substr(0, colon);
        if (colon == text.npos) break;
        text.remove_prefix(colon + 1);
    }
    return make(parts[0], parts[1], parts[2], parts[3], extension);
}

std::optional<Gav> Gav::with_classifier(std::string classifier) const {
    return make(group_, artifact_, version_, std::move(classifier), extension_);
}

std::string Gav::text() const {
    std::string out = group_ + ':' + artifact_ + ':' + version_;
    if (!classifier_.empty()) out += ':' + classifier_;
    if (extension_ != "jar") out += '@' + extension_;
    return out;
}

std::string Gav::file() const {
    std::string folder = group_;
    // Only the group's dots become folders: "com.example:lib:1.0@zip" gives
    // "com/example/lib/1.0/lib-1.0.zip".
    std::replace(folder.begin(), folder.end(), '.', '/');
    return folder + '/' + artifact_ + '/' + version_ + '/' + artifact_ + '-' + version_ +
           (classifier_.empty() ? "" : '-' + classifier_) + '.' + extension_;
}

}  // namespace tillvane::maven

namespace json {

void Codec<tillvane::maven::Gav>::read(const Value& value, tillvane::maven::Gav& out) {
    const std::string form = "string gav (group:artifact:version[:classifier][@extension])";
    if (!is_text(value)) wrong_type(value, "a " + form);
    std::string text;
    json::read(value, text);
    std::optional<tillvane::maven::Gav> gav = tillvane::maven::Gav::parse(text);
    if (!gav) throw Error("invalid " + form);
    // Assigned last, so `out` keeps its old value when the text does not parse.
    out = std::move(*gav);
}

}  // namespace json
