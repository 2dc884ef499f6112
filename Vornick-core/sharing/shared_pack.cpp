/*
 * Turns an instance and its stored export configuration into the pack that it shares, and sums
 * that pack up in one hash. A configuration from share_config() or published_config() goes into
 * shared_content(), which collects what belongs to the pack; shared_pack() then makes the files
 * from that content and hashes them. Configurations are stored by instance id and configuration
 * id, and their names are brought in line with the instance when they are read. The version
 * functions at the end store nothing.
 */
#include "Vornick-core/sharing/shared_pack.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/file_digest.h"
#include "Vornick-core/export/icon.h"
#include "Vornick-core/export/pack_choice.h"
#include "Vornick-core/sharing/clone.h"
#include "Vornick-core/sharing/share_files.h"
#include "base/number.h"
#include "base/text.h"

#include <algorithm>
#include <array>

namespace Vornick_core {

namespace {

// The instance may have been renamed since.
ExportConfig with_present_name(const Instance& instance, ExportConfig config) {
    // The name counts as made by the launcher while it is still what shared_setup_name() gives for
    // the pack's name. Then both names move to the instance's; otherwise neither does.
    if (config.name != shared_setup_name(config.pack_name))
        return config;  // the player gave the pack a name of its own
    config.name = shared_setup_name(instance.name);
    config.pack_name = instance.name;
    return config;
}

}  // namespace

std::optional<ExportConfig> published_config(const Launcher& launcher, const Instance& instance) {
    auto config = find_export_config(launcher.paths, instance.id, shared_setup(instance));
    return config ? std::optional(with_present_name(instance, *std::move(config))) : std::nullopt;
}

ExportConfig share_config(const Launcher& launcher, const Instance& instance, const std::string& config_id) {
    const std::string own = shared_setup(instance);
    // A blank id stands for the share's own setup. One that is not blank is looked up untrimmed.
    const std::string id = base::trim(config_id).empty() ? own : config_id;
    if (const auto known = find_export_config(launcher.paths, instance.id, id)) {
        ExportConfig config = with_present_name(instance, *known);
        // Stored again only when the names have changed, so that merely asking for a configuration
        // writes nothing.
        return config == *known ? config : store_export_config(launcher.paths, instance.id, std::move(config));
    }
    if (id != own) throw ModpackError("share config not found");
    ExportConfig first = first_setup(launcher, instance.id, id);
    first.selection = offered_files(launcher, instance.id, first.selection).changed(first.selection, {}, {});
    return store_export_config(launcher.paths, instance.id, std::move(first));
}

void take_over_config(const Launcher& launcher, const Instance& instance, ExportConfig config) {
    // Read ahead of the store below, which writes under the same id and would hide the name used
    // here so far.
    const auto before = find_export_config(launcher.paths, instance.id, config.id);
    config.name = before && before->pack_name == config.pack_name ? before->name : shared_setup_name(instance.name);
    store_export_config(launcher.paths, instance.id, std::move(config));
}

PackContent shared_content(const Launcher& launcher, const Instance& instance, const ExportConfig& config,
                           Purpose purpose, const std::stop_token& stop, std::optional<PathSet> shown) {
    PackRequest request{.instance_id = instance.id,
                        .selection = config.selection,
                        .meta = ExportMeta{.name = config.pack_name, .author = config.author},
                        .unsup = config.unsup,
                        .with_doubts = purpose == Purpose::publish,
                        .shown = std::move(shown)};
    // A look at the instance waits for no image: the published one counts until there is another.
    if (purpose == Purpose::compare && !has_icon_at_hand(launcher, instance))
        request.icon =
            git::read_file(share_clone_folder(launcher.paths, instance.id), share_of(instance).branch, "icon.png");
    PackContent out = pack_content(launcher, request, stop);
    // The names are kept also while the pack has no news or icon: whoever takes it over reads these files as such.
    out.leave_out(
        [](const std::string& path) { return is_beside_pack(path) || path == news_file_name || path == "icon.png"; });
    return out;
}

namespace {

std::string digest_of(const packwiz::PackFile& file, const std::stop_token& stop) {
    if (const auto* text = std::get_if<std::string>(&file.content))
        return base::hex_digest(base::DigestKind::sha256, *text);
    return with_io_errors(
        [&] { return known_digest(base::DigestKind::sha256, std::get<fs::path>(file.content), stop); });
}

}  // namespace

SharedPack shared_pack(const Launcher& launcher, const Instance& instance, PackContent content,
                       const ExportConfig& config, const std::string& version, const SharePackParams& params,
                       const std::stop_token& stop) {
    // Version and author go in first, since packwiz_files() makes the files from this content.
    content.meta.version = version;
    if (is_set(params.author)) content.meta.author = base::trim(*params.author);
    SharedPack out;
    std::optional<packwiz::UnsupExport> unsup;
    if (config.unsup)
        unsup = unsup_export(launcher.paths, instance.id, config.selection, config.sign, config.sign_format);
    out.files = with_modpack_errors([&] { return packwiz_files(content, unsup); });
    // Added before the digests are taken, so that the news gets one as well.
    if (auto news = news_file(params)) out.files.push_back(*std::move(news));
    std::map<std::string, std::string> digests;
    // The map sorts by path, so the order of out.files has no influence on the signature.
    for (const packwiz::PackFile& file : out.files) digests[file.path] = digest_of(file, stop);
    out.index_hash = digests["index.toml"];
    out.signature = pack_signature(digests, params);
    return out;
}

std::string pack_signature(const std::map<std::string, std::string>& digests, const SharePackParams& params) {
    base::Digest out(base::DigestKind::sha256);
    // The zero byte and the line break part the path from the digest and one entry from the next,
    // so that characters moved from one to the other give another hash.
    for (const auto& [path, digest] : digests)
        if (!is_beside_pack(path)) out.add(path + '\0' + digest + '\n');
    // The length is given because the text starts with a zero byte, where a view made without it
    // would already end. One, six and one characters make 8.
    out.add(std::string_view("\0params\0", 8));
    out.add(json::to_text(params));
    return out.hex();
}

std::string next_pack_version(std::string_view version) {
    version = base::trim(version);
    std::array<std::uint64_t, 3> numbers = {};
    for (std::uint64_t& number : numbers) {
        const std::size_t end = std::min(version.find('.'), version.size());
        const auto read = base::whole_number<std::uint64_t>(version.substr(0, end));
        if (!read) return "1.0.1";
        number = *read;
        version.remove_prefix(std::min(end + 1, version.size()));
    }
    return std::to_string(numbers[0]) + "." + std::to_string(numbers[1]) + "." + std::to_string(numbers[2] + 1);
}

std::string first_pack_version(const ExportConfig& config) {
    return base::trim(config.version).empty() ? "1.0.0" : config.version;
}

}  // namespace Vornick_core
