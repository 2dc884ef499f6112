// One random key in the system's keyring. For secrets.cpp alone.
#pragma once

#include <optional>
#include <string>

namespace base {

// None when there is no keyring, it does not answer, or its owner does not unlock it; then it is not asked again.
// Without `create`, also when it holds no key yet.
std::optional<std::string> keyring_key(bool create);

}  // namespace base
