// What files tell of themselves, where no digest tells whether they are the right ones.
#pragma once

#include <filesystem>
#include <string_view>

namespace packwiz {

// Networks and servers in trouble answer with pages of their own. Throws NetworkError for the beginning of one in the
// place of a file with this name.
void check_is_no_page(std::string_view name, std::string_view text);

// The same for a whole file, and for half an archive.
void check_is_whole(const std::filesystem::path&, std::string_view name);

}  // namespace packwiz
