/*
 * Finds the branches of a GitHub repository that hold a certain pack. pack_branches splits the
 * address into owner, repository and path, then asks GitHub for the branch names. Only with these
 * can it tell where the branch ends and the folder begins in the path, as a branch name may itself
 * contain slashes. It then builds the raw address of pack.toml on each branch and keeps those that
 * answer, in GitHub's order.
 */
#include "Vornick-core/packs/packwiz/branches.h"

#include "Vornick-core/error.h"
#include "base/services.h"
#include "base/text.h"
#include "packwiz/format/address.h"
#include "packwiz/parallel.h"
#include "packwiz/request.h"

#include <algorithm>

namespace Vornick_core {

json::Fields PackBranch::json_fields() {
    static constexpr json::Field fields[] = {json::required<&PackBranch::name>("name"),
                                             json::required<&PackBranch::pack_url>("pack_url")};
    return {"PackwizBranch", fields};
}

namespace {

struct Place {
    std::string owner, repository;
    std::string path;  // within the repository, with the branch in front; empty when the address names none
};

std::string_view without_scheme(std::string_view url) {
    for (const std::string_view scheme : {"https://", "http://"})
        if (url.starts_with(scheme)) url.remove_prefix(scheme.size());
    return url;
}

// The part of an address behind one of GitHub's hosts.
std::optional<std::string_view> on_github(std::string_view address) {
    address = without_scheme(base::trim(address));
    for (const char* name : {"github-web", "github-raw"}) {
        // The slash keeps a longer host that merely begins with the same letters from matching,
        // and leaves the rest without a slash in front.
        const std::string host = std::string(without_scheme(base::service(name))) + '/';
        if (address.starts_with(host)) return address.substr(host.size());
    }
    return std::nullopt;
}

std::vector<std::string> segments(std::string_view path) {
    // Without either mark the search gives npos, and substr then takes the whole path.
    path = path.substr(0, path.find_first_of("?#"));
    std::vector<std::string> list;
    while (!path.empty()) {
        const std::string_view segment = path.substr(0, path.find('/'));
        // Decoded only after the split, so that an encoded slash stays within its segment.
        if (!segment.empty()) list.push_back(http::percent_decode(segment));
        // One more than the segment, for its slash; the last segment may have none, hence the
        // minimum. Doubled slashes give empty segments, which are left out.
        path.remove_prefix(std::min(path.size(), segment.size() + 1));
    }
    return list;
}

std::optional<Place> place_of(const std::string& address) {
    const auto path = on_github(address);
    std::vector<std::string> parts = path ? segments(*path) : std::vector<std::string>();
    if (parts.size() < 2) return std::nullopt;
    Place place{parts[0], parts[1], ""};
    while (place.repository.ends_with(".git")) place.repository.resize(place.repository.size() - 4);
    // A repository called just ".git" has nothing left by now.
    if (place.repository.empty()) return std::nullopt;

    auto next = parts.begin() + 2;
    const auto left = [&] { return parts.end() - next; };
    // Such a word is skipped only if something follows it; alone it is taken for a branch of that
    // name.
    if (left() > 1 && (*next == "tree" || *next == "blob" || *next == "raw")) ++next;
    // "raw/refs/heads/feature/a b" thus becomes "feature/a b". Three parts are needed, so that a
    // branch is left after the skip.
    if (left() > 2 && next[0] == "refs" && next[1] == "heads") next += 2;  // as GitHub's own "Raw" links have it
    for (; next != parts.end(); ++next) place.path += (place.path.empty() ? "" : "/") + *next;
    return place;
}

// The folder of the pack, with "/" at its end unless it is the repository's own.
std::string folder_of(std::string path, const std::vector<std::string>& branches) {
    constexpr std::string_view file = "/pack.toml";
    if (path.ends_with(file)) path.resize(path.size() - file.size());
    // With the slash, a path that is only a branch matches as well: "main/" leaves an empty
    // folder. It also means that the search below finds a slash in any case.
    path += '/';
    // For a tag, say, the first segment is taken: "a-tag/a b/c/" leaves "a b/c/".
    std::size_t branch_length = path.find('/') + 1;  // of an unknown branch
    // For "feature/x/a b/c/" both "feature" and "feature/x" match, with lengths 8 and 10; cutting
    // off 10 leaves "a b/c/".
    std::size_t longest = 0;                         // "feature/x" before "feature"
    for (const std::string& branch : branches)
        if (path.starts_with(branch + '/')) longest = std::max(longest, branch.size() + 1);
    if (longest > 0) branch_length = longest;
    return path.substr(branch_length);
}

struct Branch {
    std::string name;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Branch::name>("name")};
        return {"Branch", fields};
    }
};

constexpr std::size_t page_size = 100;  // as many as GitHub gives at once
// Together with page_size this ends the listing at 2000 branches.
constexpr int most_pages = 20;

std::vector<Branch> page_of_branches(const Place& place, int page, const std::stop_token& stop) {
    const std::string url = base::service("github-api") + "/repos/" + http::percent_encode(place.owner) + '/' +
                            http::percent_encode(place.repository) + "/branches?per_page=" + std::to_string(page_size) +
                            "&page=" + std::to_string(page);
    http::Request request = packwiz::request(url);
    request.headers = {{"Accept", "application/vnd.github+json"}};
    const http::Response reply = http::send(request, stop);
    if (!reply.ok()) {
        // A used-up allowance gets the code "busy", so that callers can tell it from other
        // refusals.
        const bool is_limited = reply.header("x-ratelimit-remaining") == "0";  // sixty an hour without a token
        throw http::Error("GitHub branches " + url + " -> " + http::reason(reply.status),
                          is_limited ? "busy" : http::refusal_code(reply.status));
    }
    try {
        // An unreadable answer becomes an http::Error too, so pack_branches has one kind of
        // failure to translate.
        return json::from_text<std::vector<Branch>>(reply.body);
    } catch (const json::Error& error) { throw http::Error(error.with_path()); }
}

std::vector<std::string> branch_names(const Place& place, const std::stop_token& stop) {
    std::vector<std::string> names;
    for (int page = 1; page <= most_pages; ++page) {
        const std::vector<Branch> branches = page_of_branches(place, page, stop);
        for (const Branch& branch : branches) names.push_back(branch.name);
        // A page that is not full is the last. With exactly 100 branches a second, empty page is
        // fetched to find that out.
        if (branches.size() < page_size) break;
    }
    return names;
}

// A failed request counts like a missing file: it drops one branch and does not spoil the whole
// list.
bool is_there(const std::string& url, const std::stop_token& stop) {
    try {
        return http::send(packwiz::request(url), stop).ok();
    } catch (const http::Error&) { return false; }
}

}  // namespace

std::vector<PackBranch> pack_branches(const std::string& address, const std::stop_token& stop) {
    const auto place = place_of(address);
    if (!place) throw ModpackError("network error: not a GitHub repo URL: " + address);
    std::vector<std::string> names;
    try {
        names = branch_names(*place, stop);
    } catch (const http::Error& error) { throw ModpackError(std::string("network error: ") + error.what()); }

    const std::string folder = place->path.empty() ? "" : folder_of(place->path, names);
    const std::string repository =
        packwiz::join_url(base::service("github-raw") + '/', place->owner + '/' + place->repository);
    std::vector<PackBranch> branches;
    for (const std::string& name : names)
        branches.push_back({name, packwiz::join_url(repository + '/', name + '/' + folder + "pack.toml")});
    // One answer for each branch, in the order of the branches. As bool they would land in a
    // std::vector<bool>, whose packed bits threads cannot write independently.
    const std::vector<char> found =
        packwiz::parallel_run(branches, 8, stop, [](const PackBranch& branch, const std::stop_token& stopped) -> char {
            return is_there(branch.pack_url, stopped);
        });
    std::size_t position = 0;
    // Walks through the answers in step with the branches. The position is captured by reference,
    // so it keeps counting even if the algorithm copies the predicate.
    std::erase_if(branches, [&](const PackBranch&) { return !found[position++]; });
    return branches;
}

}  // namespace Vornick_core
