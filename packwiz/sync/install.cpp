#include "packwiz/sync/install.h"

#include "base/cancelled.h"
#include "base/text.h"
#include "packwiz/error.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/address.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>
#include <set>
#include <utility>

#include <fmt/format.h>

namespace packwiz {
namespace {

namespace fs = base::fs;

// Two versions of one mod.
bool same_project(const ManagedMod& a, const ManagedMod& b) {
    if (a.modrinth_id && b.modrinth_id) return a.modrinth_id == b.modrinth_id;
    const std::int64_t in_a = a.curseforge_id.value_or(0), in_b = b.curseforge_id.value_or(0);
    if (in_a && in_b) return in_a == in_b;
    return a.name == b.name && a.category == b.category;
}

std::vector<Planned> one_for_each_path(const std::vector<Planned>& all) {
    std::vector<Planned> plan;
    std::map<std::string_view, std::size_t> positions;
    for (const Planned& planned : all) {
        const auto [position, is_new] = positions.emplace(planned.path, plan.size());
        if (is_new) plan.push_back(planned);
        else plan[position->second] = planned;
    }
    return plan;
}

enum class State {
    missing,  // not fetched yet, or the installation was cancelled before
    failed,
    current,  // as the pack wants it
};

// What cannot be looked at, such as a name that is too long, is not there.
bool is_there(const fs::path& file) {
    std::error_code ignored;
    return fs::exists(file, ignored);
}

class Run {
public:
    Run(const Installation& to, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
        const OnSyncProgress& on_progress, const std::stop_token& stop)
        : to_(to), plan_(one_for_each_path(plan)), old_(old), record_(std::move(record)), on_progress_(on_progress),
          stop_(stop) {
        for (const Planned& planned : plan_) planned_paths_.insert(planned.path);
    }

    Manifest run() {
        base::create_folders(to_.game_folder);
        look_around();
        announce();
        fetch_missing();
        const bool cancelled = stop_.stop_requested();
        const std::vector<std::string> old_paths = paths_that_left();
        if (!cancelled && !old_paths.empty())
            on_progress_({"Removing old files", 0, old_paths.size(), SyncProgress::removing});
        {
            const ContentFolder content(to_.game_folder);
            record_plan(content);
            for (const std::string& path : old_paths)
                if (cancelled || is_still_needed(path) || !ContentFolder::remove(old_file(content, path)))
                    keep_old(path);
        }
        std::ranges::stable_sort(record_.mods, {}, [](const ManagedMod& mod) { return base::lower(mod.name); });
        remove_leftovers(old_paths);
        if (cancelled) keep_versions();
        if (!missing_.empty()) base::flush_file_system(to_.game_folder);
        record_.save(to_.manifest_path);
        if (cancelled) throw base::Cancelled();
        report_end();
        return std::move(record_);
    }

private:
    struct File {
        State state = State::missing;
        bool switched_off = false;  // as its previous version was
        std::string digest = {};    // of what was fetched
    };

    void look_around() {
        const ContentFolder content(to_.game_folder, stop_);
        files_.resize(plan_.size());
        for (std::size_t i = 0; i < plan_.size(); ++i) {
            const bool exists = is_there(content.of_pack(plan_[i].path));
            if (is_current(plan_[i], exists)) {
                files_[i].state = State::current;
            } else {
                files_[i].switched_off = !exists && previous_is_switched_off(plan_[i], content);
                missing_.push_back(i);
            }
        }
    }

    // What lies on the disk is not read: the record of the last installation is trusted.
    bool is_current(const Planned& planned, bool exists) const {
        if (!exists || planned.preserve) return exists;
        const auto recorded = old_.files.find(planned.path);
        return !to_.force && !planned.hash.empty() && recorded != old_.files.end() &&
               recorded->second.hash == planned.hash;
    }

    bool previous_is_switched_off(const Planned& planned, const ContentFolder& content) const {
        return planned.content && std::ranges::any_of(old_.mods, [&](const ManagedMod& mod) {
                   return same_project(mod, *planned.content) && leaves(mod.path) &&
                          is_there(content.switched_off(mod.path));
               });
    }

    bool leaves(const std::string& path) const {
        return !planned_paths_.contains(path) && ContentFolder::accepts(path);
    }

    // The pack's file, whatever it holds now.
    static FileRecord to_fetch_again(const Planned& planned) { return {"", planned.hash_format}; }

    // From here on files are replaced. Should the process end before the final record, the next installation must
    // neither trust the old digests nor forget the new files.
    void announce() const {
        if (missing_.empty()) return;
        Manifest interim = old_;
        interim.complete = false;
        interim.files.insert(record_.files.begin(), record_.files.end());
        for (const std::size_t i : missing_) interim.files[plan_[i].path] = to_fetch_again(plan_[i]);
        interim.save(to_.manifest_path);
    }

    void fetch_missing() {
        const auto fetch_one = [this](std::size_t i, const std::stop_token& stop) -> std::optional<std::string> {
            if (stop.stop_requested()) return std::nullopt;
            try {
                fetch(i);
                files_[i].state = State::current;
                return std::nullopt;
            } catch (const base::FileError& error) {
                files_[i].state = State::failed;
                return IoError(error).what();
            } catch (const std::exception& error) {
                files_[i].state = State::failed;
                return error.what();
            }
        };
        const auto report = [this](std::size_t position, std::size_t finished, std::size_t total) {
            const std::string_view name = last_name(plan_[missing_[position]].path);
            on_progress_({fmt::format("Downloading {}", name), finished, total, SyncProgress::downloading});
        };
        const auto reasons = parallel_run(missing_, to_.workers, stop_, fetch_one, report);
        for (std::size_t i = 0; i < reasons.size(); ++i) {
            if (!reasons[i]) continue;
            const std::string& path = plan_[missing_[i]].path;
            record_.failed.push_back(path);
            record_.failures.push_back({path, *reasons[i]});
        }
    }

    void fetch(std::size_t i) {
        const Planned& planned = plan_[i];
        if (was_fetched_before(planned)) return;
        auto [digest, file] = to_.fetch(planned, to_.game_folder / planned.path, stop_);
        if (!planned.hash.empty() && is_checked(planned.hash_format) && !same_digest(planned.hash, digest))
            throw Error("hash mismatch");
        const ContentFolder content(to_.game_folder);
        file.commit_as(files_[i].switched_off ? content.switched_off(planned.path) : content.of_pack(planned.path),
                       base::Flush::no);
        files_[i].digest = std::move(digest);
    }

    // By an installation that was killed, which announced it.
    bool was_fetched_before(const Planned& planned) const {
        const auto recorded = old_.files.find(planned.path);
        if (to_.force || recorded == old_.files.end() || !recorded->second.hash.empty()) return false;
        if (!is_checked(planned.hash_format)) return false;
        const fs::path file = ContentFolder(to_.game_folder).of_pack(planned.path);
        return is_there(file) &&
               same_digest(planned.hash, base::file_digest(digest_kind(planned.hash_format), file, stop_));
    }

    void record_plan(const ContentFolder& content) {
        for (std::size_t i = 0; i < plan_.size(); ++i) {
            const Planned& planned = plan_[i];
            if (planned.content) record_.mods.push_back(*planned.content);
            const bool good = files_[i].state == State::current && is_there(content.of_pack(planned.path));
            const std::string& hash = planned.hash.empty() ? files_[i].digest : planned.hash;
            if (good) record_.files[planned.path] = {hash, planned.hash_format};
            else if (old_.files.contains(planned.path)) record_.files[planned.path] = to_fetch_again(planned);
            record_.complete &= good;
        }
    }

    // They tell of the last installation that came to its end.
    void keep_versions() {
        record_.pack_version = old_.pack_version;
        record_.index_hash = old_.index_hash;
        record_.minecraft_version = old_.minecraft_version;
        record_.neoforge_version = old_.neoforge_version;
    }

    std::vector<std::string> paths_that_left() const {
        std::vector<std::string> paths;
        for (const auto& [path, file] : old_.files)
            if (leaves(path)) paths.push_back(path);
        return paths;
    }

    // Its successor could not be fetched.
    bool is_still_needed(const std::string& path) const {
        const auto mod = std::ranges::find(old_.mods, path, &ManagedMod::path);
        if (mod == old_.mods.end()) return false;
        for (const std::size_t i : missing_)
            if (files_[i].state == State::failed && plan_[i].content && same_project(*mod, *plan_[i].content))
                return true;
        return false;
    }

    fs::path old_file(const ContentFolder& content, const std::string& path) const {
        const bool pack_has_it_off = planned_paths_.contains(path + ".disabled");
        return pack_has_it_off ? content.plain(path) : content.of_pack(path);
    }

    void keep_old(const std::string& path) {
        record_.complete = false;
        record_.files.insert(*old_.files.find(path));
        const auto mod = std::ranges::find(old_.mods, path, &ManagedMod::path);
        if (mod != old_.mods.end()) record_.mods.push_back(*mod);
    }

    // Of an installation that was killed.
    void remove_leftovers(const std::vector<std::string>& old_paths) const {
        std::set<fs::path> folders;
        for (const std::string& path : planned_paths_) folders.insert((to_.game_folder / path).parent_path());
        for (const std::string& path : old_paths) folders.insert((to_.game_folder / path).parent_path());
        for (const fs::path& folder : folders) base::remove_leftovers(folder);
    }

    void report_end() const {
        const std::size_t failed = record_.failed.size();
        on_progress_({failed == 0 ? "Modpack up to date"
                                  : fmt::format("Modpack ready — {} file(s) could not be downloaded", failed),
                      missing_.size(), missing_.size(), SyncProgress::finished});
    }

    const Installation& to_;
    const std::vector<Planned> plan_;
    std::set<std::string> planned_paths_;
    const Manifest& old_;
    Manifest record_;
    const OnSyncProgress& on_progress_;
    const std::stop_token& stop_;

    std::vector<File> files_;           // for each planned one
    std::vector<std::size_t> missing_;  // positions in the plan
};

}  // namespace

Manifest install(const Installation& to, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
                 const OnSyncProgress& on_progress, const std::stop_token& stop) try {
    return Run(to, plan, old, std::move(record), on_progress, stop).run();
} catch (const base::FileError& error) { throw IoError(error); }

}  // namespace packwiz
