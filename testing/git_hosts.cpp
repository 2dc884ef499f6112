/*
 * Imitates two code hosts over one folder of bare Git repositories. A request is sorted by its
 * path: calls to the JSON interface create or describe repositories, raw addresses read one file
 * of a branch, and the rest goes to Git's own HTTP backend, run as a CGI program. Git commands
 * pass through one shell helper, which turns a failed exit into an exception. The registered
 * handlers and the GitHosts object share one state, which holds the folder and the flag that makes
 * the token count as expired.
 */
#include "testing/git_hosts.h"

#include "base/digest.h"
#include "base/file.h"
#include "base/http.h"
#include "base/process.h"

#include <nlohmann/json.hpp>

#include <atomic>
#include <mutex>
#include <regex>
#include <set>
#include <stdexcept>

namespace testing {
namespace {

namespace fs = std::filesystem;
using nlohmann::json;

// What the tester has configured must not matter.
const std::map<std::string, std::optional<std::string>> plain = {
    {"GIT_CONFIG_NOSYSTEM", "1"},   {"GIT_CONFIG_GLOBAL", "/dev/null"},
    {"GIT_AUTHOR_NAME", "Host"},    {"GIT_AUTHOR_EMAIL", "host@example.org"},
    {"GIT_COMMITTER_NAME", "Host"}, {"GIT_COMMITTER_EMAIL", "host@example.org"}};

std::string shell(const std::string& command, const fs::path& folder,
                  const std::map<std::string, std::optional<std::string>>& more = {}) {
    base::Command wanted{.arguments = {"sh", "-c", command}, .folder = folder, .environment = plain};
    // Inserting does not overwrite, so where both maps have a name, the value from `plain` stays.
    wanted.environment.insert(more.begin(), more.end());
    base::Finished done = base::run(wanted);
    if (done.code != 0) throw std::runtime_error(command + ": " + done.err);
    return std::move(done.out);
}

Reply refusal(int status, const json& message) { return {.body = json{{"message", message}}.dump(), .status = status}; }

// GitHub gives the reason apart from what failed.
Reply refused_name(const std::string& host, const std::string& reason) {
    // GitLab puts the reason in a list under the field's name, {"message": {"path": [reason]}},
    // and answers 400 where GitHub answers 422.
    if (host == "gitlab") return refusal(400, {{"path", {reason}}});
    const json body = {{"message", "Repository creation failed."},
                       {"errors", {{{"resource", "Repository"}, {"field", "name"}, {"message", reason}}}}};
    return {.body = body.dump(), .status = 422};
}

// Letters and digits may be joined by single marks: "my-map" passes, while "my--map", "-map" and
// "map." do not. Reserved words are compared exactly, so "Wikis" passes and "wikis" does not.
bool gitlab_takes(const std::string& name) {
    static const std::regex form("[A-Za-z0-9]+([-_.][A-Za-z0-9]+)*");
    static const std::set<std::string> reserved = {"badges",     "blame", "blob",  "builds",    "commits", "create",
                                                   "create_dir", "edit",  "files", "find_file", "new",     "preview",
                                                   "raw",        "refs",  "tree",  "update",    "wikis"};
    return std::regex_match(name, form) && !reserved.contains(name);
}

}  // namespace

// The arguments are read by the shell, so callers must quote names that have special characters.
// Throws when Git fails.
std::string git(const fs::path& repository, const std::string& arguments) {
    return shell("git " + arguments, repository);
}

struct GitHosts::State {
    explicit State(StandIn& of) : server(of) {}

    StandIn& server;
    const base::PrivateFolder folder{fs::temp_directory_path()};
    // Atomic, because a test may switch it while another thread answers requests.
    std::atomic<bool> expired = false;
    mutable std::mutex creating;  // nobody sees half a repository

    fs::path repository(const std::string& host, const std::string& name) const {
        return folder.path() / host / account / (name + ".git");
    }

    // A bare repository has no work tree to commit from, so the first commit is put together from
    // its parts: a blob, a tree that names it README.md, a commit, and the branch main set to it.
    // Without http.receivepack the backend would refuse pushes from unnamed users.
    fs::path create(const std::string& host, const std::string& name) const {
        const fs::path where = repository(host, name);
        base::create_folders(where);
        shell(
            "git init -q --bare -b main . && git config http.receivepack true && "
            "file=$(echo 'to be replaced' | git hash-object -w --stdin) && "
            "tree=$(printf '100644 blob %s\\tREADME.md\\n' $file | git mktree) && "
            "git update-ref refs/heads/main $(git commit-tree -m 'Initial commit' $tree)",
            where);
        return where;
    }

    // A PRIVATE-TOKEN header is rewritten to the "Bearer " form, so that one comparison serves
    // both ways of sending the token. No header at all gives an empty text, which never matches.
    bool knows(const Request& request) const {
        const std::string by_header = request.header("PRIVATE-TOKEN");
        const std::string given = by_header.empty() ? request.header("Authorization") : "Bearer " + by_header;
        return !expired && given == std::string("Bearer ") + token;
    }

    json describe(const std::string& host, const std::string& name) const {
        const std::string full = std::string(account) + "/" + name, page = server.url("/" + host + "-web/" + full);
        // The branch is read from HEAD and not assumed to be main, so a test that moves HEAD sees
        // it here. Git ends its answer with a newline, which pop_back() removes.
        std::string branch = git(repository(host, name), "symbolic-ref --short HEAD");
        branch.pop_back();
        // The hosts count in different units: GitHub's 120 is in kilobytes and GitLab's 122880 in
        // bytes, which is 120 * 1024.
        if (host == "github")
            return {{"name", name},
                    {"full_name", full},
                    {"private", false},
                    {"owner", {{"login", account}}},
                    {"html_url", page},
                    {"size", 120},
                    {"stargazers_count", 3},
                    {"forks_count", 1},
                    {"pushed_at", "2025-01-01T10:00:00Z"},
                    {"default_branch", branch}};
        return {{"id", 1},
                {"name", name},
                {"path", name},
                {"path_with_namespace", full},
                {"default_branch", branch},
                {"visibility", "public"},
                {"web_url", page},
                {"star_count", 3},
                {"forks_count", 1},
                {"last_activity_at", "2025-01-01T10:00:00.000Z"},
                {"statistics", {{"repository_size", 122880}}}};
    }

    // `path` is what follows the interface's address.
    Reply ask(const std::string& host, const std::string& path, const Request& request) const {
        if (!knows(request)) return refusal(401, host == "github" ? "Bad credentials" : "401 Unauthorized");
        // Held from the check for an existing name to the end of create(), so two requests for the
        // same name cannot both succeed.
        const std::lock_guard lock(creating);
        if (path == "/user") return {.body = json{{host == "github" ? "login" : "username", account}}.dump()};
        // A POST to whatever other path counts as creating a repository. A taken name is reported
        // before a reserved one.
        if (request.method == "POST") {
            const std::string name = json::parse(request.body).at("name");
            if (fs::exists(repository(host, name))) return refused_name(host, "name already exists on this account");
            if (host == "gitlab" && !gitlab_takes(name)) return refused_name(host, name + " is a reserved name");
            create(host, name);
            return {.body = describe(host, name).dump(), .status = 201};
        }
        // GitLab's address has the project as one encoded piece, GitHub's as two:
        // "/projects/someone%2Fmap" and "/repos/someone/map" both yield "map" after decoding. What
        // follows stays part of the name, so "/repos/someone/map/branches" finds no folder and
        // gets 404.
        const std::string decoded = http::percent_decode(path), start = std::string("/") + account + "/";
        const std::size_t name = decoded.find(start);
        if (name == decoded.npos || !fs::exists(repository(host, decoded.substr(name + start.size()))))
            return refusal(404, host == "github" ? "Not Found" : "404 Project Not Found");
        return {.body = describe(host, decoded.substr(name + start.size())).dump()};
    }

    // `path` is ACCOUNT/NAME/ and what `before_branch` says, then BRANCH/FILE.
    Reply raw(const std::string& host, const std::string& path, const std::string& before_branch) const {
        // For "someone/map/-/raw/main/a.txt" the name starts at 8 and ends at 11, the six
        // characters of "-/raw/" put the branch at 18, and the file starts at 23. The branch ends
        // at the next slash, so one with a slash in its name cannot be asked for.
        const std::size_t name = path.find('/') + 1, end = path.find('/', name);
        const std::size_t branch = end + 1 + before_branch.size(), file = path.find('/', branch) + 1;
        // A slash that is not found gives npos, and adding 1 wraps it to 0; hence the test of
        // `file` against 0.
        if (end == path.npos || file == 0) return {.status = 404};
        try {
            // An unknown branch or file makes Git fail, and the exception from shell() becomes the
            // 404.
            return {.body = git(repository(host, path.substr(name, end - name)),
                                "cat-file blob '" + path.substr(branch, file - 1 - branch) + ":" +
                                    http::percent_decode(path.substr(file)) + "'"),
                    .type = "text/plain"};
        } catch (const std::exception&) { return {.status = 404}; }
    }

    Reply serve_git(const Request& request) const {
        const std::string user = request.target.starts_with("/github") ? "x-access-token:" : "oauth2:";
        const std::string given = request.header("Authorization");
        const bool pushes = request.target.find("git-receive-pack") != std::string::npos;
        const bool known = !expired && given == "Basic " + base::base64(user + token);
        // Reading is open to those who send no credentials, even while the token is expired. Wrong
        // credentials are refused for reading too, and a push needs right ones. The
        // WWW-Authenticate header is what makes Git offer a password.
        if (!known && (pushes || !given.empty()))
            return {.body = "Invalid username or token.\n",
                    .status = 401,
                    .type = "text/plain",
                    .headers = {{"WWW-Authenticate", "Basic realm=\"Git\""}}};

        const base::PrivateFolder scratch(folder.path());
        base::replace_file(scratch.path() / "body", request.body);
        // Both host names have six letters, which the fixed positions rely on:
        // "/github-web/someone/map.git/info/refs" gives "github" and "/someone/map.git/info/refs".
        const std::string host = request.target.substr(1, 6), path = request.path().substr(11);
        const std::size_t query = request.target.find('?');
        // A CGI program takes the request from its environment and the body from standard input.
        // GIT_HTTP_EXPORT_ALL spares each repository the marker file that the backend otherwise
        // wants to see.
        std::string out = shell("exec git http-backend <body", scratch.path(),
                                {{"GIT_PROJECT_ROOT", (folder.path() / host).string()},
                                 {"GIT_HTTP_EXPORT_ALL", "1"},
                                 {"PATH_INFO", path},
                                 {"REQUEST_METHOD", request.method},
                                 {"QUERY_STRING", query == std::string::npos ? "" : request.target.substr(query + 1)},
                                 {"CONTENT_TYPE", request.header("Content-Type")},
                                 {"CONTENT_LENGTH", std::to_string(request.body.size())},
                                 {"HTTP_CONTENT_ENCODING", request.header("Content-Encoding")},
                                 {"GIT_PROTOCOL", request.header("Git-Protocol")},
                                 {"REMOTE_USER", known ? std::optional<std::string>(account) : std::nullopt}});
        // The output is header lines, an empty line, then the body. `head` keeps the last line's
        // "\r\n", which header() needs to find where a value ends.
        const std::size_t end = out.find("\r\n\r\n");
        const std::string head = out.substr(0, end + 2);
        const auto header = [&](const std::string& name) {
            const std::size_t start = head.find(name + ": ");
            if (start == std::string::npos) return std::string();
            const std::size_t value = start + name.size() + 2;
            return head.substr(value, head.find("\r\n", value) - value);
        };
        const std::string status = header("Status");
        // CGI leaves out Status when all went well, hence 200. From "404 Not Found" std::stoi
        // reads the number and stops at the space.
        return {.body = out.substr(end + 4),
                .status = status.empty() ? 200 : std::stoi(status),
                .type = header("Content-Type")};
    }

    Reply answer(const Request& request) const {
        const std::string path = request.path();
        // The cut differs on purpose: ask() wants the leading slash, as in "/user", while raw()
        // wants the path to begin with the account. GitLab's interface lies below "/gitlab-web/",
        // so it must be tested before the request falls through to Git.
        if (path.starts_with("/github-api/")) return ask("github", path.substr(11), request);
        if (path.starts_with("/github-raw/")) return raw("github", path.substr(12), "");
        if (path.starts_with("/gitlab-web/api/v4/")) return ask("gitlab", path.substr(18), request);
        if (path.find("/-/raw/") != path.npos) return raw("gitlab", path.substr(12), "-/raw/");
        return serve_git(request);
    }
};

GitHosts::GitHosts(StandIn& server) : state_(std::make_shared<State>(server)) {
    for (const char* path : {"/github-api/*", "/github-raw/*", "/github-web/*", "/gitlab-web/*"})
        server.answer(path, [state = state_](const Request& request) { return state->answer(request); });
}

Reply GitHosts::answer(const Request& request) const { return state_->answer(request); }

// Affects the JSON interface and Git access; raw files ask for no token.
void GitHosts::expire_token() { state_->expired = true; }
void GitHosts::renew_token() { state_->expired = false; }

fs::path GitHosts::repository(const std::string& host, const std::string& name) const {
    return state_->repository(host, name);
}

fs::path GitHosts::create(const std::string& host, const std::string& name) { return state_->create(host, name); }

// Clones through the server's address without credentials, so the server must be answering, and
// what comes back has passed through serve_git().
std::map<std::string, std::string> GitHosts::files(const std::string& host, const std::string& name,
                                                   const std::string& branch) const {
    const base::PrivateFolder scratch(state_->folder.path());
    const std::string url = state_->server.url("/" + host + "-web/" + account + "/" + name + ".git");
    git(scratch.path(), "clone -q -b '" + branch + "' '" + url + "' clone");
    std::map<std::string, std::string> out;
    const fs::path top = scratch.path() / "clone";
    for (const auto& entry : fs::recursive_directory_iterator(top)) {
        const std::string path = entry.path().lexically_relative(top).string();
        // The slash in ".git/" matters: it leaves out Git's own folder but keeps a file such as
        // .gitignore.
        if (entry.is_regular_file() && !path.starts_with(".git/")) out[path] = base::read_file(entry.path());
    }
    return out;
}

}  // namespace testing
