// Secrets inside records: encrypted with one random key, which lies in the system's keyring or, where there is
// none, in a file of mode 0600 outside the data folder.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

std::string protect(std::string_view secret);
std::optional<std::string> reveal(
    std::string_view stored);  // a text in the clear as it is; none when it cannot be read

}  // namespace base
