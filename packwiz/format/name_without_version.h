// What stays of a file's name from one version to the next.
#pragma once

#include <string>
#include <string_view>

namespace packwiz {

// "machines-forge-1.20.1-2.3.jar" is "machines": lower case, without versions, loaders and endings, those of
// switched-off files and metafiles included. Never empty, unless the name is. Different mods may share one.
std::string name_without_version(std::string_view filename);

}  // namespace packwiz
