#pragma once

#include <algorithm>
#include <string_view>

namespace packwiz {

// What the game looks for in a folder of its own.
struct ContentKind {
    std::string_view project_type;  // as providers and the page call it
    std::string_view folder;        // also the category of records
};
inline constexpr ContentKind content_kinds[] = {
    {"mod", "mods"}, {"resourcepack", "resourcepacks"}, {"shader", "shaderpacks"}};

constexpr bool is_content_folder(std::string_view folder) {
    return std::ranges::find(content_kinds, folder, &ContentKind::folder) != std::end(content_kinds);
}

// What is nothing else counts as a mod.
constexpr const ContentKind& kind_of_type(std::string_view project_type) {
    const auto found = std::ranges::find(content_kinds, project_type, &ContentKind::project_type);
    return found == std::end(content_kinds) ? content_kinds[0] : *found;
}
constexpr const ContentKind& kind_in_folder(std::string_view folder) {
    const auto found = std::ranges::find(content_kinds, folder, &ContentKind::folder);
    return found == std::end(content_kinds) ? content_kinds[0] : *found;
}

}  // namespace packwiz
