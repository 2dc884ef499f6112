/*
 * Makes instances of packwiz packs and later changes their address, flavours and feeds.
 * create_packwiz_instance fetches the pack, checks that its loader starts, and fills an Instance
 * from the request, then from the file that the author shared beside the pack. fill_from_share
 * touches only what is still unset, so the earlier source wins. The instance is added to the
 * launcher once it is filled; the later changes go through InstanceManager::change.
 */
#include "Vornick-core/packs/packwiz/instance.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/export_config.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/text.h"
#include "packwiz/format/address.h"
#include "packwiz/unsup/signing.h"

#include <algorithm>

namespace Vornick_core {
namespace {

using Text = std::optional<std::string>;

// fill_from_share takes only an empty optional for an open setting, so a blank text left as it is
// would keep the author's value out.
Text unless_blank(const Text& text) { return is_set(text) ? text : std::nullopt; }

void apply(const PackInstallMeta& meta, Instance& instance) {
    instance.icon = image_of_link(meta.icon);
    instance.banner = image_of_link(meta.banner);
    instance.notes = unless_blank(meta.description);
    instance.news_url = unless_blank(meta.news_url);
    instance.playercount_url = unless_blank(meta.playercount_url);
    instance.min_memory_mb = meta.min_memory_mb;
    instance.max_memory_mb = meta.max_memory_mb;
    instance.extra_jvm_args = meta.jvm_args.value_or(std::vector<std::string>());
    // Trimming serves the test alone; the words that stay keep their own blanks.
    std::erase_if(instance.extra_jvm_args, [](const std::string& word) { return base::trim(word).empty(); });
    instance.shared_by = unless_blank(meta.shared_by);
}

// What lies beside a shared pack.
std::optional<SharedConfigFile> shared_config(const packwiz::Installer& installer, const std::string& url,
                                              const std::stop_token& stop) {
    // A pack unpacked from an archive has a local address, and nothing is looked up for it.
    if (!url.starts_with("http")) return std::nullopt;
    try {
        // The file is a sibling of pack.toml: ".../pack/pack.toml" leads to
        // ".../pack/Vornick.share.json".
        const std::string text = installer.get(packwiz::base_url(url) + "Vornick.share.json", stop);
        return json::from_text<SharedConfigFile>(text);
    } catch (const packwiz::Error&) {
    } catch (const json::Error&) {}
    return std::nullopt;  // most packs have none
}

void keep_export_config(const Paths& paths, const std::string& instance_id, ExportConfig config) {
    config.id.clear();
    config.created_at = 0;
    try {
        store_export_config(paths, instance_id, std::move(config));
    } catch (const CoreError&) {}  // a convenience for those who export the pack again
}

bool brings_libraries(const packwiz::Installer& installer, const std::string& url, const packwiz::model::Pack& pack,
                      const std::stop_token& stop) {
    return with_modpack_errors([&] {
        const std::string index = installer.get(packwiz::join_url(packwiz::base_url(url), pack.index.file), stop);
        // One file is enough: "lib/asm-all-4.1.jar" counts, "mods/lamps.zip" does not.
        return std::ranges::any_of(packwiz::model::read_index(index).files,
                                   [](const auto& entry) { return packwiz::top_dir(entry.file) == "lib"; });
    });
}

}  // namespace

void fill_from_share(Instance& instance, const SharePackParams& params) {
    // Answers whether the setting was open, even if the value is empty as well. The callers below
    // use that to leave the switches of existing feeds alone.
    const auto fill = [](auto& setting, const auto& value) {
        const bool was_open = !setting;
        if (was_open) setting = value;
        return was_open;
    };
    fill(instance.notes, unless_blank(params.description));
    // An instance with a news address of its own keeps show_news as it is, so news that the player
    // has hidden stay hidden.
    if (fill(instance.news_url, unless_blank(params.news_url))) instance.show_news = instance.news_url.has_value();
    if (fill(instance.playercount_url, unless_blank(params.playercount_url)))
        instance.show_playercount = instance.playercount_url.has_value();
    fill(instance.min_memory_mb, params.min_memory_mb);
    fill(instance.max_memory_mb, params.max_memory_mb);
    // Arguments are taken over as a whole or not at all; the two lists are never mixed.
    if (!instance.extra_jvm_args.empty()) return;
    instance.extra_jvm_args = params.jvm_args;
    std::erase_if(instance.extra_jvm_args, [](const std::string& word) { return base::trim(word).empty(); });
}

std::vector<std::string> suggested_jvm_args(const packwiz::Installer& installer, const std::string& url,
                                            const std::stop_token& stop) {
    // An empty instance has every setting open, so it receives all the author's arguments, with
    // the blank ones removed by the same code as elsewhere.
    Instance instance;
    if (const auto shared = shared_config(installer, url, stop)) fill_from_share(instance, shared->params);
    return instance.extra_jvm_args;
}

void follow_feeds(Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    const auto* pack = std::get_if<PackwizPack>(&instance.pack);
    // With just one of the two feeds missing, the file is still worth fetching.
    if (!pack || instance.featured || instance.share || (instance.news_url && instance.playercount_url)) return;
    const auto shared = shared_config(launcher.pack_installer(), pack->url, stop);
    if (!shared) return;
    // Nothing but the feeds is copied, so notes, memory and Java arguments of the author cannot
    // slip into an existing instance this way.
    const SharePackParams feeds{.news_url = shared->params.news_url, .playercount_url = shared->params.playercount_url};
    if (!is_set(feeds.news_url) && !is_set(feeds.playercount_url)) return;
    // The copy above may be out of date after the download. Filling the current state leaves alone
    // a feed that was set meanwhile.
    launcher.instances.change(instance_id, [&](Instance& now) { fill_from_share(now, feeds); });
}

Instance create_packwiz_instance(Launcher& launcher, const NewPackwizInstance& wanted, const std::stop_token& stop) {
    const Text public_key = unless_blank(wanted.public_key);
    const packwiz::Installer installer = launcher.pack_installer();
    const packwiz::model::Pack pack = with_modpack_errors([&] {
        // The key is built only for the error that its constructor throws, and this happens before
        // the pack is fetched.
        if (wanted.unsup && public_key) packwiz::unsup::PublicKey{*public_key};  // a mistyped one would forbid all
        return installer.fetch_pack(wanted.url, stop);
    });

    // Comes before the instance is added, so a refusal leaves none behind. The index is fetched
    // only if the check calls the function.
    check_loader_starts(pack.versions, [&] { return brings_libraries(installer, wanted.url, pack, stop); });

    Instance instance;
    instance.name = base::trim(wanted.name).empty() ? pack.name : wanted.name;
    instance.minecraft_version = minecraft_of(pack.versions);
    std::tie(instance.loader, instance.loader_version) = loader_from_pack(pack.versions);
    instance.pack = PackwizPack{wanted.url, wanted.unsup};
    instance.optional_mods = wanted.optional;
    instance.unsup_flavors = wanted.flavors;
    instance.unsup_public_key = public_key;
    instance.pinned_settings = {"open_settings"};
    instance.created_at = base::now();
    // Goes before the author's values, which fill the gaps: a minimum of 512 MB from here stays,
    // whatever the shared file says.
    apply(wanted.meta, instance);
    const std::optional<SharedConfigFile> shared = shared_config(installer, wanted.url, stop);
    if (shared) {
        SharePackParams params = shared->params;
        params.jvm_args.clear();  // only those that the player has seen
        fill_from_share(instance, params);
    }
    // Set again for both sources, as apply writes the addresses without the switches.
    instance.show_news = instance.news_url.has_value();
    instance.show_playercount = instance.playercount_url.has_value();
    // The pack's own icon comes last, after the one in the request.
    if (!instance.icon) instance.icon = installer.find_pack_icon(wanted.url, stop);

    // The stored instance is taken back because the steps below need its id.
    instance = launcher.instances.add(std::move(instance));
    if (shared) keep_export_config(launcher.paths, instance.id, shared->config);
    // Only a local address gives a folder. For an unpacked archive the icon can then be taken from
    // the file beside pack.toml.
    const auto folder = packwiz::local_path(packwiz::base_url(wanted.url));
    if (instance.icon || !folder || !fs::exists(*folder / "icon.png")) return instance;
    try {
        return launcher.instances.set_icon(instance.id, *folder / "icon.png");
    } catch (const CoreError&) { return instance; }  // it has no icon, then
}

namespace {

// The reference points into instance.pack and is valid only until another value is put there.
PackwizPack& packwiz_of(Instance& instance) {
    if (auto* pack = std::get_if<PackwizPack>(&instance.pack)) return *pack;
    throw ModpackError("instance is not a packwiz pack");
}

}  // namespace

Instance switch_packwiz_pack(Launcher& launcher, const std::string& id, const std::string& url,
                             const std::stop_token& stop) {
    // All downloads are done before change is called, so a failed one leaves the instance as it
    // was.
    const packwiz::Installer installer = launcher.pack_installer();
    const packwiz::model::Pack pack = with_modpack_errors([&] { return installer.fetch_pack(url, stop); });
    const Text icon = installer.find_pack_icon(url, stop);
    // Once there is a manifest, files of the old version are installed. Version and loader then
    // stay as they are until the new files come.
    const bool has_content = fs::exists(launcher.paths.modpack_manifest(id));
    return launcher.instances.change(id, [&](Instance& instance) {
        // Throws for an instance of another kind before anything in it has been touched.
        packwiz_of(instance).url = url;
        if (!has_content) {
            instance.minecraft_version = minecraft_of(pack.versions);
            std::tie(instance.loader, instance.loader_version) = loader_from_pack(pack.versions);
        }
        // A new address without an icon does not take away the old one.
        if (icon) instance.icon = icon;
    });
}

Instance set_packwiz_flavors(Launcher& launcher, const std::string& id, const std::vector<std::string>& flavors) {
    return launcher.instances.change(id, [&](Instance& instance) {
        // Choosing flavours also turns this on for a pack that was added without it.
        packwiz_of(instance).unsup = true;
        instance.unsup_flavors = flavors;
    });
}

}  // namespace Vornick_core
