// GitHub and GitLab behind one interface: accounts, repositories, and the addresses of what lies in them.
#pragma once

#include "Vornick-core/error.h"
#include "Vornick-core/sharing/share.h"

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>

namespace Vornick_core {

// The host answered, and did not do it.
struct HostRefused : RemoteError {
    using RemoteError::RemoteError;
};

struct HostedRepository {
    std::string owner, name;
    std::string url;  // its web page
    std::string branch = "main";
    std::uint64_t size_kb = 0;
    std::optional<std::string> pushed_at;  // as the host writes it
    bool is_private = false;
    std::uint64_t stars = 0, forks = 0;
};

// Requests throw RemoteError and base::Cancelled. Objects have no state; any thread may use them.
class GitHostApi {
public:
    virtual ~GitHostApi() = default;

    virtual std::string_view label() const = 0;  // for people
    virtual std::string account(const std::string& token, const std::stop_token&) const = 0;
    virtual std::optional<HostedRepository> find(const std::string& token, const std::string& owner,
                                                 const std::string& name, const std::stop_token&) const = 0;
    // A public one of the token's account, with a first commit.
    virtual HostedRepository create(const std::string& token, const std::string& name, const std::string& description,
                                    const std::stop_token&) const = 0;

    virtual std::string web_url(const std::string& owner, const std::string& name) const = 0;
    virtual std::string raw_url(const std::string& owner, const std::string& name, const std::string& branch,
                                const std::string& path) const = 0;
    virtual bool reserves(std::string_view) const { return false; }  // a name that no repository may have
    virtual std::string git_user() const = 0;                        // who a token belongs to when Git asks

    virtual bool owns(std::string_view address) const = 0;
    // Owner and name of the repository at, or around, an address; nothing when it names none.
    virtual std::optional<std::pair<std::string, std::string>> parse(std::string_view address) const = 0;
};

const GitHostApi& github();
const GitHostApi& gitlab();
inline const GitHostApi& api_of(GitHost host) { return host == GitHost::gitlab ? gitlab() : github(); }

}  // namespace Vornick_core
