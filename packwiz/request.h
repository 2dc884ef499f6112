// What every request of this layer has in common.
#pragma once

#include "base/http.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace packwiz {

// Carries the launcher's name. A CurseForge key that is not blank goes along to CurseForge's API and file servers, and
// to nobody else, whatever address a pack names.
http::Request request(std::string url, std::string_view curseforge_key = {});

bool is_of_curseforge(const std::string& url);

// http::refusal_code(), unless CurseForge wants a key, or another one.
std::string_view refusal_code(const std::string& url, int status);

// Where CurseForge's servers have a file.
std::string curseforge_cdn_url(std::int64_t file_id, std::string_view filename);

}  // namespace packwiz
