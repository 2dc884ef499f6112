#include "packwiz/sync/install.h"

#include "base/cancelled.h"
#include "base/text.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/settlement.h"
#include "packwiz/sync/successors.h"

#include <algorithm>
#include <utility>

#include <fmt/format.h>

namespace packwiz {
namespace {

namespace fs = base::fs;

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

// Why a file could not be fetched.
struct Failure {
    explicit Failure(const std::exception& error) : reason(error.what()), code(base::error_code(error)) {}

    bool may_pass() const { return code == "unreachable" || code == "busy"; }

    std::string reason;
    std::string_view code;
    bool is_of_disk = false;  // which may refuse the others as well
};

class Run {
public:
    Run(const Installation& to, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
        const OnSyncProgress& on_progress, const std::stop_token& stop)
        : to_(to), plan_(one_for_each_path(plan)), old_(old), record_(std::move(record)), on_progress_(on_progress),
          stop_(stop) {}

    Manifest run() {
        base::create_folders(to_.place.game_folder);
        {
            const ContentFolder content(to_.place.game_folder, stop_);
            arrivals_ = what_is_there(to_, plan_, old_, content, stop_);
        }
        for (std::size_t i = 0; i < plan_.size(); ++i)
            if (arrivals_[i].state == PlannedFile::State::missing) missing_.push_back(i);
        remove_leftovers();
        fetch_missing();
        base::throw_if_cancelled(stop_);
        check_connection();
        if (!record_.playable) record_.playable = true;

        const ContentFolder content(to_.place.game_folder, stop_);
        Transaction moves = settle(to_, plan_, arrivals_, old_, std::move(record_), content);
        if (!moves.leaving.empty())
            on_progress_({"Removing old files", 0, moves.leaving.size(), SyncProgress::removing});
        std::ranges::stable_sort(moves.after.mods, {}, [](const ManagedMod& mod) { return base::lower(mod.name); });
        Manifest installed = carry_out(std::move(moves), to_.place, content, to_.on_installed);
        report_end(installed);
        return installed;
    }

private:
    void fetch_missing() {
        const auto fetch_one = [this](std::size_t i, const std::stop_token& stop) -> std::optional<Failure> {
            if (stop.stop_requested()) return std::nullopt;
            PlannedFile& file = arrivals_[i];
            try {
                fetch(plan_[i], file);
                file.state = PlannedFile::State::arrived;
                return std::nullopt;
            } catch (const base::FileError& error) {
                Failure failure{IoError(error)};
                failure.is_of_disk = error.path().parent_path() == to_.place.staging();
                return failed(i, std::move(failure));
            } catch (const std::exception& error) { return failed(i, Failure(error)); }
        };
        const auto report = [this](std::size_t position, std::size_t finished, std::size_t total) {
            const std::string_view name = last_name(plan_[missing_[position]].path);
            on_progress_({fmt::format("Downloading {}", name), finished, total, SyncProgress::downloading});
        };
        const auto failures = parallel_run(missing_, to_.workers, stop_, fetch_one, report);
        std::size_t mods = 0, out_of_reach = 0;
        for (std::size_t i = 0; i < failures.size(); ++i) {
            const Planned& planned = plan_[missing_[i]];
            mods += planned.content.has_value();
            if (!failures[i]) continue;
            if (failures[i]->is_of_disk || failures[i]->code == "disk-full")
                throw Error(failures[i]->reason, failures[i]->code);
            out_of_reach += planned.content && failures[i]->may_pass();
            record_.failed.push_back(planned.path);
            record_.failures.push_back({planned.path, failures[i]->reason});
        }
        lacks_most_mods_ = lacks_most(out_of_reach, mods);
    }

    // A repair also fetches what is in its place already, and does without where that is as it shall be.
    std::optional<Failure> failed(std::size_t i, Failure failure) {
        const Planned& planned = plan_[i];
        PlannedFile& file = arrivals_[i];
        const bool is_there = !stop_.stop_requested() && !file.location.empty() &&
                              has_digest(to_.place.game_folder / file.location, planned.hash, planned.hash_format);
        file.state = is_there ? PlannedFile::State::current : PlannedFile::State::failed;
        if (is_there) file.installed = installed_digest(planned, to_.place.game_folder / file.location);
        return is_there ? std::nullopt : std::optional(std::move(failure));
    }

    void fetch(const Planned& planned, PlannedFile& file) const {
        const fs::path staged = to_.place.staging() / staged_name(planned.path);
        if (arrived_before(planned, staged)) {
            file.installed = installed_digest(planned, staged);
            return;
        }
        auto [digest, incoming] = to_.fetch(planned, staged, stop_);
        if (!planned.hash.empty() && is_checked(planned.hash_format) && !same_digest(planned.hash, digest))
            throw Error("hash mismatch");
        incoming.commit(base::Flush::no);
        file.digest = std::move(digest);
        file.installed =
            planned.hash.empty() && is_strong(planned.hash_format) ? file.digest : installed_digest(planned, staged);
    }

    // In an installation that was cancelled or killed.
    bool arrived_before(const Planned& planned, const fs::path& staged) const {
        return has_digest(staged, planned.hash, planned.hash_format, stop_);
    }

    // Half an update would leave mods of two versions that may not work together.
    void check_connection() {
        const bool has_failed =
            std::ranges::any_of(arrivals_, [](const PlannedFile& f) { return f.state == PlannedFile::State::failed; });
        if (!has_failed || (!lacks_most_mods_ && (!to_.source_answers || to_.source_answers()))) return;
        if (old_.is_playable() && lacks_most_mods_) throw NetworkError("the mods' servers do not answer", "busy");
        if (old_.is_playable())
            throw NetworkError("the connection was lost before everything had arrived", "unreachable");
        record_.playable = false;
    }

    // Of installations that were killed while they still wrote beside the files' places.
    void remove_leftovers() const {
        std::set<fs::path> folders;
        for (const Planned& planned : plan_) folders.insert((to_.place.game_folder / planned.path).parent_path());
        for (const fs::path& folder : folders) base::remove_leftovers(folder);
    }

    void report_end(const Manifest& installed) const {
        const std::size_t failed = installed.failed.size();
        on_progress_({failed == 0 ? "Modpack up to date"
                                  : fmt::format("Modpack ready — {} file(s) could not be downloaded", failed),
                      missing_.size(), missing_.size(), SyncProgress::finished});
    }

    const Installation& to_;
    const std::vector<Planned> plan_;
    const Manifest& old_;
    Manifest record_;
    const OnSyncProgress& on_progress_;
    const std::stop_token& stop_;

    std::vector<PlannedFile> arrivals_;  // for each planned one
    std::vector<std::size_t> missing_;   // positions in the plan
    bool lacks_most_mods_ = false;       // since their servers do not answer now
};

}  // namespace

Manifest last_installation(const InstallPlace& place, const OnInstalled& on_installed, const std::stop_token& stop) {
    try {
        finish_interrupted(place, on_installed, stop);
        return Manifest::load(place.record);
    } catch (const base::FileError& error) { throw IoError(error); } catch (const DamagedRecord&) {
        base::set_aside(place.record);
        const Manifest unknown{.playable = true};  // only a finished installation leaves a record
        unknown.save(place.record);
        return unknown;
    }
}

void keep_installed(const std::vector<const ManagedMod*>& mods, const std::vector<Planned>& plan, const Manifest& old,
                    const InstallPlace& place, Manifest& record, const std::stop_token& stop) {
    std::vector<const ManagedMod*> planned;
    for (const Planned& file : plan)
        if (file.content) planned.push_back(&*file.content);
    const auto replaced = predecessors(planned, mods, {});
    const ContentFolder content(place.game_folder, stop);
    const PackFiles files(old, UserContent::load(place.user_content()));
    for (const ManagedMod* mod : mods) {
        const auto file = old.files.find(mod->path);
        const bool is_planned =
            std::ranges::count(plan, mod->path, &Planned::path) || std::ranges::count(replaced, mod);
        if (is_planned || file == old.files.end() || !files.find(content, mod->path)) continue;
        record.files.insert(*file);
        record.mods.push_back(*mod);
    }
}

bool lacks_most(std::size_t missing, std::size_t mods) { return missing > 2 && missing * 2 > mods; }

Manifest install(const Installation& to, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
                 const OnSyncProgress& on_progress, const std::stop_token& stop) try {
    return Run(to, plan, old, std::move(record), on_progress, stop).run();
} catch (const base::FileError& error) { throw IoError(error); }

}  // namespace packwiz
