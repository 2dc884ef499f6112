// The files of a pack, made from an instance's content.
#pragma once

#include "base/zip_writer.h"
#include "packwiz/format/metafile.h"
#include "packwiz/unsup/flavors.h"
#include "packwiz/unsup/signing.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <variant>
#include <vector>

namespace packwiz {

enum class PackLoader { neoforge, forge, fabric, quilt };

struct PackMeta {
    std::string name, author, version;
    std::string minecraft;
    std::optional<PackLoader> loader;
    std::string loader_version;
};

struct PackFile {
    // In memory, or where it lies on disk; there it must stay as it is until it has been written to its goal.
    using Content = std::variant<std::string, std::filesystem::path>;

    std::string path;  // in the pack, with "/"
    Content content;
};

// Where a file of the instance can be downloaded from.
struct ModrinthSource {
    std::string project_id, version_id, url, sha512;
};
struct CurseforgeSource {
    std::string sha1;
    std::int64_t project_id = 0, file_id = 0;
};
struct Embedded {};  // from nowhere: it travels in the pack

struct ExportMod {
    std::string folder, name, filename;
    std::string side = "both";
    std::variant<Embedded, ModrinthSource, CurseforgeSource> source;
    PackFile::Content content = {};  // of an embedded file

    // These need a source.
    std::optional<model::ModOption> option = {};
    std::vector<std::string> flavors = {};
};

struct UnsupExport {
    std::vector<unsup::FlavorGroup> groups;
    std::optional<unsup::SignFormat> sign_format;  // none: unsigned
    unsup::SigningKey key;
};

// In the order for an archive: pack.toml and what belongs to it come first. Of files with the same path the first one
// counts.
std::vector<PackFile> pack_entries(const PackMeta&, std::vector<ExportMod>, std::vector<PackFile> others,
                                   std::optional<std::string> icon, const std::optional<UnsupExport>&,
                                   std::stop_token = {});

void write_zip(const std::vector<PackFile>&, base::ZipWriter::Sink, std::stop_token = {});

}  // namespace packwiz
