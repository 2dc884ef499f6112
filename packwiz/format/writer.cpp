/*
 * Assembles the files of a pack and writes them as a zip. pack_entries() hands mods and other
 * files to a PackBuilder, which gives them paths and index rows. The documents follow from the
 * inside out, since pack.toml holds the digest of the index and the signature covers pack.toml.
 * write_zip() then writes the list in its order. Content that is a path is read twice, for its
 * digest and for the zip, so that file must not change in between.
 */
#include "packwiz/format/writer.h"

#include "base/cancelled.h"
#include "base/digest.h"
#include "base/toml.h"
#include "packwiz/error.h"
#include "packwiz/format/pack.h"

#include <algorithm>
#include <map>
#include <set>

namespace packwiz {
namespace {

constexpr auto sha256 = base::DigestKind::sha256;

std::string digest_of(const PackFile::Content& content, const std::stop_token& stop) {
    if (const auto* bytes = std::get_if<std::string>(&content)) return base::hex_digest(sha256, *bytes);
    return base::file_digest(sha256, std::get<std::filesystem::path>(content), stop);
}

// "My Mod (Fabric) 1.2.jar" gives "my-mod-fabric-1-2".
std::string plain_stem(std::string_view filename) {
    std::string stem;
    // A run of other characters becomes a single "-", and none stays at either end. Bytes outside
    // ASCII count as such too, so a name without ASCII letters or digits ends up as "mod".
    for (char c : filename.substr(0, filename.rfind('.'))) {
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
        if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) stem += c;
        else if (!stem.empty() && stem.back() != '-') stem += '-';
    }
    if (!stem.empty() && stem.back() == '-') stem.pop_back();
    return stem.empty() ? "mod" : stem;
}

model::MetaFile metafile_of(const ExportMod& mod) {
    // The Update is there from the start, so that the branches below can fill it through `->`.
    model::MetaFile file{mod.name, mod.filename, mod.side, {}, model::Update{}, mod.option};
    if (const auto* modrinth = std::get_if<ModrinthSource>(&mod.source)) {
        file.download = {modrinth->url, "sha512", modrinth->sha512, {}};
        file.update->modrinth = {modrinth->project_id, modrinth->version_id};
    } else if (const auto* curseforge = std::get_if<CurseforgeSource>(&mod.source)) {
        // No address is given here; the mode and the two ids below have to be enough to find the
        // file.
        file.download = {{}, "sha1", curseforge->sha1, "metadata:curseforge"};
        file.update->curseforge = {curseforge->project_id, curseforge->file_id};
    }
    if (file.option && file.option->description == "") file.option->description.reset();
    return file;
}

// Collects files together with their index rows. `paths_` begins with the reserved names, and the
// first file to claim a path keeps it. Ask for index() after the last add(), and for take_files()
// last, as it moves the files out.
class PackBuilder {
public:
    // `reserved`: the names of the documents that this pack will have.
    PackBuilder(std::set<std::string> reserved, std::stop_token stop)
        : paths_(std::move(reserved)), stop_(std::move(stop)) {}

    // An embedded mod goes in as an ordinary file under its own name; any other source becomes a
    // metafile with an unused stem.
    void add(ExportMod mod) {
        if (std::holds_alternative<Embedded>(mod.source))
            return add({mod.folder + '/' + mod.filename, std::move(mod.content)}, false);
        PackFile file{mod.folder + '/' + unused_stem(mod.filename) + ".pw.toml", base::to_toml(metafile_of(mod))};
        // This has to be checked before add(), which enters the path itself. A metafile that add()
        // will skip thus leaves no flavors behind.
        if (!mod.flavors.empty() && !paths_.contains(file.path)) flavors_['/' + file.path] = std::move(mod.flavors);
        add(std::move(file), true);
    }

    void add(PackFile file, bool metafile = false) {
        // A path that is already taken is skipped without an error, before the digest is computed.
        if (!paths_.insert(file.path).second) return;
        model::IndexFile& row = index_.files.emplace_back();
        row.file = file.path;
        // The path and the digest are taken before `file` is moved away below.
        row.hash = digest_of(file.content, stop_);
        row.metafile = metafile;
        files_.push_back(std::move(file));
    }

    std::string index() {
        // Sorts the rows only; the files keep the order in which they were added.
        std::sort(index_.files.begin(), index_.files.end(),
                  [](const model::IndexFile& a, const model::IndexFile& b) { return a.file < b.file; });
        return base::to_toml(index_);
    }
    const std::map<std::string, std::vector<std::string>>& flavors() const { return flavors_; }
    std::vector<PackFile> take_files() { return std::move(files_); }

private:
    // Stems are unique across folders, not just within one: a second "a" becomes "a-2" and a third
    // "a-3", wherever they lie. insert() tests and claims a name in one step.
    std::string unused_stem(const std::string& filename) {
        const std::string stem = plain_stem(filename);
        std::string candidate = stem;
        for (int count = 2; !stems_.insert(candidate).second; ++count) candidate = stem + '-' + std::to_string(count);
        return candidate;
    }

    std::set<std::string> paths_, stems_;
    const std::stop_token stop_;
    std::vector<PackFile> files_;
    model::Index index_;
    std::map<std::string, std::vector<std::string>> flavors_;
};

// `index` must be the very text that goes into the pack, as its digest is recorded here.
std::string pack_document(const PackMeta& meta, const std::string& index, bool unsup) {
    model::Pack pack{meta.name,
                     meta.author,
                     meta.version,
                     "packwiz:1.1.0",
                     {"index.toml", "sha256", base::hex_digest(sha256, index)},
                     {}};
    pack.versions.minecraft = meta.minecraft;
    if (meta.loader) {
        // The loader's enum value is the position in this array, so the order has to follow the
        // enumerators.
        std::optional<std::string>* const versions[] = {&pack.versions.neoforge, &pack.versions.forge,
                                                        &pack.versions.fabric, &pack.versions.quilt};
        *versions[static_cast<std::size_t>(*meta.loader)] = meta.loader_version;
    }
    if (unsup) pack.versions.unsup = "1.2.5";
    return base::to_toml(pack);
}

}  // namespace

std::vector<PackFile> pack_entries(const PackMeta& meta, std::vector<ExportMod> mods, std::vector<PackFile> others,
                                   std::optional<std::string> icon, const std::optional<UnsupExport>& unsup,
                                   std::stop_token stop) {
    // Only documents that this pack will have are reserved. Without `icon`, an "icon.png" among
    // the other files goes in as content.
    std::set<std::string> reserved = {"pack.toml", "index.toml"};
    if (icon) reserved.insert("icon.png");
    if (unsup) reserved.insert({"unsup.toml", "unsup.sig"});
    PackBuilder builder(std::move(reserved), std::move(stop));
    try {
        // Mods go first, so a mod wins over another file with the same path.
        for (ExportMod& mod : mods) builder.add(std::move(mod));
        for (PackFile& file : others) builder.add(std::move(file));
    } catch (const base::FileError& error) { throw IoError(error); }

    const std::string index = builder.index(), pack = pack_document(meta, index, unsup.has_value());
    std::vector<PackFile> files;
    // The signature is made from the same `pack` text that is added below; any later change to
    // that text would invalidate it.
    if (unsup && unsup->sign_format) files.push_back({"unsup.sig", unsup::sign(unsup->key, *unsup->sign_format, pack)});
    if (unsup) files.push_back({"unsup.toml", unsup::render_unsup_toml(unsup->groups, builder.flavors())});
    files.push_back({"pack.toml", pack});
    files.push_back({"index.toml", index});
    if (icon) files.push_back({"icon.png", std::move(*icon)});
    std::vector<PackFile> content = builder.take_files();
    std::move(content.begin(), content.end(), std::back_inserter(files));
    return files;
}

void write_zip(const std::vector<PackFile>& files, base::ZipWriter::Sink sink, std::stop_token stop) {
    base::ZipWriter writer(std::move(sink));
    for (const PackFile& file : files) {
        try {
            // Asked before each entry, because adding bytes from memory takes no `stop`.
            // Cancelling matches neither handler below and reaches the caller unchanged.
            base::throw_if_cancelled(stop);
            if (const auto* bytes = std::get_if<std::string>(&file.content)) writer.add(file.path, *bytes);
            else writer.add_file(file.path, std::get<std::filesystem::path>(file.content), stop);
        } catch (const base::ArchiveError& error) {
            throw Error("zip entry " + file.path + ": " + error.what());
        } catch (const base::FileError& error) { throw IoError(error); }
    }
    try {
        // A zip ends with its central directory, so the archive is incomplete until this succeeds.
        // No entry can be named in an error here, hence the separate handlers.
        writer.finish();
    } catch (const base::ArchiveError& error) {
        throw Error(std::string("zip finish: ") + error.what());
    } catch (const base::FileError& error) { throw IoError(error); }
}

}  // namespace packwiz
