/*
 * Makes Ed25519 keys and signatures and checks them, in two forms: bare ones, and those of
 * signify, where a tag and a key id stand before the bytes. A PublicKey is parsed once and
 * remembers an id only for signify; that id later decides how a signature file is read. Bad keys
 * throw, while bad signatures just do not verify.
 */
#include "packwiz/unsup/signing.h"

#include "base/digest.h"
#include "base/text.h"
#include "packwiz/error.h"

#include <algorithm>

#include <sodium.h>

namespace packwiz::unsup {
namespace {

constexpr std::string_view tag = "Ed";  // begins every blob of signify
constexpr std::size_t id_length = 8;
constexpr std::size_t point_length = crypto_sign_PUBLICKEYBYTES, signature_length = crypto_sign_BYTES;

const unsigned char* raw(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }
unsigned char* raw(std::string& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

// Always eight bytes, the highest first: 1 becomes seven zero bytes and then a 1. Key and
// signature both use it, so their ids compare as plain bytes.
std::string big_endian(std::uint64_t number) {
    std::string bytes(id_length, '\0');
    for (std::size_t i = id_length; i-- > 0; number >>= 8) bytes[i] = static_cast<char>(number & 0xff);
    return bytes;
}

// The key pair that belongs to a seed; the secret half is wiped after use.
struct KeyPair {
    // The members are made before this body runs, so point already has its full length to be
    // written into.
    explicit KeyPair(const SigningKey& key) { crypto_sign_seed_keypair(raw(point), secret, key.seed.data()); }
    ~KeyPair() { sodium_memzero(secret, sizeof secret); }
    // A copy would be a second place with the secret half.
    KeyPair(const KeyPair&) = delete;

    std::string point = std::string(point_length, '\0');
    unsigned char secret[crypto_sign_SECRETKEYBYTES];
};

}  // namespace

// Whatever is not "ed25519", also an unknown or empty name, means signify. Case and outer spaces
// do not matter.
SignFormat sign_format(std::string_view name) {
    return base::ascii_lower(base::trim(name)) == "ed25519" ? SignFormat::ed25519 : SignFormat::signify;
}

SigningKey SigningKey::make() {
    SigningKey key;
    randombytes_buf(key.seed.data(), key.seed.size());
    randombytes_buf(&key.id, sizeof key.id);
    return key;
}

std::string public_key_text(const SigningKey& key, SignFormat format) {
    const KeyPair pair(key);
    if (format == SignFormat::ed25519) return "ed25519 " + base::base64(pair.point);
    return "signify " + base::base64(std::string(tag) + big_endian(key.id) + pair.point);
}

std::string sign(const SigningKey& key, SignFormat format, std::string_view message) {
    const KeyPair pair(key);
    std::string signature(signature_length, '\0');
    crypto_sign_detached(raw(signature), nullptr, raw(message), message.size(), pair.secret);
    // This form is the 64 bytes alone, not text; the other is a comment line and a line of base64.
    if (format == SignFormat::ed25519) return signature;
    return "untrusted comment: signature from Vornick\n" +
           base::base64(std::string(tag) + big_endian(key.id) + signature) + '\n';
}

namespace {

bool is_symbol(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '+' || c == '/';
}

// A key or signature has one text only, so unlike base::from_base64 this takes no other forms.
std::string from_strict_base64(std::string_view text) {
    const auto fail = [&](const std::string& why) { throw Error("invalid base64: " + why); };
    const auto symbol_at = [&](std::size_t at) {
        return "symbol " + std::to_string(static_cast<unsigned char>(text[at])) + ", offset " + std::to_string(at) +
               '.';
    };
    // Counts the symbols at the beginning; everything after them has to be padding.
    const auto symbols = static_cast<std::size_t>(std::find_if_not(text.begin(), text.end(), is_symbol) - text.begin());
    const std::size_t padding = text.size() - symbols;
    // Padding may follow only two or three symbols of a group of four, so "Q=" fails at offset 1
    // and "QQ==" goes on.
    if (padding > 0 && (text[symbols] != '=' || symbols % 4 < 2)) fail("Invalid " + symbol_at(symbols));
    // One symbol left over holds six bits, too few for a byte.
    if (symbols % 4 == 1) fail("Invalid input length: " + std::to_string(text.size()));
    // Two symbols over need "==", three need "=", and full groups need none.
    if (text.substr(symbols) != std::string_view("==").substr(0, (4 - symbols % 4) % 4)) fail("Invalid padding");
    const std::string bytes = base::from_base64(text).value_or("");
    // Finds set bits that decoding drops: "QR==" gives the same byte as "QQ==", which is how it is
    // encoded again. An empty text has passed by now, so there is a last symbol.
    if (base::base64(bytes) != text) fail("Invalid last " + symbol_at(symbols - 1));
    return bytes;
}

std::string checked_point(std::string_view bytes) {
    if (bytes.size() != point_length) throw Error("ed25519 public key must be 32 bytes");
    // libsodium's own check also refuses points of small order; those fail when they verify.
    unsigned char sum[crypto_core_ed25519_BYTES];
    // The sum itself is not used. Adding the point to itself fails when the bytes are not a point
    // on the curve.
    if (crypto_core_ed25519_add(sum, raw(bytes), raw(bytes)) != 0)
        throw Error("invalid ed25519 public key: signature error: Cannot decompress Edwards point");
    return std::string(bytes);
}

}  // namespace

PublicKey::PublicKey(std::string_view text) {
    text = base::trim(text);
    const std::string_view type = base::first_word(text);
    // The first word is the whole text, so no key follows the type.
    if (type.size() == text.size()) throw Error("public key must be 'ed25519 <base64>' or 'signify <base64>'");
    const std::string bytes = from_strict_base64(base::trim(text.substr(type.size())));
    if (type == "ed25519") {
        point_ = checked_point(bytes);
    } else if (type == "signify") {
        // At least 2 + 8 + 32 = 42 bytes are needed; what follows them is ignored.
        if (bytes.size() < tag.size() + id_length + point_length || !bytes.starts_with(tag))
            throw Error("not a signify Ed25519 public key");
        id_ = bytes.substr(tag.size(), id_length);
        point_ = checked_point(std::string_view(bytes).substr(tag.size() + id_length, point_length));
    } else {
        throw Error("unknown public key type '" + std::string(type) + "'");
    }
}

namespace {

// The signature in a signify file: its second line. None when the file is malformed or of another key.
std::optional<std::string> signify_signature(std::string_view file, const std::string& id) {
    const std::size_t comment_end = file.find('\n');
    if (comment_end == file.npos || !base::is_utf8(file)) return std::nullopt;
    file.remove_prefix(comment_end + 1);
    try {
        const std::string blob = from_strict_base64(base::trim(file.substr(0, file.find('\n'))));
        const std::string head = std::string(tag) + id;
        // The id is compared with the tag, so a signature of another key is turned away before any
        // verifying.
        if (!blob.starts_with(head) || blob.size() < head.size() + signature_length) return std::nullopt;
        return blob.substr(head.size(), signature_length);
    } catch (const Error&) { return std::nullopt; }
}

}  // namespace

bool PublicKey::verifies(std::string_view message, std::string_view file) const {
    const std::optional<std::string> signature = id_ ? signify_signature(file, *id_) : std::string(file);
    // The length has to be checked first, since libsodium takes no length and reads 64 bytes from
    // the signature.
    return signature && signature->size() == signature_length &&
           crypto_sign_verify_detached(raw(*signature), raw(message), message.size(), raw(point_)) == 0;
}

}  // namespace packwiz::unsup
