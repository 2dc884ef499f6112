// One random key in the system's keyring. For secrets.cpp alone.
#pragma once

#include <optional>
#include <string>

namespace base {

// None when there is no keyring, it holds no key, it does not answer, or its owner does not unlock it within a minute;
// then they are not asked again.
std::optional<std::string> keyring_key();

// Asks nobody: none as well while the keyring is locked. `create` makes a key where there is none.
std::optional<std::string> keyring_key_at_hand(bool create);

}  // namespace base
