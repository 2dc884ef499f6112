// What the command line of a start asks for: a pack file to open, or a command for the page.
#pragma once

#include "desktop/operations.h"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace json {
struct Fields;
}

namespace desktop {

class Events;

struct PendingStartup {
    std::optional<std::string> open;     // path of a pack's file, or of a ".packwiz" file
    std::optional<std::string> command;  // a command line, or a "vornick:" link as it stands

    static json::Fields json_fields();
};

// `arguments` are those of one start, the program's path first; relative paths are looked up in `folder` (the
// launcher's own when empty). Nothing for a start that asks for nothing.
std::optional<PendingStartup> read_startup(std::span<const std::string> arguments, const std::filesystem::path& folder);

// Holds what arrives before the page listens; what comes later goes there as events.
class StartupInput {
public:
    explicit StartupInput(Events& events) : events_(events) {}

    void add(PendingStartup);
    PendingStartup take_first();
    void page_listens();
    void page_left();

private:
    void emit(const PendingStartup&);

    struct State {
        std::vector<PendingStartup> waiting;
        bool page_listens = false;
    };
    Events& events_;
    Guarded<State> state_;
};

}  // namespace desktop
