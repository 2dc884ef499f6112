// Java runtimes that the launcher fetches itself.
#pragma once

#include "base/error.h"

#include <cstdint>
#include <filesystem>
#include <stdexcept>
#include <stop_token>

namespace java {

// Why there is no runtime. what() is the text that the page shows.
struct RuntimeError : base::Error {
    using base::Error::Error;
};

// The executable of a runtime of this major version in the folder `runtimes`. When there is none, the latest one is
// downloaded from Adoptium, which takes minutes. Java 16 is served by 17. Throws RuntimeError or base::Cancelled.
std::filesystem::path ensure_runtime(const std::filesystem::path& runtimes, std::uint32_t major, std::stop_token = {});

// Removes the runtime that a path in the folder `runtimes` belongs to, unless a game runs with it. Throws RuntimeError.
void delete_runtime(const std::filesystem::path& runtimes, const std::filesystem::path& path);

}  // namespace java
