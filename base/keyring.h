// One random key in the system's keyring. For secrets.cpp alone.
#pragma once

#include <optional>
#include <stop_token>
#include <string>

namespace base {

enum class KeyringSearch {
    quiet,
    with_owner,  // who has a minute to unlock it, once
    or_make,     // a keyring that holds no key gets one
};
// Asks the keyring, which may take seconds. None while there is no keyring, or it is locked. Throws Cancelled.
std::optional<std::string> keyring_key(KeyringSearch, const std::stop_token& = {});

void ask_keyring_owner_again();  // with the next such search, even where the keyring has not answered

bool keyring_withholds_key();  // it is locked, or does not answer

std::optional<std::string> known_keyring_key();  // from an earlier question; waits for nobody

}  // namespace base
