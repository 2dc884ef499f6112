#include "Vornick-core/export/signing_key.h"

#include "Vornick-core/error.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("an instance's signing key is made once, stored encrypted, and replaced only when asked") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path());
    const auto key = signing_key(paths, "a");
    CHECK(signing_key(paths, "a") == key);
    CHECK(signing_key(paths, "b") != key);
    const fs::path file = paths.unsup_signing("a");
    CHECK(base::read_file(file).find("\"seed\": \"enc1:") != std::string::npos);
    CHECK((fs::status(file).permissions() & fs::perms(0077)) == fs::perms::none);

    // An instance that goes on with another one's packs signs them as before, and can go back.
    const auto own = signing_key(paths, "b");
    const auto text = [](const auto& one) { return public_key_text(one, packwiz::unsup::SignFormat::signify); };
    CHECK(find_signing_key(paths, "b", text(key)));
    CHECK(signing_key(paths, "b") == key);
    CHECK(find_signing_key(paths, "b", text(own)));
    CHECK(signing_key(paths, "b") == own);
    CHECK_FALSE(find_signing_key(paths, "b", text(packwiz::unsup::SigningKey::make())));
    CHECK(signing_key(paths, "b") == own);

    const auto second = replace_signing_key(paths, "a");
    CHECK(second != key);
    CHECK(signing_key(paths, "a") == second);
}

TEST_CASE("a signing key in the clear is read; one that cannot be decrypted or stored is an error") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path());
    const fs::path file = paths.unsup_signing("a");
    fs::create_directories(file.parent_path());
    const std::string seed = "1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,20,21,22,23,24,25,26,27,28,29,30,31";
    base::replace_file(file, R"({"other":1,"seed":[)" + seed + R"(,255],"key_id":18446744073709551615})");
    const auto key = signing_key(paths, "a");
    CHECK(key.seed[31] == 255);
    CHECK(key.id == 18446744073709551615u);

    const std::string locked = R"({"seed":"enc1:AAAA","key_id":1})";
    base::replace_file(file, locked);
    CHECK_THROWS_AS(signing_key(paths, "a"), ModpackError);
    CHECK(base::read_file(file) == locked);

    base::replace_file(file, R"({"seed":[)" + seed + R"(],"key_id":1})");  // one byte short: no key at all
    CHECK(signing_key(paths, "a").id != 1);

    base::replace_file(folder.path() / "file", "");
    CHECK_THROWS_AS(signing_key(Paths(folder.path() / "file"), "a"), IoError);
}
