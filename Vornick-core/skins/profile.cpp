#include "Vornick-core/skins/profile.h"

#include "Vornick-core/error.h"
#include "base/http.h"
#include "base/json_rows.h"
#include "base/services.h"
#include "base/text.h"
#include "base/uuid.h"

#include <algorithm>
#include <cstring>

#include <arpa/inet.h>

namespace Vornick_core::skins {
namespace {

// The services' own records.
struct ApiSkin {
    std::string state, url, variant;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::if_readable<&ApiSkin::state>("state"),
            json::if_readable<&ApiSkin::url>("url"),
            json::if_readable<&ApiSkin::variant>("variant"),
        };
        return {"ApiSkin", fields};
    }
};

struct ApiCape {
    std::string id, state, url, alias;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&ApiCape::id>("id"),
            json::if_readable<&ApiCape::state>("state"),
            json::if_readable<&ApiCape::url>("url"),
            json::if_readable<&ApiCape::alias>("alias"),
        };
        return {"ApiCape", fields};
    }
};

struct ApiProfile {
    std::string id, name;
    std::vector<ApiSkin> skins;
    std::vector<ApiCape> capes;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::if_readable<&ApiProfile::id>("id"),
            json::if_readable<&ApiProfile::name>("name"),
            json::if_readable<&ApiProfile::skins>("skins"),
            json::if_readable<&ApiProfile::capes>("capes"),
        };
        return {"ApiProfile", fields};
    }
};

struct CapeChoice {
    std::string cape_id;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&CapeChoice::cape_id>("capeId")};
        return {"CapeChoice", fields};
    }
};

constexpr std::string_view active = "ACTIVE";

// Textures are named by plain http addresses, which the page refuses to load.
std::string https(const std::string& url) {
    constexpr std::string_view plain = "http://";
    return url.starts_with(plain) ? "https://" + url.substr(plain.size()) : url;
}

SkinProfile map_profile(ApiProfile from) {
    SkinProfile profile{.id = std::move(from.id), .name = std::move(from.name), .skin_url = {}, .model = "classic"};
    auto worn = std::ranges::find(from.skins, active, &ApiSkin::state);
    if (worn == from.skins.end()) worn = from.skins.begin();
    if (worn != from.skins.end()) {
        profile.model = model_named(base::ascii_lower(worn->variant));
        if (!worn->url.empty()) profile.skin_url = https(worn->url);
    }
    for (const ApiCape& cape : from.capes)
        profile.capes.push_back(
            {cape.id, cape.alias.empty() ? cape.id : cape.alias, https(cape.url), cape.state == active});
    return profile;
}

constexpr std::uint64_t max_texture = 16 << 20;

http::Request request_to(std::string url) {
    return {.url = std::move(url),
            .user_agent = "VornickLauncher",
            .total_limit = std::chrono::seconds(60),
            .max_body = max_texture};
}

http::Response reply_to(const http::Request& request) {
    try {
        return http::send(request);
    } catch (const http::Error& error) { throw RemoteError(error.what()); }
}

http::Response ask_services(const std::string& token, const std::string& method, const std::string& path,
                            std::vector<http::Header> headers = {}, std::string body = {}) {
    http::Request request = request_to(base::service("mc-services") + "/minecraft/profile" + path);
    request.method = method;
    request.headers = std::move(headers);
    request.secret_headers = {{"Authorization", "Bearer " + token}};
    request.body = std::move(body);
    http::Response reply = reply_to(request);
    if (reply.status == 401 || reply.status == 403) throw SessionExpired();
    if (!reply.ok())
        throw RemoteError("minecraft services -> " + http::reason(reply.status), http::refusal_code(reply.status));
    return reply;
}

// The services refuse other sizes without a word.
void check_size(std::string_view png) {
    constexpr std::size_t place = 16;  // of width and height
    std::uint32_t size[2];
    if (!png.starts_with("\x89PNG") || png.size() < place + sizeof size) return;
    std::memcpy(size, png.data() + place, sizeof size);
    const auto width = ::ntohl(size[0]), height = ::ntohl(size[1]);
    if (width != 64 || (height != 64 && height != 32))
        throw CoreError("Minecraft takes skins of 64 × 64 pixels, and this one has " + std::to_string(width) + " × " +
                        std::to_string(height));
}

}  // namespace

json::Fields Cape::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Cape::id>("id"),
        json::required<&Cape::name>("name"),
        json::required<&Cape::url>("url"),
        json::required<&Cape::active>("active"),
    };
    return {"Cape", fields};
}

json::Fields SkinProfile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&SkinProfile::id>("id"),
        json::required<&SkinProfile::name>("name"),
        json::optional<&SkinProfile::skin_url>("skin_url"),
        json::required<&SkinProfile::model>("model"),
        json::required<&SkinProfile::capes>("capes"),
    };
    return {"SkinProfile", fields};
}

std::string model_named(const std::string& name) { return name == "slim" ? name : "classic"; }

SkinProfile get_profile(const std::string& token) {
    const http::Response reply = ask_services(token, "GET", "");
    try {
        return map_profile(json::from_text<ApiProfile>(reply.body));
    } catch (const json::Error& error) { throw RemoteError("decode profile: " + std::string(error.what())); }
}

void upload_skin(const std::string& token, const std::string& png, const std::string& model) {
    check_size(png);
    const std::string boundary = base::random_uuid();
    const std::string part = "--" + boundary + "\r\nContent-Disposition: form-data; name=";
    ask_services(token, "POST", "/skins", {{"Content-Type", "multipart/form-data; boundary=" + boundary}},
                 part + "\"variant\"\r\n\r\n" + model_named(model) + "\r\n" + part +
                     "\"file\"; filename=\"skin.png\"\r\nContent-Type: image/png\r\n\r\n" + png + "\r\n--" + boundary +
                     "--\r\n");
}

void set_cape(const std::string& token, const std::optional<std::string>& cape_id) {
    const std::string path = "/capes/active";
    if (!cape_id) ask_services(token, "DELETE", path);
    else ask_services(token, "PUT", path, {{"Content-Type", "application/json"}}, json::to_text(CapeChoice{*cape_id}));
}

std::string download_texture(const std::string& url) {
    http::Response reply = reply_to(request_to(url));
    if (!reply.ok()) throw RemoteError("texture -> " + http::reason(reply.status), http::refusal_code(reply.status));
    return std::move(reply.body);
}

}  // namespace Vornick_core::skins
