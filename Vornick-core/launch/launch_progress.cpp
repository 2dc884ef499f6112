#include "Vornick-core/launch/launch_progress.h"

namespace Vornick_core {
namespace {

namespace event = tillvane::event;

// One function for each event that users read about.
struct Describe {
    LaunchProgress& out;

    bool say(LaunchStage stage, std::string message) const {
        out.stage = stage;
        out.message = std::move(message);
        return true;
    }

    bool operator()(const event::LoadHierarchy& e) const {
        return say(LaunchStage::loading_version, "Loading " + e.version);
    }
    bool operator()(const event::FetchVersion& e) const {
        return say(LaunchStage::loading_version, "Fetching " + e.version);
    }
    bool operator()(const event::LoadLibraries&) const { return say(LaunchStage::downloading, "Resolving libraries"); }
    bool operator()(const event::LoadAssets&) const { return say(LaunchStage::downloading, "Resolving assets"); }
    bool operator()(const event::LoadJvm& e) const {
        return say(LaunchStage::preparing_jvm, "Preparing Java " + std::to_string(e.major));
    }
    bool operator()(const event::DownloadProgress& e) const {
        out.current = e.count;
        out.total = e.total_count;
        return say(LaunchStage::downloading,
                   "Downloading " + std::to_string(e.count) + "/" + std::to_string(e.total_count) + " files");
    }
    bool operator()(const event::ExtractedBinaries&) const {
        return say(LaunchStage::preparing_jvm, "Extracted native binaries");
    }

    bool operator()(const event::FetchLoader& e) const {
        return say(LaunchStage::installing_loader, "Fetching loader " + e.loader_version + " for " + e.game_version);
    }
    bool operator()(const event::Installing&) const {
        return say(LaunchStage::installing_loader, "Installing mod loader");
    }
    bool operator()(const event::FetchInstaller& e) const {
        return say(LaunchStage::installing_loader, "Fetching NeoForge installer " + e.version);
    }
    bool operator()(const event::InstallingGame&) const {
        return say(LaunchStage::installing_loader, "Installing base game");
    }
    bool operator()(const event::FetchLibraries&) const {
        return say(LaunchStage::installing_loader, "Fetching loader libraries");
    }
    bool operator()(const event::RunProcessor& e) const {
        return say(LaunchStage::installing_loader, "Running processor " + e.name);
    }
    bool operator()(const event::Installed&) const {
        return say(LaunchStage::installing_loader, "Mod loader installed");
    }

    bool operator()(const auto&) const { return false; }
};

}  // namespace

std::span<const std::string_view> json_names(LaunchStage) {
    static constexpr std::string_view names[] = {
        "resolving",     "checking_updates",  "syncing_modpack",  "loading_version", "downloading",
        "preparing_jvm", "installing_loader", "awaiting_content", "launching",       "running",
    };
    return names;
}

json::Fields LaunchProgress::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LaunchProgress::instance_id>("instance_id"),
        json::required<&LaunchProgress::stage>("stage"),
        json::required<&LaunchProgress::message>("message"),
        json::required<&LaunchProgress::current>("current"),
        json::required<&LaunchProgress::total>("total"),
    };
    return {"LaunchProgress", fields};
}

std::optional<LaunchProgress> describe(const std::string& instance_id, const tillvane::Event& event) {
    LaunchProgress report{instance_id};
    if (!std::visit(Describe{report}, event)) return std::nullopt;
    return report;
}

}  // namespace Vornick_core
