// Making an archive of an instance that others can install.
#pragma once

#include "Vornick-core/export/pack_content.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// "packwiz", "modrinth" or "mrpack", "curseforge" or "cf", in any case. Throws ModpackError.
ExportFormat parse_export_format(std::string_view);

struct ExportProgress {
    std::string instance_id;
    std::uint64_t done_bytes = 0, total_bytes = 0;  // of the files that the archive carries
    // The mods that were to be optional, but whose files the archive has to carry: every player gets them.
    std::vector<std::string> not_optional = {};
    std::vector<std::string> left_out = {};  // as PackContent has them
    std::vector<std::string> in_doubt = {};  // left out as well: they may be private

    static json::Fields json_fields();
};

struct Signing {
    std::string format;  // "ed25519", or signify by any other name
};

// Writes the archive among the user's downloads, where it appears when it is complete, and returns where. Only a
// packwiz pack with flavours can be signed. Throws CoreError and base::Cancelled.
fs::path export_pack(const Launcher&, PackRequest, const std::optional<Signing>&,
                     const std::function<void(const ExportProgress&)>&, const std::stop_token& = {});

// As a configuration has it. Throws ModpackError when there is none with this id.
struct ConfiguredExport {
    PackRequest request;
    std::optional<Signing> signing;
};
ConfiguredExport configured_export(const Launcher&, const std::string& instance_id, const std::string& config_id);

}  // namespace Vornick_core
