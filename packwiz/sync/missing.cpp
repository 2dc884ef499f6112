#include "packwiz/sync/missing.h"

#include "base/file.h"
#include "base/record_file.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/parallel.h"
#include "packwiz/request.h"
#include "packwiz/sync/fetch.h"
#include "packwiz/sync/successors.h"
#include "packwiz/whole_file.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <set>
#include <utility>

#include <fmt/format.h>

namespace packwiz {
namespace {

// What of a new version the installed one is played without, whatever it is called there.
std::set<std::string> played_without(const std::vector<PlannedFile>& files, const Manifest& old) {
    std::set<std::string> paths(old.failed.begin(), old.failed.end());
    std::vector<const ManagedMod*> planned, missing, installed;
    for (const PlannedFile& file : files)
        if (file.planned->content) planned.push_back(&*file.planned->content);
    for (const ManagedMod& mod : old.mods) (paths.contains(mod.path) ? missing : installed).push_back(&mod);
    // What stays in the place of a missing mod is none of the installed version's own.
    const auto kept = predecessors(missing, installed, {});
    std::erase_if(installed, [&](const ManagedMod* mod) { return std::ranges::count(kept, mod) > 0; });
    installed.insert(installed.end(), missing.begin(), missing.end());
    const auto last = predecessors(planned, installed, {});
    for (std::size_t i = 0; i < planned.size(); ++i)
        if (last[i] && std::ranges::count(missing, last[i])) paths.insert(planned[i]->path);
    return paths;
}

// Not where its server has refused it: that may be for good.
bool is_out_of_reach(const Missing& missing) {
    return !missing.is_gone && !missing.code.empty() && missing.code != "download";
}

enum class Answer : std::uint8_t { there, gone, none };

Answer ask(const FileFailure& file, const std::string& curseforge_key, const std::stop_token& stop) {
    if (local_path(file.url)) return Answer::there;
    try {
        const http::Response answer = first_answer(file.url, curseforge_key, stop);
        if (answer.status == 404 || answer.status == 410) return Answer::gone;
        if (!file.old_etag.empty() && answer.etag() == file.old_etag) return Answer::gone;
        check_is_no_page(file.path, answer.body);
        return answer.ok() ? Answer::there : Answer::none;
    } catch (const http::Error&) {
    } catch (const NetworkError&) {}
    return Answer::none;
}

}  // namespace

Missing::Missing(const std::exception& error)
    : reason(error.what()), code(base::error_code(error)), is_gone(dynamic_cast<const FileGone*>(&error)) {
    if (const auto* network = dynamic_cast<const NetworkError*>(&error)) reason = network->reason;
    if (const auto* gone = dynamic_cast<const FileGone*>(&error)) old_etag = gone->old_etag;
}

json::Fields Stopped::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Stopped::version>("version"),
        json::required<&Stopped::index_hash>("index_hash"),
        json::required<&Stopped::failures>("failures"),
        json::required<&Stopped::can_go_on>("can_go_on"),
        json::sparse<&Stopped::force>("force"),
        json::sparse<&Stopped::replace_players>("replace_players"),
        json::sparse<&Stopped::shared_copy>("shared_copy"),
    };
    return {"Stopped", fields};
}

Stopped Stopped::load(const InstallPlace& place) {
    try {
        return base::read_record<Stopped>(place.stopped());
    } catch (const base::FileError&) {
    } catch (const base::DamagedRecord&) {}
    return {};
}

FileFailure failure_of(const PlannedFile& file) {
    const Missing& missing = *file.missing;
    return {.path = file.planned->path,
            .reason = missing.reason,
            .url = file.planned->url,
            .is_final = missing.is_gone && missing.code != "not-found",  // a server may get what it lacks
            .old_etag = missing.old_etag};
}

void find_out_about_key(std::vector<PlannedFile>& files, const std::string& key, const std::stop_token& stop) {
    std::optional<bool> lacks_key;
    for (PlannedFile& file : files) {
        if (!file.missing || file.missing->code != "curseforge-key") continue;
        if (!lacks_key) lacks_key = lacks_curseforge_key(key, stop);
        if (*lacks_key) file.missing->reason = "CurseForge wants an API key: Settings → Launcher";
        else file.missing->code = "download";
    }
}

void check_missing(const Installation& to, const std::vector<PlannedFile>& files, const std::vector<FileFate>& fates,
                   const Manifest& old, const Manifest& record) {
    const std::set<std::string> known = played_without(files, old);
    std::set<const PlannedFile*> resting;  // whose last versions the player plays with until now
    for (const FileFate& file : fates)
        if (file.fate == Fate::rests) resting.insert(file.next);
    const Stopped last = Stopped::load(to.place);
    const auto is_accepted = [&](const std::string& path) {
        return to.goes_on && last.can_go_on && std::ranges::count(last.failures, path, &FileFailure::path);
    };
    std::vector<FileFailure> gone, late;
    std::size_t mods = 0, gone_mods = 0, mods_out_of_reach = 0;
    std::string_view code;
    for (const PlannedFile& file : files) {
        const bool is_mod = file.planned->content.has_value();
        mods += is_mod;
        const std::optional<Missing>& missing = file.missing;
        if (!missing) continue;
        const bool is_played = resting.contains(&file), is_known = known.contains(file.planned->path);
        if (!is_played && is_known) continue;
        (missing->is_gone && !is_played ? gone : late).push_back(failure_of(file));
        gone_mods += is_mod && missing->is_gone;
        mods_out_of_reach += is_mod && !is_known && is_out_of_reach(*missing);
        // The player can do something about a key.
        if (is_out_of_reach(*missing) && (code.empty() || missing->code == "curseforge-key")) code = missing->code;
    }
    const bool lacks_most = gone_mods > 2 && gone_mods * 2 > mods;  // a few may be gone for good
    std::string reason = lacks_most ? "the servers lack most of the pack's mods" : to.doubt;
    if (!late.empty())
        reason = fmt::format("{}{} cannot be had now: {}", last_name(late.front().path),
                             late.size() > 1 ? fmt::format(" and {} more", late.size() - 1) : "", late.front().reason);
    if (code.empty()) code = late.empty() ? "busy" : "download";

    Stopped stopped{.version = record.pack_version,
                    .index_hash = record.index_hash,
                    .failures = std::move(late),
                    .can_go_on = mods_out_of_reach * 2 <= mods,
                    .force = to.force,
                    .replace_players = to.replace_players,
                    .shared_copy = record.shared_copy};
    if (lacks_most) std::ranges::move(gone, std::back_inserter(stopped.failures));
    if (!to.doubt.empty()) stopped.failures.push_back({"pack.toml", to.doubt});
    if (std::ranges::all_of(stopped.failures, is_accepted, &FileFailure::path)) return;
    std::error_code ignored;
    base::fs::remove(to.place.stopped(), ignored);  // whose reason no longer holds, should the disk be full
    base::replace_file(to.place.stopped(), json::to_text(stopped, true));
    throw NetworkError(reason, code);
}

bool may_be_back(const std::vector<FileFailure>& failures, const std::string& curseforge_key,
                 const std::stop_token& stop) {
    constexpr std::size_t most_asked = 32;  // many are of one server
    std::vector<FileFailure> asked;
    std::ranges::copy_if(failures, std::back_inserter(asked), std::logical_not(), &FileFailure::is_final);
    if (failures.empty() || std::ranges::count(asked, "", &FileFailure::url)) return true;  // only trying tells
    asked.resize(std::min(asked.size(), most_asked));
    const auto answers =
        parallel_run(asked, asked.size(), stop, [&](const FileFailure& file, const std::stop_token& cancelled) {
            return ask(file, curseforge_key, cancelled);
        });
    return std::ranges::count(answers, Answer::there) && !std::ranges::count(answers, Answer::none);
}

}  // namespace packwiz
