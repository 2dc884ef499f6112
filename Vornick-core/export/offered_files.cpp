#include "Vornick-core/export/offered_files.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/file_digest.h"
#include "Vornick-core/record_file.h"
#include "packwiz/content_kinds.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/pack_files.h"

#include <map>
#include <utility>

namespace Vornick_core {
namespace {

constexpr std::uint64_t most_to_digest = 1 << 20;  // of files that are no content, such as worlds
constexpr std::uint64_t least_to_tell = 3;         // "{}" is in many files

}  // namespace

std::vector<InstalledMod> content_for_pack(const Launcher& launcher, const std::string& instance_id) {
    const fs::path list = launcher.paths.user_content(instance_id);
    try {
        read_record<UserContent>(list);
    } catch (const SerializationError&) {
        throw ModpackError(
            "the list of the mods that you added to this instance is damaged, so that it is not known "
            "where they come from. Delete " +
            list.string() + " to have their files in the pack itself");
    }
    return list_mods(launcher, instance_id);
}

std::vector<OfferedFile> find_files(const fs::path& game_folder, const std::vector<InstalledMod>& installed,
                                    std::vector<std::string> chosen) {
    std::vector<OfferedFile> out;
    std::map<std::string, InstalledMod> local;
    for (const InstalledMod& mod : installed) {
        if (!mod.enabled) continue;
        if (mod.provider()) out.push_back({mod.path, {mod.path, game_folder / mod.path}, mod});
        else local.emplace(mod.path, mod);
    }
    for (const std::string_view folder : usual_folders) chosen.emplace_back(folder);
    std::vector<FoundFile> found = chosen_files(game_folder, files_of_content(installed), chosen);
    out.reserve(out.size() + found.size());
    for (FoundFile& file : found) {
        OfferedFile one{std::string(packwiz::when_on(file.path)), std::move(file)};
        one.is_on = one.name == one.found.path;
        if (const auto mod = local.find(one.name); one.is_on && mod != local.end()) one.mod = mod->second;
        out.push_back(std::move(one));
    }
    return out;
}

SeenFile see(const OfferedFile& file, const KnownFiles& known) {
    SeenFile out{.is_on = file.is_on};
    const auto add = [&](std::string sign) {
        if (!sign.empty()) out.signs.push_back(std::move(sign));
    };
    if (file.has_provider() && file.mod->project_id) add(file.mod->source + ':' + *file.mod->project_id);
    if (const auto before = known.find(file.name); before != known.end()) {
        for (const std::string& sign : before->second.signs)
            if (sign.starts_with("id:")) add(sign);
    } else if (file.name.ends_with(".jar") && packwiz::top_dir(file.name) == "mods") {
        for (const std::string& id : packwiz::mod_ids(file.found.file)) add("id:" + id);
    }
    const bool is_content = packwiz::is_content_folder(packwiz::top_dir(file.name));
    if (!file.has_provider() && file.found.size >= least_to_tell && (is_content || file.found.size <= most_to_digest)) {
        try {
            add("sha256:" + known_digest(base::DigestKind::sha256, file.found.file));
        } catch (const base::FileError&) {}  // whoever needs it will say so
    }
    add(name_sign(file.name));
    return out;
}

PathSet files_of_content(const std::vector<InstalledMod>& mods) {
    PathSet out;
    for (const InstalledMod& mod : mods)
        if (mod.provider()) out.insert(mod.enabled ? mod.path : packwiz::when_off(mod.path));
    return out;
}

}  // namespace Vornick_core
