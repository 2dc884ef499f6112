#pragma once

#include "Vornick-core/instance_manager.h"
#include "base/json.h"

#include <stop_token>
#include <string>

namespace Vornick_core::remote {

struct NewsItem {
    std::string title, body;

    static json::Fields json_fields();
};

// From the instance's `news_url`. Throws CoreError when it has none or it cannot be had.
NewsItem fetch_news(const InstanceManager&, const std::string& instance_id, const std::stop_token& = {});

}  // namespace Vornick_core::remote
