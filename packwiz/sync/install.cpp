#include "packwiz/sync/install.h"

#include "base/cancelled.h"
#include "base/text.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/missing.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/settlement.h"
#include "packwiz/sync/signs.h"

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
          on_progress_(on_progress), stop_(stop) {}

    Manifest run() {
        base::create_folders(to_.place.game_folder);
        {
            const ContentFolder content(to_.place.game_folder, stop_);
            files_ = what_is_there(to_, plan_, old_, content, stop_);
        }
        std::vector<PlannedFile*> wanted;
        for (PlannedFile& file : files_)
            if (file.state == PlannedFile::State::missing) wanted.push_back(&file);
        remove_leftovers();
        fetch(wanted);
        base::throw_if_cancelled(stop_);
        find_out_about_key(files_, to_.curseforge_key, stop_);
        for (const PlannedFile& file : files_) {
            if (!file.missing) continue;
            record_.failed.push_back(file.planned->path);
            record_.failures.push_back(failure_of(file));
        }
        record_.playable = true;

        const ContentFolder content(to_.place.game_folder, stop_);
        const UserContent own = UserContent::load(to_.place.user_content());
        const LastInstallation past(plan_, old_, own, content, to_.place.staging());
        const std::vector<FileFate> fates = find_fates(to_, files_, past, record_.minecraft_version);
        check_missing(to_, files_, fates, old_, record_);
        Transaction moves = settle(to_, files_, past, fates, std::move(record_));
        if (!moves.leaving.empty())
            on_progress_({"Removing old files", 0, moves.leaving.size(), SyncProgress::removing});
        std::ranges::stable_sort(moves.after.mods, {}, [](const ManagedMod& mod) { return base::lower(mod.name); });
        Manifest installed = carry_out(std::move(moves), to_.place, content, to_.on_installed);
        const std::size_t failed = installed.failed.size();
        on_progress_({failed == 0 ? "Modpack up to date"
                                  : fmt::format("Modpack ready — {} file(s) could not be downloaded", failed),
                      wanted.size(), wanted.size(), SyncProgress::finished});
        return installed;
    }

private:
    void fetch(const std::vector<PlannedFile*>& wanted) {
        const auto fetch_one = [this](PlannedFile* wanted_file, const std::stop_token& stop) {
            if (stop.stop_requested()) return true;
            PlannedFile& file = *wanted_file;
            bool is_of_disk = false;  // which may refuse the others as well
            try {
                fetch(file);
                file.state = PlannedFile::State::arrived;
                return true;
            } catch (const base::FileError& error) {
                const fs::path staging = to_.place.staging();
                is_of_disk = error.path() == staging || error.path().parent_path() == staging;
                file.missing.emplace(IoError(error));
                // A pack that is itself a folder lacks it, or may not have it there.
                file.missing->is_gone = error.code() == std::errc::no_such_file_or_directory ||
                                        error.code() == std::errc::operation_not_permitted;
            } catch (const std::exception& error) { file.missing.emplace(error); }
            look_again(file);
            if (file.missing && (is_of_disk || file.missing->code == "disk-full"))
                throw Error(file.missing->reason, file.missing->code);
            return true;
        };
        const auto report = [&](std::size_t position, std::size_t finished, std::size_t total) {
            const std::string_view name = last_name(wanted[position]->planned->path);
            on_progress_({fmt::format("Downloading {}", name), finished, total, SyncProgress::downloading});
        };
        parallel_run(wanted, to_.workers, stop_, fetch_one, report);
    }

    // A repair also fetches what is in its place already, and does without where that is as it shall be.
    void look_again(PlannedFile& file) const {
        const Planned& planned = *file.planned;
        const fs::path there = to_.place.game_folder / file.location;
        const bool is_right =
            !stop_.stop_requested() && !file.location.empty() && has_digest(there, planned.hash, planned.hash_format);
        file.state = is_right ? PlannedFile::State::current : PlannedFile::State::failed;
        if (!is_right) return;
        file.missing.reset();
        file.installed = installed_digest(planned, there);
    }

    void fetch(PlannedFile& file) const {
        const Planned& planned = *file.planned;
        const fs::path staged = to_.place.staging() / staged_name(planned.path);
        if (arrived_before(planned, staged)) {
            file.installed = installed_digest(planned, staged);
            return;
        }
        auto [digest, incoming, etag] = to_.fetch(planned, staged, stop_);
        if (!planned.hash.empty() && is_checked(planned.hash_format) && !same_digest(planned.hash, digest)) {
            // The server has it whole, but it is another one. Hosts that cache for minutes may still have the last one.
            const auto last = old_.files.find(planned.path);
            const bool is_last = last != old_.files.end() && last->second.fits(incoming.path()).value_or(false);
            FileGone gone("hash mismatch", is_last ? "not-found" : "");
            if (is_last) gone.old_etag = std::move(etag);
            throw gone;
        }
        incoming.commit(base::Flush::no);
        file.digest = std::move(digest);
        file.installed =
            planned.hash.empty() && is_strong(planned.hash_format) ? file.digest : installed_digest(planned, staged);
    }

    // In an installation that was cancelled or killed.
    bool arrived_before(const Planned& planned, const fs::path& staged) const {
        return has_exact_digest(staged, planned.hash, planned.hash_format, stop_);
    }

    // Of installations that were killed while they still wrote beside the files' places.
    void remove_leftovers() const {
        std::set<fs::path> folders;
        for (const Planned& planned : plan_) folders.insert((to_.place.game_folder / planned.path).parent_path());
        for (const fs::path& folder : folders) base::remove_leftovers(folder);
    }

    const Installation& to_;
    const std::vector<Planned> plan_;
    const Manifest old_;
    Manifest record_;
    const OnSyncProgress& on_progress_;
    const std::stop_token& stop_;
    std::vector<PlannedFile> files_;  // of the plan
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

Manifest install(const Installation& to, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
                 const OnSyncProgress& on_progress, const std::stop_token& stop) try {
    return Run(to, plan, old, std::move(record), on_progress, stop).run();
} catch (const base::FileError& error) { throw IoError(error); }

}  // namespace packwiz
