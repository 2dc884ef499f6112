// Secrets inside records: encrypted with one random key, which lies in the system's keyring or, where there is
// none, in a file of mode 0600 outside the data folder.
#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace base {

// Gets the key out of the keyring, which may take seconds: for a thread of its own when the program starts. Until then,
// and while the keyring is locked, the file serves.
void open_keyring();
// The same when there will be something to protect. Only now a keyring without a key gets one: most have no use for it.
void prepare_keyring();

// Whether the keyring is asked for a key that is not known yet, and its owner to unlock it: that may take a minute.
enum class Keyring { ask_owner, at_hand };
// Once asked in vain, the owner and a silent keyring are left alone. This lets them change their mind, where what the
// owner begins needs their secrets.
void ask_owner_again();

bool is_keyring_closed();  // why a secret cannot be read now: it is locked, or does not answer

std::string protect(std::string_view secret);  // waits for nobody
bool is_protected(std::string_view stored);
// A text in the clear as it is; none when it cannot be read. Throws Cancelled.
std::optional<std::string> reveal(std::string_view stored, Keyring = Keyring::ask_owner, const std::stop_token& = {});

}  // namespace base
