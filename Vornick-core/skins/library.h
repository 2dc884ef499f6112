// The skins that players keep, a list for each account. They are images beside "skins.json", which names them.
#pragma once

#include "Vornick-core/error.h"
#include "Vornick-core/launcher.h"
#include "Vornick-core/skins/profile.h"
#include "base/json.h"
#include "base/trash.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core::skins {

struct SavedSkin {
    std::string id;
    std::string name;   // no other of the account's, but for the case of its letters
    std::string file;   // the whole path of the image; the file names only the image, as the folder may move
    std::string model;  // "slim" or "classic"
    std::optional<std::string> cape_id;
    static json::Fields json_fields();
};

struct AccountSkins {
    std::vector<SavedSkin> skins;         // the newest first
    std::optional<std::string> selected;  // the one that the player wears, as far as is known
    std::optional<std::string> texture;   // where the services have its image: each has an address of its own
    static json::Fields json_fields();
};

struct SkinLibrary {
    std::map<std::string, AccountSkins> accounts;
    std::vector<SavedSkin> skins;  // of an older form of the file; they go to the first account that is asked for
    static json::Fields json_fields();

    AccountSkins& account(const std::string& id);
};

// What the player says of a skin.
struct SkinChoice {
    std::string name;
    std::string model;
    std::optional<std::string> cape_id;
};

// Throws SerializationError for a damaged "skins.json". The next change sets that aside and begins a new one.
AccountSkins list_skins(const Launcher&, const std::string& account_id);

// Each throws IoError, and ModpackError when there is no such skin. `png` is kept as it is.
SavedSkin create_preset(const Launcher&, const std::string& account_id, const SkinChoice&, const std::string& png);
SavedSkin update_preset(const Launcher&, const std::string& account_id, const std::string& skin_id, const SkinChoice&,
                        const std::optional<std::string>& png);
SavedSkin duplicate_skin(const Launcher&, const std::string& account_id, const std::string& skin_id,
                         const std::string& name);
void delete_skin(const Launcher&, const std::string& account_id, const std::string& skin_id,
                 base::Removal = base::Removal::for_good);  // not the selected one

// Puts a skin and its cape on the player's profile.
void apply_saved_skin(Launcher&, const std::string& account_id, const std::string& skin_id);

struct NotWorn : ModpackError {
    explicit NotWorn(const std::string& reason) : ModpackError("saved, but not put on: " + reason, "not-worn") {}
};

// What the player wears at the services. Where that is another skin than the selected one, which was put on elsewhere,
// none is selected any more.
SkinProfile worn_skin(Launcher&, const std::string& account_id);

// Changes the selected skin and puts it on. Where the services refuse that, the change stays, and what the player still
// wears stays beside it as a skin of its own; throws NotWorn.
SavedSkin update_worn_skin(Launcher&, const std::string& account_id, const std::string& skin_id, const SkinChoice&,
                           const std::optional<std::string>& png);

// Begins an empty list with the skin that the player wears, if that can be had.
AccountSkins seed_current_skin(Launcher&, const std::string& account_id);

}  // namespace Vornick_core::skins
