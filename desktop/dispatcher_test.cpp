#include "desktop/dispatcher.h"

#include "desktop/app_state.h"
#include "desktop/commands/all.h"

#include <doctest/doctest.h>

#include <future>
#include <latch>
#include <set>
#include <stdexcept>
#include <thread>

using namespace desktop;

namespace {

struct Plain {
    static constexpr Mode mode = Mode::sync;
};

struct TailLog : Plain {
    static constexpr std::string_view command = "tail_log";
    using Result = std::string;
    std::string instance_id;
    std::uint64_t offset = 0;
    std::optional<bool> whole;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&TailLog::instance_id>("instanceId"),
            json::required<&TailLog::offset>("offset"),
            json::optional<&TailLog::whole>("whole"),
        };
        return {command, fields};
    }
};
std::string tail_log(AppState&, const TailLog& args) {
    return args.instance_id + " from " + std::to_string(args.offset) + (args.whole.value_or(false) ? ", whole" : "");
}

struct Stop : Plain {
    static constexpr std::string_view command = "stop";
    using Result = void;
    static json::Fields json_fields() { return {command, {}}; }
};
void stop(AppState&, const Stop&) {}

struct Refuse : Plain {
    static constexpr std::string_view command = "refuse";
    using Result = void;
    static json::Fields json_fields() { return {command, {}}; }
};
void refuse(AppState&, const Refuse&) { throw std::runtime_error("'a' is already running"); }

struct Meet {
    static constexpr std::string_view command = "meet";
    static constexpr Mode mode = Mode::async;
    using Result = void;
    static json::Fields json_fields() { return {command, {}}; }
};
std::latch both(2);
void meet(AppState&, const Meet&) { both.arrive_and_wait(); }

struct Fixture {
    AppState state{.launcher = {"/nowhere"}};
    Dispatcher dispatcher{{tail_log, stop, refuse, meet}, {&state, nullptr}};

    std::future<Outcome> start(std::string_view name, std::string arguments) {
        auto outcome = std::make_shared<std::promise<Outcome>>();
        dispatcher.call(name, std::move(arguments), [outcome](Outcome got) { outcome->set_value(std::move(got)); });
        return outcome->get_future();
    }
    std::string call(std::string_view name, std::string arguments) {
        const Outcome outcome = start(name, std::move(arguments)).get();
        return (outcome.ok ? "" : "error: ") + outcome.text;
    }
};

}  // namespace

TEST_CASE_FIXTURE(Fixture, "a call is answered with its result or an exact error text") {
    const std::string missing = "` for command `tail_log`: command tail_log missing required key ";
    const struct {
        std::string name, arguments, answer;
    } cases[] = {
        {"tail_log", R"({"instanceId":"a b","offset":18446744073709551615})", R"("a b from 18446744073709551615")"},
        {"tail_log", R"({"instanceId":"a","offset":1,"whole":null,"other":[]})", R"("a from 1")"},
        {"tail_log", R"({"whole":true,"offset":1,"instanceId":"a"})", R"("a from 1, whole")"},
        {"tail_log", "{}", "error: invalid args `instanceId" + missing + "instanceId"},
        {"tail_log", R"({"offset":"1"})", "error: invalid args `instanceId" + missing + "instanceId"},
        {"tail_log", R"({"instanceId":"a"})", "error: invalid args `offset" + missing + "offset"},
        {"tail_log", R"({"instanceId":null,"offset":1})",
         "error: invalid args `instanceId` for command `tail_log`: invalid type: null, expected a string"},
        {"stop", "{}", "null"},
        {"refuse", "{}", "error: 'a' is already running"},
        {"stop ", "{}", "error: Command stop  not found"},
        {"Stop", "{}", "error: Command Stop not found"},
        {"", "{}", "error: Command  not found"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.name);
        CAPTURE(c.arguments);
        CHECK(call(c.name, c.arguments) == c.answer);
    }
    for (const std::string offset : {"-1", "1.5", "true", "18446744073709551616"}) {
        CAPTURE(offset);
        CHECK(call("tail_log", R"({"instanceId":"a","offset":)" + offset + "}")
                  .starts_with("error: invalid args `offset` for command `tail_log`: invalid "));
    }
}

TEST_CASE_FIXTURE(Fixture, "async commands run side by side") {
    auto first = start("meet", "{}"), second = start("meet", "{}");
    CHECK(first.get().text == "null");
    CHECK(second.get().text == "null");
}

TEST_CASE("every command has one function") {
    std::set<std::string_view> names;
    for (const Command& command : all_commands()) {
        CAPTURE(command.name);
        CHECK(names.insert(command.name).second);
    }
}
