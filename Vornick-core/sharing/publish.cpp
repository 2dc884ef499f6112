#include "Vornick-core/sharing/publish.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/pack_choice.h"
#include "Vornick-core/sharing/clone.h"
#include "Vornick-core/sharing/git_host.h"
#include "Vornick-core/sharing/relink.h"
#include "Vornick-core/sharing/share_files.h"
#include "Vornick-core/sharing/shared_pack.h"
#include "Vornick-core/sharing/tokens.h"
#include "base/digest.h"
#include "base/text.h"
#include "base/threads.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <set>
#include <utility>

namespace Vornick_core {

json::Fields PublishProgress::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PublishProgress::stage>("stage"),
        json::required<&PublishProgress::file>("file"),
        json::required<&PublishProgress::done_bytes>("done_bytes"),
        json::required<&PublishProgress::total_bytes>("total_bytes"),
    };
    return {"PublishProgress", fields};
}

json::Fields PublishResult::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PublishResult::needs_confirm>("needs_confirm"),
        json::required<&PublishResult::embedded>("embedded"),
        json::required<&PublishResult::personal>("personal"),
        json::required<&PublishResult::new_key>("new_key"),
        json::required<&PublishResult::newer>("newer"),
        json::required<&PublishResult::share>("share"),
        json::required<&PublishResult::left_out>("left_out"),
        json::required<&PublishResult::cancelled>("cancelled"),
        json::required<&PublishResult::unconfirmed>("unconfirmed"),
    };
    return {"PublishResult", fields};
}

namespace {

using Files = std::vector<packwiz::PackFile>;

// Letters and digits, with single signs between them: GitLab takes no others.
std::string repository_name(std::string_view instance_name) {
    std::string name;
    char sign = 0;
    for (const char c : base::ascii_lower(instance_name)) {
        const bool stays = (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
        if (!stays) {
            if (!sign) sign = c == '_' ? '_' : '-';
            continue;
        }
        if (name.size() >= 90) break;
        if (sign && !name.empty()) name += sign;
        sign = 0;
        name += c;
    }
    return name.empty() ? "modpack" : name;
}

// What of a pack tells of its player: each world, the folders of the others, and what they may have left out.
std::vector<std::string> personal_content(const PackContent& content) {
    std::set<std::string> out(content.in_doubt.begin(), content.in_doubt.end());
    for (const packwiz::PackItem& item : content.items) {
        const std::string_view folder = packwiz::top_dir(item.path);
        if (folder == "saves" || folder == "backups")
            out.insert(item.path.substr(0, item.path.find('/', folder.size() + 1)));
        else if (folder == "screenshots" || folder == "logs" || folder == "crash-reports") out.emplace(folder);
    }
    return {out.begin(), out.end()};
}

struct Publisher {
    Launcher& launcher;
    const PublishRequest& request;
    const std::function<void(const PublishProgress&)>& report;
    const std::stop_token& stop;

    Instance instance = launcher.instances.get(request.instance_id);
    const bool is_first = !instance.share;
    const GitHost host = is_first ? request.host : instance.share->host;
    const GitHostApi& api = api_of(host);
    std::string token = {};
    std::string sent = {};  // the signature of the pack that the host was given

    std::string free_name(const std::string& account) const {
        const std::string wanted = repository_name(instance.name);
        std::string name = wanted;
        for (int tries = 0; tries < 21; ++tries) {
            if (!api.reserves(name) && !api.find(token, account, name, stop)) return name;
            name = wanted + "-" + base::hex(base::random_bytes(3));
        }
        throw ModpackError("could not find an available repository name");
    }

    void record_place(const HostedRepository& repository, const std::string& config_id) {
        instance = launcher.instances.change(instance.id, [&](Instance& now) {
            if (!now.share)
                now.share =
                    PackShare{.config_id = config_id, .created_at = base::now(), .incomplete = true, .host = host};
            PackShare& share = *now.share;
            share.repo_owner = repository.owner;
            share.repo_name = repository.name;
            share.repo_url = repository.url;
            share.branch = repository.branch;
            share.pack_url = api.raw_url(repository.owner, repository.name, repository.branch, "pack.toml");
        });
    }

    // The record comes first: whatever ends the launcher before the host has answered, the next publication looks for
    // that very repository.
    void need_repository(const std::string& account, const std::string& config_id) {
        std::optional<HostedRepository> repository;
        if (is_first) {
            const std::string name = free_name(account);
            record_place({.owner = account, .name = name, .url = api.web_url(account, name)}, config_id);
        } else if (instance.share->incomplete) {
            repository = api.find(token, instance.share->repo_owner, instance.share->repo_name, stop);
        } else {
            return;
        }
        try {
            const std::string description = instance.name + " — a modpack shared via Vornick Launcher";
            if (!repository) repository = api.create(token, instance.share->repo_name, description, stop);
        } catch (const HostRefused&) {
            if (is_first) launcher.instances.change(instance.id, [](Instance& now) { now.share.reset(); });
            throw;
        }
        record_place(*repository, config_id);
    }

    SharePackParams params() const {
        const PackShare& share = *instance.share;
        SharePackParams out = share.params;
        const std::string own_news = api.raw_url(share.repo_owner, share.repo_name, share.branch, "news.json");
        if (news_file(out)) out.news_url = own_news;
        else if (out.news_url == own_news) out.news_url.reset();  // there is no such file any more
        return out;
    }

    // What is in the repository counts: an earlier publication may have ended before it was recorded.
    std::string next_version(const git::Clone& clone, const ExportConfig& config) const {
        std::string published = version_in(clone);
        if (published.empty()) published = instance.share->published_version.value_or("");
        return base::trim(published).empty() ? first_pack_version(config) : next_pack_version(published);
    }

    bool undoes_others_work(const git::Clone& clone) const {
        if (clone.file_ids().empty()) return false;
        const bool is_known = version_in(clone) == base::trim(instance.share->published_version.value_or(""));
        return is_known ? instance.behind_share : !clone.is_own();  // an own one may not have been recorded
    }

    // Friends' launchers remember the key of their first installation.
    bool locks_friends_out(const git::Clone& clone, const Instance& published) const {
        const auto link = read_document(clone, share_link_file);
        const auto known = link ? share_in_link(*link).signing_key : std::nullopt;
        return is_set(known) && known != describe_share(launcher, published, false).signing_key;
    }

    PublishResult publish(git::Clone& clone, const PackContent& content, const ExportConfig& config) {
        Instance published = instance;
        published.share->config_id = config.id;
        published.share->params = params();
        if (!request.replace_newer && undoes_others_work(clone)) return {.needs_confirm = true, .newer = true};
        if (!request.replace_key && locks_friends_out(clone, published))
            return {.needs_confirm = true, .new_key = true};
        Digests chosen;
        for (const packwiz::PackItem& item : content.items) {
            const auto* const embedded = std::get_if<packwiz::Embedded>(&item.source);
            chosen.emplace(packwiz::when_on(item.path), embedded ? embedded->sha256 : "");
        }
        ExportConfig versioned = config;
        versioned.version = next_version(clone, config);
        versioned.selection = public_part(content.selection, chosen);
        SharedPack pack =
            shared_pack(launcher, instance, content, config, versioned.version, published.share->params, stop);
        Files files = std::move(pack.files);
        std::ranges::move(files_beside_pack(launcher, published, versioned, content.icon.has_value()),
                          std::back_inserter(files));

        PublishProgress progress{.stage = "writing"};
        for (const packwiz::PackFile& file : files) progress.total_bytes += file.size;
        report(progress);
        std::uint64_t told = 0;
        clone.commit(files, (is_first ? "share " : "update ") + instance.name, [&](std::uint64_t size) {
            progress.done_bytes += size;
            if (progress.done_bytes - told < (1 << 20)) return;
            told = progress.done_bytes;
            report(progress);
        });
        check_unchanged(content, stop);
        progress.done_bytes = progress.total_bytes;
        for (const char* stage : {"commit", "ref"}) {
            base::throw_if_cancelled(stop);
            progress.stage = stage;
            report(progress);
        }
        sent = pack.signature;
        push(clone, published.share->params);

        instance = launcher.instances.change(instance.id, [&](Instance& now) {
            if (!now.share) return;
            PackShare& share = *now.share;
            share.config_id = config.id;
            share.last_published = base::now();
            share.published_version = versioned.version;
            share.published_index_hash = pack.index_hash;
            share.published_signature = pack.signature;
            share.published_params = published.share->params;
            share.incomplete = now.unconfirmed_share = now.behind_share = false;
        });
        remember_published(launcher, instance.id, chosen);
        return {.share = instance.share, .left_out = content.left_out};
    }

    // The record comes first here, too: whatever ends the launcher, the host may have everything by then.
    void push(git::Clone& clone, const SharePackParams& params) {
        const bool was_unconfirmed = instance.unconfirmed_share;
        instance = launcher.instances.change(instance.id, [&](Instance& now) {
            if (!now.share) return;
            now.unconfirmed_share = true;
            if (now.share->params == instance.share->params) now.share->params = params;  // else changed meanwhile
        });
        try {
            clone.push();
        } catch (const git::Unanswered&) { throw; } catch (...) {
            launcher.instances.change(instance.id, [&](Instance& now) { now.unconfirmed_share = was_unconfirmed; });
            throw;
        }
    }

    // The host has everything. It may take longer to publish that than its player, or the connection, has waited.
    PublishResult look_for_it(const PackContent& content) {
        const base::TimeLimit limit(std::chrono::seconds(5));
        try {
            while (!confirm_publication(launcher, instance.id, limit.token()))
                base::sleep(std::chrono::milliseconds(500), limit.token());
        } catch (const base::Cancelled&) {}
        instance = launcher.instances.get(instance.id);
        return {.share = instance.share, .left_out = content.left_out, .unconfirmed = instance.unconfirmed_share};
    }

    bool agreed_on(std::vector<std::string> files) const {
        std::vector<std::string> known = request.agreed_on;
        std::ranges::sort(files);
        std::ranges::sort(known);
        return std::ranges::includes(known, files);
    }

    PublishResult run() {
        if (instance.modpack_locked) throw ModpackError("this modpack is locked — unlock it to share");
        token = need_git_token(launcher, host);
        report({.stage = "start"});
        const std::string account = api.account(token, stop);
        const ExportConfig config = share_config(launcher, instance, request.config_id);
        std::optional<PathSet> shown;
        if (request.shown) shown.emplace(request.shown->begin(), request.shown->end());
        const PackContent content =
            shared_content(launcher, instance, config, Purpose::publish, stop, std::move(shown));
        PublishResult question{
            .needs_confirm = true, .embedded = embedded_content(content), .personal = personal_content(content)};
        if (!agreed_on(question.embedded) || !agreed_on(question.personal)) return question;
        need_repository(account, config.id);
        for (int tries = 1;; ++tries) {
            try {
                PublishResult result;
                with_share_clone(launcher, instance, token, stop,
                                 [&](git::Clone& clone) { result = publish(clone, content, config); });
                return result;
            } catch (const git::BranchMoved&) {
                if (tries == 5) throw;
                base::sleep(std::chrono::milliseconds(100 << tries), stop);  // the host may still take in the other one
            } catch (const git::Unanswered&) {
                const PublishResult found = look_for_it(content);
                if (found.unconfirmed || share_of(instance).published_signature == sent) return found;
                // An earlier one has come first: the host has refused this one.
                if (tries == 5) throw;
            }
        }
    }
};

}  // namespace

PublishResult publish_pack(Launcher& launcher, const PublishRequest& request,
                           const std::function<void(const PublishProgress&)>& report, const std::stop_token& stop) {
    try {
        return Publisher{launcher, request, report, stop}.run();
    } catch (const base::Cancelled&) {
        return {.share = launcher.instances.get(request.instance_id).share, .cancelled = true};
    }
}

void disconnect_share(Launcher& launcher, const std::string& instance_id) {
    const fs::path clone = share_clone_folder(launcher.paths, instance_id);
    const base::Turn turn(clone.string(), {});
    std::optional<PackShare> share;
    launcher.instances.change(instance_id, [&](Instance& instance) {
        share = std::exchange(instance.share, {});
        instance.behind_share = instance.unconfirmed_share = false;
    });
    std::error_code ignored;
    fs::remove_all(clone, ignored);
    if (share && share->config_id == first_share_config)  // not one that the player made for exports
        forget_export_config(launcher, instance_id, share->config_id);
}

}  // namespace Vornick_core
