/*
 * Finds the command that the page names, runs it on the thread or queue that its mode asks for,
 * and replies with its result or error. The constructor sorts the commands so that call can search
 * them by halves. Arguments are read only when the command runs, so faults in them are reported
 * through run like any other exception.
 */
#include "desktop/dispatcher.h"

#include "base/error.h"
#include "desktop/app_state.h"

#include <algorithm>

namespace desktop {

namespace {

struct InvalidArgument : std::runtime_error {
    InvalidArgument(std::string_view command, std::string_view key, const std::string& reason)
        : std::runtime_error("invalid args `" + std::string(key) + "` for command `" + std::string(command) +
                             "`: " + reason) {}
};

}  // namespace

void read_arguments(std::string_view command, std::string_view arguments, const json::Fields& fields, void* record) {
    // A command without fields never looks at its arguments, not even to parse them.
    if (fields.list.empty()) return;
    const json::Document document = json::parse(arguments);
    for (const json::Field& field : fields.list) {
        const json::Value* value = nullptr;
        try {
            value = json::find_member(*document, field.key);
            if (value) field.read(*value, record);
        } catch (const json::Error& error) { throw InvalidArgument(command, field.key, error.with_path()); }
        // An absent field that is not required keeps the value that the record was created with.
        if (!value && field.kind == json::Field::Kind::required)
            throw InvalidArgument(
                command, field.key,
                "command " + std::string(command) + " missing required key " + std::string(field.key));
    }
}

Dispatcher::Dispatcher(Commands commands, Context context) : commands_(std::move(commands)), context_(context) {
    std::sort(commands_.begin(), commands_.end(), [](const Command& a, const Command& b) { return a.name < b.name; });
}

void Dispatcher::call(std::string_view name, std::string arguments, Reply reply) {
    const auto command = std::lower_bound(commands_.begin(), commands_.end(), name,
                                          [](const Command& a, std::string_view b) { return a.name < b; });
    // The search gives the first name not less than the one asked for: "b" among "a" and "c" finds
    // "c", so the name must still be compared.
    if (command == commands_.end() || command->name != name) {
        reply({false, "Command " + std::string(name) + " not found"});
        return;
    }
    // Holds a reference into commands_, which must therefore not change after the constructor, and
    // the dispatcher must outlive its tasks.
    auto task = [this, &command = *command, arguments = std::move(arguments), reply = std::move(reply)] {
        run(command, arguments, reply);
    };
    // Window commands run right here on the caller's thread; the others wait in one of three
    // queues of the state.
    switch (command->mode) {
        case Mode::sync: context_.state->in_order.post(std::move(task)); break;
        case Mode::async: context_.state->side_by_side.post(std::move(task)); break;
        case Mode::lookup: context_.state->lookups.post(std::move(task)); break;
        case Mode::window: task(); break;
    }
}

void Dispatcher::run(const Command& command, std::string_view arguments, const Reply& reply) {
    Outcome failure{false, {}};
    try {
        command.run_(context_, arguments, reply);
        // Success was already answered by the command, or will be later if it waits for the user,
        // so only a failure goes on to the reply below.
        return;
    } catch (const std::exception& error) {
        failure.text = error.what();
        failure.code = base::error_code(error);
    }
    reply(std::move(failure));
}

}  // namespace desktop
