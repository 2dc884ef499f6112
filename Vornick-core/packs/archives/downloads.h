// The files that a pack's archive only names, fetched from their addresses.
#pragma once

#include "Vornick-core/packs/archives/archive.h"
#include "base/download.h"
#include "base/stop_scope.h"
#include "base/threads.h"
#include "packwiz/sync/fetch.h"
#include "packwiz/sync/installer.h"

#include <future>
#include <map>
#include <mutex>
#include <stop_token>
#include <string>
#include <utility>

namespace Vornick_core {

class Downloads {
public:
    Downloads(const packwiz::InstallPlace&, const packwiz::Installer&, const std::stop_token&);
    // Ends what nobody has taken. What has arrived is kept for the next installation.
    ~Downloads();

    void do_without(const std::vector<packwiz::FileFailure>& files) { servers_.do_without(files); }

    // Begins early, while the installation still finds out what else it needs. Only what is surely missing.
    void begin(const WantedFile&);

    // Fetches a file, or waits for it when it was begun. On several threads at once. Throws packwiz::Error,
    // base::FileError and base::Cancelled.
    http::IncomingFile::Finished take(const WantedFile&, const fs::path& target);

private:
    using File = http::IncomingFile::Finished;
    using Key = std::pair<std::string, std::string>;  // path and digest

    std::future<File> start(const WantedFile&, const fs::path& target);
    File fetch(const WantedFile&, const fs::path& target) const;

    const packwiz::InstallPlace& place_;
    const packwiz::Installer& installer_;
    base::StopScope stop_;
    mutable packwiz::Servers servers_;
    std::mutex mutex_;
    std::map<Key, std::future<File>> begun_;
    base::Workers workers_;  // last: its threads use the others
};

}  // namespace Vornick_core
