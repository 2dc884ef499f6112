#include "Vornick-core/sharing/share_files.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/export_file.h"
#include "Vornick-core/export/signing_key.h"
#include "Vornick-core/sharing/clone.h"
#include "Vornick-core/sharing/readme.h"
#include "base/http.h"
#include "base/services.h"
#include "base/text.h"
#include "packwiz/format/address.h"

namespace Vornick_core {
namespace {

std::optional<std::string> unless_blank(const std::optional<std::string>& text) {
    return is_set(text) ? text : std::nullopt;
}

std::optional<std::string> account_name(const Launcher& launcher) {
    try {
        const AccountStore store = launcher.accounts.list();
        const Account* account = store.selected ? store.find(*store.selected) : nullptr;
        if (!account && !store.accounts.empty()) account = &store.accounts.front();
        if (account) return unless_blank(account->username);
    } catch (const CoreError&) {}
    return std::nullopt;
}

struct NewsFile {
    std::string body, title;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&NewsFile::body>("body"),
                                                 json::required<&NewsFile::title>("title")};
        return {"NewsFile", fields};
    }
};

packwiz::PackFile text_file(std::string path, std::string text) {
    const std::uint64_t size = text.size();
    return {std::move(path), std::move(text), size};
}

}  // namespace

const PackShare& share_of(const Instance& instance) {
    if (!instance.share) throw ModpackError("this instance is not shared");
    return *instance.share;
}

namespace {

// Without what depends on the published files.
PackwizShare describe(const Launcher& launcher, const Instance& instance) {
    const PackShare& share = share_of(instance);
    const SharePackParams& params = share.params;
    PackwizShare out{.pack_url = share.pack_url,
                     .name = instance.name,
                     .description = unless_blank(params.description),
                     .news_url = unless_blank(params.news_url),
                     .playercount_url = unless_blank(params.playercount_url),
                     .min_memory_mb = params.min_memory_mb,
                     .max_memory_mb = params.max_memory_mb};
    if (is_set(params.author)) out.shared_by = std::string(base::trim(*params.author));
    else out.shared_by = account_name(launcher);
    if (!params.jvm_args.empty()) out.jvm_args = params.jvm_args;
    return out;
}

}  // namespace

PackwizShare describe_share(const Launcher& launcher, const Instance& instance, bool has_icon) {
    PackwizShare out = describe(launcher, instance);
    const PackShare& share = *instance.share;
    if (const auto config = find_export_config(launcher.paths, instance.id, share.config_id)) {
        out.unsup = config->unsup;
        if (config->unsup && config->sign)
            out.signing_key = packwiz::unsup::public_key_text(signing_key(launcher.paths, instance.id),
                                                              packwiz::unsup::sign_format(config->sign_format));
    }
    if (has_icon) out.icon = packwiz::base_url(share.pack_url) + "icon.png";
    return out;
}

PackwizShare describe_published(const Launcher& launcher, const Instance& instance) {
    const fs::path clone = share_clone_folder(launcher.paths, instance.id);
    const auto link = git::read_file(clone, share_of(instance).branch, std::string(share_link_file));
    if (!link) return describe_share(launcher, instance, false);
    PackwizShare out = describe(launcher, instance), published = share_in_link(*link);
    out.unsup = published.unsup;
    out.signing_key = std::move(published.signing_key);
    out.icon = std::move(published.icon);
    return out;
}

std::string install_link(const PackwizShare& share) {
    std::vector<http::Header> fields = {{"pack_url", share.pack_url}};
    const auto add = [&](const char* key, const std::optional<std::string>& value) {
        if (value) fields.emplace_back(key, *value);
    };
    const auto add_number = [&](const char* key, std::optional<std::uint32_t> value) {
        if (value) fields.emplace_back(key, std::to_string(*value));
    };
    add("name", share.name);
    fields.emplace_back("unsup", share.unsup ? "true" : "false");
    add("shared_by", share.shared_by);
    add("signing_key", share.signing_key);
    add("icon", share.icon);
    add("description", share.description);
    add("news_url", share.news_url);
    add("playercount_url", share.playercount_url);
    add_number("min_memory_mb", share.min_memory_mb);
    add_number("max_memory_mb", share.max_memory_mb);
    std::string jvm_args;
    for (const std::string& arg : share.jvm_args.value_or(std::vector<std::string>()))
        jvm_args += (jvm_args.empty() ? "" : " ") + arg;
    if (!jvm_args.empty()) fields.emplace_back("jvm_args", jvm_args);
    const std::string website = base::service("website");
    return (website.empty() ? "vornick://install" : website + "/install") + "?" + http::form(fields);
}

fs::path write_share_file(const Launcher& launcher, const std::string& instance_id) {
    const Instance instance = launcher.instances.get(instance_id);
    return write_export_file(launcher.paths, instance.name, "packwiz",
                             json::to_text(describe_published(launcher, instance), true));
}

std::vector<packwiz::PackFile> files_beside_pack(const Launcher& launcher, const Instance& instance,
                                                 const ExportConfig& config, bool has_icon) {
    const PackwizShare share = describe_share(launcher, instance, has_icon);
    const std::string link = install_link(share);
    const SharedConfigFile shared{config, instance.share->params};
    return {text_file("README.md", share_readme(instance, share, link)),
            text_file(std::string(share_config_file), json::to_text(shared, true)),
            text_file(export_stem(instance.name, "modpack") + ".packwiz", json::to_text(share, true)),
            text_file(std::string(share_link_file), link)};
}

bool is_beside_pack(std::string_view path) {
    return path == "README.md" || path == share_config_file || path == share_link_file ||
           (path.ends_with(".packwiz") && path.find('/') == path.npos);
}

std::optional<packwiz::PackFile> news_file(const SharePackParams& params) {
    if (!params.news || params.news->is_empty()) return std::nullopt;
    return text_file(std::string(news_file_name), json::to_text(NewsFile{params.news->body, params.news->title}, true));
}

}  // namespace Vornick_core
