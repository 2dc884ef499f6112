// A pack's signature, "unsup.sig", over the exact bytes of its "pack.toml".
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace packwiz::unsup {

enum class SignFormat {
    ed25519,  // the signature's bare 64 bytes
    signify,  // the text file of OpenBSD's signify
};

SignFormat sign_format(std::string_view name);  // any unknown name is signify

struct SigningKey {
    std::array<unsigned char, 32> seed{};
    std::uint64_t id = 0;  // for signify

    static SigningKey make();  // a new one from random bytes
    bool operator==(const SigningKey&) const = default;
};

// "signify RWQ…": the one line that authors hand to players.
std::string public_key_text(const SigningKey&, SignFormat);

// The content of unsup.sig.
std::string sign(const SigningKey&, SignFormat, std::string_view message);

class PublicKey {
public:
    explicit PublicKey(std::string_view text);  // throws packwiz::Error

    bool verifies(std::string_view message, std::string_view signature_file) const;

private:
    std::optional<std::string> id_;  // of signify, as its 8 bytes
    std::string point_;
};

}  // namespace packwiz::unsup
