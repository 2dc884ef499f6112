#include "tillvane/msa/account.h"

#include "base/file.h"
#include "base/process.h"
#include "base/secrets.h"

#include <doctest/doctest.h>

#include <cstdlib>

#include <sys/stat.h>
#include <unistd.h>

using namespace tillvane::msa;

namespace {

const std::string first = "853c80ef-3c37-49fd-aa49-938b674adae6", second = "00000000-0000-0000-0000-000000000002";

Account account(const std::string& uuid, const std::string& refresh_token) {
    return {"app", refresh_token, "access", uuid, "Player", "xuid"};
}

struct Files {
    base::PrivateFolder folder{std::filesystem::temp_directory_path()};
    std::filesystem::path file = folder.path() / "new" / "msa_accounts.json";
    Database database{file};

    std::string text() const { return base::read_file(file); }
    std::size_t count() const {
        return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}));
    }
};

}  // namespace

TEST_CASE("accounts are stored for their owner alone, found and removed") {
    Files files;
    CHECK(!files.database.load_from_uuid(first));
    files.database.remove_by_uuid(first);
    CHECK(!std::filesystem::exists(files.file));

    files.database.store(account(first, "refresh-token"));
    CHECK(files.text().find("refresh-token") == std::string::npos);
    CHECK(files.text().find("access\"") == std::string::npos);
    struct stat status = {};
    REQUIRE(::stat(files.file.c_str(), &status) == 0);
    CHECK((status.st_mode & 0777) == 0600);

    files.database.store(account(second, "r2"));
    files.database.store(account(first, "r3"));
    CHECK(files.database.load_all() == std::vector{account(first, "r3"), account(second, "r2")});
    files.database.remove_by_uuid(first);
    CHECK(files.database.load_all() == std::vector{account(second, "r2")});
    CHECK(files.count() == 1);
}

TEST_CASE("tokens in the clear are read, those of another computer are not, and both stay for the others") {
    Files files;
    std::string foreign = base::protect("r2");
    foreign[foreign.size() * 3 / 4] ^= 1;
    std::filesystem::create_directories(files.file.parent_path());
    const auto entry = [](const std::string& uuid, const std::string& token) {
        return R"({"app_id":"app","refresh_token":")" + token + R"(","access_token":"access","uuid":")" + uuid +
               R"(","username":"Player","xuid":"xuid"})";
    };
    base::replace_file(files.file, R"({"accounts":[)" + entry(first, "r1") + "," + entry(second, foreign) + "]}");
    CHECK(files.database.load_from_uuid(first) == account(first, "r1"));
    CHECK_THROWS_AS(files.database.load_from_uuid(second), DatabaseCorrupted);

    files.database.renew(account(first, "r3"), "r1");
    CHECK(files.database.load_all() == std::vector{account(first, "r3")});
    CHECK(files.text().find(foreign) != std::string::npos);
}

TEST_CASE("renewed tokens replace the session they came from and never bring one back") {
    Files files;
    files.database.store(account(first, "old"));
    files.database.renew(account(first, "new"), "old");
    CHECK(files.database.load_from_uuid(first)->refresh_token == "new");

    files.database.store(account(first, "signed in again"));
    files.database.renew(account(first, "late"), "new");
    CHECK(files.database.load_from_uuid(first)->refresh_token == "signed in again");

    files.database.remove_by_uuid(first);
    files.database.renew(account(first, "late"), "signed in again");
    CHECK(!files.database.load_from_uuid(first));
}

TEST_CASE("a file that cannot be understood is an error, and is kept before it is replaced") {
    Files files;
    std::filesystem::create_directories(files.file.parent_path());
    for (const char* text : {"", "{}", R"({"accounts":[{"uuid":"x"}]})", R"({"accounts":[]} x)"}) {
        CAPTURE(text);
        base::replace_file(files.file, text);
        CHECK_THROWS_AS(files.database.load_from_uuid(first), DatabaseCorrupted);
        CHECK_THROWS_AS(files.database.remove_by_uuid(first), DatabaseCorrupted);
        CHECK(files.text() == text);
    }
    files.database.store(account(first, "r"));
    CHECK(files.database.load_all().size() == 1);
    CHECK(files.count() == 2);
}

TEST_CASE("stores for another test, which kills it" * doctest::skip()) {
    ::setenv("HOME", std::getenv("ACCOUNTS_HOME"), 1);  // where the key lies
    Database database(std::getenv("ACCOUNTS_FILE"));
    do database.store(account(second, std::string(200000, 'x')));
    while (::write(STDOUT_FILENO, "x", 1) == 1);
}

TEST_CASE("a process killed while it stores leaves the old list or the new one") {
    Files files;
    files.database.store(account(first, "r"));
    base::Command command{{"/proc/self/exe", "-q", "-ns", "-tc=stores for another test*"}};
    command.environment = {{"ACCOUNTS_FILE", files.file}, {"ACCOUNTS_HOME", std::getenv("HOME")}};
    for (int round = 0; round < 20; ++round) {
        base::Process child(command, base::Process::Output::capture);
        const int answers = child.take_stdout();
        char byte;
        for (int i = 0; i <= round; ++i) REQUIRE(::read(answers, &byte, 1) == 1);
        child.kill();
        child.wait();
        ::close(answers);
        CHECK(files.database.load_all().size() == 2);
    }
}
