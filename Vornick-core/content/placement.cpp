#include "Vornick-core/content/placement.h"

#include "Vornick-core/record_file.h"
#include "base/digest.h"
#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <exception>
#include <set>
#include <utility>

#include <unistd.h>

namespace Vornick_core {
namespace {

using packwiz::ContentFolder;

// While the player waits for the disk, others may go on with the instance.
void flush(const std::vector<NewContent>& all) {
    for (const NewContent& one : all)
        if (::fsync(one.file.descriptor()) != 0)
            throw base::FileError(one.file.path(), {errno, std::generic_category()});
}

// By which a file that the player puts in its place is known.
void record_digests(std::vector<NewContent>& all) {
    for (NewContent& one : all) {
        one.item.hash = base::file_digest(base::DigestKind::sha1, one.file.path());
        one.item.hash_format = "sha1";
    }
}

// A file that only has to move into place. Paths are in the game folder.
struct Arrival {
    UserItem item;
    std::string staged, location;         // `location` has ".disabled" where the file is to be off
    std::vector<std::string> making_way;  // other files with the same mod: a game with both does not start

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Arrival::item>("item"),
            json::required<&Arrival::staged>("staged"),
            json::required<&Arrival::location>("location"),
            json::required<&Arrival::making_way>("making_way"),
        };
        return {"Arrival", fields};
    }
};

// Written down before the first move, and gone after the last: whoever finds it after a kill makes the rest. What is
// required comes before what requires it.
struct Journal {
    std::vector<Arrival> arrivals;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Journal::arrivals>("arrivals")};
        return {"Journal", fields};
    }
};

fs::path journal_of(const Launcher& launcher, const std::string& instance_id) {
    return launcher.paths.instance_dir(instance_id) / "arriving_content.json";
}

class Placing {
public:
    Placing(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop = {})
        : launcher_(launcher), instance_id_(instance_id), record_file_(launcher.paths.user_content(instance_id)),
          journal_(journal_of(launcher, instance_id)), content_(launcher.paths.instance_game_dir(instance_id), stop),
          records_(content_records(launcher, instance_id)),
          mods_(packwiz::mods_by_id(launcher.paths.instance_game_dir(instance_id))) {
        records_.drop_missing(content_);
    }

    const ContentRecords& records() const { return records_; }

    bool is_provided(const UserItem& item) const {
        const ProjectRef project = project_of(item);
        return records_.pack_lists(item.path) || records_.pack_has(project) || records_.has_own(project);
    }

    // Other files with the same mod, whichever provider they came from.
    std::set<std::string> same_mods(const NewContent& one) const {
        std::set<std::string> paths;
        for (const std::string& id : packwiz::mod_ids(one.file.path()))
            for (auto [mod, end] = mods_.equal_range(id); mod != end; ++mod)
                if (mod->second != one.item.path && ContentFolder::accepts(mod->second)) paths.insert(mod->second);
        return paths;
    }

    Arrival plan(const NewContent& one) const {
        const std::string& path = one.item.path;
        const bool stays_off = one.as == NewContent::As::update && is_off(project_of(one.item));
        if (stays_off && records_.pack_lists(path)) throw ModpackError("the modpack has a file of this name");
        std::set<std::string> making_way;
        if (one.as == NewContent::As::wanted) {
            making_way = same_mods(one);
            for (const packwiz::ManagedMod& mod : records_.pack)
                if (mod.path != path && is_of(mod, project_of(one.item)) && is_packs(mod.path))
                    making_way.insert(mod.path);
        }
        return {.item = one.item,
                .staged = (fs::path(path).parent_path() / one.file.path().filename()).string(),
                .location = stays_off ? packwiz::when_off(path) : path,
                .making_way = {making_way.begin(), making_way.end()}};
    }

    // Each step may have been made before a kill, and then finds nothing to do.
    void carry_out(const Journal& journal) const {
        std::vector<const Arrival*> arrived;
        std::exception_ptr failure;
        for (const Arrival& arrival : journal.arrivals) try {
                if (!bring(arrival)) break;
                arrived.push_back(&arrival);
            } catch (const base::FileError&) {
                failure = std::current_exception();
                break;
            }
        record(arrived);
        std::set<std::string> switched_off;
        for (const Arrival* one : arrived)
            for (const std::string& path : one->making_way)
                if (is_packs(path)) switched_off.insert(path);
        if (!switched_off.empty()) record_choices(launcher_, instance_id_, content_, Gone::stay_off, switched_off);
        if (failure) std::rethrow_exception(failure);  // and the rest waits for the disk
        std::error_code ignored;
        fs::remove(journal_, ignored);
    }

    void place(const Journal& journal) const {
        for (const Arrival& arrival : journal.arrivals)
            base::remove_leftovers(content_.plain(arrival.staged).parent_path());
        base::replace_file(journal_, json::to_text(journal));
        carry_out(journal);
    }

    void go_on() const { carry_out(load_record<Journal>(journal_)); }

private:
    // Also where the player has put a build of their own in its place, which stays there.
    bool is_off(const ProjectRef& project) const {
        const auto old = std::ranges::find_if(records_.own, [&](const UserItem& item) { return is_of(item, project); });
        if (old == records_.own.end()) return false;
        const std::string &path = old->path, off = packwiz::when_off(path);
        if (!fs::exists(content_.plain(path))) return true;
        return !records_.pack_lists(path) && can_be_fetched(content_, records_, path, off) &&
               !can_be_fetched(content_, records_, path, path);
    }

    bool is_packs(const std::string& path) const {
        return ContentFolder::accepts(path) && records_.pack_lists(path) && !records_.is_own(path);
    }

    void take_away(const std::string& path) const {
        if (content_.has_file(path)) content_.step_aside(path);
    }

    // False when the file was lost on the way.
    bool bring(const Arrival& arrival) const {
        const std::string &path = arrival.item.path, off = packwiz::when_off(path);
        const fs::path staged = content_.plain(arrival.staged), target = content_.plain(arrival.location);
        if (content_.has_file(arrival.staged)) {
            if (is_packs(path)) take_away(path);
            else keep_own(content_, records_, path, arrival.location);
            if (std::rename(staged.c_str(), target.c_str()) != 0)
                throw base::FileError(target, {errno, std::generic_category()});
        } else if (!packwiz::is_as_it_came(arrival.item, target)) {
            return false;
        }
        std::ranges::for_each(arrival.making_way, [&](const std::string& other) { take_away(other); });
        const bool has_old_copy = arrival.location == path && !records_.pack_lists(path);
        if (has_old_copy && can_be_fetched(content_, records_, path, off)) ContentFolder::remove(content_.plain(off));
        return true;
    }

    // Other versions of the same projects go.
    void record(const std::vector<const Arrival*>& arrived) const {
        change_record<UserContent>(record_file_, [&](UserContent& own) {
            std::erase_if(own.items, [&](const UserItem& item) { return !records_.is_there(content_, item); });
            for (const Arrival* one : arrived) {
                std::erase_if(own.items, [&](const UserItem& item) {
                    const bool is_same = item.path == one->item.path, is_former = is_of(item, project_of(one->item));
                    if (!is_same && is_former && ContentFolder::accepts(item.path)) remove_former(item.path, *one);
                    return is_same || is_former;
                });
                own.items.push_back(one->item);
            }
        });
    }

    // Of a mod that was off, what lies in plain is a build of the player's.
    void remove_former(const std::string& path, const Arrival& arrival) const {
        const bool was_off = arrival.location != arrival.item.path;
        bool is_gone = false;
        if (was_off && !records_.pack_lists(path)) {
            const std::string off = packwiz::when_off(path);
            keep_own(content_, records_, path, off);
            is_gone = ContentFolder::remove(content_.plain(off));
        } else {
            is_gone = replace_own(content_, records_, path);
        }
        if (!is_gone) throw base::FileError(content_.plain(path), {errno, std::generic_category()});
    }

    const Launcher& launcher_;
    const std::string instance_id_;
    const fs::path record_file_, journal_;
    const ContentFolder content_;
    ContentRecords records_;  // without items whose file is gone
    const std::multimap<std::string, std::string> mods_;
};

}  // namespace

void check_instance(const Launcher& launcher, const std::string& instance_id) {
    if (!fs::exists(launcher.paths.instance_config(instance_id))) throw InstanceNotFound(instance_id);
}

void check_lock(const Launcher& launcher, const std::string& instance_id, const ContentRecords& records,
                const ProjectRef& project, const std::string& path) {
    if ((records.pack_lists(path) || records.pack_has(project)) && is_modpack_locked(launcher, instance_id))
        throw ModpackError("Unlock the modpack to change a modpack mod's version");
}

void finish_placement(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    std::error_code ignored;
    if (!fs::exists(journal_of(launcher, instance_id), ignored)) return;
    with_io_errors([&] { Placing(launcher, instance_id, stop).go_on(); });
}

std::vector<UserItem> place(const Launcher& launcher, const std::string& instance_id, std::vector<NewContent> all) {
    return with_io_errors([&] {
        flush(all);
        record_digests(all);
        check_instance(launcher, instance_id);
        finish_placement(launcher, instance_id);  // of which the disk refused the end
        const Placing placing(launcher, instance_id);
        Journal journal;
        std::vector<UserItem> placed;
        for (const NewContent& one : all) {
            const std::set<std::string> same_mods = placing.same_mods(one);
            if (one.as == NewContent::As::dependency && (placing.is_provided(one.item) || !same_mods.empty())) continue;
            if (one.as == NewContent::As::update && !placing.records().has_own(project_of(one.item))) break;
            check_lock(launcher, instance_id, placing.records(), project_of(one.item), one.item.path);
            if (one.as == NewContent::As::wanted)
                for (const std::string& path : same_mods)
                    check_lock(launcher, instance_id, placing.records(), project_of(one.item), path);
            placing.records().check_path(one.item.path, project_of(one.item), one.item.name);
            journal.arrivals.push_back(placing.plan(one));
            placed.push_back(one.item);
        }
        std::ranges::reverse(journal.arrivals);
        if (!placed.empty()) placing.place(journal);
        return placed;
    });
}

}  // namespace Vornick_core
