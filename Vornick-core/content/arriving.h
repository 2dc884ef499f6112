// A game starts with everything that its player has added.
#pragma once

#include "Vornick-core/launch/launch_progress.h"
#include "Vornick-core/launcher.h"

#include <stop_token>
#include <string>

namespace Vornick_core {

// Content is on its way into the instance for as long as this lives.
class ArrivingContent {
public:
    ArrivingContent(const Launcher&, const std::string& instance_id);
    ~ArrivingContent();
    ArrivingContent(const ArrivingContent&) = delete;

private:
    const fs::path instance_;
};

// Until all of it has come, or failed to. Throws base::Cancelled.
void wait_for_content(const Launcher&, const std::string& instance_id, const OnProgress&, const std::stop_token&);

}  // namespace Vornick_core
