// Secrets inside records: encrypted with one random key, which lies in the system's keyring or, where there is
// none, in a file of mode 0600 outside the data folder.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

// Whether a locked keyring is asked for: then its owner has a minute to unlock it.
enum class Keyring { ask_owner, at_hand };

std::string protect(std::string_view secret);  // waits for nobody: while the keyring is locked, the file serves
bool is_protected(std::string_view stored);
// A text in the clear as it is; none when it cannot be read.
std::optional<std::string> reveal(std::string_view stored, Keyring = Keyring::ask_owner);

}  // namespace base
