// A player's skins and capes at the Minecraft services. All throw RemoteError; those that take a token throw
// SessionExpired when it is refused, for which see Accounts::with_token.
#pragma once

#include "base/json.h"

#include <optional>
#include <string>
#include <vector>

namespace Vornick_core::skins {

struct Cape {
    std::string id;
    std::string name;
    std::string url;
    bool active = false;
    static json::Fields json_fields();
};

struct SkinProfile {
    std::string id;
    std::string name;
    std::optional<std::string> skin_url;  // of the worn skin
    std::string model;                    // "slim" or "classic"
    std::vector<Cape> capes;
    static json::Fields json_fields();
};

std::string model_named(const std::string& name);  // "classic", unless it is exactly "slim"

SkinProfile get_profile(const std::string& token);
void upload_skin(const std::string& token, const std::string& png, const std::string& model);
void set_cape(const std::string& token, const std::optional<std::string>& cape_id);  // none hides it

std::string download_texture(const std::string& url);

}  // namespace Vornick_core::skins
