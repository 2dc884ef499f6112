// What a pack made of an instance consists of: one list of files, from which the writers of all formats work.
//
//     const PackContent content = pack_content(launcher, {.instance_id = id, .selection = config.selection, ...});
//     for (const packwiz::PackFile& file : packwiz_files(content, {})) ...  // to be zipped or published
//     check_unchanged(content);  // once they are where they belong
//
// The same instance gives the same files, whatever the network does.
#pragma once

#include "Vornick-core/export/export_config.h"
#include "Vornick-core/export/export_meta.h"
#include "Vornick-core/export/file_tree.h"
#include "Vornick-core/launcher.h"
#include "packwiz/writer.h"

#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct PackRequest {
    std::string instance_id;
    ExportFormat format = ExportFormat::packwiz;  // says which providers the pack can refer to
    ExportSelection selection;
    std::optional<ExportMeta> meta = {};                  // what is missing or empty is the instance's own
    bool unsup = false;                                   // with flavours
    std::optional<std::optional<std::string>> icon = {};  // an image or none, in place of the instance's
    bool with_doubts = false;           // also with what may be private, for the player to be asked about it
    std::optional<PathSet> shown = {};  // what the player saw ticked: all else is in doubt, such as what came since
};

struct PackContent {
    ExportMeta meta;                       // complete: only vanilla has no loader version
    std::vector<packwiz::PackItem> items;  // by path, each of them once
    std::optional<std::string> icon;       // an image
    // Chosen files whose names the pack needs for files of its own.
    std::vector<std::string> left_out = {};
    std::vector<std::string> in_doubt = {};  // see PackPart
    ExportSelection selection = {};          // by the present names of its files

    void leave_out(const std::function<bool(const std::string& path)>& is_needed);
};

// Files are references when they are exactly what their provider has, and embedded when it does not know them. Throws
// CoreError, which names the file in question, and base::Cancelled. A second call asks no provider and reads no file
// again that has stayed as it was.
PackContent pack_content(const Launcher&, const PackRequest&, const std::stop_token& = {});

// Mods, resource packs and shader packs that the pack carries itself, by name: their authors may not want that.
std::vector<std::string> embedded_content(const PackContent&);

// Throws ModpackError when an embedded file has changed since: what was made of the list has wrong digests then.
void check_unchanged(const PackContent&, const std::stop_token& = {});

// The files of a packwiz pack. `unsup` as unsup_export() has it, or nothing.
std::vector<packwiz::PackFile> packwiz_files(const PackContent&, const std::optional<packwiz::UnsupExport>& unsup);

// The flavours of a selection, and the instance's key when the pack shall be signed. Throws CoreError.
packwiz::UnsupExport unsup_export(const Paths&, const std::string& instance_id, const ExportSelection&, bool sign,
                                  const std::string& sign_format);

}  // namespace Vornick_core
