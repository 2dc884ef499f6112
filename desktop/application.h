// The launcher as one process per desktop session: the first start shows the window, later ones hand it their input.
#pragma once

namespace desktop {

// Runs until the window is closed or the user quits; answers the exit code.
int run(int argc, char** argv);

// Ends the launcher and starts it anew. From any thread.
void restart();

}  // namespace desktop
