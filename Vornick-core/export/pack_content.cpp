#include "Vornick-core/export/pack_content.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/file_digest.h"
#include "Vornick-core/export/icon.h"
#include "Vornick-core/export/inside.h"
#include "Vornick-core/export/pack_choice.h"
#include "Vornick-core/export/signing_key.h"
#include "Vornick-core/export/unknown_versions.h"
#include "base/cancelled.h"
#include "base/names.h"
#include "base/text.h"
#include "packwiz/content_kinds.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/content_folder.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace Vornick_core {
namespace {

using base::DigestKind, packwiz::PackItem, packwiz::ResolvedVersion;

constexpr std::size_t readers = 8;

// A file of the pack, and what its provider says about it.
struct Candidate {
    PackItem item;
    std::optional<packwiz::Source> provider = {};  // none that this kind of pack can refer to
    packwiz::VersionRef version = {};
    std::optional<ResolvedVersion> resolved = {};
};

bool can_refer_to(ExportFormat format, packwiz::Source provider) {
    switch (format) {
        case ExportFormat::packwiz: return true;
        case ExportFormat::modrinth: return provider == packwiz::Source::modrinth;
        case ExportFormat::curseforge: return provider == packwiz::Source::curseforge;
    }
    return false;
}

std::optional<packwiz::model::ModOption> option_of(const std::string& path, const ExportSelection& selection,
                                                   const std::vector<std::string>& flavors) {
    const auto spec = selection.optional.find(path);
    if (spec != selection.optional.end())
        return packwiz::model::ModOption{true, spec->second.chosen, spec->second.description};
    if (flavors.empty()) return std::nullopt;
    return packwiz::model::ModOption{true, true, ""};
}

Candidate candidate(InstalledMod mod, const fs::path& game_folder, const PackRequest& request,
                    const ExportSelection& selection) {
    Candidate out{
        {.path = mod.path, .file = game_folder / mod.path, .name = mod.name.empty() ? mod.filename : mod.name}};
    if (!lies_inside(game_folder, out.item.file))
        throw ModpackError(mod.path +
                           " is a link to a file outside the instance. Put the file itself there, or leave " +
                           "it out of the pack");
    out.item.size = fs::file_size(out.item.file);
    if (mod.side == "client" || mod.side == "server") out.item.side = mod.side;
    const auto& flavors = selection.flavor_assignments;
    if (const auto mine = flavors.find(mod.path); request.unsup && mine != flavors.end())
        out.item.flavors = mine->second;
    out.item.option = option_of(mod.path, selection, out.item.flavors);
    if (const auto provider = mod.provider();
        provider && can_refer_to(request.format, *provider) && mod.project_id && mod.version_id) {
        out.provider = provider;
        out.version = {*std::move(mod.project_id), *std::move(mod.version_id)};
    }
    return out;
}

Candidate candidate(const OfferedFile& file, const fs::path& game_folder, const PackRequest& request,
                    const ExportSelection& selection) {
    const auto& [path, on_disk, size] = file.found;
    if (on_disk != game_folder / path || !base::is_safe_path(path))
        throw ModpackError("other computers cannot have a file called " + path +
                           ". Rename it, or leave it out of the pack");
    if (file.mod) return candidate(*file.mod, game_folder, request, selection);
    return {{.path = path, .file = on_disk, .size = size}};
}

// Everything that was chosen and is there, by path. `out` learns of the rest.
std::vector<Candidate> candidates(const Launcher& launcher, const PackRequest& request, PackContent& out) {
    const fs::path game_folder = launcher.paths.instance_game_dir(request.instance_id);
    const Offer offer = offered_files(launcher, request.instance_id, request.selection);
    const PackChoice choice = offer.choice(request.selection);
    out.selection = choice.selection();
    std::map<std::string, Candidate> found;
    for (const OfferedFile& file : offer.files) {
        const PackPart part = choice.part(file);
        if (part == PackPart::left_out) continue;
        const bool is_new = request.shown && !request.shown->contains(file.found.path);
        // Something else may lie under a chosen name since the choice was read.
        if (part == PackPart::in_doubt || is_new || (request.with_doubts && offer.is_private(file))) {
            out.in_doubt.push_back(file.found.path);
            if (!request.with_doubts) continue;
        }
        found.emplace(file.found.path, candidate(file, game_folder, request, out.selection));
    }
    std::ranges::sort(out.in_doubt);
    std::vector<Candidate> all;
    for (auto& [path, one] : found) all.push_back(std::move(one));
    return all;
}

// The first that the provider would have to be asked about: the others were answered before it failed.
const Candidate& first_unanswered(const Launcher& launcher, const std::vector<Candidate*>& wanted) {
    std::stop_source offline;
    offline.request_stop();
    const auto remembered =
        launcher.provider(*wanted.front()->provider, packwiz::Urgency::waiting, offline.get_token());
    for (const Candidate* one : wanted) {
        try {
            remembered->resolve_version(one->version);
        } catch (const packwiz::Error&) { return *one; } catch (const base::Cancelled&) {
            return *one;
        }
    }
    return *wanted.front();
}

void look_up(const Launcher& launcher, packwiz::Source provider, std::vector<Candidate>& all,
             const std::stop_token& stop) {
    std::vector<Candidate*> wanted;
    std::vector<packwiz::VersionRef> versions;
    for (Candidate& one : all) {
        if (one.provider != provider || is_unknown_version(provider, one.version)) continue;
        wanted.push_back(&one);
        versions.push_back(one.version);
    }
    if (wanted.empty()) return;
    std::vector<std::optional<ResolvedVersion>> answers;
    try {
        answers = launcher.provider(provider, packwiz::Urgency::waiting, stop)->resolve_versions(versions);
    } catch (const packwiz::Error& error) {
        throw PackUnreachable("where " + first_unanswered(launcher, wanted).item.name +
                              " comes from could not be looked up: " + error.what());
    }
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        if (!answers[i]) remember_unknown_version(provider, versions[i]);
        wanted[i]->resolved = std::move(answers[i]);
    }
}

std::optional<std::int64_t> number(const std::string& text) {
    std::int64_t out = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), out);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(out) : std::nullopt;
}

// Says where the file can be had, if it is exactly the provider's.
void refer(Candidate& one, ExportFormat format, const std::stop_token& stop) {
    const ResolvedVersion& version = *one.resolved;
    const auto is = [&](DigestKind kind, const std::optional<std::string>& digest) {
        return digest && packwiz::same_digest(*digest, known_digest(kind, one.item.file, stop));
    };
    if (one.provider == packwiz::Source::modrinth) {
        if (version.url.empty() || !is(DigestKind::sha512, version.sha512)) return;
        const std::string sha1 = version.sha1 ? *version.sha1 : known_digest(DigestKind::sha1, one.item.file, stop);
        one.item.source =
            packwiz::ModrinthSource{one.version.project_id, one.version.version_id, version.url, sha1, *version.sha512};
        return;
    }
    const auto project = number(one.version.project_id), file = number(one.version.version_id);
    const bool can_be_had = !version.manual_only || format == ExportFormat::curseforge;
    if (can_be_had && project && file && is(DigestKind::sha1, version.sha1))
        one.item.source = packwiz::CurseforgeSource{*version.sha1, *project, *file};
}

void settle(Candidate& one, const PackRequest& request, const std::stop_token& stop) {
    base::throw_if_cancelled(stop);
    if (one.resolved) refer(one, request.format, stop);
    auto* const embedded = std::get_if<packwiz::Embedded>(&one.item.source);
    if (!embedded) return;
    if (!one.item.flavors.empty())
        throw ModpackError(one.item.name + " cannot belong to a flavor: the pack has to carry its file, since " +
                           "it cannot be downloaded as it is here. Update it, or always include it");
    if (request.format == ExportFormat::packwiz)
        embedded->sha256 = known_digest(DigestKind::sha256, one.item.file, stop);
}

packwiz::PackMeta packwiz_meta(const ExportMeta& meta) {
    packwiz::PackMeta out{meta.name, meta.author, meta.version, meta.mc_version, {}, meta.loader_version.value_or("")};
    switch (parse_loader_kind(meta.loader)) {
        case LoaderKind::vanilla: break;
        case LoaderKind::neo_forge: out.loader = packwiz::PackLoader::neoforge; break;
        case LoaderKind::forge: out.loader = packwiz::PackLoader::forge; break;
        case LoaderKind::fabric: out.loader = packwiz::PackLoader::fabric; break;
        case LoaderKind::quilt: out.loader = packwiz::PackLoader::quilt; break;
    }
    return out;
}

}  // namespace

PackContent pack_content(const Launcher& launcher, const PackRequest& request, const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(request.instance_id);
    // A pack that is being installed would be half a pack.
    const base::Turn turn = packwiz::installation_turn(launcher.paths.instance_game_dir(instance.id), stop);
    return with_io_errors([&] {
        PackContent out;
        std::vector<Candidate> all = candidates(launcher, request, out);
        for (const packwiz::Source provider : packwiz::Source::all) look_up(launcher, provider, all, stop);
        packwiz::run_positions(all.size(), readers, [&](std::size_t position) { settle(all[position], request, stop); },
                               {});

        out.meta = complete_meta(launcher, instance, request.meta, stop);
        out.icon = request.icon ? *request.icon : pack_icon(launcher, instance, stop);
        for (Candidate& one : all) out.items.push_back(std::move(one.item));
        if (request.format == ExportFormat::packwiz) {
            const auto documents = packwiz::document_names(out.icon.has_value(), request.unsup);
            out.leave_out([&](const std::string& path) {
                const bool is_metafile =
                    packwiz::is_content_folder(packwiz::top_dir(path)) && path.ends_with(".pw.toml");
                return is_metafile || documents.contains(path);
            });
        }
        return out;
    });
}

void PackContent::leave_out(const std::function<bool(const std::string&)>& is_needed) {
    std::erase_if(items, [&](const PackItem& item) {
        for (std::size_t end = 0; end != item.path.npos;) {  // a folder may have the name, too
            end = item.path.find('/', end + 1);
            const std::string path = item.path.substr(0, end);
            if (!is_needed(path)) continue;
            if (std::ranges::find(left_out, path) == left_out.end()) left_out.push_back(path);
            return true;
        }
        return false;
    });
}

std::vector<std::string> embedded_content(const PackContent& content) {
    std::vector<std::string> out;
    for (const PackItem& item : content.items)
        if (const auto known = packwiz::content_at(std::string(packwiz::when_on(item.path)));
            known && item.is_embedded())
            out.push_back(item.name.empty() ? known->name : item.name);
    return out;
}

void check_unchanged(const PackContent& content, const std::stop_token& stop) {
    for (const PackItem& item : content.items) {
        const auto* const embedded = std::get_if<packwiz::Embedded>(&item.source);
        if (!embedded || embedded->sha256.empty()) continue;
        const auto now = with_io_errors([&] { return known_digest(DigestKind::sha256, item.file, stop); });
        if (now != embedded->sha256)
            throw ModpackError(item.path + " changed while the pack was made. Close the game and try again");
    }
}

std::vector<packwiz::PackFile> packwiz_files(const PackContent& content,
                                             const std::optional<packwiz::UnsupExport>& unsup) {
    return packwiz::pack_entries(packwiz_meta(content.meta), content.items, content.icon, unsup);
}

packwiz::UnsupExport unsup_export(const Paths& paths, const std::string& instance_id, const ExportSelection& selection,
                                  bool sign, const std::string& sign_format) {
    const auto unless_blank = [](const std::string& text) {
        const std::string_view trimmed = base::trim(text);
        return trimmed.empty() ? std::nullopt : std::optional(std::string(trimmed));
    };
    packwiz::UnsupExport out;
    for (const FlavorGroupSpec& group : selection.flavor_groups) {
        out.groups.push_back({group.id, group.name, unless_blank(group.description), group.side, {}});
        for (const FlavorChoiceSpec& choice : group.choices)
            out.groups.back().choices.push_back({choice.id, choice.name, unless_blank(choice.description)});
    }
    if (sign) {
        out.sign_format = packwiz::unsup::sign_format(sign_format);
        out.key = signing_key(paths, instance_id);
    }
    return out;
}

}  // namespace Vornick_core
