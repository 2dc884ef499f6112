#include "Vornick-core/content/placement.h"

#include "Vornick-core/record_file.h"
#include "base/digest.h"
#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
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

class Placing {
public:
    Placing(const Launcher& launcher, const std::string& instance_id)
        : record_file_(launcher.paths.user_content(instance_id)),
          content_(launcher.paths.instance_game_dir(instance_id)), records_(content_records(launcher, instance_id)),
          mods_(packwiz::mods_by_id(launcher.paths.instance_game_dir(instance_id))) {
        records_.drop_missing(content_);
    }

    const ContentRecords& records() const { return records_; }

    bool is_provided(const UserItem& item) const {
        const ProjectRef project = project_of(item);
        return records_.pack_lists(item.path) || records_.pack_has(project) || records_.has_own(project);
    }

    // Other files with the same mod, whichever provider they came from: a game with both does not start.
    std::set<std::string> same_mods(const NewContent& one) const {
        std::set<std::string> paths;
        for (const std::string& id : packwiz::mod_ids(one.file.path()))
            for (auto [mod, end] = mods_.equal_range(id); mod != end; ++mod)
                if (mod->second != one.item.path && ContentFolder::accepts(mod->second)) paths.insert(mod->second);
        return paths;
    }

    // A file must never lie there unknown. One that replaces another of its name has a record already; until it is the
    // new one's, that fits both files.
    void announce(const std::vector<NewContent>& all) const {
        for (const NewContent& one : all) base::remove_leftovers(one.file.path().parent_path());
        change_record<UserContent>(record_file_, [&](UserContent& own) {
            std::erase_if(own.items, [&](const UserItem& item) { return !records_.is_there(content_, item); });
            for (const NewContent& one : all) {
                const auto last = std::ranges::find(own.items, one.item.path, &UserItem::path);
                if (last == own.items.end()) own.items.push_back(one.item);
                else last->hash.clear();
            }
        });
    }

    void bring(NewContent& one) const {
        const std::string& path = one.item.path;
        const bool stays_off = one.as == NewContent::As::update && is_off(project_of(one.item));
        const bool of_pack = records_.pack_lists(path);
        if (stays_off && of_pack) throw ModpackError("the modpack has a file of this name");
        if (one.as == NewContent::As::wanted) {
            for (const packwiz::ManagedMod& mod : records_.pack)
                if (is_of(mod, project_of(one.item)) && ContentFolder::accepts(mod.path)) content_.switch_off(mod.path);
            for (const std::string& other : same_mods(one))
                if (content_.has_file(other)) content_.step_aside(other);
        }
        const std::string off = path + std::string(packwiz::off_ending);
        const bool has_old_copy = !stays_off && !of_pack && can_be_fetched(content_, records_, path, off);
        if (of_pack) content_.switch_off(path);
        if (!of_pack || records_.is_own(path)) keep_own(content_, records_, path, stays_off ? off : path);
        one.file.commit_as(content_.plain(stays_off ? off : path), base::Flush::no);
        if (has_old_copy) ContentFolder::remove(content_.plain(off));
    }

    // The record as it is from now on; other versions of the same projects go.
    void finish(const std::vector<NewContent>& all) const {
        change_record<UserContent>(record_file_, [&](UserContent& own) {
            for (const NewContent& one : all) {
                const ProjectRef project = project_of(one.item);
                std::erase_if(own.items, [&](const UserItem& item) {
                    return item.path == one.item.path ||
                           (is_of(item, project) &&
                            (!ContentFolder::accepts(item.path) || replace_own(content_, records_, item.path)));
                });
                own.items.push_back(one.item);
            }
        });
    }

private:
    bool is_off(const ProjectRef& project) const {
        const auto old = std::ranges::find_if(records_.own, [&](const UserItem& item) { return is_of(item, project); });
        return old != records_.own.end() && !fs::exists(content_.plain(old->path));
    }

    const fs::path record_file_;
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

std::vector<UserItem> place(const Launcher& launcher, const std::string& instance_id, std::vector<NewContent> all) {
    return with_io_errors([&] {
        flush(all);
        record_digests(all);
        check_instance(launcher, instance_id);
        const Placing placing(launcher, instance_id);
        std::vector<NewContent> wanted;
        for (NewContent& one : all) {
            const std::set<std::string> same_mods = placing.same_mods(one);
            if (one.as == NewContent::As::dependency && (placing.is_provided(one.item) || !same_mods.empty())) continue;
            if (one.as == NewContent::As::update && !placing.records().has_own(project_of(one.item))) continue;
            check_lock(launcher, instance_id, placing.records(), project_of(one.item), one.item.path);
            if (one.as == NewContent::As::wanted)
                for (const std::string& path : same_mods)
                    check_lock(launcher, instance_id, placing.records(), project_of(one.item), path);
            placing.records().check_path(one.item.path, project_of(one.item), one.item.name);
            wanted.push_back(std::move(one));
        }
        placing.announce(wanted);
        for (NewContent& one : wanted) placing.bring(one);
        placing.finish(wanted);

        std::vector<UserItem> placed;
        for (NewContent& one : wanted) placed.push_back(std::move(one.item));
        return placed;
    });
}

}  // namespace Vornick_core
