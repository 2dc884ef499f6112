// Digests of files that seldom change, such as mods. They are remembered for as long as the launcher runs, so that what
// was read once is only looked at the next time.
#pragma once

#include "base/digest.h"

#include <filesystem>
#include <stop_token>
#include <string>

namespace Vornick_core {

// As base::file_digest. A file counts as the same while its size and its times are.
std::string known_digest(base::DigestKind, const std::filesystem::path&, const std::stop_token& = {});

}  // namespace Vornick_core
