// The command `Vornick` in a terminal: a small script in the user's folder of programs that starts this launcher, or
// hands its words to the running one.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace json {
struct Fields;
}

namespace desktop {

struct CliStatus {
    bool installed = false;
    std::optional<std::string> path;

    static json::Fields json_fields();
};

CliStatus shim_status();

// Both throw and change nothing when something else has the script's place.
std::string install_shim(const std::filesystem::path& launcher);  // answers what the user can do now
std::string remove_shim();                                        // answers the script's path

}  // namespace desktop
