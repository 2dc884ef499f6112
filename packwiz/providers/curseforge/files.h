// Where CurseForge's files lie, and who gets to see the key for them.
#pragma once

#include "base/http.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace packwiz::curseforge {

std::string cdn_url(std::int64_t file_id, std::string_view file_name);

// For Request::secret_headers of whatever fetches `url`: the key when the address belongs to CurseForge's API or its
// file CDN, which answer nobody without one; nothing for all others.
std::vector<http::Header> key_headers(const std::string& url, const std::string& key);

}  // namespace packwiz::curseforge
