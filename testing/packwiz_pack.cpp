#include "testing/packwiz_pack.h"

#include "base/digest.h"
#include "base/http.h"

#include <fmt/format.h>

namespace testing {
namespace {

// As clients ask for it.
std::string encoded(const std::string& path) {
    std::string out;
    // Slashes stay as separators and other characters are encoded one by one, so "mods/a b.toml"
    // becomes "mods/a%20b.toml".
    for (const char c : path) out += c == '/' ? "/" : http::percent_encode({&c, 1});
    return out;
}

std::string sha256(const std::string& text) { return base::hex_digest(base::DigestKind::sha256, text); }

}  // namespace

void PackwizPack::add_mod(const std::string& name, const std::string& filename, const std::string& jar,
                          const std::string& more) {
    const std::string path = "/jars/" + filename;
    server_.serve(path, {.body = jar, .type = "application/java-archive"});
    // `more` follows the hash directly, so its first keys still belong to the download table.
    metafiles["mods/" + name + ".pw.toml"] =
        fmt::format("name = '{}'\nfilename = '{}'\n[download]\nurl = '{}'\nhash-format = 'sha512'\nhash = '{}'\n{}\n",
                    name, filename, server_.url(path), base::hex_digest(base::DigestKind::sha512, jar), more);
}

std::map<std::string, std::string> PackwizPack::documents(const std::string& version) const {
    std::map<std::string, std::string> all;
    std::string index = "hash-format = 'sha256'\n";
    // Stores a file and appends its index entry. The lines from `entries` come last, inside the
    // same [[files]] table.
    const auto add = [&](const std::string& path, const std::string& text, const std::string& more) {
        all[path] = text;
        index += fmt::format("[[files]]\nfile = '{}'\n{}\n", path, more);
        if (has_digests) index += "hash = '" + sha256(text) + "'\n";
        if (const auto own = entries.find(path); own != entries.end()) index += own->second + '\n';
    };
    for (const auto& [path, text] : files) add(path, text, "");
    for (const auto& [path, text] : metafiles) add(path, text, "metafile = true");
    // Holds the digest of the index, so it can be written only once every entry is in, and before
    // the index is moved away.
    all["pack.toml"] = fmt::format(
        "name = 'Lamps'\nversion = '{}'\n[index]\nfile = 'index.toml'\nhash-format = 'sha256'\nhash = '{}'\n"
        "[versions]\nminecraft = '{}'\nfabric = '0.16.9'\n",
        version, sha256(index), minecraft);
    all["index.toml"] = std::move(index);
    return all;
}

void PackwizPack::publish(const std::string& version) {
    // Covers files that an earlier publish served and that have since left the pack.
    server_.serve(folder_ + "/*", {.status = 404});
    for (const auto& [path, text] : documents(version))
        server_.serve(folder_ + "/" + encoded(path), {.body = text, .type = "text/plain"});
}

}  // namespace testing
