// One conversation of libgit2 with a Git host, over the launcher's own HTTP.
#pragma once

#include "Vornick-core/sharing/git.h"

#include <exception>
#include <optional>
#include <stop_token>
#include <string>

#include <git2.h>

namespace Vornick_core::git {

void check(int result);  // throws what libgit2 says of a failure

// What the callbacks of one fetch or push share. libgit2 is written in C: an exception waits here until it is back.
struct Exchange {
    const Remote& remote;
    const fs::path folder;  // for what is on its way
    const std::stop_token stop;
    std::string url = remote.url;  // or where the host redirected to
    std::exception_ptr failure = {};
    std::string remarks = {};                 // of the host, such as those of a hook
    std::optional<std::string> refusal = {};  // of the pushed branch
    bool has_pushed = false;                  // everything, and the host has begun to answer

    template <class Work>
    int guard(Work work) {
        try {
            with_io_errors(work);
            return 0;
        } catch (...) {
            failure = std::current_exception();
            return GIT_EUSER;
        }
    }

    void check(int result) const {
        if (result < 0 && failure) std::rethrow_exception(failure);
        git::check(result);
    }

    git_remote_callbacks callbacks();  // for as long as the exchange is there
};

// What a host says, without its line breaks, and without its progress.
std::string one_line(const std::string& text);

}  // namespace Vornick_core::git
