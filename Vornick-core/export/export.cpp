/*
 * Makes an instance into one archive file and reports progress on the way. The content is gathered
 * first, then turned into a list of files in the requested format, and only then streamed into a
 * new file, which is committed after a last check that the instance has not changed. One progress
 * record is filled along these steps, so its lists and its total are complete before the first
 * bytes are counted. Saved configurations are turned into the same kind of request that a direct
 * export uses.
 */
#include "Vornick-core/export/export.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/archive_files.h"
#include "Vornick-core/export/export_file.h"
#include "Vornick-core/export/pack_choice.h"
#include "base/text.h"

#include <utility>

namespace Vornick_core {
namespace {

// Only the packwiz branch looks at the signing; for the other two formats it has no effect.
// Without flavours, packwiz gets an empty unsup part and the signing is unused as well.
std::vector<packwiz::PackFile> files_of(const Launcher& launcher, const PackRequest& request,
                                        const PackContent& content, const std::optional<Signing>& signing) {
    if (request.format == ExportFormat::modrinth) return modrinth_files(content);
    if (request.format == ExportFormat::curseforge) return curseforge_files(content);
    if (!request.unsup) return packwiz_files(content, {});
    return packwiz_files(content, unsup_export(launcher.paths, request.instance_id, request.selection,
                                               signing.has_value(), signing ? signing->format : ""));
}

}  // namespace

ExportFormat parse_export_format(std::string_view text) {
    const std::string name = base::ascii_lower(base::trim(text));
    if (name == "packwiz") return ExportFormat::packwiz;
    if (name == "modrinth" || name == "mrpack") return ExportFormat::modrinth;
    if (name == "curseforge" || name == "cf") return ExportFormat::curseforge;
    // The message quotes the text as it was given, not the trimmed and lowered name that was
    // compared.
    throw ModpackError("unknown export format '" + std::string(text) + "'");
}

json::Fields ExportProgress::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ExportProgress::instance_id>("instance_id"),
        json::required<&ExportProgress::done_bytes>("done_bytes"),
        json::required<&ExportProgress::total_bytes>("total_bytes"),
        json::required<&ExportProgress::not_optional>("not_optional"),
        json::required<&ExportProgress::left_out>("left_out"),
        json::required<&ExportProgress::in_doubt>("in_doubt"),
    };
    return {"ExportProgress", fields};
}

fs::path export_pack(const Launcher& launcher, PackRequest request, const std::optional<Signing>& signing,
                     const std::function<void(const ExportProgress&)>& on_progress, const std::stop_token& stop) {
    // Flavours exist only in packwiz packs. The flag is cleared in this function's own copy before
    // pack_content() and files_of() see it, so that both work from the same answer.
    request.unsup = request.unsup && request.format == ExportFormat::packwiz;
    ExportProgress progress{request.instance_id};
    // A first report, with zero bytes and empty lists, comes before the gathering. Listeners that
    // want the lists have to take them from the later reports.
    on_progress(progress);
    const PackContent content = pack_content(launcher, request, stop);
    // An embedded file lies in the archive itself, with no download that a player could decline,
    // so the choice is lost and the name is reported.
    for (const packwiz::PackItem& item : content.items)
        if (item.option && item.is_embedded()) progress.not_optional.push_back(item.name);
    progress.left_out = content.left_out;
    progress.in_doubt = content.in_doubt;
    const std::vector<packwiz::PackFile> files = files_of(launcher, request, content, signing);
    // The total has to stand before writing starts, since each report sets the bytes done against
    // it.
    for (const packwiz::PackFile& file : files) progress.total_bytes += file.size;

    return with_io_errors([&] {
        const bool is_mrpack = request.format == ExportFormat::modrinth;
        base::NewFile archive = new_export(launcher.paths, content.meta.name, is_mrpack ? "mrpack" : "zip");
        with_modpack_errors([&] {
            packwiz::write_zip(
                files, [&](std::string_view bytes) { archive.write(bytes); }, stop,
                [&](std::uint64_t size) {
                    progress.done_bytes += size;
                    on_progress(progress);
                });
        });
        // The content was gathered before its files were read, so the check comes after the last
        // byte and before the commit. If it throws, the archive is never committed.
        check_unchanged(content, stop);
        return archive.commit();
    });
}

ConfiguredExport configured_export(const Launcher& launcher, const std::string& instance_id,
                                   const std::string& config_id) {
    std::optional<ExportConfig> config = find_export_config(launcher.paths, instance_id, config_id);
    if (config) {
        offered_files(launcher, instance_id);  // which tells the setup what its files are called by now
        // Read again because the call above may have changed the saved paths; the first copy would
        // be out of date. The test below covers both reads, also when the configuration has gone
        // in between.
        config = find_export_config(launcher.paths, instance_id, config_id);
    }
    if (!config) throw ModpackError("export config '" + config_id + "' not found");
    // The game version and the loader stay empty here, which complete_meta() takes to mean those
    // of the instance.
    return {{.instance_id = instance_id,
             .format = config->format,
             .selection = std::move(config->selection),
             .meta = ExportMeta{.name = config->pack_name, .author = config->author, .version = config->version},
             .unsup = config->unsup},
            config->sign ? std::optional(Signing{config->sign_format}) : std::nullopt};
}

}  // namespace Vornick_core
