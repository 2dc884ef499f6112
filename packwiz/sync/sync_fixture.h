// For tests: a pack on a server, and an instance that follows it.
#pragma once

#include "packwiz/sync/installer.h"
#include "testing/packwiz_pack.h"

#include <map>
#include <memory>

namespace packwiz {

namespace fs = base::fs;
using Tree = std::map<std::string, std::string>;  // the content by path

inline Tree tree(const fs::path& folder) {
    Tree files;
    if (!fs::exists(folder)) return files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) files[entry.path().lexically_relative(folder)] = base::read_file(entry.path());
    return files;
}

struct SyncFixture {
    testing::StandIn server;
    testing::PackwizPack pack{server};
    const base::PrivateFolder folder{fs::exists("/dev/shm") ? "/dev/shm"
                                                            : fs::temp_directory_path()};  // quick to flush
    const fs::path game = folder.path() / "minecraft";
    Installer installer{.workers = 4};
    SyncOptions options{.pack_url = pack.url(), .game_dir = game, .manifest_path = folder.path() / "packwiz.json"};
    std::vector<SyncProgress> reports;

    Manifest sync(bool force = false, const std::stop_token& stop = {}) {
        reports.clear();
        server.forget_requests();
        return installer
            .sync(
                options, force, [&](const SyncProgress& p) { reports.push_back(p); }, stop)
            .manifest;
    }

    // After one that has stopped.
    Manifest go_on() {
        const SyncOptions usual = options;
        options.goes_on = true;
        const std::shared_ptr<void> later(nullptr, [&](void*) { options = usual; });
        return sync();
    }

    std::vector<std::string> messages() const {
        std::vector<std::string> messages;
        for (const SyncProgress& report : reports) messages.push_back(report.message);
        return messages;
    }

    void write(const std::string& path, const std::string& text) {
        base::create_folders((game / path).parent_path());
        base::replace_file(game / path, text);
    }
};

}  // namespace packwiz
