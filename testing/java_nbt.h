// The game's data files as a Java program writes and reads them; testing/nbt/Nbt.java says how tags are written.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace testing {

void write_nbt(const std::filesystem::path&, const std::vector<std::string>& tags);
std::string print_nbt(const std::filesystem::path&);  // throws when the program fails

}  // namespace testing
