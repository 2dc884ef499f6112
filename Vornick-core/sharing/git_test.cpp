#include "Vornick-core/sharing/git.h"

#include "base/cancelled.h"
#include "testing/git_hosts.h"

#include <doctest/doctest.h>

#include <chrono>
#include <thread>

using namespace Vornick_core;
using testing::GitHosts;

namespace {

using Files = std::map<std::string, std::string>;

// The order of the members matters: `remote` calls url(), which needs the server, and `copy` needs
// the folder. The new repository starts with one commit on main, which the counts below include.
struct Repositories {
    testing::StandIn server;
    GitHosts hosts{server};
    base::PrivateFolder folder{base::fs::temp_directory_path()};
    const base::fs::path copy = folder.path() / "copy";
    git::Remote remote{url(), "x-access-token", GitHosts::token, "main"};

    Repositories() { hosts.create("github", "pack"); }
    std::string url(const std::string& rest = "") const { return server.url("/github-web/someone/pack.git" + rest); }

    // Fetches first, so it builds on whatever the host has by then. The files are the whole new
    // content of the branch, not an addition.
    void publish(const Files& files, const std::stop_token& stop = {}) {
        std::vector<packwiz::PackFile> list;
        for (const auto& [path, bytes] : files) list.push_back({path, bytes, bytes.size()});
        git::with_clone(copy, remote, stop, [&](git::Clone& clone) {
            clone.commit(list, "update");
            clone.push();
        });
    }
    // Empty after a success. What is not a CoreError passes through and fails the test.
    std::string failure(const Files& files) {
        try {
            publish(files);
        } catch (const CoreError& error) {
            failure_code = error.code();
            return error.what();
        }
        return "";
    }
    std::string failure_code;  // of the last failure
    // Counts on the host, and so shows what it accepted whatever the launcher was told.
    int commits() const { return std::stoi(testing::git(hosts.repository("github", "pack"), "rev-list --count main")); }
    // Git runs pre-receive before it moves a branch, and a non-zero exit refuses the push. The
    // file has to be executable, or Git skips it.
    void hook(const std::string& script) const {
        const auto file = hosts.repository("github", "pack") / "hooks/pre-receive";
        base::replace_file(file, "#!/bin/sh\n" + script, 0777);
    }
};

// Each file is one that Git could alter or leave out: a CRLF line end, a NUL byte (hence the
// explicit length of 3) and a .gitignore that matches everything.
const Files first = {
    {"pack.toml", "version = \"1\"\r\n"}, {"mods/a.jar", std::string("\0\1\2", 3)}, {".gitignore", "*"}};
// Shares just pack.toml with the first set, so the other two files have to disappear from the
// branch.
const Files second = {{"pack.toml", "version = \"2\""}, {"config/deep/er.txt", "x"}};

}  // namespace

TEST_CASE("a push replaces the branch's files, byte for byte and whatever Git is configured to do") {
    Repositories all;
    const auto home = all.folder.path();
    // If this were obeyed, autocrlf would turn "\r\n" into "\n", the exclude file would drop
    // mods/a.jar, and insteadOf would send the push to port 1.
    base::replace_file(home / ".gitconfig",
                       "[core]\n\tautocrlf = input\n\texcludesfile = " + (home / "ignore").string() +
                           "\n[url \"http://127.0.0.1:1/\"]\n\tinsteadOf = http://\n");
    base::replace_file(home / "ignore", "*.jar\n");
    const std::string before = ::getenv("HOME") ? ::getenv("HOME") : "";
    ::setenv("HOME", home.c_str(), 1);
    all.publish(first);
    ::setenv("HOME", before.c_str(), 1);
    CHECK(all.hosts.files("github", "pack") == first);

    all.publish(second);
    CHECK(all.hosts.files("github", "pack") == second);
    // The commit that the repository began with, and one for each publish.
    CHECK(all.commits() == 3);
    CHECK(git::count_files(all.copy, "main") == 2);
    git::with_clone(all.copy, all.remote, {}, [&](git::Clone& clone) {
        CHECK(clone.read("config/deep/er.txt") == "x");
        CHECK_FALSE(clone.read("mods/a.jar"));
        // The path is empty here and the id still matches: it depends on the content alone.
        CHECK(clone.file_ids().at("config/deep/er.txt") == git::file_id({"", std::string("x"), 1}));
    });
}

TEST_CASE("a host's refusal of a push is told in its own words, and the next push works") {
    Repositories all;
    all.hook("echo 'no packs on Sundays' >&2; exit 1");
    // First the reason given for the branch, then what the hook printed.
    CHECK(all.failure(first) == "remote request failed: git: pre-receive hook declined: no packs on Sundays");
    // A hundred progress lines end in a carriage return and the last in a line feed. All of them,
    // the empty line and the rule have to go, while the indented lines are joined by single
    // spaces.
    all.hook(R"(for i in $(seq 100); do printf 'Resolving deltas: %3d%% (%d/100)\r' $i $i >&2; done
printf 'Resolving deltas: 100%% (100/100), done.\n' >&2
printf 'error: GH013: Repository rule violations found\n\n———————————\n  - Push cannot contain secrets\n' >&2
printf '    path: config/bot.json:1\n' >&2
exit 1)");
    CHECK(
        all.failure(first) ==
        "remote request failed: git: pre-receive hook declined: error: GH013: Repository rule violations found - Push "
        "cannot contain secrets path: config/bot.json:1");
    all.hook("exit 0");
    const auto repository = all.hosts.repository("github", "pack");
    // Any pack is larger than one byte, so this time unpacking fails, before a hook has its turn.
    testing::git(repository, "config receive.maxInputSize 1");
    CHECK(all.failure(first) ==
          "remote request failed: git: unpacking the sent packfile failed on the remote: fatal: pack exceeds maximum "
          "allowed size");
    testing::git(repository, "config --unset receive.maxInputSize");
    // Three pushes were refused, and just the first commit is there.
    CHECK(all.commits() == 1);
    // The copy still has what it made for the refused pushes, which must not get in the way.
    CHECK(all.failure(first) == "");
    CHECK(all.hosts.files("github", "pack") == first);
}

TEST_CASE("the token goes to the repository's host alone, and once") {
    Repositories all;
    // Counts requests, not tokens: sending the same one twice gives 2.
    const auto tokens = [](const testing::StandIn& server) {
        int count = 0;
        for (const auto& request : server.requests()) count += request.header("Authorization") != "";
        return count;
    };
    SUBCASE("a refused one") {
        all.hosts.expire_token();
        CHECK(all.failure(first) == "remote request failed: git: 401 Unauthorized: Invalid username or token.");
        CHECK(all.failure_code == "unauthorized");
        // Trying again with a token that was just refused would make this 2.
        CHECK(tokens(all.server) == 1);
    }
    SUBCASE("a redirect to another host") {
        testing::StandIn other;
        all.server.answer("/github-web/*", [&](const testing::Request& request) {
            return testing::redirect(other.url(request.target));
        });
        // The same hosts answer behind the other server, so a token that came along would be
        // accepted there. The 401 shows that none did.
        other.answer("*", [&](const testing::Request& request) { return all.hosts.answer(request); });
        CHECK(all.failure(first).find("401") != std::string::npos);
        CHECK(tokens(other) == 0);
    }
    SUBCASE("a repository that has moved on its host") {
        all.remote.url = all.server.url("/github-web/someone/old.git");
        all.server.answer("/github-web/someone/old.git/*", [&](const testing::Request& request) {
            // "/github-web/someone/old.git" has 27 characters; what follows, such as "/info/refs",
            // is put behind the new address. The origin stays the same, so the token may go along.
            return testing::redirect(all.url(request.target.substr(27)), 301);
        });
        CHECK(all.failure(first) == "");
        CHECK(all.hosts.files("github", "pack") == first);
    }
}

TEST_CASE("whatever ends a push, the next one succeeds") {
    Repositories all;
    all.publish(first);
    const std::string push = "/github-web/someone/pack.git/git-receive-pack";
    // Replaces the answer to the push itself; fetching before it works as usual.
    const auto serve = [&](const testing::StandIn::Handler& handler) { all.server.answer(push, handler); };
    const auto work = [&](const testing::Request& request) { return all.hosts.answer(request); };
    SUBCASE("the network before it") {
        serve([](const testing::Request&) { return testing::Reply{.status = 0}; });
        CHECK(all.failure(second) != "");
        // The request did not reach the repository: there are the starting commit and the first
        // publish.
        CHECK(all.commits() == 2);
    }
    SUBCASE("the network after it") {
        serve([&](const testing::Request& request) {
            testing::Reply reply = work(request);
            reply.status = 0;
            return reply;
        });
        CHECK(all.failure(second) != "");
        // The host did the work although the launcher saw a failure. The publish at the end
        // therefore meets a branch that has these files already.
        CHECK(all.commits() == 3);
    }
    SUBCASE("half an answer") {
        serve([&](const testing::Request& request) {
            testing::Reply reply = work(request);
            // The status still reports success, but the report on the branch breaks off, so the
            // outcome is unknown rather than refused.
            reply.body.resize(reply.body.size() / 2);
            return reply;
        });
        CHECK_THROWS_AS(all.publish(second), git::Unanswered);
        CHECK(all.commits() == 3);
    }
    SUBCASE("its user") {
        std::stop_source user;
        serve([&](const testing::Request&) {
            // The stop comes when the host already has the request, which is why the result is
            // Unanswered and not a plain cancel.
            user.request_stop();
            return testing::Reply{.hang = true};
        });
        CHECK_THROWS_AS(all.publish(second, user.get_token()), git::Unanswered);
    }
    SUBCASE("a damaged copy") {
        for (const auto& entry : base::fs::recursive_directory_iterator(all.copy / "objects"))
            if (entry.is_regular_file()) {
                // Git writes its objects read-only, so they need write permission before they can
                // be emptied.
                base::fs::permissions(entry.path(), base::fs::perms::owner_all);
                base::fs::resize_file(entry.path(), 0);
            }
    }
    // Without HEAD, Git does not take the folder for a repository.
    SUBCASE("half a copy") { base::fs::remove(all.copy / "HEAD"); }
    SUBCASE("a branch that was deleted") {
        // Renaming leaves the host without a main, and the next push has to create it.
        testing::git(all.hosts.repository("github", "pack"), "branch -m main trunk");
    }
    // Ends the trouble for all the cases above; for those that changed no answer it makes no
    // difference.
    serve(work);
    CHECK(all.failure(second) == "");
    CHECK(all.hosts.files("github", "pack") == second);
}

TEST_CASE("a copy of one repository is never taken for another's") {
    Repositories all;
    all.publish(first);
    // Deletes the one branch, so that files seen through the copy could only come from the
    // repository it was used for before.
    testing::git(all.hosts.create("github", "empty"), "update-ref -d refs/heads/main");
    all.remote.url = all.server.url("/github-web/someone/empty.git");
    git::with_clone(all.copy, all.remote, {}, [](git::Clone& clone) { CHECK(clone.file_ids().empty()); });
    all.publish(second);
    CHECK(all.hosts.files("github", "empty") == second);
}

TEST_CASE("nobody's push is overwritten unseen") {
    Repositories all;
    git::with_clone(all.copy, all.remote, {}, [&](git::Clone& clone) {
        clone.commit({{"pack.toml", std::string("late"), 4}}, "late");
        // Needs a folder of its own, as the outer clone is still at work in the first. The early
        // push lands between the late one's fetch and its push, so the late commit no longer
        // builds on the tip of the branch.
        git::with_clone(all.folder.path() / "other", all.remote, {}, [&](git::Clone& other) {
            other.commit({{"pack.toml", std::string("early"), 5}}, "early");
            other.push();
        });
        CHECK_THROWS_AS(clone.push(), git::BranchMoved);
    });
    CHECK(all.hosts.files("github", "pack").at("pack.toml") == "early");
}

TEST_CASE("a copy knows which commits it has pushed itself") {
    Repositories all;
    // Fetches each time, so the answer is about the commit that the host has now.
    const auto is_own = [&](const base::fs::path& copy) {
        bool out = false;
        git::with_clone(copy, all.remote, {}, [&](git::Clone& clone) { out = clone.is_own(); });
        return out;
    };
    const base::fs::path other = all.folder.path() / "other";
    CHECK_FALSE(is_own(all.copy));
    all.publish(first);
    CHECK(is_own(all.copy));
    // This copy has the very same commit, but did not push it.
    CHECK_FALSE(is_own(other));
    git::with_clone(other, all.remote, {}, [&](git::Clone& clone) {
        // Same message as in publish(), so the message cannot be what tells the commits apart.
        clone.commit({packwiz::PackFile{"pack.toml", std::string(), 0}}, "update");
        clone.push();
    });
    CHECK(is_own(other));
    // Its own push is still in the history, but the last commit is somebody else's.
    CHECK_FALSE(is_own(all.copy));
}

TEST_CASE("a few folders that hold each other again and again are no modpack") {
    Repositories all;
    // "version" completes the git command that the helper begins, and the shell runs the rest:
    // from an empty folder, each round wraps the last one in a new folder, and main ends up at the
    // outermost.
    const std::string levels = "version; t=$(git mktree </dev/null); for i in ", refer = "; do t=$(printf '",
                      end = " | git mktree); done; git update-ref refs/heads/main $(git commit-tree -m x $t)";
    // Each folder holds the one below twice, so 40 rounds give 2^40 paths at the bottom out of 41
    // stored folders. There is no file among them, so counting files would not notice.
    SUBCASE("a million million of them") {
        testing::git(all.hosts.repository("github", "pack"),
                     levels + "$(seq 40)" + refer + "040000 tree %s\\ta\\n040000 tree %s\\tb\\n' $t $t" + end);
    }
    // Just six levels, but with names of 200 characters: the path is 6 * 200 + 5 = 1205 characters
    // long.
    SUBCASE("too deep for any disk") {
        testing::git(all.hosts.repository("github", "pack"),
                     levels + "$(seq 6)" + refer + "040000 tree %s\\t" + std::string(200, 'a') + "\\n' $t" + end);
    }
    std::string failure;
    try {
        // The refusal may come from the fetch or from file_ids(); either will do.
        git::with_clone(all.copy, all.remote, {}, [](git::Clone& clone) { clone.file_ids(); });
    } catch (const git::HostError& error) { failure = error.what(); }
    CHECK(failure == "remote request failed: git: the repository holds more than a modpack can");
}
