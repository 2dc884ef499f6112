// The archives in which Modrinth and CurseForge offer modpacks: an index that names the files to fetch, and folders of
// files that come along.
#pragma once

#include "Vornick-core/packs/archives/parts.h"
#include "base/file.h"
#include "packwiz/format/pack.h"
#include "packwiz/providers/provider.h"
#include "packwiz/source.h"
#include "packwiz/sync/install.h"
#include "packwiz/sync/parts.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Vornick_core {

namespace fs = std::filesystem;

class PackArchive {
public:
    // Throws ModpackError when it is no archive, or holds several packs.
    PackArchive(fs::path, packwiz::Source);

    // Where the pack stands in the archive: mostly "", but "pack-main/" in a repository that a Git host offers as a
    // ZIP.
    const std::string& folder() const { return folder_; }

    // Both take a name in that folder. Throws ModpackError, also when there is no such entry.
    std::string read(const std::string& name) const;
    // Nothing when there is none or it cannot be read.
    std::optional<std::string> icon() const;

private:
    std::optional<std::string> find(const std::string& name, std::uint64_t most) const;

    const fs::path path_;
    std::string folder_;
};

// A file that the pack wants from elsewhere.
struct WantedFile {
    packwiz::Planned planned;
    std::vector<std::string> other_urls = {};  // tried when the planned one fails
    bool manual_only = false;                  // its author forbids to fetch it from here: the user has to
};

// Throws ModpackError for an index of more files than any pack has: each takes memory, and questions to the provider.
void check_number_of_files(std::size_t);

struct PackContents {
    std::string name;                   // may be empty
    packwiz::model::Versions versions;  // of the game and its loader

    std::vector<WantedFile> files;
    std::vector<packwiz::ManagedMod> unavailable;  // what the provider does not know: its path only names it
    bool guesses_folders = false;                  // the provider did not tell what some files are: try again
    std::vector<std::string> optional;             // ids of the chosen parts
    std::vector<packwiz::PartAnswer> choices;      // as the record has them
    std::vector<std::string> overrides;            // folders of the archive; a file of a later one wins
};

// Told of files as soon as they are certain to be wanted, and where they are: fetching them can begin.
using OnWanted = std::function<void(const WantedFile&)>;

// Both ask the provider what the index leaves open. They throw CoreError, packwiz::Error and base::Cancelled.
PackContents read_modrinth_pack(const PackArchive&, packwiz::Provider&, const packwiz::PartChoice&, const OnWanted&);
PackContents read_curseforge_pack(const PackArchive&, packwiz::Provider&, const packwiz::PartChoice&, const OnWanted&);

PackContents read_pack(packwiz::Source, const PackArchive&, packwiz::Provider&, const packwiz::PartChoice&,
                       const OnWanted&);

// The versions alone, which the index tells without anybody's help. Throws ModpackError.
packwiz::model::Versions modrinth_pack_versions(const PackArchive&);
packwiz::model::Versions curseforge_pack_versions(const PackArchive&);
packwiz::model::Versions read_pack_versions(packwiz::Source, const PackArchive&);

// What the user can choose from, and what they must download by hand.
Preflight inspect_modrinth_pack(const PackArchive&);
Preflight inspect_curseforge_pack(const PackArchive&, packwiz::Provider&);

}  // namespace Vornick_core
