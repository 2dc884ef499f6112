#include "Vornick-core/content/manual_files.h"

#include "base/digest.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("files downloaded by hand are found once they are whole") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    const std::string jar = testing::make_zip({{"a", "b"}});
    const std::string sha1 = base::hex_digest(base::DigestKind::sha1, jar);
    const base::fs::path file = folder.path() / "LAMPS.jar";
    const auto find = [&](const std::optional<std::string>& digest) {
        return find_manual_files({"/nowhere", folder.path()}, {{"Lamps.jar", digest}}).size();
    };

    CHECK(find(sha1) == 0);
    base::replace_file(file, "");  // a browser's placeholder
    CHECK(refusal(file, {}) == "manual download is empty (0 bytes) — please download it again");
    CHECK(find(sha1) == 0);
    base::replace_file(file, jar.substr(0, jar.size() / 2));
    CHECK(refusal(file, sha1) == "manual download doesn't match the expected file — please download it again");
    CHECK(refusal(file, {}) == "manual download is corrupt or incomplete — please download it again");
    CHECK(find({}) == 0);
    CHECK(find_manual_files({folder.path()}, {{"Lamps.jar", {}}}).at(0) ==
          std::pair<std::string, std::string>("Lamps.jar", ""));
    base::replace_file(file, jar);
    CHECK(find(sha1) == 1);
    CHECK(find({}) == 1);
    CHECK(find_manual_files({folder.path()}, {{"Lamps.jar", sha1}}).front() ==
          std::pair<std::string, std::string>("Lamps.jar", file));
}
