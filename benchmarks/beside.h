// Measuring the launcher, often beside other programs that do the same.
#pragma once

#include "base/file.h"
#include "base/process.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <stdexcept>
#include <string>
#include <string_view>

constexpr double not_measured = std::numeric_limits<double>::max();

template <class Work>
double milliseconds(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Keeps the best of several times, in seconds.
template <class Work>
void time(double& best, const Work& work) {
    best = std::min(best, milliseconds(work) / 1000);
}

// A file and its folder.
inline void write(const std::filesystem::path& file, std::string_view bytes) {
    base::create_folders(file.parent_path());
    base::PendingFile pending(file);
    pending.write(bytes);
    pending.commit(base::Flush::no);
}

// Runs a shell's command in a folder, which is made if need be.
inline void run(const std::string& command, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    base::Command shell = base::shell_command(command);
    shell.folder = folder;
    if (const base::Finished finished = base::run(shell); finished.code != 0)
        throw std::runtime_error(command + ": " + finished.err);
}

// In memory where possible: some programs wait for the disk after each file, which would take them a minute.
inline std::filesystem::path fast_folder() {
    const std::filesystem::path memory = "/dev/shm";
    return std::filesystem::exists(memory) ? memory : std::filesystem::temp_directory_path();
}
