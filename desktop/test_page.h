// Calls commands as the page does, on a data folder of its own. For tests.
#pragma once

#include "base/file.h"
#include "desktop/app_state.h"
#include "desktop/commands/all.h"

#include <future>
#include <memory>
#include <string>
#include <string_view>

namespace desktop {

struct TestPage {
    base::PrivateFolder folder{std::filesystem::temp_directory_path()};
    AppState state{.launcher = {folder.path()}};
    Dispatcher dispatcher{all_commands(), {&state, nullptr}};

    // The answer as JSON, or "error: " and its text.
    std::string call(std::string_view name, std::string arguments = "{}") {
        const auto outcome = std::make_shared<std::promise<Outcome>>();
        dispatcher.call(name, std::move(arguments), [outcome](Outcome got) { outcome->set_value(std::move(got)); });
        const Outcome got = outcome->get_future().get();
        return (got.ok ? "" : "error: ") + got.text;
    }
};

}  // namespace desktop
