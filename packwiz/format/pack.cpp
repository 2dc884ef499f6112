/*
 * Maps the keys of "pack.toml" and of its index to records and reads both documents. A pack must
 * name its index, while an index may be an empty text and then lists no files. read_index() also
 * drops repeated metafiles after reading.
 */
#include "packwiz/format/pack.h"

#include "packwiz/format/read.h"

#include <set>

namespace packwiz::model {

json::Fields PackIndex::json_fields() {
    // Only the path is required. The hash and its format stay empty if they are left out, so
    // callers have to expect that.
    static constexpr json::Field fields[] = {
        json::required<&PackIndex::file>("file"),
        json::optional<&PackIndex::hash_format>("hash-format"),
        json::optional<&PackIndex::hash>("hash"),
    };
    return {"PackIndex", fields, json::Surplus::ignored};
}

json::Fields Versions::json_fields() {
    // These members are optional strings, so `minecraft = ""` can be told from an absent key.
    static constexpr json::Field fields[] = {
        json::optional<&Versions::minecraft>("minecraft"), json::optional<&Versions::neoforge>("neoforge"),
        json::optional<&Versions::forge>("forge"),         json::optional<&Versions::fabric>("fabric"),
        json::optional<&Versions::quilt>("quilt"),         json::optional<&Versions::unsup>("unsup"),
    };
    return {"Versions", fields, json::Surplus::ignored};
}

json::Fields Pack::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Pack::name>("name"),       json::optional<&Pack::author>("author"),
        json::optional<&Pack::version>("version"), json::optional<&Pack::pack_format>("pack-format"),
        json::required<&Pack::index>("index"),     json::optional<&Pack::versions>("versions"),
    };
    return {"Pack", fields};
}

json::Fields IndexFile::json_fields() {
    // A file may also be written as a list, which is read in this order: ["b", "01", "sha1",
    // "alias", false, true]. Moving a field would change what such lists mean.
    static constexpr json::Field fields[] = {
        json::required<&IndexFile::file>("file"),
        json::optional<&IndexFile::hash>("hash"),
        json::optional<&IndexFile::hash_format>("hash-format"),
        json::optional<&IndexFile::alias>("alias"),
        json::sparse<&IndexFile::metafile>("metafile"),
        json::sparse<&IndexFile::preserve>("preserve"),
    };
    return {"IndexFile", fields, json::Surplus::ignored};
}

json::Fields Index::json_fields() {
    // Without this key the format stays "sha256".
    static constexpr json::Field fields[] = {
        json::optional<&Index::hash_format>("hash-format"),
        json::optional<&Index::files>("files"),
    };
    return {"Index", fields};
}

Pack read_pack(std::string_view text, const std::string& name) { return read_document<Pack>(text, name); }

Index read_index(std::string_view text, const std::string& name) {
    auto index = read_document<Index>(text, name);
    std::set<std::string> metafiles;
    // `second` is false for a path that is in the set already, so one entry stays for each
    // metafile. Entries that are no metafiles never reach the set, and repeated ones are kept.
    std::erase_if(index.files,
                  [&](const IndexFile& entry) { return entry.metafile && !metafiles.insert(entry.file).second; });
    return index;
}

}  // namespace packwiz::model
