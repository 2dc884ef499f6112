// What every request of this layer has in common.
#pragma once

#include "base/http.h"

#include <chrono>
#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>

namespace packwiz {

// How long somebody who wants to play is kept waiting for a server that may not answer.
inline constexpr std::chrono::seconds players_patience{5};

// Carries the launcher's name. A CurseForge key that is not blank goes along to CurseForge's API and file servers, and
// to nobody else, whatever address a pack names.
http::Request request(std::string url, std::string_view curseforge_key = {});

bool is_of_curseforge(const std::string& url);

// http::refusal_code(), unless CurseForge wants a key, or another one.
std::string_view refusal_code(const std::string& url, int status);

// CurseForge also refuses single files as if it wanted a key. Whether it does: there is none, or the service refuses
// it, too, when asked once.
bool lacks_curseforge_key(const std::string& curseforge_key, const std::stop_token&);

// Where CurseForge's servers have a file.
std::string curseforge_cdn_url(std::int64_t file_id, std::string_view filename);

}  // namespace packwiz
