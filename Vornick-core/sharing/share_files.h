// What tells others of a shared pack: its link, and the files that lie beside it in its repository.
#pragma once

#include "Vornick-core/export/export_config.h"
#include "Vornick-core/launcher.h"
#include "Vornick-core/packs/packwiz/share.h"
#include "packwiz/writer.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// As its record has it; throws ModpackError when the instance is not shared.
const PackShare& share_of(const Instance&);

// As the next publication will have it.
PackwizShare describe_share(const Launcher&, const Instance&, bool has_icon);
// For friends now: with the icon, the flavours and the signature that they will find.
PackwizShare describe_published(const Launcher&, const Instance&);

// Opens the launcher's web page for installations or, where there is none, the launcher itself.
std::string install_link(const PackwizShare&);

fs::path write_share_file(const Launcher&, const std::string& instance_id);  // among the downloads

constexpr std::string_view share_config_file = "Vornick.share.json", share_link_file = "SHARE-LINK.txt";

// README.md and the others; `instance` has the share record that is being published, `config` nothing private.
std::vector<packwiz::PackFile> files_beside_pack(const Launcher&, const Instance&, const ExportConfig&, bool has_icon);
bool is_beside_pack(std::string_view path);

constexpr std::string_view news_file_name = "news.json";

// The instance's news, for its players' launchers; nothing when there is none.
std::optional<packwiz::PackFile> news_file(const SharePackParams&);

}  // namespace Vornick_core
