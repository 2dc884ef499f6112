#include "packwiz/sync/install.h"

#include "base/cancelled.h"
#include "base/text.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/request.h"
#include "packwiz/sync/late_files.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/settlement.h"
#include "packwiz/sync/signs.h"
#include "packwiz/sync/successors.h"

#include <algorithm>
#include <ranges>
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
    explicit Failure(const std::exception& error)
        : reason(error.what()), code(base::error_code(error)), is_gone(dynamic_cast<const FileGone*>(&error)) {
        if (const auto* network = dynamic_cast<const NetworkError*>(&error)) reason = network->reason;
    }

    std::string reason;
    std::string_view code;
    bool is_gone;             // else it may come back
    bool is_of_disk = false;  // which may refuse the others as well
};

using Failures = std::map<std::size_t, Failure>;  // by positions in the plan

// The last installation's record. It forgets that mods were off where the player has chosen them anew.
Manifest as_chosen(Manifest old, const Manifest& record) {
    if (old.resting.empty() || !old.choices || !record.choices) return old;
    const auto wanted = [](const std::vector<PartAnswer>& answers) {
        std::vector<Signs> signs;
        for (const PartAnswer& answer : answers)
            if (answer.wanted) signs.push_back(answer.signs);
        return Likeness(std::move(signs));
    };
    Likeness before = wanted(*old.choices), now = wanted(*record.choices);
    std::erase_if(old.resting,
                  [&](const ManagedMod& mod) { return now.add(0, signs_of(mod)) && !before.add(0, signs_of(mod)); });
    return old;
}

class Run {
public:
    Run(const Installation& to, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
        const OnSyncProgress& on_progress, const std::stop_token& stop)
        : to_(to), plan_(one_for_each_path(plan)), old_(as_chosen(old, record)), record_(std::move(record)),
          lacking_(record_.failed.size()), on_progress_(on_progress), stop_(stop) {}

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
        check_missing();
        record_.playable = true;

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
                const fs::path staging = to_.place.staging();
                failure.is_of_disk = error.path() == staging || error.path().parent_path() == staging;
                failure.is_gone = true;  // from a pack that is itself a folder
                return failed(i, std::move(failure));
            } catch (const std::exception& error) { return failed(i, Failure(error)); }
        };
        const auto report = [this](std::size_t position, std::size_t finished, std::size_t total) {
            const std::string_view name = last_name(plan_[missing_[position]].path);
            on_progress_({fmt::format("Downloading {}", name), finished, total, SyncProgress::downloading});
        };
        auto failures = parallel_run(missing_, to_.workers, stop_, fetch_one, report);
        for (std::size_t i = 0; i < failures.size(); ++i) {
            if (!failures[i]) continue;
            if (failures[i]->is_of_disk || failures[i]->code == "disk-full")
                throw Error(failures[i]->reason, failures[i]->code);
            const std::string& path = plan_[missing_[i]].path;
            record_.failed.push_back(path);
            record_.failures.push_back({path, failures[i]->reason});
            failures_.emplace(missing_[i], *std::move(failures[i]));
        }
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
            throw FileGone("hash mismatch");  // the server has it whole, but it is another one
        incoming.commit(base::Flush::no);
        file.digest = std::move(digest);
        file.installed =
            planned.hash.empty() && is_strong(planned.hash_format) ? file.digest : installed_digest(planned, staged);
    }

    // In an installation that was cancelled or killed.
    bool arrived_before(const Planned& planned, const fs::path& staged) const {
        return has_exact_digest(staged, planned.hash, planned.hash_format, stop_);
    }

    // Half an update would leave mods of two versions that may not work together.
    void check_missing() const {
        std::vector<std::size_t> late;
        for (const auto& [i, failure] : failures_)
            if (!failure.is_gone) late.push_back(i);
        std::error_code ignored;
        if (late.empty()) fs::remove(to_.place.late_files(), ignored);
        if (record_.failed.empty()) return;

        const auto is_mod = [this](std::size_t i) { return plan_[i].content.has_value(); };
        const std::size_t mods = std::ranges::count_if(plan_, [](const Planned& p) { return p.content.has_value(); });
        const std::size_t late_mods = std::ranges::count_if(late, is_mod);
        const bool lacks_key = std::ranges::any_of(late, [this](std::size_t i) { return wants_key(i); });
        const bool tells_time = !lacks_key && late_mods * 2 <= mods;
        if (tells_time && to_.source_answers && !to_.source_answers())
            throw NetworkError("the connection was lost before everything had arrived", "unreachable");
        if (!late.empty() && !are_given_up(late, tells_time)) wait_for(late);
        const auto is_new = [this](const std::string& path) { return !std::ranges::count(old_.failed, path); };
        std::size_t newly_missing = std::ranges::count_if(record_.failed | std::views::take(lacking_), is_new);
        for (const auto& [i, failure] : failures_) newly_missing += is_mod(i) && is_new(plan_[i].path);
        // Its author may still be uploading them. A few may be gone for good.
        if (old_.is_playable() && newly_missing > 2 && newly_missing * 2 > mods + lacking_)
            throw NetworkError("the servers lack most of the pack's mods", "busy");
    }

    // Not where it has just opened another file.
    bool wants_key(std::size_t i) const {
        if (failures_.at(i).code != "curseforge-key") return false;
        for (std::size_t other = 0; other < plan_.size(); ++other)
            if (arrivals_[other].state == PlannedFile::State::arrived && is_of_curseforge(plan_[other].url))
                return false;
        return true;
    }

    [[noreturn]] void wait_for(const std::vector<std::size_t>& late) const {
        const auto key = std::ranges::find_if(late, [this](std::size_t i) { return wants_key(i); });
        const std::size_t i = key == late.end() ? late.front() : *key;  // the player can do something about a key
        const auto& [reason, code, is_gone, is_of_disk] = failures_.at(i);
        const bool tells_why = !code.empty() && (code != "curseforge-key" || key != late.end());
        const std::string others = late.size() > 1 ? fmt::format(" and {} more", late.size() - 1) : "";
        throw NetworkError(fmt::format("{}{} cannot be had now: {}", last_name(plan_[i].path), others, reason),
                           tells_why ? code : "download");
    }

    // Whether the installed version is played without the file as well, whatever it is called there.
    bool was_missing(std::size_t i) const {
        const std::string& path = plan_[i].path;
        const std::optional<ManagedMod>& content = plan_[i].content;
        if (std::ranges::count(old_.failed, path)) return true;
        if (old_.files.contains(path)) return !fs::exists(to_.place.game_folder / arrivals_[i].location);
        std::vector<const ManagedMod*> installed, missing;
        for (const ManagedMod& mod : old_.mods) (old_.files.contains(mod.path) ? installed : missing).push_back(&mod);
        const auto is_among = [&](const std::vector<const ManagedMod*>& mods) {
            return content && predecessors(std::vector{&*content}, mods, {}).front();
        };
        return is_among(missing) && !is_among(installed);
    }

    // `tells_time`: whether this attempt counts for how long they have failed.
    bool are_given_up(const std::vector<std::size_t>& late, bool tells_time) const {
        LateFiles files;
        for (const std::size_t i : late) files[plan_[i].url] = {plan_[i].path, failures_.at(i).reason};
        const bool is_long_ago = has_waited_long(to_.place.late_files(), std::move(files), tells_time);
        return is_long_ago &&
               (!old_.is_playable() || std::ranges::all_of(late, [this](std::size_t i) { return was_missing(i); }));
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
    const Manifest old_;
    Manifest record_;
    const std::size_t lacking_;  // of the files that the pack lists, what its source does not have
    const OnSyncProgress& on_progress_;
    const std::stop_token& stop_;

    std::vector<PlannedFile> arrivals_;  // for each planned one
    std::vector<std::size_t> missing_;   // positions in the plan
    Failures failures_;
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

Manifest install(const Installation& to, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
                 const OnSyncProgress& on_progress, const std::stop_token& stop) try {
    return Run(to, plan, old, std::move(record), on_progress, stop).run();
} catch (const base::FileError& error) { throw IoError(error); }

}  // namespace packwiz
