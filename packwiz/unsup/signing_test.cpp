/*
 * Exercises keys, signatures and their text forms together: a random key becomes public key text,
 * a PublicKey reads that text, and it has to accept what sign made with the same key and refuse
 * altered messages, cut signatures, other keys and the other format. One case hands files to the
 * program signify-openbsd, which has to be installed for it. Expected error texts are compared
 * whole, so their wording is part of what is kept.
 */
#include "packwiz/unsup/signing.h"

#include "base/digest.h"
#include "base/file.h"
#include "base/process.h"
#include "packwiz/error.h"

#include <doctest/doctest.h>

using namespace packwiz::unsup;

namespace {

const std::string pack = "name = \"A pack\"\n";

}  // namespace

TEST_CASE("a signature verifies with its key's text, in both formats, and for no other message") {
    const SigningKey key = SigningKey::make();
    // Both texts begin with eight characters, the space included. Base64 turns 32 key bytes into
    // 44 characters, so 8 + 44 = 52; signify puts two letters and the 8-byte id in front, so 42
    // bytes give 56 characters and 8 + 56 = 64.
    CHECK(public_key_text(key, SignFormat::ed25519).size() == 52);
    CHECK(public_key_text(key, SignFormat::signify).size() == 64);
    for (const SignFormat format : {SignFormat::ed25519, SignFormat::signify}) {
        const PublicKey known(public_key_text(key, format));
        const std::string signature = sign(key, format, pack);
        CHECK(known.verifies(pack, signature));
        CHECK(!known.verifies(pack + ' ', signature));
        CHECK(!known.verifies(pack, signature.substr(0, signature.size() - 5)));
        CHECK(!known.verifies(pack, ""));
        CHECK(!PublicKey(public_key_text(SigningKey::make(), format)).verifies(pack, signature));
        const SignFormat other = format == SignFormat::signify ? SignFormat::ed25519 : SignFormat::signify;
        CHECK(!known.verifies(pack, sign(key, other, pack)));
    }
}

TEST_CASE("a signify file may have another comment, line ends and more lines, but not another key's number") {
    SigningKey key = SigningKey::make();
    const PublicKey known(public_key_text(key, SignFormat::signify));
    const std::string file = sign(key, SignFormat::signify, pack);
    // The second line is the base64 of 2 + 8 + 64 = 74 bytes, which is 100 characters. What
    // follows it in the file is left out, so the variants below supply their own line ends.
    const std::string line = file.substr(file.find('\n') + 1, 100);
    for (const std::string& good : {"\n" + line, "a\r\n" + line + "\r\nmore\n"}) CHECK(known.verifies(pack, good));
    // Refused are a missing comment line, an empty line where the signature belongs, and a comment
    // that is not valid UTF-8.
    for (const std::string& bad : {line, "a\n\n" + line, "\xff\n" + line}) CHECK(!known.verifies(pack, bad));
    // The seed stays the same, so only the number differs from the one that known has read.
    ++key.id;
    CHECK(!known.verifies(pack, sign(key, SignFormat::signify, pack)));
}

TEST_CASE("OpenBSD's signify accepts a signature") {
    const SigningKey key = SigningKey::make();
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const auto file = [&](const char* name) { return (folder.path() / name).string(); };
    const std::string text = public_key_text(key, SignFormat::signify);
    // signify keeps a public key as a comment line and a base64 line, so the type word and its
    // space are cut off.
    base::replace_file(file("key.pub"), "untrusted comment: key\n" + text.substr(text.find(' ') + 1) + '\n');
    base::replace_file(file("pack.toml"), pack);
    base::replace_file(file("unsup.sig"), sign(key, SignFormat::signify, pack));
    const base::Command verify{
        {"signify-openbsd", "-V", "-p", file("key.pub"), "-x", file("unsup.sig"), "-m", file("pack.toml")}};
    const base::Finished good = base::run(verify);
    CHECK_MESSAGE(good.code == 0, good.err);
    base::replace_file(file("pack.toml"), pack + ' ');
    CHECK(base::run(verify).code != 0);
}

TEST_CASE("a public key's text is read leniently around its words, strictly within") {
    const SigningKey key = SigningKey::make();
    const std::string text = public_key_text(key, SignFormat::ed25519), base64 = text.substr(8);
    const std::string signature = sign(key, SignFormat::ed25519, pack);
    CHECK(PublicKey("\t ed25519 \t  " + base64 + "\n").verifies(pack, signature));
    CHECK(PublicKey("ed25519\u00a0" + base64).verifies(pack, signature));

    const std::string neither = "public key must be 'ed25519 <base64>' or 'signify <base64>'";
    // Makes the base64 of count bytes, begin included. count must not be less than begin's length,
    // as the subtraction is unsigned.
    const auto bytes = [](std::size_t count, const std::string& begin = "") {
        return base::base64(begin + std::string(count - begin.size(), '\x02'));
    };
    // Base64 is decoded before the type word is judged: "other a-b" complains of the '-', symbol
    // 45, and not of "other". "AAB=" fails because its last letter carries bits beyond the two
    // bytes that it encodes.
    const std::pair<std::string, std::string> cases[] = {
        {" ", neither},
        {"ed25519", neither},
        {"ED25519 " + base64, "unknown public key type 'ED25519'"},
        {"other a-b", "invalid base64: Invalid symbol 45, offset 1."},
        {"ed25519 " + base64.substr(0, 43), "invalid base64: Invalid padding"},
        {"ed25519 AAAAA", "invalid base64: Invalid input length: 5"},
        {"ed25519 AAAB====", "invalid base64: Invalid symbol 61, offset 4."},
        {"ed25519 AAB=", "invalid base64: Invalid last symbol 66, offset 2."},
        {"ed25519 " + bytes(31), "ed25519 public key must be 32 bytes"},
        {"ed25519 " + bytes(33), "ed25519 public key must be 32 bytes"},
        {"ed25519 " + bytes(32), "invalid ed25519 public key: signature error: Cannot decompress Edwards point"},
        {"signify " + bytes(41, "Ed"), "not a signify Ed25519 public key"},
        {"signify " + bytes(42, "eD"), "not a signify Ed25519 public key"},
    };
    for (const auto& [bad, error] : cases) {
        CAPTURE(bad);
        CHECK_THROWS_WITH_AS(PublicKey{bad}, error.c_str(), packwiz::Error);
    }
}

TEST_CASE("a key of small order is read but verifies nothing") {
    // The encoding of the curve's neutral element: y = 1 in little-endian order, with x = 0.
    const std::string identity = '\1' + std::string(31, '\0');
    const PublicKey known("ed25519 " + base::base64(identity));
    CHECK(!known.verifies(pack, identity + std::string(32, '\0')));  // passes without the check, for any message
}

TEST_CASE("a signature format is read by name") {
    CHECK(sign_format(" ED25519 ") == SignFormat::ed25519);
    for (const char* name : {"", "ed-25519", "signify"}) CHECK(sign_format(name) == SignFormat::signify);
}
