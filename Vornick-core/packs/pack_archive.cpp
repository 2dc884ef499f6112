/*
 * Reads named entries of a modpack archive and hands the archive to the reader for its source. Zip
 * errors become ModpackError, except for the icon.
 */
#include "Vornick-core/packs/pack_archive.h"

#include "Vornick-core/error.h"
#include "base/text.h"

namespace Vornick_core {
namespace {

// In bytes: 64 << 20 is 67108864, or 64 MiB.
constexpr std::uint64_t most_text = 64 << 20, most_icon = 10 << 20;

base::ZipFile open(const fs::path& path) try { return base::ZipFile(path); } catch (const base::ZipError& error) {
    throw ModpackError("open modpack archive: " + std::string(error.what()));
}

}  // namespace

PackArchive::PackArchive(const fs::path& path) : zip_(open(path)) {}

std::string PackArchive::read(const std::string& name) const {
    std::optional<std::string> text;
    try {
        text = zip_.read(name, most_text);
    } catch (const base::ZipError& error) { throw ModpackError("read " + name + ": " + error.what()); }
    // An absent entry comes back as an empty optional, not as a ZipError, so it needs its own
    // check.
    if (!text) throw ModpackError("modpack is missing " + name);
    if (!base::is_utf8(*text)) throw ModpackError("read " + name + ": stream did not contain valid UTF-8");
    return *std::move(text);
}

// A pack can do without an icon, so a failed read counts as none.
std::optional<std::string> PackArchive::icon() const try {
    return zip_.read("icon.png", most_icon);
} catch (const base::ZipError&) { return std::nullopt; }

PackContents read_pack(std::string_view source, const PackArchive& archive, packwiz::Provider& provider,
                       const PartChoice& choice) {
    // Whatever is not "curseforge" goes to the Modrinth reader, so a further source needs its own
    // case here.
    return source == "curseforge" ? read_curseforge_pack(archive, provider, choice)
                                  : read_modrinth_pack(archive, provider, choice);
}

}  // namespace Vornick_core
