// Files that the user exports, among their downloads.
#pragma once

#include "Vornick-core/paths.h"
#include "base/new_file.h"

#include <cstddef>
#include <string>
#include <string_view>

namespace Vornick_core {

// The user's downloads, as long as there is such a folder; otherwise the launcher's own.
fs::path export_folder(const Paths&);

// In bytes: with a date, a number and an ending, it is still a file's name.
constexpr std::size_t longest_stem = 200;

// A file name without its ending: letters and digits of any script stay, the rest becomes "-". `otherwise` when nothing
// is left.
std::string export_stem(std::string_view name, std::string_view otherwise);

// A file of the user's, called "name.zip", or "name (1).zip" when there is one already.
base::NewFile new_export(const Paths&, std::string_view name, std::string_view extension);

// Writes a document whole, under the next free name, and returns where it is.
fs::path write_export_file(const Paths&, std::string_view name, std::string_view extension, std::string_view contents);

}  // namespace Vornick_core
