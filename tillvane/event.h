// What an installation reports while it runs. The loader layers add their events to the same list, so that one
// handler serves all layers.
#pragma once

#include "tillvane/download.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <variant>

namespace tillvane {

namespace event {

struct LoadHierarchy {
    std::string version;
};
struct FetchVersion {
    std::string version;
};
// The version's file is missing and the game's maker does not offer it. A handler that writes the file sets
// `retry`; otherwise the installation ends with VersionNotFound.
struct NeedVersion {
    std::string version;
    std::filesystem::path file;
    bool retry = false;  // already true when the file has just been fetched
};
struct LoadLibraries {};
struct LoadAssets {};
struct LoadJvm {
    std::uint32_t major;
};
using DownloadProgress = download::Progress;
struct ExtractedBinaries {};

}  // namespace event

using Event = std::variant<event::LoadHierarchy, event::FetchVersion, event::NeedVersion, event::LoadLibraries,
                           event::LoadAssets, event::LoadJvm, event::DownloadProgress, event::ExtractedBinaries>;

// Called on the thread that installs. What it throws ends the installation.
struct Handler {
    virtual ~Handler() = default;
    virtual void on_event(Event&) = 0;
};

}  // namespace tillvane
