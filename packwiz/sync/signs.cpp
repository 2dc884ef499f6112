#include "packwiz/sync/signs.h"

#include "packwiz/format/address.h"
#include "packwiz/format/name_without_version.h"
#include "packwiz/sync/mod_ids.h"

#include <algorithm>
#include <utility>

namespace packwiz {
namespace {

constexpr std::size_t most_alike = 100;  // what more files share tells none of them, and takes long

// A project or an id says more than a place, and that more than a name.
int weight(std::string_view sign) { return sign.find(':') != sign.npos ? 16 : sign.find('/') != sign.npos ? 4 : 1; }

void add_to(Signs& signs, std::string sign) {
    if (!sign.empty() && !std::ranges::count(signs, sign)) signs.push_back(std::move(sign));
}

}  // namespace

Signs signs_of(const ManagedMod& mod) {
    Signs signs;
    if (mod.modrinth_id) add_to(signs, "modrinth:" + *mod.modrinth_id);
    if (mod.curseforge_id.value_or(0) != 0) add_to(signs, "curseforge:" + std::to_string(*mod.curseforge_id));
    for (const std::string& path : {mod.metafile.value_or(""), mod.path}) {
        add_to(signs, path);
        add_to(signs, name_without_version(last_name(path)));
    }
    add_to(signs, name_without_version(mod.name));
    return signs;
}

Signs signs_of(const UserItem& item) {
    return signs_of(ManagedMod{
        .name = item.name, .path = item.path, .modrinth_id = item.modrinth_id, .curseforge_id = item.curseforge_id});
}

Signs signs_in(const base::fs::path& jar) {
    Signs signs;
    for (const std::string& id : mod_ids(jar)) add_to(signs, name_without_version(id));
    return signs;
}

Likeness::Likeness(std::vector<Signs> files) : matches(files.size()), files_(std::move(files)) {
    for (std::size_t i = 0; i < files_.size(); ++i)
        for (const std::string& sign : files_[i]) by_sign_[sign].push_back(i);
}

bool Likeness::add(std::size_t other, const Signs& signs) {
    std::unordered_map<std::size_t, int> scores;
    int most = 0;
    for (const std::string& sign : signs)
        if (const auto found = by_sign_.find(sign); found != by_sign_.end() && found->second.size() <= most_alike)
            for (const std::size_t i : found->second) most = std::max(most, scores[i] += weight(sign));
    for (const auto& [i, score] : scores)
        if (score == most && score > matches[i].score) matches[i] = {other, score};
    return most > 0;
}

}  // namespace packwiz
