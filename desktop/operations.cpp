/*
 * Keeps the table of running operations by key and carries stop requests to them. An Operation
 * enters itself when constructed and takes its entry out in end(). The entry shares the stop state
 * of its Operation, so a cancel by key reaches the running work, and comparing stop sources shows
 * whose entry it is.
 */
#include "desktop/operations.h"

#include "base/uuid.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace desktop {

Operation::Operation(Operations& operations, std::string key, IfTaken if_taken)
    : operations_(operations), key_(std::move(key)) {
    std::stop_source older(std::nostopstate);
    {
        auto by_key = operations_.by_key_.lock();
        // An existing entry stays untouched here, so a refused operation changes nothing.
        const auto [entry, is_free] = by_key->try_emplace(key_, Operations::Entry{stop_});
        if (!is_free && if_taken == IfTaken::refuse) throw Busy();
        if (!is_free) older = std::exchange(entry->second, {stop_}).stop;
    }
    older.request_stop();  // runs callbacks, so not under the lock
}

void Operation::quit() {
    // Asked first: once stop_ has fired, a quit can't be told from an earlier cancel.
    if (!stop_.stop_requested()) quitting_.request_stop();
    stop_.request_stop();
}

void Operation::let_go() {
    auto by_key = operations_.by_key_.lock();
    const auto entry = by_key->find(key_);
    if (entry != by_key->end() && entry->second.stop == stop_) entry->second.is_let_go = true;
}

void Operation::end() {
    auto by_key = operations_.by_key_.lock();
    const auto entry = by_key->find(key_);
    if (entry != by_key->end() && entry->second.stop == stop_) by_key->erase(entry);  // else another one has the key
}

bool Operations::any_on(const std::string& instance_id) {
    const auto by_key = by_key_.lock();
    return std::ranges::any_of(*by_key, [&](const auto& entry) {
        // "world:a:b" gives "a:b" and then "a"; without a colon, npos + 1 is 0.
        const std::string_view key = entry.first, id = key.substr(key.find(':') + 1);  // all of it without a colon
        return id.substr(0, id.find(':')) == instance_id;
    });
}

std::vector<std::string> Operations::unfinished() {
    std::vector<std::string> out;
    const auto by_key = by_key_.lock();
    for (const auto& [key, entry] : *by_key)
        if (!entry.is_let_go) out.push_back(key);
    return out;
}

void Operations::cancel(const std::string& key) {
    // Has no state, so for an unknown key the request below does nothing.
    std::stop_source stop(std::nostopstate);
    {
        auto by_key = by_key_.lock();
        if (const auto entry = by_key->find(key); entry != by_key->end()) stop = entry->second.stop;
    }
    stop.request_stop();  // likewise
}

std::string content_key(const std::string& instance_id) { return "content:" + instance_id + ":" + base::random_uuid(); }

}  // namespace desktop
