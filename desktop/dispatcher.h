// Runs the commands that the page calls. Adding one: its line in commands.table, one function in
// commands/<feature>.cpp, and that function's name in the list at the end of the file.
#pragma once

#include "desktop/call_types.h"

#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace desktop {

struct AppState;
class Window;

// What becomes of a call: its result as JSON, or the text of its error and the code, where that has one.
struct Outcome {
    bool ok = true;
    std::string text;
    std::string_view code = {};
};
using Reply = std::function<void(Outcome)>;

// The answer of a window command, given once, at once or later.
template <class Result>
class Answer {
public:
    explicit Answer(Reply reply) : reply_(std::move(reply)) {}
    void operator()(const Result& result) const { reply_({true, json::to_text(result)}); }

private:
    Reply reply_;
};
template <>
class Answer<void> {
public:
    explicit Answer(Reply reply) : reply_(std::move(reply)) {}
    void operator()() const { reply_({true, "null"}); }
    void fail(std::string error) const { reply_({false, std::move(error)}); }

private:
    Reply reply_;
};

// Reads a call's arguments into its record; an exception carries the text that the page gets.
void read_arguments(std::string_view command, std::string_view arguments, const json::Fields&, void* record);

// What commands work on: window commands on the window, all others on the state.
struct Context {
    AppState* state;
    Window* window;

    operator AppState&() const { return *state; }
    operator Window&() const { return *window; }
};

// A function that carries out a command. The type of its second argument says which one.
class Command {
public:
    template <class On, class Call>
    Command(typename Call::Result (*run)(On&, const Call&)) : name(Call::command), mode(Call::mode) {
        static_assert(std::is_same_v<On, Window> == (Call::mode == Mode::window));
        run_ = [run](Context on, std::string_view arguments, const Reply& reply) {
            const auto call = read<Call>(arguments);
            if constexpr (std::is_void_v<typename Call::Result>) {
                run(on, call);
                reply({true, "null"});
            } else {
                reply({true, json::to_text(run(on, call))});
            }
        };
    }
    template <class Call>  // for a window command that waits for the user
    Command(void (*run)(Window&, const Call&, Answer<typename Call::Result>)) : name(Call::command), mode(Call::mode) {
        static_assert(Call::mode == Mode::window);
        run_ = [run](Context on, std::string_view arguments, const Reply& reply) {
            run(on, read<Call>(arguments), Answer<typename Call::Result>(reply));
        };
    }

    std::string_view name;
    Mode mode;

private:
    friend class Dispatcher;

    template <class Call>
    static Call read(std::string_view arguments) {
        Call call;
        read_arguments(Call::command, arguments, Call::json_fields(), &call);
        return call;
    }

    std::function<void(Context, std::string_view arguments, const Reply&)> run_;
};

using Commands = std::vector<Command>;

class Dispatcher {
public:
    Dispatcher(Commands, Context);

    // Called on the window's thread with a JSON object as `arguments`. Returns at once, except that a window command
    // runs within. `reply` is called once, on any thread.
    void call(std::string_view name, std::string arguments, Reply reply);

private:
    void run(const Command&, std::string_view arguments, const Reply&);

    Commands commands_;  // by name
    Context context_;
};

}  // namespace desktop
