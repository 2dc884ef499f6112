// Java for the game: the runtimes that its makers offer, and those installed on the system.
#pragma once

#include "tillvane/download/download.h"
#include "tillvane/moj/mojang.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>

namespace tillvane::moj {

struct Runtime {
    std::filesystem::path folder;
    RuntimeManifest manifest;

    std::filesystem::path java() const;
};

// Adds what is missing to the batch. A runtime that is complete needs no network.
// Nothing when none is offered for this system. Throws where the offer cannot be had.
std::optional<Runtime> find_runtime(const std::string& component, const std::filesystem::path& runtimes,
                                    download::Batch& missing, std::stop_token);

// Makes links, and programs executable, once all files are there.
void complete_runtime(const Runtime&);

// An installed Java that can run what needs `major`. Throws JavaNotFound with the code of what kept the runtime away.
std::filesystem::path find_system_java(std::uint32_t major, std::string_view no_runtime, std::stop_token);

}  // namespace tillvane::moj
