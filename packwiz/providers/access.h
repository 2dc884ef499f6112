// What the clients of both services have in common.
#pragma once

#include "base/json_rows.h"
#include "packwiz/providers/line.h"
#include "packwiz/providers/provider.h"
#include "packwiz/providers/reply_cache.h"
#include "packwiz/request.h"

#include <filesystem>
#include <functional>
#include <map>
#include <stop_token>
#include <string>

#include <fmt/format.h>

namespace packwiz {

// How an operation asks a provider.
struct Access {
    std::filesystem::path cache;      // folder of remembered replies
    std::string curseforge_key = {};  // blank: without one
    Urgency urgency = Urgency::waiting;
    std::stop_token stop = {};
};

struct ApiRequest {
    std::string path;  // below the service's address
    std::vector<http::Header> query = {};
    std::string json = {};   // with it, a POST
    bool important = false;  // tried again when it may have failed only for the moment, unless in the background
};
http::Response send(Line&, const Access&, const std::string& address, const ApiRequest&);  // throws NetworkError

// The answer read as T. `what` begins the text of an error.
template <class T>
T ask(Line& line, const Access& access, const std::string& what, const std::string& address,
      const ApiRequest& request) {
    const http::Response reply = send(line, access, address, request);
    if (reply.status == 429 && Line::is_worth_waiting(reply))
        throw NetworkError(fmt::format("{} -> 429 Too Many Requests (gave up after {} tries)", what, Line::attempts),
                           http::refusal_code(reply.status));
    if (!reply.ok())
        throw NetworkError(what + " -> " + http::reason(reply.status),
                           refusal_code(address + request.path, reply.status));
    try {
        return json::from_text<T>(reply.body);
    } catch (const json::Error& error) { throw NetworkError(what + " -> unreadable reply: " + error.with_path()); }
}

// As Provider::filter_options() has it. An old answer also serves when `fetch` answers nothing complete; what is
// incomplete is not remembered.
struct FetchedOptions {
    FilterOptions options;
    bool complete = true;
};
FilterOptions remembered_options(const ReplyCache&, const std::string& project_type,
                                 const std::function<void()>& when_old, const std::function<FetchedOptions()>& fetch);

// For ReplyCache::read_or_fetch: what a service answered in its own order, or none, for each position.
template <class T>
std::vector<std::optional<T>> in_order(const std::map<std::string, T>& found, std::span<const std::size_t> positions,
                                       const std::function<std::string(std::size_t position)>& id) {
    std::vector<std::optional<T>> out;
    for (const std::size_t position : positions) {
        const auto one = found.find(id(position));
        out.push_back(one == found.end() ? std::nullopt : std::optional(one->second));
    }
    return out;
}

}  // namespace packwiz
