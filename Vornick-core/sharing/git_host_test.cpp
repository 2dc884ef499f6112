#include "Vornick-core/sharing/git_host.h"

#include "Vornick-core/sharing/tokens.h"
#include "base/services.h"
#include "testing/git_hosts.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

// The order of the members matters: the hosts need the server and the launcher needs the folder,
// and they are destroyed in reverse.
struct Connected {
    testing::StandIn server;
    testing::GitHosts hosts{server};
    base::PrivateFolder folder{base::fs::temp_directory_path()};
    Launcher launcher{folder.path() / "data"};

    Connected() { base::use_services(server.services()); }
};

// Empty when nothing was thrown, so comparing with a message also fails if the call succeeds.
template <class Work>
std::string failure(Work work) {
    try {
        work();
    } catch (const std::exception& error) { return error.what(); }
    return "";
}

}  // namespace

TEST_CASE("both Git hosts create and find repositories") {
    Connected all;
    for (const GitHost host : {GitHost::github, GitHost::gitlab}) {
        const GitHostApi& api = api_of(host);
        CAPTURE(api.label());
        const std::string token = testing::GitHosts::token;
        CHECK(api.account(token, {}) == "someone");
        // A repository that does not exist is an empty result, not an exception.
        CHECK_FALSE(api.find(token, "someone", "pack", {}));
        const HostedRepository made = api.create(token, "pack", "a pack", {});
        CHECK(made.owner == "someone");
        CHECK(made.url == api.web_url("someone", "pack"));
        const auto found = api.find(token, "someone", "pack", {});
        REQUIRE(found);
        CHECK(found->branch == "main");
        CHECK(found->size_kb == 120);
        CHECK(found->stars == 3);
        CHECK_FALSE(found->is_private);
        // Compares just the part that both hosts have in common, unlike the full messages below.
        CHECK(failure([&] { api.create(token, "pack", "", {}); }).find("name already exists") != std::string::npos);
    }
    CHECK(failure([] { github().account("wrong", {}); }) ==
          "remote request failed: GitHub 401 Unauthorized: Bad credentials");
    CHECK(failure([] { gitlab().account("wrong", {}); }) ==
          "remote request failed: GitLab 401 Unauthorized: \"401 Unauthorized\"");
}

TEST_CASE("a repository is recognised by every address that people copy") {
    // The services belong to the whole process. Between here and the last line there are only
    // CHECKs, since a failed REQUIRE would leave without restoring them.
    const std::string before = base::services_document();
    base::use_services(R"({"github-web": "https://github.com", "github-raw": "https://raw.githubusercontent.com",
                           "gitlab-web": "https://gitlab.com"})");
    // The space keeps owner and name apart where an owner has slashes itself: "g/sub p" is not "g
    // sub/p".
    const auto parsed = [](const GitHostApi& api, const std::string& address) {
        const auto found = api.parse(address);
        return found ? found->first + " " + found->second : "";
    };
    for (const char* address : {"https://github.com/o/r", " https://github.com/o/r.git/ ",
                                "github.com/o/r/tree/main/mods", "o/r", "git@github.com:o/r.git",
                                "https://raw.githubusercontent.com/o/r/main/pack.toml", "https://github.com/o/r?tab=x"})
        CHECK_MESSAGE(parsed(github(), address) == "o r", std::string(address));
    CHECK(parsed(github(), "https://github.com/o") == "");
    // GitLab's groups nest, so the last part before "/-/" is the name and all before it is the
    // owner.
    CHECK(parsed(gitlab(), "https://gitlab.com/g/sub/p/-/raw/main/pack.toml") == "g/sub p");
    CHECK(parsed(gitlab(), "https://gitlab.com/g/p.git/") == "g p");
    CHECK(parsed(gitlab(), "g") == "");
    CHECK(github().owns("https://github.com/o/r"));
    CHECK_FALSE(github().owns("https://gitlab.com/o/r"));
    CHECK(gitlab().raw_url("g/sub", "p", "main", "pack.toml") == "https://gitlab.com/g/sub/p/-/raw/main/pack.toml");
    base::use_services(before);
}

TEST_CASE("a token is kept once its host knows it, for good or for this run") {
    Connected all;
    const std::string token = testing::GitHosts::token;
    Launcher& launcher = all.launcher;
    const auto connect = [&](const std::string& given, bool remember) {
        return connect_git_host(launcher, GitHost::github, given, remember);
    };
    // The first token is refused by the host, the second for the line break inside it, hence the
    // different exceptions.
    CHECK_THROWS_AS(connect("wrong", true), HostRefused);
    CHECK_THROWS_AS(connect("two\r\nX-Header: lines", true), AuthError);
    CHECK_FALSE(git_token(launcher, GitHost::github));

    // Space around a pasted token is dropped before it is used and kept.
    CHECK(connect("  " + token + "\n", false) == "someone");
    CHECK(git_token(launcher, GitHost::github) == token);
    CHECK_FALSE(remembered_git_token(launcher, GitHost::github));

    // Now the settings hold an old token and the session the new one; remembering has to replace
    // the first and clear the second.
    launcher.change_settings([](LauncherSettings& settings) { settings.github_token = Secret{"an old one"}; });
    connect(token, true);
    CHECK(remembered_git_token(launcher, GitHost::github) == token);
    CHECK_FALSE(launcher.session_git_token(GitHost::github));
    // The settings were written with the token in them, but not as readable text.
    CHECK(base::read_file(launcher.paths.settings_file()).find(token) == std::string::npos);

    disconnect_git_host(launcher, GitHost::github);
    CHECK(failure([&] { need_git_token(launcher, GitHost::github); }) ==
          "authentication failed: connect a GitHub account first");
    CHECK(parse_git_host(" GitLab ") == GitHost::gitlab);
    // Case and outer spaces do not matter, yet the message repeats the input as it was given,
    // space included.
    CHECK(failure([] { parse_git_host("bitbucket "); }) == "unknown git provider: bitbucket ");
}
