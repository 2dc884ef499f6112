#include "Vornick-core/skins/library.h"

#include "Vornick-core/record_file.h"
#include "base/names.h"
#include "base/text.h"
#include "base/threads.h"
#include "base/uuid.h"

#include <algorithm>

namespace Vornick_core::skins {
namespace {

struct SkinNotFound : ModpackError {
    SkinNotFound() : ModpackError("Skin not found") {}
};

auto find(std::vector<SavedSkin>& skins, const std::string& id) { return std::ranges::find(skins, id, &SavedSkin::id); }

// Anything that `edit` throws leaves the library as it was.
template <class Edit>
auto change_skins(const Launcher& launcher, const std::string& account_id, Edit edit) {
    return change_record<SkinLibrary>(launcher.paths.skins_index(),
                                      [&](SkinLibrary& library) { return edit(library.account(account_id)); });
}

// The wanted name, with a number if one of `taken` has it.
std::string unique_name(std::span<const SavedSkin> taken, std::string_view wanted, std::string_view except_id = {}) {
    std::string first(base::trim(wanted));
    if (first.empty()) first = "Skin";
    const auto is_taken = [&](const std::string& name) {
        return std::ranges::any_of(taken, [&](const SavedSkin& skin) {
            return skin.id != except_id && base::ascii_lower(skin.name) == base::ascii_lower(name);
        });
    };
    return base::first_free(first, is_taken, [&](const std::string& number) { return first + ' ' + number; });
}

// Mends names that are empty or given twice and a selection of what is gone. Answers whether there was anything.
bool tidy(AccountSkins& account) {
    bool changed = false;
    for (std::size_t i = 0; i < account.skins.size(); ++i) {
        std::string& name = account.skins[i].name;
        const std::string settled = unique_name(std::span(account.skins).first(i), name);
        if (name == settled) continue;
        name = settled;
        changed = true;
    }
    if (account.selected && find(account.skins, *account.selected) == account.skins.end()) {
        account.selected.reset();
        changed = true;
    }
    return changed;
}

// The record has the image's name alone, or the whole path that it once had.
fs::path image_of(const Paths& paths, const SavedSkin& skin) {
    return paths.skins_dir() / fs::path(skin.file).filename();
}

SavedSkin with_path(const Paths& paths, SavedSkin skin) {
    skin.file = image_of(paths, skin).string();
    return skin;
}

// A new image; whoever does not record it removes it again.
class NewImage {
public:
    NewImage(const Paths& paths, const std::string& png) : path_(paths.skins_dir() / (id + ".png")) {
        with_io_errors([&] {
            base::create_folders(paths.skins_dir());
            base::replace_file(path_, png);
        });
    }
    ~NewImage() {
        std::error_code ignored;
        if (!kept_) fs::remove(path_, ignored);
    }
    NewImage(const NewImage&) = delete;

    std::string name() const { return path_.filename().string(); }
    void keep() { kept_ = true; }

    const std::string id = base::random_uuid();

private:
    fs::path path_;
    bool kept_ = false;
};

void remove_image(const fs::path& file) {
    std::error_code ignored;
    fs::remove(file, ignored);
}

struct Found {
    SavedSkin skin;
    std::string png;
};

SavedSkin recorded(const Launcher& launcher, const std::string& account_id, const std::string& skin_id) {
    auto library = read_record<SkinLibrary>(launcher.paths.skins_index());
    std::vector<SavedSkin>& skins = library.accounts[account_id].skins;
    const auto found = find(skins, skin_id);
    if (found == skins.end()) throw SkinNotFound();
    return *found;
}

Found read_skin(const Launcher& launcher, const std::string& account_id, const std::string& skin_id) {
    const SavedSkin skin = recorded(launcher, account_id, skin_id);
    return {skin, with_io_errors([&] { return base::read_file(image_of(launcher.paths, skin)); })};
}

// The services have the image of the one that was selected before, unless told otherwise.
void select(const Launcher& launcher, const std::string& account_id, const std::string& skin_id) {
    change_skins(launcher, account_id, [&](AccountSkins& account) { account.selected = skin_id; });
}

void select(const Launcher& launcher, const std::string& account_id, const std::string& skin_id,
            const std::optional<std::string>& texture) {
    change_skins(launcher, account_id, [&](AccountSkins& account) {
        account.selected = skin_id;
        account.texture = texture;
    });
}

void import_current_skin(Launcher& launcher, const std::string& account_id) {
    const SkinProfile profile = launcher.accounts.with_token(account_id, get_profile);
    if (!profile.skin_url) return;
    const auto cape = std::ranges::find(profile.capes, true, &Cape::active);
    const SkinChoice choice{.name = "Current skin",
                            .model = profile.model,
                            .cape_id = cape == profile.capes.end() ? std::nullopt : std::optional(cape->id)};
    const SavedSkin skin = create_preset(launcher, account_id, choice, download_texture(*profile.skin_url));
    select(launcher, account_id, skin.id, profile.skin_url);
}

}  // namespace

json::Fields SavedSkin::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&SavedSkin::id>("id"),           json::required<&SavedSkin::name>("name"),
        json::required<&SavedSkin::file>("file"),       json::required<&SavedSkin::model>("model"),
        json::optional<&SavedSkin::cape_id>("cape_id"),
    };
    return {"SavedSkin", fields};
}

json::Fields AccountSkins::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&AccountSkins::skins>("skins"),
        json::optional<&AccountSkins::selected>("selected"),
        json::sparse<&AccountSkins::texture>("texture"),
    };
    return {"AccountSkins", fields};
}

json::Fields SkinLibrary::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&SkinLibrary::accounts>("accounts"),
        json::optional<&SkinLibrary::skins>("skins"),
    };
    return {"SkinLibrary", fields};
}

AccountSkins& SkinLibrary::account(const std::string& id) {
    AccountSkins& account = accounts[id];
    std::ranges::move(skins, std::back_inserter(account.skins));
    skins.clear();
    return account;
}

AccountSkins list_skins(const Launcher& launcher, const std::string& account_id) {
    auto library = read_record<SkinLibrary>(launcher.paths.skins_index());
    const bool older_form = !library.skins.empty();
    AccountSkins account = library.account(account_id);
    if (tidy(account) || older_form) try {
            account = change_skins(launcher, account_id, [](AccountSkins& now) {
                tidy(now);
                return now;
            });
        } catch (const IoError&) {}  // it is tidied again the next time
    for (SavedSkin& skin : account.skins) skin = with_path(launcher.paths, std::move(skin));
    return account;
}

SavedSkin create_preset(const Launcher& launcher, const std::string& account_id, const SkinChoice& choice,
                        const std::string& png) {
    NewImage image(launcher.paths, png);
    SavedSkin skin{image.id, "", image.name(), model_named(choice.model), choice.cape_id};
    change_skins(launcher, account_id, [&](AccountSkins& account) {
        skin.name = unique_name(account.skins, choice.name);
        account.skins.insert(account.skins.begin(), skin);
    });
    image.keep();
    return with_path(launcher.paths, skin);
}

SavedSkin update_preset(const Launcher& launcher, const std::string& account_id, const std::string& skin_id,
                        const SkinChoice& choice, const std::optional<std::string>& png) {
    std::optional<NewImage> image;
    if (png) image.emplace(launcher.paths, *png);
    fs::path old_image;
    const SavedSkin changed = change_skins(launcher, account_id, [&](AccountSkins& account) {
        const auto skin = find(account.skins, skin_id);
        if (skin == account.skins.end()) throw SkinNotFound();
        skin->name = unique_name(account.skins, choice.name, skin_id);
        skin->model = model_named(choice.model);
        skin->cape_id = choice.cape_id;
        if (image) {
            old_image = image_of(launcher.paths, *skin);
            skin->file = image->name();
        }
        return *skin;
    });
    if (image) {
        image->keep();
        remove_image(old_image);
    }
    return with_path(launcher.paths, changed);
}

SavedSkin duplicate_skin(const Launcher& launcher, const std::string& account_id, const std::string& skin_id,
                         const std::string& name) {
    const auto [skin, png] = read_skin(launcher, account_id, skin_id);
    return create_preset(launcher, account_id, {name, skin.model, skin.cape_id}, png);
}

void delete_skin(const Launcher& launcher, const std::string& account_id, const std::string& skin_id,
                 base::Removal how) {
    std::ptrdiff_t position = 0;
    const auto removed = change_skins(launcher, account_id, [&](AccountSkins& account) -> std::optional<SavedSkin> {
        if (account.selected == skin_id) throw ModpackError("Can't delete the selected skin — apply another first");
        const auto skin = find(account.skins, skin_id);
        if (skin == account.skins.end()) return std::nullopt;
        position = skin - account.skins.begin();
        SavedSkin found = std::move(*skin);
        account.skins.erase(skin);
        return found;
    });
    if (!removed) return;
    const fs::path image = image_of(launcher.paths, *removed);
    std::error_code missing;
    try {
        if (fs::is_regular_file(image, missing) && !base::move_to_trash(image, how)) remove_image(image);
    } catch (const base::Error&) {  // there is no trash: it stays
        change_skins(launcher, account_id, [&](AccountSkins& account) {
            const auto size = static_cast<std::ptrdiff_t>(account.skins.size());
            account.skins.insert(account.skins.begin() + std::min(position, size), *removed);
        });
        throw;
    }
}

void apply_saved_skin(Launcher& launcher, const std::string& account_id, const std::string& skin_id) {
    const auto found = read_skin(launcher, account_id, skin_id);
    launcher.accounts.with_token(account_id,
                                 [&](const std::string& token) { upload_skin(token, found.png, found.skin.model); });
    std::optional<std::string> texture;
    try {
        texture = launcher.accounts.with_token(account_id, get_profile).skin_url;
    } catch (const CoreError&) {}  // it is on all the same
    select(launcher, account_id, skin_id, texture);
    launcher.accounts.with_token(account_id, [&](const std::string& token) { set_cape(token, found.skin.cape_id); });
}

SkinProfile worn_skin(Launcher& launcher, const std::string& account_id) {
    AccountSkins known;  // from before the answer: one may be put on meanwhile
    try {
        known = list_skins(launcher, account_id);
    } catch (const CoreError&) {}  // whoever asks for the list is told
    const SkinProfile profile = launcher.accounts.with_token(account_id, get_profile);
    if (!known.selected) return profile;
    const bool same_model = find(known.skins, *known.selected)->model == profile.model;
    if (known.texture == profile.skin_url && same_model) return profile;
    try {
        change_skins(launcher, account_id, [&](AccountSkins& now) {
            if (now.selected != known.selected || now.texture != known.texture) return;
            if (!now.texture && same_model) now.texture = profile.skin_url;  // nobody could tell when it was put on
            else now.selected.reset();
        });
    } catch (const CoreError&) {}  // the next look does it
    return profile;
}

SavedSkin update_worn_skin(Launcher& launcher, const std::string& account_id, const std::string& skin_id,
                           const SkinChoice& choice, const std::optional<std::string>& png) {
    const SavedSkin before = recorded(launcher, account_id, skin_id);
    const bool same_look = !png && before.model == model_named(choice.model) && before.cape_id == choice.cape_id;
    std::optional<SavedSkin> worn;  // the selected one until the new look is on
    if (!same_look && fs::exists(image_of(launcher.paths, before))) {
        worn = duplicate_skin(launcher, account_id, skin_id, before.name);
        select(launcher, account_id, worn->id);
    }
    const auto replace_worn = [&] {
        select(launcher, account_id, skin_id);
        if (worn) delete_skin(launcher, account_id, worn->id);
    };
    SavedSkin changed;
    try {
        changed = update_preset(launcher, account_id, skin_id, choice, png);
    } catch (const CoreError&) {
        replace_worn();
        throw;
    }
    try {
        apply_saved_skin(launcher, account_id, skin_id);
    } catch (const CoreError& error) {
        // It may be nothing but the cape that was refused.
        if (list_skins(launcher, account_id).selected == skin_id) replace_worn();
        throw NotWorn(error.what());
    }
    replace_worn();
    return changed;
}

AccountSkins seed_current_skin(Launcher& launcher, const std::string& account_id) {
    const base::Turn turn("first skin of " + account_id, {});  // a second call finds what the first one imports
    auto library = read_record<SkinLibrary>(launcher.paths.skins_index());
    if (library.accounts[account_id].skins.empty()) {
        try {
            import_current_skin(launcher, account_id);
        } catch (const CoreError&) {}  // nobody asked for it; the next look at the skins tries again
    }
    return list_skins(launcher, account_id);
}

}  // namespace Vornick_core::skins
