// For tests: servers that fail in all the ways that real ones have, until the weather clears up.
#pragma once

#include "testing/stand_in.h"
#include "testing/zip.h"

#include <random>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace Vornick_core {

// Each of these answers what it did.
class Weather {
public:
    Weather(testing::StandIn& server, unsigned seed) : server_(server), random_(seed) { server.serve("/portal", page); }

    int below(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    bool happens(int percent) { return below(100) < percent; }

    // What an address has is gone, as far as anybody can tell.
    std::string lose(const std::string& address, bool may_be_another) {
        const std::vector<Failure> failures = {
            {"is gone (404)", always({.status = 404})},
            {"is gone (410)", always({.status = 410})},
            {"is another whole file", always({.body = testing::make_zip({{"other", "file"}}), .type = {}})},
        };
        return disturb(address, failures[below(may_be_another ? 3 : 2)]);
    }

    // It may come back.
    std::string hold_up(const std::string& address) {
        const auto cut = [](testing::Reply right) {
            right.cut_at = right.body.size() / 2;
            return right;
        };
        const auto damaged = [](testing::Reply right) {
            right.body.resize(right.body.size() / 2);
            return right;
        };
        std::vector<Failure> failures = {
            {"is a page", always(page)},
            {"is elsewhere, a page", always(testing::redirect(server_.url("/portal")))},
            {"is refused (400)", always({.status = 400})},
            {"is refused (401)", always({.status = 401})},
            {"is refused (403)", always({.status = 403})},
            {"is refused (429)", always({.status = 429, .headers = {{"Retry-After", "1"}}})},
            {"fails (500)", always({.status = 500})},
            {"fails (503)", always({.body = page.body, .status = 503, .type = page.type})},
            {"gets no answer", always({.status = 0})},
            {"is elsewhere, where nobody listens", always(testing::redirect("http://127.0.0.1:1/"))},
            {"is elsewhere, at an unknown host", always(testing::redirect("http://files.invalid/"))},
            {"is empty", always({.body = ""})},
            {"breaks off", {.instead = cut}},
        };
        if (address.ends_with(".jar")) failures.push_back({"is damaged", {.instead = damaged}});
        if (happens(3)) return disturb(address, {"hangs", {.hang = true}});  // which takes minutes
        return disturb(address, failures[below(static_cast<int>(failures.size()))]);
    }

    std::string change(const std::string& address, const std::string& what,
                       std::function<testing::Reply(testing::Reply)> instead) {
        return disturb(address, {what, {.instead = std::move(instead)}});
    }

    bool spares(const std::string& address) const { return !disturbed_.contains(address); }
    void clear_up() {
        for (const std::string& address : std::exchange(disturbed_, {})) server_.disturb(address, {});
    }

private:
    using Failure = std::pair<std::string, testing::Trouble>;

    static testing::Trouble always(const testing::Reply& reply) {
        return {.instead = [reply](const testing::Reply&) { return reply; }};
    }

    std::string disturb(const std::string& address, const Failure& failure) {
        server_.disturb(address, failure.second);
        disturbed_.insert(address);
        return address + " " + failure.first;
    }

    // Which a network shows before it lets anybody out.
    inline static const testing::Reply page{.body = "\xef\xbb\xbf<!-- Hotel --><html>Welcome!</html>",
                                            .type = "text/html"};

    testing::StandIn& server_;
    std::mt19937 random_;
    std::set<std::string> disturbed_;
};

}  // namespace Vornick_core
