// What the installation layers do with files.
#pragma once

#include "tillvane/download.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>

namespace tillvane {

// Whether the file is there and has the given length and SHA-1, as far as they are known.
// Without a length an empty file does not count: it is what a power cut leaves behind.
bool file_matches(const std::filesystem::path&, std::optional<std::uint32_t> size,
                  const std::optional<std::string>& sha1);

// Downloads the whole batch or throws DownloadFailed.
void download_all(const download::Batch&, const download::OnProgress&, std::stop_token);

}  // namespace tillvane
