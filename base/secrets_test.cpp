#include "base/secrets.h"

#include "base/file.h"
#include "base/folders.h"

#include <doctest/doctest.h>

// The shared main gives tests a home of their own and no session bus, hence no keyring.
TEST_CASE("secrets are readable with the key alone") {
    const std::string stored = base::protect("token é");
    CHECK(stored.starts_with("enc1:"));
    CHECK(stored != base::protect("token é"));
    CHECK(base::reveal(stored) == "token é");
    CHECK(base::reveal(base::protect("")) == "");
    CHECK(base::reveal("written by hand") == "written by hand");

    std::string changed = stored;
    changed[20] = changed[20] == 'A' ? 'B' : 'A';
    for (const std::string& damaged : {changed, stored.substr(0, 30), std::string("enc1:"), std::string("enc1:?")})
        CHECK(!base::reveal(damaged));

    const base::fs::path key = *base::config_home() / "VornickLauncher" / "key";
    CHECK((base::fs::status(key).permissions() & base::fs::perms::all) ==
          (base::fs::perms::owner_read | base::fs::perms::owner_write));
    base::fs::remove(key);
    CHECK(!base::reveal(stored));
    base::replace_file(key, "damaged");
    CHECK(base::reveal(base::protect("new")) == "new");
    CHECK(base::read_file(key.string() + ".damaged") == "damaged");
}
