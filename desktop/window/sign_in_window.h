// The window in which the user signs in with Microsoft. It shows a remote page, which cannot reach the launcher, and
// keeps its cookies in a folder of its own. There is at most one. All functions are for the main thread.
#pragma once

#include <functional>
#include <string>

namespace desktop {

// Shows the page at `address`, on which the code is entered for the user. An older window closes.
void open_sign_in_window(const std::string& address, const std::string& code);
void close_sign_in_window();

// Forgets who signed in, so that the next sign-in can be another user's.
using Forgotten = std::function<void(const std::string& failure)>;  // empty when nothing is left
void forget_sign_ins(Forgotten);

}  // namespace desktop
