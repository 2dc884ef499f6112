// GitHub and GitLab: one account at each with its repositories, which the real Git serves.
#pragma once

#include "testing/stand_in.h"

#include <filesystem>
#include <map>
#include <memory>
#include <string>

namespace testing {

class GitHosts {
public:
    explicit GitHosts(StandIn&);

    static constexpr const char* account = "someone";
    static constexpr const char* token = "stand-in-git-token";  // the one that both hosts take
    void expire_token();                                        // until renew_token()
    void renew_token();

    // `host` is "github" or "gitlab". The folder of a bare repository, for hooks and such.
    std::filesystem::path repository(const std::string& host, const std::string& name) const;
    std::filesystem::path create(const std::string& host, const std::string& name);

    // What somebody gets who clones the branch with the Git program: bytes by path.
    std::map<std::string, std::string> files(const std::string& host, const std::string& name,
                                             const std::string& branch = "main") const;

    // What they answer to a request, for tests that add a fault. Their addresses begin with "/github-api/",
    // "/github-raw/", "/github-web/" and "/gitlab-web/".
    Reply answer(const Request&) const;

    struct State;

private:
    std::shared_ptr<State> state_;
};

// Runs the Git program on a repository, and answers what it prints.
std::string git(const std::filesystem::path& repository, const std::string& arguments);

}  // namespace testing
