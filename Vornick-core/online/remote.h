#pragma once

#include "base/http.h"

namespace Vornick_core {

// A request to one of the small services: news, player counts, log pastes. Some of them turn away what is no browser.
http::Request remote_request(std::string url);

}  // namespace Vornick_core
