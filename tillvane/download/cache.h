// Replies kept between runs: one file per address, with a record beside it that tells what the server called it.
#pragma once

#include "base/http.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane::download {

std::filesystem::path cache_file(std::string_view url);

// Whether the cached file is what its record says; then also the headers that ask whether it changed since.
bool is_cached(const std::filesystem::path& file, std::vector<http::Header>& if_changed);

// To be called after `file` was replaced by the reply's body.
void remember(const std::filesystem::path& file, const std::string& url, std::uint64_t size, const std::string& sha1,
              const http::Response& head);

}  // namespace tillvane::download
