// Files that the user had to download by hand.
#pragma once

#include "base/download.h"
#include "base/file.h"
#include "base/json.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Vornick_core {

// A file that its author allows to be downloaded from the provider's site alone.
struct BlockedMod {
    std::string id;  // that of the optional part, if it is one
    std::string project_id, file_id, filename, name;
    std::string url;  // the page to get it from
    bool required = true;
    std::optional<std::string> sha1;

    static json::Fields json_fields();
    bool operator==(const BlockedMod&) const = default;
};

struct ManualWant {
    std::string filename;
    std::optional<std::string> sha1;

    static json::Fields json_fields();
};

// By the name that the pack gives them: where they lie now.
using ManualFiles = std::map<std::string, std::string>;

// Why a file cannot be taken for the wanted one; nothing when it can. Throws FileError.
std::optional<std::string> refusal(const base::fs::path&, const std::optional<std::string>& sha1);

// False also when it cannot be read.
bool is_wanted_file(const base::fs::path&, const std::optional<std::string>& sha1);

// A copy of a file for `target`. Throws packwiz::Error, which says why, when it cannot be taken for the wanted one.
http::IncomingFile::Finished copy_manual_file(const base::fs::path&, const std::optional<std::string>& sha1,
                                              const base::fs::path& target, base::DigestKind = base::DigestKind::sha1);

// The wanted files that lie in these folders, in any letter case; without a path where only another file has the name.
// Made to be asked again and again: a file that was refused is not read again until it changes.
std::vector<std::pair<std::string, std::string>> find_manual_files(const std::vector<std::string>& folders,
                                                                   const std::vector<ManualWant>&);

}  // namespace Vornick_core
