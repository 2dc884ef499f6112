#include "Vornick-core/sharing/git_host.h"

#include "Vornick-core/sharing/host_request.h"
#include "base/json_rows.h"
#include "base/services.h"

namespace Vornick_core {
namespace {

struct User {
    std::string login;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&User::login>("login")};
        return {"GhUser", fields};
    }
};

struct Repository {
    std::string name, html_url;
    User owner;
    std::optional<std::string> default_branch, pushed_at;
    std::uint64_t size = 0, stars = 0, forks = 0;
    bool is_private = false;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Repository::name>("name"),
            json::required<&Repository::owner>("owner"),
            json::required<&Repository::html_url>("html_url"),
            json::if_readable<&Repository::default_branch>("default_branch"),
            json::if_readable<&Repository::pushed_at>("pushed_at"),
            json::if_readable<&Repository::size>("size"),
            json::if_readable<&Repository::stars>("stargazers_count"),
            json::if_readable<&Repository::forks>("forks_count"),
            json::if_readable<&Repository::is_private>("private"),
        };
        return {"GhRepo", fields};
    }
};

struct RefusalDetail {
    std::string message;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::optional<&RefusalDetail::message>("message")};
        return {"GhErrorDetail", fields};
    }
};

struct Refusal {
    std::string message;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Refusal::message>("message")};
        return {"GhError", fields};
    }
};

// The reason, where the message only says what failed.
struct RefusalDetails {
    std::vector<RefusalDetail> errors;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::optional<&RefusalDetails::errors>("errors")};
        return {"GhErrorDetails", fields};
    }
};

std::string message_of(const std::string& body) {
    std::string message = json::from_text<Refusal>(body).message;
    try {
        for (const RefusalDetail& detail : json::from_text<RefusalDetails>(body).errors)
            if (!detail.message.empty()) message += ' ' + detail.message;
    } catch (const json::Error&) {}  // some errors have another form
    return message;
}

struct NewRepository {
    bool auto_init = true;
    std::string description;
    bool has_issues = false, has_projects = false, has_wiki = false;
    std::string name;
    bool is_private = false;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&NewRepository::auto_init>("auto_init"),
            json::required<&NewRepository::description>("description"),
            json::required<&NewRepository::has_issues>("has_issues"),
            json::required<&NewRepository::has_projects>("has_projects"),
            json::required<&NewRepository::has_wiki>("has_wiki"),
            json::required<&NewRepository::name>("name"),
            json::required<&NewRepository::is_private>("private"),
        };
        return {"NewRepository", fields};
    }
};

std::vector<std::string> hosts() {
    return {without_scheme(base::service("github-web")), without_scheme(base::service("github-raw"))};
}

std::optional<std::string> ask(const std::string& token, const std::string& path, const std::stop_token& stop,
                               const std::string& body = {}) {
    http::Request request{
        .url = base::service("github-api") + path,
        .headers = {{"Accept", "application/vnd.github+json"}, {"X-GitHub-Api-Version", "2022-11-28"}},
        .secret_headers = {{"Authorization", "Bearer " + token}}};
    if (!body.empty()) {
        request.method = "POST";
        request.headers.emplace_back("Content-Type", "application/json");
        request.body = body;
    }
    return ask_host({"GitHub", std::move(request), message_of}, stop);
}

HostedRepository read(const std::string& reply) {
    auto found = read_reply<Repository>("github", reply);
    return {.owner = std::move(found.owner.login),
            .name = std::move(found.name),
            .url = std::move(found.html_url),
            .branch = found.default_branch.value_or("main"),
            .size_kb = found.size,
            .pushed_at = std::move(found.pushed_at),
            .is_private = found.is_private,
            .stars = found.stars,
            .forks = found.forks};
}

class Github : public GitHostApi {
    std::string_view label() const override { return "GitHub"; }

    std::string account(const std::string& token, const std::stop_token& stop) const override {
        const auto reply = ask(token, "/user", stop);
        if (!reply) throw HostRefused("GitHub 404 Not Found");
        return read_reply<User>("github", *reply).login;
    }

    std::optional<HostedRepository> find(const std::string& token, const std::string& owner, const std::string& name,
                                         const std::stop_token& stop) const override {
        const auto reply = ask(token, "/repos/" + owner + "/" + name, stop);
        return reply ? std::optional(read(*reply)) : std::nullopt;
    }

    HostedRepository create(const std::string& token, const std::string& name, const std::string& description,
                            const std::stop_token& stop) const override {
        const NewRepository wanted{.description = description, .name = name};
        return read(*ask(token, "/user/repos", stop, json::to_text(wanted)));
    }

    std::string web_url(const std::string& owner, const std::string& name) const override {
        return base::service("github-web") + "/" + owner + "/" + name;
    }
    std::string raw_url(const std::string& owner, const std::string& name, const std::string& branch,
                        const std::string& path) const override {
        return base::service("github-raw") + "/" + owner + "/" + name + "/" + branch + "/" + path;
    }
    std::string git_user() const override { return "x-access-token"; }

    bool owns(std::string_view address) const override { return names_host(address, hosts()); }

    std::optional<std::pair<std::string, std::string>> parse(std::string_view address) const override {
        std::vector<std::string> parts = path_behind(address, hosts());
        if (parts.size() >= 2 && parts[1].ends_with(".git")) parts[1].resize(parts[1].size() - 4);
        if (parts.size() < 2 || parts[1].empty()) return std::nullopt;
        return std::pair(parts[0], parts[1]);
    }
};

}  // namespace

const GitHostApi& github() {
    static const Github api;
    return api;
}

}  // namespace Vornick_core
