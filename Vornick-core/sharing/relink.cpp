#include "Vornick-core/sharing/relink.h"

#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/players_pack.h"
#include "Vornick-core/error.h"
#include "Vornick-core/export/icon.h"
#include "Vornick-core/export/pack_choice.h"
#include "Vornick-core/export/signing_key.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/sharing/clone.h"
#include "Vornick-core/sharing/git_host.h"
#include "Vornick-core/sharing/share_files.h"
#include "Vornick-core/sharing/share_state.h"
#include "Vornick-core/sharing/shared_pack.h"
#include "Vornick-core/sharing/tokens.h"
#include "base/image_type.h"
#include "base/names.h"
#include "base/threads.h"
#include "base/trash.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/content_folder.h"
#include "packwiz/sync/pack_files.h"

#include <set>
#include <utility>

namespace Vornick_core {
namespace {

const GitHostApi& host_of(const std::string& address) {
    for (const GitHostApi* api : {&github(), &gitlab()})
        if (api->owns(address)) return *api;
    throw ModpackError("unsupported git host (expected GitHub or GitLab)");
}

SharedConfigFile read_share_config(const git::Clone& clone) {
    const auto text = read_document(clone, share_config_file);
    if (!text) throw ModpackError("this repository wasn't shared from Vornick (no share config found)");
    try {
        return json::from_text<SharedConfigFile>(*text);
    } catch (const json::Error& error) { throw SerializationError("share config", error.what()); }
}

struct PublishedPack {
    ExportConfig config;  // the choice that it was made by
    Digests files;
};

Digests installed_files(const git::Clone& clone, const Digests& all) {
    Digests out;
    for (const auto& [path, digest] : all) {
        if (!path.ends_with(".pw.toml")) {
            out.emplace(packwiz::when_on(path), digest);
            continue;
        }
        try {
            const auto file = packwiz::model::read_metafile(read_document(clone, path).value_or(""), path);
            out[packwiz::sibling_path(path, file.filename)] = "";
        } catch (const packwiz::Error&) {}  // whoever installs it will say so
    }
    return out;
}

// What the repository holds counts as published, whatever the instance has.
PublishedPack take_published_state(const git::Clone& clone, PackShare& share) {
    SharedConfigFile shared = read_share_config(clone);
    share.params = std::move(shared.params);
    const std::string version = version_in(clone);
    if (version.empty()) return {std::move(shared.config), {}};
    Digests digests;
    for (const auto& [path, id] : clone.file_ids())
        clone.read(path,
                   [&](std::string_view bytes) { digests[path] = base::hex_digest(base::DigestKind::sha256, bytes); });
    share.last_published = base::now();
    share.published_version = version;
    share.published_index_hash = digests["index.toml"];
    share.published_signature = pack_signature(digests, share.params);
    share.published_params = share.params;
    share.incomplete = false;
    return {std::move(shared.config), installed_files(clone, digests)};
}

void write_files(const git::Clone& clone, const fs::path& folder) {
    with_io_errors([&] {
        for (const auto& [path, id] : clone.file_ids()) {
            const fs::path file = base::below(folder, path);
            base::create_folders(file.parent_path());
            base::PendingFile out(file);
            clone.read(path, [&](std::string_view bytes) { out.write(bytes); });
            out.commit(base::Flush::no);
        }
    });
}

// Without it, the next publication would take the pack's icon from everybody.
void take_icon(Launcher& launcher, const std::string& instance_id, const std::optional<std::string>& icon) {
    if (!icon || base::image_type(*icon).empty()) return;
    const base::StagingFolder folder(launcher.paths.instance_dir(instance_id) / "shared-icon");
    const fs::path image = folder.path() / "icon.png";
    with_io_errors([&] { base::replace_file(image, *icon); });
    launcher.instances.set_icon(instance_id, image);
}

// What differs here, the next publication would undo in the shared copy. The player may have chosen their own icon.
void replace_icon(Launcher& launcher, const Instance& instance, const std::optional<std::string>& icon,
                  const std::stop_token& stop) {
    if (icon && base::image_type(*icon).empty()) return;
    std::optional<std::string> own;
    try {
        own = pack_icon(launcher, instance, stop);
    } catch (const PackUnreachable&) {}  // nor could it be published
    if (own == icon) return;
    if (own && instance.icon->starts_with('/')) base::move_to_trash(*instance.icon);
    if (icon) take_icon(launcher, instance.id, icon);
    else launcher.instances.change(instance.id, [](Instance& now) { now.icon.reset(); });
}

// Else a jar that was switched since it was published would be there twice. `published`: a folder with all parts.
void switch_as_published(const fs::path& game_folder, const fs::path& published, const std::set<std::string>& parts) {
    const packwiz::ContentFolder content(game_folder);
    for (const std::string& part : parts) {
        const std::string path(packwiz::when_on(part));
        const bool is_off = path != part;
        const std::string other = is_off ? path : packwiz::when_off(path);
        if (!packwiz::content_at(path) || parts.contains(other) || content.has_file(part) || !content.has_file(other) ||
            base::read_file(content.plain(other)) != base::read_file(published / part))
            continue;
        if (is_off) content.switch_off(path);
        else content.switch_on(path);
    }
}

// Whether publishing would undo what the repository holds.
bool differs(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    try {
        return has_unpublished_changes(launcher, instance_id, stop);
    } catch (const CoreError&) { return true; }  // nobody knows
}

}  // namespace

PackShare relink_share(Launcher& launcher, const std::string& instance_id, const std::string& address,
                       const std::stop_token& stop) {
    Instance instance = launcher.instances.get(instance_id);
    if (instance.modpack_locked) throw ModpackError("this modpack is locked — unlock it to share");
    const GitHostApi& api = host_of(address);
    PackShare share{.created_at = base::now(), .host = &api == &gitlab() ? GitHost::gitlab : GitHost::github};
    const std::string token = need_git_token(launcher, share.host), label(api.label());
    const auto place = api.parse(address);
    if (!place) throw ModpackError("not a valid " + label + " repository URL");
    const auto found = api.find(token, place->first, place->second, stop);
    if (!found) throw HostRefused(label + " 404 Not Found: " + api.web_url(place->first, place->second));
    share.repo_owner = found->owner;
    share.repo_name = found->name;
    share.repo_url = api.web_url(found->owner, found->name);
    share.branch = found->branch;
    share.pack_url = api.raw_url(found->owner, found->name, found->branch, "pack.toml");

    instance.share = share;
    PublishedPack pack;
    std::optional<std::string> signing_key, icon;
    with_share_clone(launcher, instance, token, stop, [&](git::Clone& clone) {
        pack = take_published_state(clone, share);
        icon = clone.read("icon.png");
        if (const auto link = read_document(clone, share_link_file)) signing_key = share_in_link(*link).signing_key;
    });
    if (signing_key) find_signing_key(launcher.paths, instance_id, *signing_key);  // else publishing asks
    enable_all_content(launcher, instance_id);
    pack.config.selection = take_over(launcher, instance_id, std::move(pack.config.selection), pack.files);
    share.config_id = pack.config.id = first_share_config;
    take_over_config(launcher, instance, std::move(pack.config));
    if (!has_picture(instance)) take_icon(launcher, instance_id, icon);
    launcher.instances.change(instance_id, [&](Instance& now) {
        SharePackParams params = share.params;
        params.jvm_args.clear();  // only those that the player has seen
        fill_from_share(now, params);
        now.share = share;
        now.behind_share = true;
        now.unconfirmed_share = false;
    });
    if (!differs(launcher, instance_id, stop))
        launcher.instances.change(instance_id, [](Instance& now) { now.behind_share = false; });
    return share;
}

bool confirm_publication(Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    if (!instance.share || !instance.unconfirmed_share) return true;
    PackShare share = *instance.share;
    std::optional<PublishedPack> pack;
    const base::TimeLimit limit(std::chrono::seconds(5), stop);  // the next publication waits for this look
    try {
        with_share_clone(launcher, instance, git_token(launcher, share.host).value_or(""), limit.token(),
                         [&](git::Clone& clone) {
                             if (clone.is_own() && version_in(clone) != share.published_version.value_or(""))
                                 pack = take_published_state(clone, share);
                         });
    } catch (const CoreError&) {
    } catch (const base::Cancelled&) { base::throw_if_cancelled(stop); }
    if (!pack) return false;
    share.params = instance.share->params;
    share.config_id = pack->config.id;
    remember_published(launcher, instance_id, pack->files);
    launcher.instances.change(instance_id, [&](Instance& now) {
        if (now.share != instance.share) return;
        now.share = share;
        now.behind_share = now.unconfirmed_share = false;
    });
    return true;
}

void sync_from_shared(Launcher& launcher, const std::string& instance_id, const OnProgress& on_progress,
                      const std::stop_token& stop, bool goes_on) {
    const Instance instance = launcher.instances.get(instance_id);
    const PackShare share = share_of(instance);
    on_progress({instance_id, LaunchStage::checking_updates, "Fetching the shared copy"});

    // Straight from the repository: for some minutes after a publication its host's web server has the files of before.
    const base::StagingFolder files(launcher.paths.instance_dir(instance_id) / "shared-files");
    PackShare published = share;
    PublishedPack pack;
    std::optional<std::string> icon;
    std::set<std::string> all_parts;
    with_share_clone(launcher, instance, git_token(launcher, share.host).value_or(""), stop, [&](git::Clone& clone) {
        pack = take_published_state(clone, published);
        icon = clone.read("icon.png");
        write_files(clone, files.path());
        for (const auto& [path, id] : clone.file_ids()) all_parts.insert(path);
    });
    pack.config.selection = take_over(launcher, instance_id, std::move(pack.config.selection), pack.files);
    pack.config.id = share.config_id;
    take_over_config(launcher, instance, pack.config);
    Instance follower = instance;
    follower.pack = PackwizPack{packwiz::local_url(files.path() / "pack.toml"), pack.config.unsup};
    follower.unsup_public_key.reset();  // the player's own account vouches for it
    bool has_all = false;
    const auto install = [&] {
        with_modpack_errors([&] {
            packwiz::SyncOptions options = sync_options(launcher, follower);
            options.shared_copy = true;
            options.goes_on = goes_on;
            options.replace_preserved = true;  // what was published counts
            // Its author needs all of it: the next publication would take away what is not here.
            options.side = packwiz::SyncSide::all;
            options.optional.metafiles = all_parts;
            options.on_installed = follow_installed(launcher, instance_id);
            const packwiz::Synchronised now =
                launcher.pack_installer().sync(options, true, as_launch_progress(instance_id, on_progress), stop);
            has_all = now.manifest.failed.empty();
        });
        restore_pack_content(launcher, instance_id);
    };
    with_io_errors(
        [&] { switch_as_published(launcher.paths.instance_game_dir(instance_id), files.path(), all_parts); });
    if (follows_pack(launcher, instance)) install();
    else install_as_players(launcher, instance_id, install);
    replace_icon(launcher, instance, icon, stop);
    remember_synchronised(launcher, instance_id, pack.files);
    // While its files came, they may have been taken for private ones that had left their places.
    take_over_config(launcher, instance, std::move(pack.config));
    launcher.instances.change(instance_id, [&](Instance& now) {
        if (now.share != share) return;
        now.share = published;
        now.unconfirmed_share = false;
        now.behind_share = !has_all;  // publishing would take from friends what could not be had
    });
}

}  // namespace Vornick_core
