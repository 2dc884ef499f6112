// One random key in the system's keyring. For secrets.cpp alone.
#pragma once

#include <optional>
#include <string>

namespace base {

// Asks the keyring, which may take seconds; one that holds no key gets one. None while there is no keyring, or it is
// locked. With `ask_owner` its owner has a minute to unlock it, once.
std::optional<std::string> keyring_key(bool ask_owner);

std::optional<std::string> known_keyring_key();  // from an earlier question; waits for nobody

}  // namespace base
