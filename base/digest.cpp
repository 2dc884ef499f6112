/*
 * Computes digests with OpenSSL and converts bytes to and from text, with Base64 and random bytes
 * from libsodium. A Digest sets up its OpenSSL context in the constructor, takes bytes through
 * add() in as many pieces as come, and closes with hex(), after which it takes no more. A failing
 * OpenSSL step throws through check(), while text that is not Base64 gives nullopt.
 */
#include "base/digest.h"

#include <algorithm>
#include <stdexcept>

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <sodium.h>

namespace base {
namespace {

// OpenSSL, which requests use as well, must not clean up when the process ends: a thread that still works, or just ends
// itself, would crash. Only its first call can say so.
[[maybe_unused]] const int never_cleans_up = ::OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

// Fetched once: looking an algorithm up costs more than digesting a small file.
const EVP_MD* algorithm(DigestKind kind) {
    // The order must be that of DigestKind, whose value is the index: sha256 is 2 and finds the
    // third entry.
    static EVP_MD* const algorithms[] = {
        EVP_MD_fetch(nullptr, "MD5", nullptr),
        EVP_MD_fetch(nullptr, "SHA1", nullptr),
        EVP_MD_fetch(nullptr, "SHA256", nullptr),
        EVP_MD_fetch(nullptr, "SHA512", nullptr),
    };
    return algorithms[static_cast<std::size_t>(kind)];
}

void check(int result) {
    if (result != 1) throw std::runtime_error("the digest could not be computed");
}

}  // namespace

struct Digest::Context {
    Context() : evp(EVP_MD_CTX_new()) {}
    ~Context() { EVP_MD_CTX_free(evp); }
    EVP_MD_CTX* evp;
};

Digest::Digest(DigestKind kind) : context_(std::make_unique<Context>()) {
    check(EVP_DigestInit_ex2(context_->evp, algorithm(kind), nullptr));
}
Digest::Digest(Digest&&) noexcept = default;
Digest::~Digest() = default;

void Digest::add(std::string_view bytes) { check(EVP_DigestUpdate(context_->evp, bytes.data(), bytes.size())); }

std::string Digest::hex() {
    unsigned char result[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    check(EVP_DigestFinal_ex(context_->evp, result, &size));
    return base::hex({reinterpret_cast<const char*>(result), size});
}

std::string hex_digest(DigestKind kind, std::string_view bytes) {
    Digest digest(kind);
    digest.add(bytes);
    return digest.hex();
}

std::string hex(std::string_view bytes) {
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(2 * bytes.size());
    // As unsigned char, 0xfb splits into 15 and 11, "fb"; a signed char could shift to a negative
    // index.
    for (const unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

std::string base64(std::string_view bytes) {
    // The length includes a closing NUL: two bytes need 5 characters here and 4 after the
    // pop_back.
    std::string text(sodium_base64_encoded_len(bytes.size(), sodium_base64_VARIANT_ORIGINAL), '\0');
    sodium_bin2base64(text.data(), text.size(), reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(),
                      sodium_base64_VARIANT_ORIGINAL);
    text.pop_back();  // the NUL
    return text;
}

std::optional<std::string> from_base64(std::string_view text) {
    // Text of nothing but "=", or none, gives npos, and npos + 1 is 0: nothing is left to decode.
    std::string plain(text.substr(0, text.find_last_not_of('=') + 1));
    std::replace(plain.begin(), plain.end(), '-', '+');
    std::replace(plain.begin(), plain.end(), '_', '/');
    std::string bytes(plain.size() * 3 / 4, '\0');
    std::size_t size = 0;
    // No characters are named to be skipped and no end pointer is passed, so the whole text must
    // be valid.
    if (sodium_base642bin(reinterpret_cast<unsigned char*>(bytes.data()), bytes.size(), plain.data(), plain.size(),
                          nullptr, &size, nullptr, sodium_base64_VARIANT_ORIGINAL_NO_PADDING) != 0)
        return std::nullopt;
    bytes.resize(size);
    return bytes;
}

std::string random_bytes(std::size_t count) {
    std::string bytes(count, '\0');
    randombytes_buf(bytes.data(), count);
    return bytes;
}

}  // namespace base
