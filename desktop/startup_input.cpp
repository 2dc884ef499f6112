#include "desktop/startup_input.h"

#include "base/json.h"
#include "base/text.h"
#include "desktop/calls/app.h"
#include "desktop/events.h"

#include <algorithm>

namespace desktop {

namespace fs = std::filesystem;

json::Fields PendingStartup::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PendingStartup::open>("open"),
        json::required<&PendingStartup::command>("command"),
    };
    return {"PendingStartup", fields};
}

namespace {

std::optional<std::string> pack_file(std::span<const std::string> arguments, const fs::path& folder) {
    for (const std::string& argument : arguments) {
        const fs::path file = folder / argument;
        const std::string ending = base::lower(file.extension().string());
        const bool is_archive = ending == ".mrpack" || ending == ".zip";  // which commands may name
        std::error_code ignored;
        if ((ending == ".packwiz" || (is_archive && arguments.size() == 1)) && fs::is_regular_file(file, ignored))
            return file.string();
    }
    return {};
}

// The page splits the line into words again, and has quotes for a word with blanks in it, but no escapes.
std::string as_word(std::string argument) {
    if (!argument.empty() && argument.find_first_of(" \t\n;'\"") == std::string::npos) return argument;
    if (argument == ";") return argument;  // between two commands
    const auto name_end = argument.find_first_of("= \t\n;'\"");
    if (argument.starts_with("--") && name_end != std::string::npos && argument[name_end] == '=')
        return argument.substr(0, name_end + 1) + as_word(argument.substr(name_end + 1));  // a quoted name is a value
    if (argument.find('"') == std::string::npos) return '"' + argument + '"';
    std::replace(argument.begin(), argument.end(), '\'', '"');  // names are found with either
    return '\'' + argument + '\'';
}

std::optional<std::string> command_line(std::span<const std::string> arguments) {
    while (!arguments.empty() && arguments.front().starts_with('-')) arguments = arguments.subspan(1);
    std::string line;
    if (arguments.size() == 1) line = arguments.front();  // a whole line in quotes
    else
        for (const std::string& argument : arguments) line += as_word(argument) + ' ';
    const std::string_view trimmed = base::trim(line);
    if (trimmed.empty()) return {};
    return std::string(trimmed);
}

}  // namespace

std::optional<PendingStartup> read_startup(std::span<const std::string> arguments, const fs::path& folder) {
    if (arguments.empty()) return {};
    arguments = arguments.subspan(1);
    if (auto file = pack_file(arguments, folder)) return PendingStartup{std::move(file), {}};
    if (auto command = command_line(arguments)) return PendingStartup{{}, std::move(command)};
    return {};
}

void StartupInput::add(PendingStartup input) {
    auto state = state_.lock();
    if (state->page_listens) emit(input);
    else state->waiting.push_back(std::move(input));
}

PendingStartup StartupInput::take_first() {
    auto state = state_.lock();
    if (state->waiting.empty()) return {};
    PendingStartup first = std::move(state->waiting.front());
    state->waiting.erase(state->waiting.begin());
    return first;
}

void StartupInput::page_listens() {
    auto state = state_.lock();
    state->page_listens = true;
    for (const PendingStartup& input : state->waiting) emit(input);
    state->waiting.clear();
}

void StartupInput::page_left() { state_.lock()->page_listens = false; }

void StartupInput::emit(const PendingStartup& input) {
    if (input.open) events_.emit(event::packwiz_open, *input.open);
    if (input.command) events_.emit(event::cli_command, *input.command);
}

}  // namespace desktop
