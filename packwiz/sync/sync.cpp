#include "base/cancelled.h"
#include "base/text.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/request.h"
#include "packwiz/sync/content_folder.h"
#include "packwiz/sync/fetch.h"
#include "packwiz/sync/install.h"
#include "packwiz/sync/installer.h"
#include "packwiz/sync/missing.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/parts.h"
#include "packwiz/unsup/signing.h"
#include "packwiz/whole_file.h"

#include <algorithm>
#include <exception>
#include <utility>

#include <fmt/format.h>

namespace packwiz {
namespace {

namespace fs = base::fs;

bool is_wanted(SyncSide wanted, const std::string& side) {
    if (wanted == SyncSide::all || side.empty() || side == "both") return true;
    return side == (wanted == SyncSide::client ? "client" : "server");
}

bool same_texts(const std::set<std::string>& chosen, const std::vector<std::string>& installed) {
    return chosen.size() == installed.size() &&
           std::ranges::all_of(installed, [&](const std::string& text) { return chosen.contains(text); });
}

// Whether a document of a pack is the one that another names, be it with other line ends.
bool is_as_named(const std::string& text, const std::string& hash, const std::string& format) {
    return hash.empty() || !is_checked(format) || same_digest(hash, hex_digest(format, text)) ||
           as_written(text, format, hash);
}

// A text, or why there is none.
struct Fetched {
    std::optional<std::string> text;
    std::exception_ptr failure;

    const std::optional<std::string>& if_present() const {
        if (failure) std::rethrow_exception(failure);
        return text;
    }
    const std::string& get() const { return *if_present(); }
};

// A metafile that was fetched, beside its entry of the index.
struct Listed {
    model::MetaFile file;
    bool is_right = true;            // has the digest that the index names
    std::optional<Missing> missing;  // then there is only its name
};

std::optional<std::string> url_of(const model::MetaFile& file) {
    if (file.download.url && !file.download.url->empty()) return file.download.url;
    if (!file.update || !file.update->curseforge || file.update->curseforge->file_id == 0) return std::nullopt;
    return curseforge_cdn_url(file.update->curseforge->file_id, file.filename);
}

class Sync {
public:
    Sync(const Installer& installer, const SyncOptions& options, const OnSyncProgress& on_progress,
         const std::stop_token& stop)
        : installer_(installer), options_(options), on_progress_(on_progress), stop_(stop),
          base_(base_url(options.pack_url)), place_{options.game_dir, options.manifest_path} {}

    Synchronised run(bool force) {
        const Manifest old = last_installation(place_, options_.on_installed, stop_);
        report(SyncProgress::fetching, "Fetching pack.toml");
        // Nearly all packs call their index so, and asking for all at once spares every launch a round trip.
        const std::string index_url = join_url(base_, "index.toml");
        std::vector<std::string> urls = {options_.pack_url, index_url};
        const std::string flavors_url = join_url(base_, "unsup.toml");
        if (options_.unsup) urls.push_back(flavors_url);
        if (must_be_signed()) urls.push_back(join_url(base_, "unsup.sig"));
        const std::vector<Fetched> texts =
            parallel_run(urls, urls.size(), stop_, [&](const std::string& url, const std::stop_token&) {
                return try_to_get(url, url == flavors_url, old.flavors_hash.has_value());
            });
        const std::string& pack_text = texts[0].get();
        pack_ = model::read_pack(pack_text);
        report(SyncProgress::fetching, "Fetching index.toml");
        const std::string url = join_url(base_, pack_.index.file);
        const std::string index_text = url == index_url ? texts[1].get() : try_to_get(url).get();
        if (must_be_signed()) verify(pack_text, index_text, texts[3].get());
        record_.index_hash = hex_digest("sha256", index_text);
        if (options_.unsup) flavors_text_ = texts[2].if_present();
        if (flavors_text_) record_.flavors_hash = hex_digest("sha256", *flavors_text_);
        index_ = model::read_index(index_text);
        record_.set_versions(pack_.versions);
        stopped_ = Stopped::load(place_);
        if (options_.is_awaited && has_stopped() && stopped_.force)
            throw NetworkError("the pack's repair waits for its player", "busy");
        if (options_.goes_on && has_stopped()) {
            force |= stopped_.force;
            replaces_players_ |= stopped_.replace_players;
            servers_.do_without(stopped_.failures);
        }
        const bool has_its_index = is_as_named(index_text, pack_.index.hash, pack_.index.hash_format);
        if (!force && old.complete && is_as_installed(old) && (has_its_index || old.versions() == record_.versions())) {
            // Older records do not name every loader, and a pack may change its loader alone.
            Manifest current = old;
            current.set_versions(pack_.versions);
            if (current != old) current.save(place_.record);
            std::error_code ignored;
            fs::remove(place_.stopped(), ignored);
            if (options_.on_installed) options_.on_installed(old, current);
            report(SyncProgress::finished, "Modpack up to date");
            return {std::move(current), std::move(pack_)};
        }

        record_.pack_version = pack_.version;
        if (!has_its_index && index_.files.empty()) throw NetworkError("the pack's index has not arrived", "busy");
        if (options_.is_awaited && still_lacks_the_same(old))
            throw NetworkError("what the pack lacks cannot be had yet", "busy");
        fetch_metafiles();
        record_.shared_copy = options_.shared_copy;
        record_.in_doubt = std::ranges::any_of(metafiles_, [](const auto& entry) { return !entry.second.is_right; });
        record_.complete = !record_.in_doubt;
        const std::vector<Planned> plan = make_plan(old);
        if (options_.is_awaited) servers_.leave_silent(plan, installer_.curseforge_key, stop_);
        const Installation to{
            .place = place_,
            .workers = installer_.workers,
            .curseforge_key = installer_.curseforge_key,
            .force = force,
            .replace_players = replaces_players_,
            .goes_on = options_.goes_on,
            .doubt = has_its_index ? "" : doubt_of_documents(old),
            .fetch = [this](const Planned& planned, const fs::path& target,
                            const std::stop_token& stop) { return fetch(planned, target, stop); },
            .on_installed = options_.on_installed,
        };
        return {install(to, plan, old, std::move(record_), on_progress_, stop_), std::move(pack_)};
    }

private:
    void report(SyncProgress::Stage stage, std::string message, std::uint64_t total = 0) const {
        on_progress_({std::move(message), 0, total, stage});
    }

    Fetched try_to_get(const std::string& url, bool may_be_missing = false, bool was_there = false) const {
        const Patience patience =
            options_.is_awaited ? Patience{1, players_patience} : Patience{may_be_missing ? 3 : 1};
        try {
            if (may_be_missing) return {fetch_text_if_present(url, patience, stop_, was_there), nullptr};
            return {fetch_text(url, patience, stop_), nullptr};
        } catch (...) { return {{}, std::current_exception()}; }
    }

    bool must_be_signed() const { return options_.unsup && !base::trim(options_.public_key.value_or("")).empty(); }

    bool is_as_installed(const Manifest& old) const {
        const auto& chosen = options_.optional.metafiles;
        const bool same_parts = options_.unsup || !chosen || same_texts(*chosen, old.wanted_parts());
        const bool same_flavors =
            !options_.unsup || options_.flavors.empty() || same_texts(options_.flavors, old.flavors);
        return !old.pack_version.empty() && old.pack_version == pack_.version && is_same_index(old) &&
               old.flavors_hash == record_.flavors_hash && same_parts && same_flavors &&
               has_all_mods(ContentFolder(place_.game_folder, stop_), old, UserContent::load(place_.user_content()));
    }

    // Whether it was this very version that the last attempt has stopped at.
    bool has_stopped() const {
        return stopped_.index_hash == record_.index_hash && stopped_.version == pack_.version &&
               stopped_.shared_copy == options_.shared_copy;
    }

    // Whether the last attempt at this very version left out what cannot be had yet either.
    bool still_lacks_the_same(const Manifest& old) const {
        if (!has_stopped() && (old.in_doubt || !is_as_installed(old))) return false;
        return !may_be_back(has_stopped() ? stopped_.failures : old.failures, installer_.curseforge_key, stop_);
    }

    // Without digests the files may have changed all the same.
    bool is_same_index(const Manifest& old) const {
        return old.index_hash == record_.index_hash &&
               std::ranges::none_of(index_.files, [](const auto& entry) { return entry.hash.empty(); });
    }

    // The signature covers pack.toml, which names the digest of the index, which names those of all other files.
    void verify(const std::string& pack_text, const std::string& index_text, const std::string& signature) const {
        report(SyncProgress::fetching, "Verifying signature");
        const unsup::PublicKey key(*options_.public_key);
        if (!key.verifies(pack_text, signature))
            throw Error("unsup.sig does not match the configured public key — refusing to install");
        const std::string digest = hex_digest(pack_.index.hash_format, index_text);
        if (!same_digest(pack_.index.hash, digest)) throw HashMismatch("index.toml", pack_.index.hash, digest);
    }

    void fetch_metafiles() {
        std::vector<const model::IndexFile*> entries;
        for (const model::IndexFile& entry : index_.files)
            if (entry.metafile) entries.push_back(&entry);
        report(SyncProgress::reading, fmt::format("Reading {} mods", entries.size()), entries.size());
        base::throw_if_cancelled(stop_);
        auto files =
            parallel_run(entries, installer_.workers, stop_,
                         [this](const model::IndexFile* entry, const std::stop_token&) { return read(*entry); });
        for (std::size_t i = 0; i < entries.size(); ++i) metafiles_.emplace(entries[i]->file, std::move(files[i]));
    }

    // Hosts that cache for minutes may still have an old metafile beside a new index. It is installed where nobody
    // signed the pack, but the next synchronisation looks again.
    Listed read(const model::IndexFile& entry) {
        const auto missing = [&](Missing why) {
            const std::string name(last_name(entry.file));
            return Listed{{.name = name.substr(0, name.find(".pw.toml")), .filename = name}, true, std::move(why)};
        };
        std::optional<std::string> text;
        try {
            text = metafile_texts_.fetch(join_url(base_, entry.file), stop_);
            if (!text) return missing(Missing("the pack lists it, but does not have it", "not-found"));
            check_is_no_page(entry.file, *text);
            const std::string& format = index_.hash_format_of(entry);
            const std::string digest = hex_digest(format, *text);
            if (must_be_signed() && !same_digest(entry.hash, digest))
                throw HashMismatch(entry.file, entry.hash, digest);
            return {model::read_metafile(*text, entry.file), is_as_named(*text, entry.hash, format), {}};
        } catch (const TooLong&) { throw; } catch (const Error& error) {
            return missing(Missing(error));
        }
    }

    // Hosts cache each document for some minutes: the game of one version would meet the mods of another. What merely
    // has another digest than the pack names is as its author left it.
    std::string doubt_of_documents(const Manifest& old) const {
        const bool names_installed_index = same_digest(pack_.index.hash, old.index_hash);
        const bool is_mixed =
            old.index_hash == record_.index_hash ? old.versions() != record_.versions() : names_installed_index;
        return old.is_playable() && is_mixed ? "the pack's server still has files of another version" : "";
    }

    unsup::Resolution resolve_flavors() const {
        std::vector<unsup::MetafileRef> references;
        for (const model::IndexFile& entry : index_.files)
            if (entry.metafile) references.emplace_back(entry.file, metafiles_.at(entry.file).file);
        return unsup::resolve(flavors_text_ ? unsup::read_unsup_toml(*flavors_text_) : unsup::UnsupToml(), references);
    }

    std::vector<Planned> make_plan(const Manifest& old) {
        const std::set<std::string> metafiles = options_.unsup ? choose_by_flavors(old) : choose_by_parts(old);
        std::vector<Planned> plan;
        for (const model::IndexFile& entry : index_.files) {
            base::throw_if_cancelled(stop_);
            if (entry.metafile && !metafiles.contains(entry.file)) continue;
            std::optional<Planned> planned = entry.metafile ? plan_metafile(entry.file) : plan_file(entry, old);
            if (!planned || !ContentFolder::accepts(planned->path)) continue;
            planned->preserve = entry.preserve && !replaces_players_;
            plan.push_back(*std::move(planned));
        }
        return plan;
    }

    // Both tell the metafiles to install, and put on record what the player chose.
    std::set<std::string> choose_by_parts(const Manifest& old) {
        std::vector<Part> parts;
        for (const auto& [path, listed] : metafiles_) {
            const auto& [name, filename, side, download, update, option] = listed.file;
            if (!is_wanted(options_.side, side)) continue;
            const bool is_optional = option && option->optional;
            parts.push_back(
                {path, signs_of(content_of(listed.file, path)), is_optional, is_optional && option->chosen});
        }
        ChosenParts chosen = PartChoice{options_.optional.metafiles, {old, place_.game_folder}}.among(parts);
        if (options_.optional.metafiles) record_.choices = std::move(chosen.answers);
        std::set<std::string> wanted;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            if (!chosen.wanted[i]) continue;
            wanted.insert(parts[i].id);
            if (parts[i].optional) record_.optional.push_back(parts[i].id);
        }
        return wanted;
    }

    std::set<std::string> choose_by_flavors(const Manifest& old) {
        const unsup::Resolution flavors = resolve_flavors();
        std::map<std::string, ManagedMod> files;
        for (const auto& [path, listed] : metafiles_)
            if (is_wanted(options_.side, listed.file.side)) files.emplace(path, content_of(listed.file, path));
        ChosenFlavors chosen = choose_flavors(flavors, files, options_.flavors, {old, place_.game_folder});
        std::set<std::string> wanted;
        for (const auto& [path, mod] : files)
            if (options_.keep_all_flavors || unsup::keep_metafile(flavors.flavors_of(path), chosen.ids))
                wanted.insert(path);
        record_.flavors = std::move(chosen.decided);
        record_.choices = std::move(chosen.answers);
        record_.flavor_groups = std::move(chosen.groups);
        return wanted;
    }

    std::optional<Planned> plan_metafile(const std::string& entry) const {
        const auto& [file, is_right, missing] = metafiles_.at(entry);
        const auto url = missing ? join_url(base_, entry) : url_of(file);
        if (!url) return std::nullopt;
        ManagedMod content = content_of(file, entry);
        return Planned{.path = content.path,
                       .url = *url,
                       .hash = file.download.hash,
                       .hash_format = file.download.hash_format,
                       .content = std::move(content),
                       .missing = missing};
    }

    // Settings without a digest are fetched each time. Mods are large: a new version of the pack or its index has to
    // say that there may be others.
    Planned plan_file(const model::IndexFile& entry, const Manifest& old) const {
        Planned planned{.path = entry.file,
                        .url = join_url(base_, entry.file),
                        .hash = entry.hash,
                        .hash_format = index_.hash_format_of(entry),
                        .content = content_at(entry.file)};
        planned.unchanged = entry.hash.empty() && planned.content && old.index_hash == record_.index_hash &&
                            old.pack_version == pack_.version && !std::ranges::count(old.failed, entry.file);
        return planned;
    }

    // Only a pack that is itself a local one may name local files, and only its own.
    http::IncomingFile::Finished fetch(const Planned& planned, const fs::path& target,
                                       const std::stop_token& stop) const {
        if (must_be_signed() && (planned.hash.empty() || !is_checked(planned.hash_format)))
            throw FileGone("the pack is signed, but this file has no digest that can be checked");
        const auto file = local_path(planned.url);
        if (!file)
            return fetch_planned(planned, planned.url, target, installer_.curseforge_key, pack_retries, servers_, stop);
        if (!is_below(planned.url, base_)) throw FileGone("the pack names a file outside of its folder");
        return with_own_line_ends(copy_local(*file, target, digest_kind(planned.hash_format), stop), planned, target);
    }

    const Installer& installer_;
    const SyncOptions& options_;
    const OnSyncProgress& on_progress_;
    const std::stop_token& stop_;
    const std::string base_;
    const InstallPlace place_;
    mutable Servers servers_;

    Stopped stopped_;  // the last attempt, if it has
    bool replaces_players_ = options_.replace_preserved;
    model::Pack pack_;
    model::Index index_;
    std::optional<std::string> flavors_text_;  // "unsup.toml"
    MetafileTexts metafile_texts_;
    std::map<std::string, Listed> metafiles_;  // by their paths in the index
    Manifest record_;                          // the new one
};

}  // namespace

Synchronised Installer::sync(const SyncOptions& options, bool force, const OnSyncProgress& on_progress,
                             const std::stop_token& stop) const {
    const base::Turn turn = installation_turn(options.game_dir, stop);
    return Sync(*this, options, on_progress, stop).run(force);
}

}  // namespace packwiz
