/*
 * Finds out, for each planned file, what already lies in the game folder and whether it can stay.
 * `what_is_there` loads the player's own content, joins it with the old record and passes both to
 * `Look`. That first settles what record and paths can tell, one file after the other, and then
 * compares the bytes of the rest in parallel. The results point into the plan, which must outlive
 * them.
 */
#include "packwiz/sync/planned_files.h"

#include "base/cancelled.h"
#include "packwiz/content_kinds.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/last_installation.h"

#include <set>
#include <utility>

namespace packwiz {
namespace {

namespace fs = base::fs;
using State = PlannedFile::State;

class Look {
public:
    Look(const Installation& to, const std::vector<Planned>& plan, const LastInstallation& past)
        : to_(to), past_(past), worlds_(past.worlds()) {
        for (const Planned& planned : plan) files_.push_back({.planned = &planned});
    }

    std::vector<PlannedFile> look(const std::stop_token& stop) {
        std::vector<PlannedFile*> doubtful;
        // `files_` is complete by now and does not grow again, so the pointers stay valid. Each
        // worker writes to its own file only.
        for (PlannedFile& file : files_)
            if (look_at(file)) doubtful.push_back(&file);
        parallel_run(doubtful, to_.workers, stop, [&](PlannedFile* file, const std::stop_token& cancelled) {
            const Planned& planned = *file->planned;
            const fs::path there = past_.content.plain(file->location);
            if (cancelled.stop_requested() || !has_digest(there, planned.hash, planned.hash_format, cancelled))
                return true;
            file->state = State::current;
            file->installed = installed_digest(planned, there);
            return true;
        });
        // A cancelled run leaves files that were never compared, and these look like files that
        // differ. Throwing here keeps such a result from being used.
        base::throw_if_cancelled(stop);
        return std::move(files_);
    }

private:
    // Whether a file is there that only its bytes can tell of.
    bool look_at(PlannedFile& file) const {
        const Planned& planned = *file.planned;
        if (planned.missing) {
            file.state = State::failed;
            file.missing = planned.missing;
            return false;
        }
        if (const auto world = world_of(planned.path)) {
            // The status of the link itself is asked, so a link whose target is gone also counts
            // as a world that is there. A world that `worlds_` names is left alone even when its
            // folder no longer exists.
            if (worlds_.contains(*world) || fs::exists(fs::symlink_status(past_.content.plain(*world))))
                file.state = State::left;
            return false;
        }
        file.location = past_.location(planned);
        // What was switched off before the record began may be the very file that the pack brings.
        const bool is_unknown =
            !past_.record.was_installed() || (past_.files.is_own(planned.path) && !past_.predecessor(planned));
        if (planned.content && is_unknown && !past_.files.lists(planned.path) && !past_.content.has_file(planned.path))
            file.location = when_off(planned.path);
        if (!past_.content.has_file(file.location)) return false;
        const FileRecord* const recorded = past_.recorded(planned.path);
        if (recorded) file.installed = recorded->installed;
        if (is_players(planned, file.location)) {
            file.state = State::current;
            // A file that is the player's by rule but equals the pack's byte for byte is not
            // marked as theirs.
            file.players = !has_digest(past_.content.plain(file.location), planned.hash, planned.hash_format);
            return false;
        }
        if (to_.force) return false;
        const bool is_as_recorded =
            recorded && (planned.unchanged || (!planned.hash.empty() && recorded->hash == planned.hash));
        // Settled without reading bytes: what is not content, and content whose record agrees with
        // the plan, unless a check of the mods was asked for. Other content goes on to the
        // comparison.
        if (!planned.content || (is_as_recorded && !to_.check_mods)) {
            if (is_as_recorded) file.state = State::current;
            if (is_as_recorded && file.installed.empty() && is_strong(planned.hash_format))
                file.installed = planned.hash;  // an older record
            return false;
        }
        return true;
    }

    // A file that exists stays as it is.
    bool is_players(const Planned& planned, const std::string& location) const {
        if (planned.preserve) return true;
        const bool is_content = planned.content && is_content_folder(top_dir(planned.path));
        if (is_content || to_.replace_players) return false;
        const FileRecord* const recorded = past_.recorded(planned.path);
        if (!past_.record.was_installed() && !recorded) return true;  // from before the pack
        // A setting stays the pack's only while its bytes are those the record lists. Once it was
        // changed, or was the player's already, it is theirs.
        return is_players_setting(planned.path) &&
               (!recorded || recorded->players ||
                !has_digest(past_.content.plain(location), recorded->hash, recorded->hash_format));
    }

    const Installation& to_;
    const LastInstallation& past_;
    const std::set<std::string> worlds_;
    std::vector<PlannedFile> files_;
};

}  // namespace

// Call this once the file is known to match the plan: a strong planned hash is returned without
// reading the file.
std::string installed_digest(const Planned& planned, const base::fs::path& file) {
    const bool is_known = !planned.hash.empty() && is_strong(planned.hash_format);
    return is_known ? planned.hash : strong_digest(file);
}

// Gives a flat name without slashes that depends on the whole path, so "mods/a.jar" and
// "config/a.jar" do not collide.
std::string staged_name(const std::string& path) { return base::hex_digest(base::DigestKind::sha1, path); }

std::vector<PlannedFile> what_is_there(const Installation& to, const std::vector<Planned>& plan, const Manifest& old,
                                       const ContentFolder& content, const std::stop_token& stop) {
    const UserContent own = UserContent::load(to.place.user_content());
    const LastInstallation past(plan, old, own, content);
    return Look(to, plan, past).look(stop);
}

}  // namespace packwiz
