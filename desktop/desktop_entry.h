#pragma once

namespace desktop {

// Makes "vornick:" links open in this launcher, for the current user.
void register_links();

}  // namespace desktop
