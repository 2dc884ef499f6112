/*
 * Turns a pack's items into the files of a packwiz pack and writes such files as a zip archive.
 * pack_entries depends on its order: PackBuilder takes in the items, embedding a file or making a
 * metafile from its source, then gives the index, whose SHA-256 goes into pack.toml, whose exact
 * bytes are signed. A document must not change once the next one has been made from it. Paths
 * already in use, the pack's own documents among them, are not taken a second time. write_zip
 * keeps the order of the list that it is given.
 */
#include "packwiz/writer.h"

#include "base/cancelled.h"
#include "base/digest.h"
#include "base/names.h"
#include "base/toml.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/format/name_without_version.h"
#include "packwiz/format/pack.h"
#include "packwiz/format/read.h"

#include <algorithm>
#include <map>

namespace packwiz {
namespace {

// "My Mod (Fabric) 1.2.jar" gives "my-mod", as its next version will.
std::string plain_stem(const std::string& path) {
    // A name of which nothing is left, such as "--.jar", becomes "mod".
    const std::string stem = base::slug(name_without_version(last_name(path)));
    return stem.empty() ? "mod" : stem;
}

std::string project_of(const PackItem& item) {
    if (const auto* modrinth = std::get_if<ModrinthSource>(&item.source)) return modrinth->project_id;
    if (const auto* curseforge = std::get_if<CurseforgeSource>(&item.source))
        return std::to_string(curseforge->project_id);
    return "";
}

model::MetaFile metafile_of(const PackItem& item) {
    model::MetaFile file{item.name, std::string(last_name(item.path)), item.side, {}, model::Update{}, item.option};
    if (const auto* modrinth = std::get_if<ModrinthSource>(&item.source)) {
        file.download = {modrinth->url, "sha512", modrinth->sha512, {}};
        file.update->modrinth = {modrinth->project_id, modrinth->version_id};
    } else if (const auto* curseforge = std::get_if<CurseforgeSource>(&item.source)) {
        // No address is given here; the mode and the project and file ids take its place.
        file.download = {{}, "sha1", curseforge->sha1, "metadata:curseforge"};
        file.update->curseforge = {curseforge->project_id, curseforge->file_id};
    }
    if (file.option && file.option->description == "") file.option->description.reset();
    return file;
}

class PackBuilder {
public:
    // `reserved`: the names of the documents that this pack will have.
    PackBuilder(std::set<std::string> reserved, const std::vector<PackItem>& items) : paths_(std::move(reserved)) {
        // The projects are gathered before the first name is given out, so that a clash is known
        // already at the first of the items that share a stem.
        for (const PackItem& item : items)
            if (!item.is_embedded()) projects_[plain_stem(item.path)].insert(project_of(item));
    }

    void add(const PackItem& item) {
        if (const auto* embedded = std::get_if<Embedded>(&item.source))
            return add({item.path, item.file, item.size}, embedded->sha256, false);
        const std::string text = base::to_toml(metafile_of(item));
        // The sum grows only when the single length passes, and both limits may be reached
        // exactly.
        if (text.size() > longest_metafile || (metafiles_size_ += text.size()) > most_metafiles)
            throw Error("the descriptions of this pack's mods are longer than launchers can install. Shorten that of " +
                        item.name);
        PackFile file{sibling_path(item.path, unused_stem(item) + ".pw.toml"), text};
        // This has to come before add, which takes the path and moves the file away. Without the
        // check for a taken path, the flavours would go to another item's file.
        if (!item.flavors.empty() && !paths_.contains(file.path)) flavors_['/' + file.path] = item.flavors;
        add(std::move(file), base::hex_digest(base::DigestKind::sha256, text), true);
    }

    std::string index() {
        // Only the rows are sorted, by path; files_ keeps the order of the items.
        std::ranges::sort(index_.files, {}, &model::IndexFile::file);
        std::string text = base::to_toml(index_);
        if (text.size() > longest_document)
            throw Error(std::to_string(index_.files.size()) +
                        " files are more than launchers can install from such a pack. Leave some of them out");
        return text;
    }
    const std::map<std::string, std::vector<std::string>>& flavors() const { return flavors_; }
    std::vector<PackFile> take_files() { return std::move(files_); }

private:
    void add(PackFile file, std::string sha256, bool metafile) {
        // A path that is taken, or reserved for a document, gets neither a row nor a file, so the
        // index and files_ stay in step.
        if (!paths_.insert(file.path).second) return;
        model::IndexFile& row = index_.files.emplace_back();
        row.file = file.path;
        row.hash = std::move(sha256);
        row.metafile = metafile;
        files_.push_back(std::move(file));
    }

    // Two mods of one name are told apart by their projects: their order may change with each version.
    std::string unused_stem(const PackItem& item) {
        // The constructor has seen the same items, so at() finds the stem. With the projects
        // "AANobbMI" and "other", "sodium" becomes "sodium-aanobbmi" and "sodium-other"; two files
        // of one project become "sodium" and "sodium-2". A stem is used once in the entire pack,
        // not once in a folder.
        std::string stem = plain_stem(item.path);
        if (projects_.at(stem).size() > 1) stem += '-' + base::slug(project_of(item));
        const auto is_taken = [&](const std::string& name) { return stems_.contains(name); };
        return *stems_.insert(base::first_free(stem, is_taken, [&](const std::string& n) { return stem + '-' + n; }))
                    .first;
    }

    std::map<std::string, std::set<std::string>> projects_;  // by stem
    std::set<std::string> paths_, stems_;
    std::vector<PackFile> files_;
    std::uint64_t metafiles_size_ = 0;
    model::Index index_;
    std::map<std::string, std::vector<std::string>> flavors_;
};

std::string pack_document(const PackMeta& meta, const std::string& index, bool unsup) {
    model::Pack pack{meta.name,
                     meta.author,
                     meta.version,
                     "packwiz:1.1.0",
                     {"index.toml", "sha256", base::hex_digest(base::DigestKind::sha256, index)},
                     {}};
    pack.versions.minecraft = meta.minecraft;
    if (meta.loader) {
        // The order has to match that of PackLoader, whose value is the index here: fabric is 2,
        // the third place.
        std::optional<std::string>* const versions[] = {&pack.versions.neoforge, &pack.versions.forge,
                                                        &pack.versions.fabric, &pack.versions.quilt};
        *versions[static_cast<std::size_t>(*meta.loader)] = meta.loader_version;
    }
    if (unsup) pack.versions.unsup = "1.2.5";
    return base::to_toml(pack);
}

}  // namespace

std::set<std::string> document_names(bool has_icon, bool has_flavors) {
    std::set<std::string> out = {"pack.toml", "index.toml"};
    if (has_icon) out.insert("icon.png");
    // Both names are set aside together, also when the pack goes unsigned.
    if (has_flavors) out.insert({"unsup.toml", "unsup.sig"});
    return out;
}

std::vector<PackFile> pack_entries(const PackMeta& meta, const std::vector<PackItem>& items,
                                   std::optional<std::string> icon, const std::optional<UnsupExport>& unsup) {
    PackBuilder builder(document_names(icon.has_value(), unsup.has_value()), items);
    for (const PackItem& item : items) builder.add(item);

    const std::string index = builder.index(), pack = pack_document(meta, index, unsup.has_value());
    std::vector<PackFile> files;
    if (unsup && unsup->sign_format) files.push_back({"unsup.sig", unsup::sign(unsup->key, *unsup->sign_format, pack)});
    if (unsup) files.push_back({"unsup.toml", unsup::render_unsup_toml(unsup->groups, builder.flavors())});
    files.push_back({"pack.toml", pack});
    files.push_back({"index.toml", index});
    if (icon) files.push_back({"icon.png", std::move(*icon)});
    std::vector<PackFile> content = builder.take_files();
    std::move(content.begin(), content.end(), std::back_inserter(files));
    return files;
}

void write_zip(const std::vector<PackFile>& files, base::ZipWriter::Sink sink, const std::stop_token& stop,
               const std::function<void(std::uint64_t)>& on_written) {
    base::ZipWriter writer(std::move(sink), 0);
    for (const PackFile& file : files) {
        const auto add = [&](const std::filesystem::path& content) {
            using enum base::ZipWriter::Packing;
            writer.add_file(file.path, content, stop, base::is_packed(content) ? gaps : well);
        };
        try {
            // Cancelling is looked for before each file; add_file gets the token too, for files
            // from disk.
            base::throw_if_cancelled(stop);
            if (const auto* bytes = std::get_if<std::string>(&file.content)) writer.add(file.path, *bytes);
            else add(std::get<std::filesystem::path>(file.content));
        } catch (const base::ArchiveError& error) { throw Error("zip entry " + file.path + ": " + error.what()); }
        // pack_entries leaves the size at 0 for what it holds in memory, so a total of these calls
        // counts only the files from disk.
        if (on_written) on_written(file.size);
    }
    try {
        // A zip archive ends with the directory of its entries, so it cannot be read as one before
        // this.
        writer.finish();
    } catch (const base::ArchiveError& error) { throw Error(std::string("zip finish: ") + error.what()); }
}

}  // namespace packwiz
