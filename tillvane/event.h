// What an installation reports while it runs. The loader layers add their events to the same list, so that one
// handler serves all layers.
#pragma once

#include "tillvane/download/download.h"

#include <cstdint>
#include <filesystem>
#include <optional>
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
// The version's file is missing or damaged, and the game's maker does not offer it. A handler that writes the file sets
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

// Of the Fabric family's loaders.
struct FetchLoader {
    std::string game_version, loader_version;
};
struct FetchedLoader {
    std::string game_version, loader_version;
};

// Of Forge and NeoForge, whose installer jar is run.
enum class InstallReason {
    version_missing,
    loader_library_missing,
    extra_client_missing,
    srg_client_missing,
    patched_client_missing,
    universal_missing,
};
struct Installing {
    std::filesystem::path tmp_dir;
    InstallReason reason;
};
struct FetchInstaller {
    std::string version;
};
struct FetchedInstaller {
    std::string version;
};
struct InstallingGame {};
struct FetchLibraries {};
struct FetchedLibraries {};
struct RunProcessor {
    std::string name;  // its coordinate
    std::optional<std::string> task;
};
struct Installed {};

}  // namespace event

using Event = std::variant<event::LoadHierarchy, event::FetchVersion, event::NeedVersion, event::LoadLibraries,
                           event::LoadAssets, event::LoadJvm, event::DownloadProgress, event::ExtractedBinaries,
                           event::FetchLoader, event::FetchedLoader, event::Installing, event::FetchInstaller,
                           event::FetchedInstaller, event::InstallingGame, event::FetchLibraries,
                           event::FetchedLibraries, event::RunProcessor, event::Installed>;

// Called on the thread that installs. What it throws ends the installation.
struct Handler {
    virtual ~Handler() = default;
    virtual void on_event(Event&) = 0;
};

}  // namespace tillvane
