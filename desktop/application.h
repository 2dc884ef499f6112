// The launcher as one process per desktop session: the first start shows the window, later ones hand it their input.
#pragma once

#include <filesystem>

namespace desktop {

// Runs until the window is closed or the user quits; answers the exit code.
int run(int argc, char** argv);

// The launcher's own executable, as it was found at the start: a newer one may have taken its place since.
const std::filesystem::path& program_path();

// Ends the launcher and starts it anew. From any thread.
void restart();

}  // namespace desktop
