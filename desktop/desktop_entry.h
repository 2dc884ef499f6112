#pragma once

namespace desktop {

// Tells the current user's desktop of this launcher: its name and icon, and that "vornick:" links open in it.
void install_desktop_entry();

}  // namespace desktop
