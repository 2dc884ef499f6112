#include "Vornick-core/packs/archives/downloads.h"

#include "packwiz/hash.h"
#include "packwiz/sync/fetch.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/settlement.h"

namespace Vornick_core {
namespace {

constexpr std::size_t most_begun = 200;  // each keeps a file open until it is taken

}  // namespace

Downloads::Downloads(const packwiz::InstallPlace& place, const packwiz::Installer& installer,
                     const std::stop_token& stop)
    : place_(place), installer_(installer), stop_(stop), workers_(installer.workers) {}

Downloads::~Downloads() {
    stop_.end();
    for (auto& [key, file] : begun_) try {
            if (file.wait_for(std::chrono::seconds(0)) != std::future_status::ready) continue;
            file.get().file.commit(base::Flush::no);
        } catch (const std::exception&) {}  // it did not arrive, or the installation has ended
}

void Downloads::begin(const WantedFile& file) {
    const std::string& path = file.planned.path;
    const std::lock_guard lock(mutex_);
    if (file.manual_only || begun_.size() == most_begun || !packwiz::ContentFolder::accepts(path)) return;
    const fs::path target = place_.staging() / packwiz::staged_name(path), installed = place_.game_folder / path;
    std::error_code ignored;
    for (const fs::path& there : {target, installed, fs::path(installed.string() + std::string(packwiz::off_ending))})
        if (fs::exists(there, ignored)) return;
    if (const Key key(path, file.planned.hash); !begun_.contains(key)) begun_.emplace(key, start(file, target));
}

Downloads::File Downloads::take(const WantedFile& file, const fs::path& target) {
    std::future<File> begun;
    {
        const std::lock_guard lock(mutex_);
        if (auto found = begun_.extract({file.planned.path, file.planned.hash})) begun = std::move(found.mapped());
    }
    return begun.valid() ? begun.get() : start(file, target).get();
}

std::future<Downloads::File> Downloads::start(const WantedFile& file, const fs::path& target) {
    const auto task =
        std::make_shared<std::packaged_task<File()>>([this, file, target] { return fetch(file, target); });
    workers_.post([task] { (*task)(); });
    return task->get_future();
}

Downloads::File Downloads::fetch(const WantedFile& file, const fs::path& target) const {
    std::vector<std::string> urls = file.other_urls;
    if (!file.planned.url.empty()) urls.insert(urls.begin(), file.planned.url);
    std::exception_ptr gone, late;  // one that may come back counts more
    for (const std::string& url : urls) try {
            File found = packwiz::fetch_planned(file.planned, url, target, installer_.curseforge_key, {.attempts = 3},
                                                servers_, stop_.token());
            if (file.planned.hash.empty() || packwiz::same_digest(file.planned.hash, found.digest)) return found;
            throw packwiz::FileGone("hash mismatch (corrupt download)");
        } catch (const packwiz::FileGone&) { gone = std::current_exception(); } catch (const packwiz::Error&) {
            late = std::current_exception();
        }
    if (late || gone) std::rethrow_exception(late ? late : gone);
    throw packwiz::FileGone("no download URL in modpack index");
}

}  // namespace Vornick_core
