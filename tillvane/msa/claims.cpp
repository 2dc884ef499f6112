// The claims of Minecraft's access token, a JSON Web Token.
#include "base/json.h"
#include "tillvane/msa/login.h"

#include <cmath>

namespace {

// Seconds since 1970; whatever is no such number counts as absent.
struct ClaimTime {
    std::optional<double> seconds;
};

}  // namespace

template <>
struct json::Codec<ClaimTime> {
    static void read(const Value& value, ClaimTime& out) {
        try {
            double seconds = 0;
            json::read(value, seconds);
            if (seconds >= 0 && seconds < 0x1p64) out.seconds = std::round(seconds);
        } catch (const Error&) {}
    }
    static void write(const ClaimTime&, Value&) {}  // claims are only read
};

namespace tillvane::msa {
namespace {

enum class Algorithm { hs256, hs384, hs512, es256, es384, rs256, rs384, rs512, ps256, ps384, ps512, eddsa };
std::span<const std::string_view> json_names(Algorithm) {
    static constexpr std::string_view names[] = {"HS256", "HS384", "HS512", "ES256", "ES384", "RS256",
                                                 "RS384", "RS512", "PS256", "PS384", "PS512", "EdDSA"};
    return names;
}

struct TokenHeader {
    Algorithm algorithm{};
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&TokenHeader::algorithm>("alg")};
        return {"Header", fields};
    }
};

struct MinecraftToken {
    std::string xuid;
    ClaimTime expiry;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&MinecraftToken::xuid>("xuid"),
            json::optional<&MinecraftToken::expiry>("exp"),
        };
        return {"MinecraftToken", fields};
    }
};

// Without padding; bits left over at the end must be zero.
std::string from_base64url(std::string_view text) {
    constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    std::string bytes;
    std::uint32_t buffer = 0;
    int bits = 0;
    for (const char c : text) {
        const auto value = alphabet.find(c);
        if (value == std::string_view::npos) throw InvalidToken("the access token is not base64url");
        buffer = buffer << 6 | static_cast<std::uint32_t>(value);
        bits += 6;
        if (bits < 8) continue;
        bits -= 8;
        bytes += static_cast<char>(buffer >> bits);
        buffer &= (1u << bits) - 1;
    }
    if (bits == 6 || buffer != 0) throw InvalidToken("the access token is not base64url");
    return bytes;
}

template <class T>
T decode_part(std::string_view part) {
    try {
        return json::from_text<T>(from_base64url(part));
    } catch (const json::Error& error) {
        throw InvalidToken("cannot read the access token: " + std::string(error.what()));
    }
}

}  // namespace

std::string xuid_of(const std::string& access_token, std::int64_t now_seconds) {
    const auto second_dot = access_token.rfind('.');
    const auto first_dot = second_dot == 0 || second_dot == std::string::npos ? std::string::npos
                                                                              : access_token.rfind('.', second_dot - 1);
    if (first_dot == std::string::npos) throw InvalidToken("the access token has no claims");
    const std::string_view token = access_token;

    decode_part<TokenHeader>(token.substr(0, first_dot));
    auto claims = decode_part<MinecraftToken>(token.substr(first_dot + 1, second_dot - first_dot - 1));
    if (!claims.expiry.seconds) throw InvalidToken("the access token does not say when it expires");
    constexpr int leeway = 60;
    if (*claims.expiry.seconds < static_cast<double>(now_seconds - leeway)) throw ExpiredToken();
    return std::move(claims.xuid);
}

}  // namespace tillvane::msa
