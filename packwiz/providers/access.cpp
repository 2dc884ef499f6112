/*
 * Sends requests to a service and keeps its filter options for a day. `send` builds the request,
 * sends it over the Line and hands back even a refusal as a reply, so the caller judges the
 * status; only a failure without a reply to judge becomes a NetworkError.
 */
#include "packwiz/providers/access.h"

#include "base/download.h"
#include "packwiz/request.h"

namespace packwiz {

http::Response send(Line& line, const Access& access, const std::string& address, const ApiRequest& wanted) {
    http::Request asked = request(address + wanted.path, access.curseforge_key);
    if (!wanted.query.empty()) asked.url += "?" + http::form(wanted.query);
    asked.headers = {{"Accept", "application/json"}};
    asked.total_limit = std::chrono::minutes(2);
    if (!wanted.json.empty()) {
        asked.method = "POST";
        asked.headers.emplace_back("Content-Type", "application/json");
        asked.body = wanted.json;
    }
    http::Response reply;
    try {
        const bool patient = wanted.important && access.urgency == Urgency::waiting;
        http::retry({.attempts = patient ? 4 : 1}, access.stop, [&] {
            reply = line.send(asked, access.urgency, access.stop);
            // Thrown only so that http::retry counts a 5xx as a failed try. `reply` is already
            // set, so after the last try the caller still gets that status.
            if (reply.status >= 500) throw http::Refused(reply);
        });
    } catch (const http::Refused&) {  // the caller sees the status
    } catch (const http::Error& error) { throw NetworkError(error.what()); }
    return reply;
}

FilterOptions remembered_options(const ReplyCache& cache, const std::string& project_type,
                                 const std::function<void()>& when_old, const std::function<FetchedOptions()>& fetch) {
    const std::string key = "filteropts-v2-" + project_type;
    auto known = cache.read<FilterOptions>(key);
    if (known && cache.younger_than(std::chrono::hours(24), key)) return *std::move(known);
    // With `when_old` the caller has the old answer at once and nothing is fetched here; without
    // it, the old answer is only the fallback for an incomplete one.
    if (known && when_old) {
        when_old();
        return *std::move(known);
    }
    FetchedOptions fetched = fetch();
    if (fetched.complete) cache.write(key, fetched.options);
    else if (known) return *std::move(known);
    return std::move(fetched.options);
}

}  // namespace packwiz
