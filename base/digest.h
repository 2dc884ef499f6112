#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace base {

enum class DigestKind { md5, sha1, sha256, sha512 };

// A digest over bytes that arrive in pieces.
class Digest {
public:
    explicit Digest(DigestKind);
    Digest(Digest&&) noexcept;
    ~Digest();

    void add(std::string_view bytes);
    std::string hex();  // lower case; ends the digest

private:
    struct Context;
    std::unique_ptr<Context> context_;
};

std::string hex_digest(DigestKind, std::string_view bytes);
std::string hex(std::string_view bytes);  // lower case

std::string base64(std::string_view bytes);
std::optional<std::string> from_base64(std::string_view text);  // also the form for URLs; "=" at the end may be missing

std::string random_bytes(std::size_t count);  // fit for keys

}  // namespace base
