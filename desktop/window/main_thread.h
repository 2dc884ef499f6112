#pragma once

#include <functional>

namespace desktop {

// Runs a task soon on the window's thread, after those posted before it.
void on_main_thread(std::function<void()> task);
void on_main_thread_after(unsigned milliseconds, std::function<void()> task);

}  // namespace desktop
