#include "packwiz/sync/transaction.h"

#include "base/new_file.h"
#include "base/trash.h"
#include "packwiz/error.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <map>

#include <sys/stat.h>
#include <unistd.h>

namespace packwiz {

json::Fields Arrival::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Arrival::path>("path"),           json::required<&Arrival::location>("location"),
        json::required<&Arrival::staged>("staged"),       json::sparse<&Arrival::takes_place>("takes_place"),
        json::sparse<&Arrival::overwrites>("overwrites"),
    };
    return {"Arrival", fields};
}

json::Fields Departure::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Departure::path>("path"),
        json::required<&Departure::location>("location"),
        json::required<&Departure::successor>("successor"),
        json::sparse<&Departure::is_changed>("is_changed"),
    };
    return {"Departure", fields};
}

json::Fields ArrivingWorld::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ArrivingWorld::folder>("folder"),
        json::required<&ArrivingWorld::files>("files"),
    };
    return {"ArrivingWorld", fields};
}

json::Fields Switch::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Switch::path>("path"),
        json::required<&Switch::on>("on"),
    };
    return {"Switch", fields};
}

json::Fields Transaction::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Transaction::before>("before"),     json::required<&Transaction::after>("after"),
        json::required<&Transaction::arriving>("arriving"), json::required<&Transaction::leaving>("leaving"),
        json::required<&Transaction::worlds>("worlds"),     json::required<&Transaction::disowned>("disowned"),
        json::sparse<&Transaction::switched>("switched"),
    };
    return {"Transaction", fields};
}

namespace {

namespace fs = base::fs;

constexpr const char* unpacking = "saves/.unpacking";  // without "level.dat" the game sees no world in it

fs::path journal_of(const InstallPlace& place) { return place.staging() / "moves.json"; }

// A folder that is empty but for empty folders. False when it holds something, or is none.
bool remove_empty_folder(const fs::path& folder) {
    std::error_code error;
    if (!fs::is_directory(fs::symlink_status(folder, error))) return false;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
        if (!remove_empty_folder(entry.path())) return false;
    return fs::remove(folder, error);
}

// Also to another disk, for folders that are links.
void move_file(const fs::path& from, const fs::path& to) {
    if (std::rename(from.c_str(), to.c_str()) == 0) return;
    if (errno != EXDEV) throw base::FileError(to, {errno, std::generic_category()});
    base::PendingFile copy(to);
    const base::OpenFile file(from);
    std::vector<char> buffer(1 << 20);
    for (std::string_view bytes; !(bytes = file.read(buffer)).empty();) copy.write(bytes);
    copy.commit(base::Flush::yes);
    fs::remove(from);
}

// Whether a file cannot have its place because of what it is called, or of what stands there. Other errors concern the
// disk, and every file on it.
bool is_about_name(const std::error_code& error) {
    const auto is = [&](std::errc code) { return error == code; };
    return is(std::errc::filename_too_long) || is(std::errc::is_a_directory) || is(std::errc::not_a_directory) ||
           is(std::errc::directory_not_empty) || is(std::errc::file_exists) || is(std::errc::invalid_argument) ||
           is(std::errc::illegal_byte_sequence);
}

// The folder that a file lies in or, where there is none yet, the one that it will be made in. Throws when nothing can
// be changed there, or when it is a link to a disk that is not there.
fs::path changeable_folder(const fs::path& game_folder, fs::path folder) {
    std::error_code ignored;
    while (folder != game_folder && !fs::is_symlink(fs::symlink_status(folder, ignored)) &&
           !fs::is_directory(folder, ignored))
        folder = folder.parent_path();
    if (::access(folder.c_str(), W_OK | X_OK) != 0) throw base::FileError(folder, {errno, std::generic_category()});
    return folder;
}

constexpr const char* beside = ".installing";  // in folders on other disks, what is on its way into them

// Makes sure that the moves can be made. Files for other disks go there now, since a disk may be full.
class Preparation {
public:
    Preparation(const InstallPlace& place, const ContentFolder& content) : place_(place), content_(content) {}

    void prepare(Transaction& all) {
        for (const Departure& departure : all.leaving) goal_of(departure.location);
        for (const Arrival& arrival : all.arriving) goal_of(arrival.location);
        for (const Switch& file : all.switched) goal_of(file.path);
        try {
            for (Arrival& arrival : all.arriving)
                if (const Goal& goal = goal_of(arrival.location); goal.is_elsewhere) bring_near(arrival, goal.folder);
            for (const fs::path& folder : near_) base::flush_file_system(folder);
        } catch (const base::FileError&) {
            std::error_code ignored;
            for (const fs::path& folder : near_) fs::remove_all(folder, ignored);
            throw;
        }
    }

private:
    struct Goal {
        fs::path folder;  // one that is there already
        bool is_elsewhere;
    };

    const Goal& goal_of(const std::string& location) {
        fs::path parent = content_.plain(location).parent_path();
        if (const auto known = goals_.find(parent); known != goals_.end()) return known->second;
        fs::path folder = changeable_folder(place_.game_folder, parent);
        const bool is_elsewhere = disk(folder) != disk(place_.staging());
        return goals_.emplace(std::move(parent), Goal{std::move(folder), is_elsewhere}).first->second;
    }

    static dev_t disk(const fs::path& folder) {
        struct stat status = {};
        if (::stat(folder.c_str(), &status) != 0) throw base::FileError(folder, {errno, std::generic_category()});
        return status.st_dev;
    }

    void bring_near(Arrival& arrival, const fs::path& folder) {
        const fs::path near = folder / beside / arrival.staged;
        near_.insert(near.parent_path());
        base::create_folders(near.parent_path());
        move_file(place_.staging() / arrival.staged, near);
        arrival.staged = near.lexically_relative(place_.staging());
    }

    const InstallPlace& place_;
    const ContentFolder& content_;
    std::map<fs::path, Goal> goals_;  // by the folders that the files lie in
    std::set<fs::path> near_;
};

// Finds what is neither as the last installation left it nor as this one would.
void find_changed(Transaction& all, const ContentFolder& content) {
    constexpr std::size_t workers = 8;
    const auto is_known = [](const Manifest& record, const std::string& path, const fs::path& file) {
        const auto known = record.files.find(path);
        return known != record.files.end() && known->second.fits(file).value_or(false);
    };
    std::vector<Arrival*> replacing;
    for (Arrival& arrival : all.arriving)
        if (content.has_file(arrival.location)) replacing.push_back(&arrival);
    parallel_run(replacing, workers, {}, [&](Arrival* arrival, const std::stop_token&) {
        const fs::path file = content.plain(arrival->location);
        const bool comes_again = is_known(all.after, arrival->path, file);
        arrival->takes_place &= !comes_again;
        arrival->overwrites = !arrival->takes_place && !comes_again && !is_known(all.before, arrival->path, file);
        return true;
    });
    for (Departure& departure : all.leaving)
        if (!departure.path.empty() && !departure.is_changed && content.has_file(departure.location))
            departure.is_changed = !is_known(all.before, departure.path, content.plain(departure.location));
}

// Every step may have been made before: it then finds nothing to do.
class Moves {
public:
    Moves(Transaction transaction, const InstallPlace& place, const ContentFolder& content)
        : all_(std::move(transaction)), place_(place), content_(content) {
        for (const Arrival& arrival : all_.arriving) {
            arriving_.insert(arrival.location);
            const fs::path folder = (place.staging() / arrival.staged).lexically_normal().parent_path();
            if (folder != place.staging()) near_.insert(folder);
        }
    }

    Manifest make(const OnInstalled& on_installed) {
        for (const Departure& departure : all_.leaving)
            if (is_in_the_way(departure.location)) remove(departure);
        for (const Arrival& arrival : all_.arriving) try_for(arrival.path, [&] { bring(arrival); });
        for (const Departure& departure : all_.leaving) {
            if (refused_.contains(departure.successor)) keep(departure.path);
            else if (!is_in_the_way(departure.location)) remove(departure);
        }
        for (const auto& [path, on] : all_.switched) {
            const bool is_on = content_.has_file(path);
            if (on && !is_on) content_.switch_on(path);
            if (on || !is_on) continue;
            if (content_.has_file(when_off(path))) content_.step_aside(when_off(path), arriving_);  // the player's
            content_.switch_off(path);
        }
        for (const ArrivingWorld& world : all_.worlds) try_for(world.folder, [&] { bring(world); });
        if (!all_.disowned.empty()) disown(place_.user_content(), {all_.disowned.begin(), all_.disowned.end()});

        if (!all_.arriving.empty() || !all_.worlds.empty()) base::flush_file_system(place_.game_folder);
        all_.after.save(place_.record);
        if (on_installed) on_installed(all_.before, all_.after);
        std::error_code ignored;
        fs::remove(place_.stopped(), ignored);
        fs::remove(journal_of(place_), ignored);  // before the files that it names
        fs::remove_all(place_.staging(), ignored);
        for (const fs::path& folder : near_) fs::remove_all(folder, ignored);
        return std::move(all_.after);
    }

private:
    // One file that cannot be called so does not hold up the others, nor does a world.
    template <class Step>
    void try_for(const std::string& path, const Step& step) {
        try {
            step();
        } catch (const base::FileError& error) {
            if (!is_about_name(error.code()) && !world_of(path + '/')) throw;
            refused_.insert(path);
            all_.after.complete = false;
            all_.after.failed.push_back(path);
            all_.after.failures.push_back(
                {.path = path, .reason = IoError(error).what(), .is_final = is_about_name(error.code())});
            all_.after.files.erase(path);
            std::erase(all_.after.worlds, path);
            if (all_.before.files.contains(path)) keep(path);
        }
    }

    void keep(const std::string& path) {
        all_.after.complete = false;
        if (const auto file = all_.before.files.find(path); file != all_.before.files.end())
            all_.after.files.insert(*file);
        const auto mod = std::ranges::find(all_.before.mods, path, &ManagedMod::path);
        if (mod != all_.before.mods.end() &&
            std::ranges::find(all_.after.mods, path, &ManagedMod::path) == all_.after.mods.end())
            all_.after.mods.push_back(*mod);
    }

    // A file where a folder is to be, or one in a folder where a file is to be.
    bool is_in_the_way(const std::string& location) const {
        const auto below = arriving_.lower_bound(location + '/');
        if (below != arriving_.end() && below->starts_with(location + '/')) return true;
        for (std::size_t slash = location.rfind('/'); slash != location.npos && slash > 0;
             slash = location.rfind('/', slash - 1))
            if (arriving_.contains(location.substr(0, slash))) return true;
        return false;
    }

    void remove(const Departure& departure) {
        const fs::path file = content_.plain(departure.location);
        if (departure.is_changed) {
            if (content_.has_file(departure.location)) content_.step_aside(departure.location, arriving_);
        } else if (!ContentFolder::remove(file)) {
            throw base::FileError(file, {errno, std::generic_category()});
        }
    }

    void bring(const Arrival& arrival) const {
        const fs::path from = place_.staging() / arrival.staged, to = content_.plain(arrival.location);
        std::error_code ignored;
        const bool is_in_use = arrival.takes_place || arrival.overwrites;
        if (is_in_use && fs::exists(from, ignored) && content_.has_file(arrival.location) &&
            !(arrival.overwrites && base::move_to_trash(to)))
            content_.step_aside(arrival.location, arriving_);
        if (std::rename(from.c_str(), to.c_str()) == 0 || !fs::exists(from, ignored)) return;  // of thousands, most
        make_way(arrival.location);
        move_file(from, to);
    }

    // What still stands where a folder is needed, or is a folder itself, is the player's.
    void make_way(const std::string& location) const {
        std::error_code ignored;
        for (std::size_t slash = location.find('/'); slash != location.npos; slash = location.find('/', slash + 1))
            if (const std::string folder = location.substr(0, slash); content_.has_file(folder))
                content_.step_aside(folder, arriving_);
        const fs::path to = content_.plain(location);
        base::create_folders(to.parent_path());
        if (!fs::is_directory(fs::symlink_status(to, ignored)) || remove_empty_folder(to)) return;
        const bool is_games_own = location.find('/') == location.npos;  // such as "saves"
        const bool is_world = world_of(location + '/').has_value();
        if (!is_games_own && !is_world) content_.step_aside(location, arriving_);
    }

    // A world is the player's from its first moment: it comes whole, and only where there is none.
    void bring(const ArrivingWorld& world) const {
        const fs::path to = content_.plain(world.folder);
        if (fs::exists(fs::symlink_status(to))) return;
        const fs::path parts = place_.game_folder / unpacking;
        for (const Arrival& file : world.files) {
            const fs::path from = place_.staging() / file.staged;
            if (!fs::exists(from)) continue;
            const fs::path part = parts / fs::path(file.location).lexically_relative(to.parent_path().filename());
            base::create_folders(part.parent_path());
            move_file(from, part);
        }
        base::flush_file_system(parts);
        base::rename_if_free(parts / to.filename(), to);
        fs::remove_all(parts);
    }

    Transaction all_;
    const InstallPlace& place_;
    const ContentFolder& content_;
    std::set<std::string> arriving_;  // locations
    std::set<std::string> refused_;   // paths
    std::set<fs::path> near_;         // what prepare() made on other disks
};

}  // namespace

Manifest carry_out(Transaction transaction, const InstallPlace& place, const ContentFolder& content,
                   const OnInstalled& on_installed) {
    base::create_folders(place.staging());
    fs::remove_all(place.game_folder / unpacking);
    Preparation(place, content).prepare(transaction);
    find_changed(transaction, content);
    if (!transaction.arriving.empty() || !transaction.worlds.empty()) base::flush_file_system(place.staging());
    base::replace_file(journal_of(place), json::to_text(transaction));
    return Moves(std::move(transaction), place, content).make(on_installed);
}

void finish_interrupted(const InstallPlace& place, const OnInstalled& on_installed, const std::stop_token& stop) {
    const auto text = base::read_file_if_present(journal_of(place));
    if (!text) return;
    Transaction transaction;
    try {
        transaction = json::from_text<Transaction>(*text);
    } catch (const json::Error&) {
        base::set_aside(journal_of(place));  // the next installation compares the files with the pack's
        return;
    }
    const ContentFolder content(place.game_folder, stop);
    find_changed(transaction, content);
    Moves(std::move(transaction), place, content).make(on_installed);
}

bool is_interrupted(const InstallPlace& place) {
    std::error_code ignored;
    return fs::exists(journal_of(place), ignored);
}

}  // namespace packwiz
