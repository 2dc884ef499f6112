/*
 * Gives access to the texts and the icon of a modpack archive and passes it to the reader for its
 * source. The constructor goes through the entries once to learn in which folder the pack lies,
 * and later lookups put that folder before the name they are given. Each lookup opens the archive
 * again, so no reading position is shared between calls.
 */
#include "Vornick-core/packs/archives/archive.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/pack_file.h"
#include "base/archive.h"
#include "base/text.h"

#include <utility>

namespace Vornick_core {
namespace {

// In bytes: 8 MiB for a text and 10 MiB for the icon. They bound how much of an entry is read into
// memory.
constexpr std::uint64_t most_text = 8 << 20, most_icon = 10 << 20;

}  // namespace

PackArchive::PackArchive(fs::path path, packwiz::Source source) try : path_(std::move(path)) {
    const std::string index = source == packwiz::Source::curseforge ? "manifest.json" : "modrinth.index.json";
    std::vector<std::string> names;
    base::Archive archive(path_);
    while (const base::ArchiveEntry* entry = archive.next()) {
        if (entry->kind != base::ArchiveEntry::Kind::file) continue;
        // An index at the top settles it: folder_ stays empty, and the names gathered so far are
        // not needed.
        if (entry->name == index) return;
        names.push_back(entry->name);
    }
    // Without a folder the top is assumed, and a missing index shows only when read() asks for it.
    folder_ = folder_of_pack(names, index).value_or("");
} catch (const base::ArchiveError& error) { throw BadPackFile("open modpack archive: " + std::string(error.what())); }

// Indexes mostly come first, so that this is quick in archives with thousands of files.
std::optional<std::string> PackArchive::find(const std::string& name, std::uint64_t most) const {
    std::optional<base::Archive> archive;
    const base::ArchiveEntry* entry = nullptr;
    // Only a failure to open is translated here. Errors from later entries leave as ArchiveError,
    // which read() reports with the name of the file and icon() takes for no icon.
    try {
        archive.emplace(path_);
        entry = archive->next();
    } catch (const base::ArchiveError& error) {
        throw BadPackFile("open modpack archive: " + std::string(error.what()));
    }
    for (; entry; entry = archive->next())
        if (entry->kind == base::ArchiveEntry::Kind::file && entry->name == folder_ + name) return archive->read(most);
    return std::nullopt;
}

std::string PackArchive::read(const std::string& name) const {
    std::optional<std::string> text;
    try {
        text = find(name, most_text);
    } catch (const base::ArchiveError& error) { throw BadPackFile("read " + name + ": " + error.what()); }
    if (!text) throw ModpackError("modpack is missing " + name);
    // Checked once for all texts, so the pack readers get valid UTF-8 from here.
    if (!base::is_utf8(*text)) throw ModpackError("read " + name + ": stream did not contain valid UTF-8");
    return *std::move(text);
}

std::optional<std::string> PackArchive::icon() const try {
    return find("icon.png", most_icon);
} catch (const base::ArchiveError&) { return std::nullopt; }

void check_number_of_files(std::size_t count) {
    constexpr std::size_t most = 10'000;
    // Exactly 10,000 files still pass.
    if (count > most) throw ModpackError("the modpack lists " + std::to_string(count) + " files: no pack has as many");
}

PackContents read_pack(packwiz::Source source, const PackArchive& archive, packwiz::Provider& provider,
                       const packwiz::PartChoice& choice, const OnWanted& on_wanted) {
    // The source has to be the one the archive was opened with, since its folder was found by that
    // source's index.
    return source == packwiz::Source::curseforge ? read_curseforge_pack(archive, provider, choice, on_wanted)
                                                 : read_modrinth_pack(archive, provider, choice, on_wanted);
}

packwiz::model::Versions read_pack_versions(packwiz::Source source, const PackArchive& archive) {
    return source == packwiz::Source::curseforge ? curseforge_pack_versions(archive) : modrinth_pack_versions(archive);
}

}  // namespace Vornick_core
