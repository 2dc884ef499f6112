#include "Vornick-core/sharing/git_host.h"

#include "Vornick-core/sharing/host_request.h"
#include "base/json_rows.h"
#include "base/services.h"

#include <algorithm>

namespace Vornick_core {
namespace {

struct User {
    std::optional<std::string> username;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::if_readable<&User::username>("username")};
        return {"GlUser", fields};
    }
};

struct Statistics {
    std::uint64_t repository_size = 0;  // in bytes

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::if_readable<&Statistics::repository_size>("repository_size")};
        return {"GlStatistics", fields};
    }
};

struct Project {
    std::string full_path, web_url;
    std::optional<std::string> default_branch, last_activity_at, visibility;  // a repository without commits has none
    std::uint64_t stars = 0, forks = 0;
    std::optional<Statistics> statistics;  // for members only

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Project::full_path>("path_with_namespace"),
            json::if_readable<&Project::web_url>("web_url"),
            json::if_readable<&Project::default_branch>("default_branch"),
            json::if_readable<&Project::last_activity_at>("last_activity_at"),
            json::if_readable<&Project::visibility>("visibility"),
            json::if_readable<&Project::stars>("star_count"),
            json::if_readable<&Project::forks>("forks_count"),
            json::if_readable<&Project::statistics>("statistics"),
        };
        return {"GlProject", fields};
    }
};

struct Refusal {
    std::optional<AnyJson> message, error;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&Refusal::message>("message"),
            json::optional<&Refusal::error>("error"),
        };
        return {"GlError", fields};
    }
};

struct NewProject {
    std::string description;
    bool initialize_with_readme = true;
    std::string name, path;
    std::string visibility = "public";

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&NewProject::description>("description"),
            json::required<&NewProject::initialize_with_readme>("initialize_with_readme"),
            json::required<&NewProject::name>("name"),
            json::required<&NewProject::path>("path"),
            json::required<&NewProject::visibility>("visibility"),
        };
        return {"NewProject", fields};
    }
};

std::vector<std::string> hosts() { return {without_scheme(base::service("gitlab-web"))}; }

std::string message_of(const std::string& body) {
    const auto refusal = json::from_text<Refusal>(body);
    if (refusal.message) return refusal.message->text;
    return refusal.error ? refusal.error->text : body;
}

std::optional<std::string> ask(const std::string& token, const std::string& path, const std::stop_token& stop,
                               const std::string& body = {}) {
    http::Request request{.url = base::service("gitlab-web") + "/api/v4" + path,
                          .headers = {{"Accept", "application/json"}},
                          .secret_headers = {{"PRIVATE-TOKEN", token}}};
    if (!body.empty()) {
        request.method = "POST";
        request.headers.emplace_back("Content-Type", "application/json");
        request.body = body;
    }
    return ask_host({"GitLab", std::move(request), message_of}, stop);
}

HostedRepository read(const std::string& reply) {
    auto found = read_reply<Project>("gitlab", reply);
    const std::size_t slash = std::min(found.full_path.rfind('/'), found.full_path.size());  // an owner may be a path
    return {.owner = found.full_path.substr(0, slash),
            .name = found.full_path.substr(std::min(slash + 1, found.full_path.size())),
            .url = std::move(found.web_url),
            .branch = found.default_branch.value_or("").empty() ? "main" : *found.default_branch,
            .size_kb = found.statistics ? found.statistics->repository_size / 1024 : 0,
            .pushed_at = std::move(found.last_activity_at),
            .is_private = found.visibility.value_or("public") != "public",
            .stars = found.stars,
            .forks = found.forks};
}

class Gitlab : public GitHostApi {
    std::string_view label() const override { return "GitLab"; }

    std::string account(const std::string& token, const std::stop_token& stop) const override {
        const auto reply = ask(token, "/user", stop);
        const auto name = reply ? read_reply<User>("gitlab", *reply).username : std::nullopt;
        if (!name) throw HostRefused("GitLab: token has no username");
        return *name;
    }

    std::optional<HostedRepository> find(const std::string& token, const std::string& owner, const std::string& name,
                                         const std::stop_token& stop) const override {
        const auto reply =
            ask(token, "/projects/" + http::percent_encode(owner + "/" + name) + "?statistics=true", stop);
        return reply ? std::optional(read(*reply)) : std::nullopt;
    }

    HostedRepository create(const std::string& token, const std::string& name, const std::string& description,
                            const std::stop_token& stop) const override {
        const NewProject wanted{.description = description, .name = name, .path = name};
        return read(*ask(token, "/projects", stop, json::to_text(wanted)));
    }

    std::string web_url(const std::string& owner, const std::string& name) const override {
        return base::service("gitlab-web") + "/" + owner + "/" + name;
    }
    std::string raw_url(const std::string& owner, const std::string& name, const std::string& branch,
                        const std::string& path) const override {
        return web_url(owner, name) + "/-/raw/" + branch + "/" + path;
    }
    // Those that its own pages have behind a project's address.
    bool reserves(std::string_view name) const override {
        static constexpr std::string_view names[] = {"badges",     "blame", "blob",  "builds",    "commits", "create",
                                                     "create_dir", "edit",  "files", "find_file", "new",     "preview",
                                                     "raw",        "refs",  "tree",  "update",    "wikis"};
        return std::ranges::find(names, name) != std::end(names);
    }
    std::string git_user() const override { return "oauth2"; }

    bool owns(std::string_view address) const override { return names_host(address, hosts()); }

    std::optional<std::pair<std::string, std::string>> parse(std::string_view address) const override {
        std::vector<std::string> parts = path_behind(address, hosts());
        parts.erase(std::ranges::find(parts, "-"), parts.end());  // what is in the repository
        if (parts.size() < 2) return std::nullopt;
        std::string name = parts.back(), owner = parts.front();
        if (name.ends_with(".git")) name.resize(name.size() - 4);
        if (name.empty()) return std::nullopt;
        for (std::size_t i = 1; i + 1 < parts.size(); ++i) owner += "/" + parts[i];
        return std::pair(owner, name);
    }
};

}  // namespace

const GitHostApi& gitlab() {
    static const Gitlab api;
    return api;
}

}  // namespace Vornick_core
