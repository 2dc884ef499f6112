// How far a launch, or the installation of a pack, has come.
#pragma once

#include "base/json.h"
#include "tillvane/event.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace Vornick_core {

enum class LaunchStage {
    resolving,
    checking_updates,
    syncing_modpack,
    loading_version,
    downloading,
    preparing_jvm,
    installing_loader,
    awaiting_content,
    launching,
    running,
};
std::span<const std::string_view> json_names(LaunchStage);

struct LaunchProgress {
    std::string instance_id;
    LaunchStage stage{};
    std::string message;                   // for the user
    std::uint64_t current = 0, total = 0;  // both 0 when nothing is counted

    static json::Fields json_fields();
    bool operator==(const LaunchProgress&) const = default;
};

using OnProgress = std::function<void(const LaunchProgress&)>;  // called on the thread that does the work

// What the user reads of an event of the game's installation; nothing about most of them.
std::optional<LaunchProgress> describe(const std::string& instance_id, const tillvane::Event&);

}  // namespace Vornick_core
