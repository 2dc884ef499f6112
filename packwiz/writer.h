// The files of a pack, made from an instance's content.
#pragma once

#include "base/zip_writer.h"
#include "packwiz/format/metafile.h"
#include "packwiz/unsup/flavors.h"
#include "packwiz/unsup/signing.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <set>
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
    std::uint64_t size = 0;  // of a file on disk
};

// Where a file of the game folder can be downloaded from.
struct ModrinthSource {
    std::string project_id, version_id, url, sha1, sha512;
};
struct CurseforgeSource {
    std::string sha1;
    std::int64_t project_id = 0, file_id = 0;
};
struct Embedded {  // from nowhere: it travels in the pack
    std::string sha256;
};

// A file that the pack brings into the game folder.
struct PackItem {
    std::string path;            // there, with "/"
    std::filesystem::path file;  // here, on the author's disk
    std::uint64_t size = 0;
    std::string name;  // for players
    std::string side = "both";
    std::variant<Embedded, ModrinthSource, CurseforgeSource> source;

    // These need a source.
    std::optional<model::ModOption> option = {};
    std::vector<std::string> flavors = {};

    bool is_embedded() const { return std::holds_alternative<Embedded>(source); }
};

struct UnsupExport {
    std::vector<unsup::FlavorGroup> groups;
    std::optional<unsup::SignFormat> sign_format;  // none: unsigned
    unsup::SigningKey key;
};

// A pack needs these names for files of its own: it cannot have others there.
std::set<std::string> document_names(bool has_icon, bool has_flavors);

// In the order for an archive: pack.toml and what belongs to it come first. Of items with the same path the first one
// counts. Throws Error when there are more of them, or longer descriptions, than a launcher would read.
std::vector<PackFile> pack_entries(const PackMeta&, const std::vector<PackItem>&, std::optional<std::string> icon,
                                   const std::optional<UnsupExport>&);

// The same files always give the same bytes. `on_written` hears the size of each file on disk once it is in the
// archive.
void write_zip(const std::vector<PackFile>&, base::ZipWriter::Sink, const std::stop_token& = {},
               const std::function<void(std::uint64_t size)>& on_written = {});

}  // namespace packwiz
