// Git repositories on hosts, through libgit2. The user's own Git configuration has no say in any of this.
#pragma once

#include "Vornick-core/error.h"
#include "packwiz/writer.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core::git {

namespace fs = base::fs;

struct Error : RemoteError {
    explicit Error(const std::string& reason, std::string_view code = {}) : RemoteError("git: " + reason, code) {}
};

// The host does not answer, or refuses and says why.
struct HostError : Error {
    using Error::Error;
};

// Somebody else pushed since the branch was fetched.
struct BranchMoved : HostError {
    using HostError::HostError;
};

// The host has all of a push, and has not said what became of it.
struct Unanswered : HostError {
    using HostError::HostError;
};

// One branch of a repository, over HTTP.
struct Remote {
    std::string url;
    std::string user;
    std::string token;  // for the host of this address alone, whatever redirects say; empty: as anybody
    std::string branch;
};

// A local copy of a branch without a work tree. One thread at a time may use a folder. A branch that no pack needs,
// with endless folders or files, is refused.
class Clone {
public:
    // Fetches what is new. There may be no such branch yet.
    Clone(const fs::path& folder, Remote, std::stop_token);
    ~Clone();
    Clone(const Clone&) = delete;

    // Of the branch as it was last fetched or pushed; no files without a branch.
    std::map<std::string, std::string> file_ids() const;  // by path
    std::optional<std::string> read(const std::string& path) const;
    void read(const std::string& path, const std::function<void(std::string_view)>& use) const;  // without a copy
    // Whether the last commit was pushed from this copy, also by a process that was killed before it knew.
    bool is_own() const;

    // Puts these files, and no others, into a commit upon the branch; nobody else sees it before push().
    using OnWritten = std::function<void(std::uint64_t bytes)>;
    void commit(const std::vector<packwiz::PackFile>&, const std::string& message, const OnWritten& = {});
    void push();

private:
    struct State;
    std::unique_ptr<State> state_;
};

// Fetches into `folder` and works on it. A copy that an ended process or the disk has damaged is replaced by a new one.
void with_clone(const fs::path& folder, const Remote&, const std::stop_token&, const std::function<void(Clone&)>& work);

std::string file_id(const packwiz::PackFile&);  // as file_ids() has them

// Of the last fetched or pushed state, without asking the host; nothing when there is no readable copy.
std::size_t count_files(const fs::path& folder, const std::string& branch);
std::optional<std::string> read_file(const fs::path& folder, const std::string& branch, const std::string& path);

}  // namespace Vornick_core::git
