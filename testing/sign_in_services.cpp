/*
 * Plays the whole chain of a Microsoft sign-in for a Minecraft client: device code, Microsoft
 * token, Xbox user token, XSTS token, Minecraft token, and then the player's profile, skin and
 * cape. The handlers share one state, guarded by one mutex. Tokens are not stored but derived from
 * a counter of grants, so each handler can recompute the one value that it accepts, and a new
 * grant makes the tokens of the one before stale.
 */
#include "testing/sign_in_services.h"

#include "base/digest.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <ctime>
#include <mutex>

namespace testing {
namespace {

using nlohmann::json;

constexpr const char* verification_page = R"(<!doctype html>
<title>Enter code</title>
<form method="post"><input id="otc" name="otc"><input type="submit" id="idSIButton9" value="Next"></form>
)";

Reply refusal(const std::string& error) {
    const json body = {{"error", error},
                       {"error_description", "AADSTS70000: " + error},
                       {"trace_id", "trace"},
                       {"correlation_id", "correlation"}};
    return {.body = body.dump(), .status = 400};
}

// A skin and a cape as small as they get: 64x64 and 64x32 pixels.
constexpr const char* skin_png =
    "iVBORw0KGgoAAAANSUhEUgAAAEAAAABABAMAAABYR2ztAAAAGFBMVEUAAADEimY6Jh0qfZwvNlX///+wLj3ywU7o8JzBAAAACHRSTlMA//////"
    "///9XKVDIAAABLSURBVHjaY2AAAiUgEAQCBlxgBChQQgPkKQAZT5kCUUeRQJwKBNEADRS4QIExFjCqgIAClFAdHgpGwSjABtATzqgCAgoIlrhD"
    "UgEAAI6iPD2faa4AAAAASUVORK5CYII=";
constexpr const char* cape_png =
    "iVBORw0KGgoAAAANSUhEUgAAAEAAAAAgBAMAAABQs2O3AAAAGFBMVEUAAADEimY6Jh0qfZwvNlX///+wLj3ywU7o8JzBAAAACHRSTlMA//////"
    "///9XKVDIAAAA+SURBVHjaYyhLS0tPS0sDUQxYAVQSROFSADMgDZcCuCU4FMANwKUA4UrsChAG4FAw6k0IKEcAMr05CkYSAACuV0zo1BV+2wAA"
    "AABJRU5ErkJggg==";

// What a form with a file holds under a name.
std::string form_part(const Request& request, const std::string& name) {
    const std::string type = request.header("Content-Type");
    // Takes the rest of the header as the boundary, which therefore has to be its last parameter
    // and unquoted. With boundary=x, a part ends at a line break followed by "--x".
    const std::string end = "\r\n--" + type.substr(type.find("boundary=") + 9);
    // The leading "; " keeps this from matching inside a filename parameter.
    const std::size_t part = request.body.find("; name=\"" + name + "\"");
    const std::size_t start = request.body.find("\r\n\r\n", part) + 4;
    // A missing part has to be caught here, because `start` is then a meaningless small number.
    return part == std::string::npos ? "" : request.body.substr(start, request.body.find(end, start) - start);
}

// Tokens carry the number of the grant that they come from.
struct State {
    // Held by the handlers during each request, as they read and change the fields below without
    // further locking.
    std::mutex mutex;
    std::string skin, variant = "CLASSIC", active_cape;
    bool approved = false;
    int grants = 0;
    int logins = 0;
    std::time_t last_login = 0;

    // After the first grant this gives "refresh-1" for "refresh", and after the second
    // "refresh-2".
    std::string token(const std::string& kind) const { return kind + "-" + std::to_string(grants); }

    // The counter goes up first, so the tokens in the answer are already those of the new grant.
    Reply grant() {
        ++grants;
        const json body = {
            {"token_type", "Bearer"}, {"scope", "XboxLive.signin"},         {"expires_in", 3600},
            {"ext_expires_in", 3600}, {"access_token", token("microsoft")}, {"refresh_token", token("refresh")}};
        return {.body = body.dump()};
    }

    Reply xbox(const std::string& kind) const {
        const json body = {{"IssueInstant", "2025-01-01T10:00:00.0Z"},
                           {"NotAfter", "2025-01-15T10:00:00.0Z"},
                           {"Token", token(kind)},
                           {"DisplayClaims", {{"xui", {{{"uhs", "1234567890"}}}}}}};
        return {.body = body.dump()};
    }

    // Expires in a day, in agreement with the expires_in of the login's answer.
    std::string minecraft() const {
        return minecraft_token("2535400000000000", std::time(nullptr) + 86400, token("signature"));
    }
};

std::string base64url(const std::string& text) {
    std::string out = base::base64(text);
    // Without padding, find gives npos, on which erase would throw; the minimum turns that into
    // the end of the text, where nothing is erased.
    out.erase(std::min(out.find('='), out.size()));
    std::ranges::replace(out, '+', '-');
    std::ranges::replace(out, '/', '_');
    return out;
}

}  // namespace

// Joins header, claims and signature with dots, as in a JWT. The signature is the given text as it
// is, not computed from the claims.
std::string minecraft_token(const std::string& xuid, long long expires, const std::string& signature) {
    const json claims = {{"xuid", xuid}, {"exp", expires}};
    return base64url(R"({"alg":"RS256","kid":"x"})") + "." + base64url(claims.dump()) + "." + signature;
}

void serve_sign_in(StandIn& server, Approval approval, Player player) {
    const auto state = std::make_shared<State>();
    state->approved = approval == Approval::given;
    // Registers a handler that runs under the lock. The wrapper holds a share of the state, which
    // keeps it alive after serve_sign_in returns; the handlers themselves capture only a reference
    // to it.
    const auto answer = [&](const std::string& path, std::function<Reply(const Request&)> reply) {
        server.answer(path, [state, reply = std::move(reply)](const Request& request) {
            const std::lock_guard lock(state->mutex);
            return reply(request);
        });
    };
    State& s = *state;

    // The interval is fixed here: 0 if approval is already given, so that polling need not wait,
    // else 1 second.
    const json code = {
        {"user_code", "ABCD1234"}, {"device_code", "device code"},   {"verification_uri", server.url("/ms-login/link")},
        {"expires_in", 900},       {"interval", s.approved ? 0 : 1}, {"message", "Enter the code ABCD1234."}};
    server.serve("/ms-login/consumers/oauth2/v2.0/devicecode", {.body = code.dump()});
    answer("/ms-login/link", [&s](const Request& request) -> Reply {
        if (request.method != "POST") return {.body = verification_page, .type = "text/html"};
        if (request.body != "otc=ABCD1234") return {.body = "<title>Wrong code</title>", .type = "text/html"};
        s.approved = true;
        return {.body = "<title>Signed in</title>", .type = "text/html"};
    });
    answer("/ms-login/consumers/oauth2/v2.0/token", [&s](const Request& request) {
        // Only the refresh token of the latest grant is accepted, and it has to be the last field
        // of the form. Using refresh-1 leads to grant 2, after which refresh-1 is refused as
        // invalid_grant.
        if (request.body.find("grant_type=refresh_token") != std::string::npos)
            return request.body.ends_with("&refresh_token=" + s.token("refresh")) ? s.grant()
                                                                                  : refusal("invalid_grant");
        return s.approved ? s.grant() : refusal("authorization_pending");
    });

    answer("/xbl-user/user/authenticate", [&s](const Request& request) -> Reply {
        if (json::parse(request.body)["Properties"]["RpsTicket"] != "d=" + s.token("microsoft")) return {.status = 401};
        return s.xbox("user");
    });
    answer("/xbl-xsts/xsts/authorize", [&s](const Request& request) -> Reply {
        if (json::parse(request.body)["Properties"]["UserTokens"] != json{s.token("user")}) return {.status = 403};
        return s.xbox("xsts");
    });
    answer("/mc-services/authentication/login_with_xbox", [&s](const Request& request) -> Reply {
        if (json::parse(request.body)["identityToken"] != "XBL3.0 x=1234567890;" + s.token("xsts"))
            return {.status = 401};
        // Counts logins that follow each other by less than 60 seconds. Five in a row succeed and
        // the sixth gets 429. A refused one also renews last_login, so the count starts again only
        // after a pause of a minute. Requests with a wrong identity token return earlier and do
        // not count.
        s.logins = std::time(nullptr) - s.last_login < 60 ? s.logins + 1 : 1;
        s.last_login = std::time(nullptr);
        if (s.logins > 5) return {.status = 429};
        const json body = {{"username", "01234567-89ab-cdef-0123-456789abcdef"},
                           {"roles", json::array()},
                           {"access_token", s.minecraft()},
                           {"expires_in", 86400},
                           {"token_type", "Bearer"}};
        return {.body = body.dump()};
    });
    const auto answer_player = [&](const std::string& path, std::function<Reply(const Request&)> reply) {
        answer("/mc-services/minecraft/profile" + path,
               [&s, reply = std::move(reply)](const Request& request) -> Reply {
                   // Compares only the token's last part, the signature, which carries the number
                   // of the grant. The dot makes sure that the whole part is compared.
                   const bool known = request.header("Authorization").ends_with("." + s.token("signature"));
                   return known ? reply(request) : Reply{.status = 401};
               });
    };
    s.skin = *base::from_base64(skin_png);
    answer("/textures/skin", [&s](const Request&) -> Reply { return {.body = s.skin, .type = "image/png"}; });
    // In capitals, as clients turn http into https. Each skin has an address of its own.
    const std::string skin_url = "HTTP" + server.url("/textures/skin?").substr(4);
    answer_player("", [&s, player, skin_url](const Request&) -> Reply {
        const std::string digest = base::hex_digest(base::DigestKind::md5, s.skin);
        const json skin = {{"id", "skin"}, {"state", "ACTIVE"}, {"url", skin_url + digest}, {"variant", s.variant}};
        const json cape = {{"id", player.cape},
                           {"state", s.active_cape == player.cape ? "ACTIVE" : "INACTIVE"},
                           {"url", "data:image/png;base64," + std::string(cape_png)},
                           {"alias", "Traveller"}};
        const json body = {
            {"id", player.id}, {"name", player.name}, {"skins", json::array({skin})}, {"capes", json::array({cape})}};
        return {.body = body.dump()};
    });
    answer_player("/skins", [&s](const Request& request) -> Reply {
        const std::string variant = form_part(request, "variant"), file = form_part(request, "file");
        // Checks the start of the PNG signature, not the image itself.
        if (request.method != "POST" || !file.starts_with("\x89PNG") || (variant != "slim" && variant != "classic"))
            return {.status = 400};
        s.skin = file;
        s.variant = variant == "slim" ? "SLIM" : "CLASSIC";
        return {};
    });
    answer_player("/capes/active", [&s, player](const Request& request) -> Reply {
        // Hiding a cape is a DELETE. Showing one takes a PUT whose JSON is exactly the object with
        // the player's cape id; an extra key or another id gives 400.
        if (request.method == "DELETE") s.active_cape.clear();
        else if (request.method == "PUT" && json::parse(request.body) == json{{"capeId", player.cape}})
            s.active_cape = player.cape;
        else return {.status = 400};
        return {};
    });
}

}  // namespace testing
