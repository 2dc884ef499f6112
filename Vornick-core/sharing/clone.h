// The copy of its repository that every shared instance keeps.
#pragma once

#include "Vornick-core/launcher.h"
#include "Vornick-core/sharing/git.h"

#include <functional>
#include <stop_token>
#include <string>

namespace Vornick_core {

fs::path share_clone_folder(const Paths&, const std::string& instance_id);

// Fetches the shared branch and works on it. Others who want the same copy wait.
void with_share_clone(const Launcher&, const Instance&, const std::string& token, const std::stop_token&,
                      const std::function<void(git::Clone&)>& work);

// A file that is to be understood as a whole: one that is far too long for that is refused.
std::optional<std::string> read_document(const git::Clone&, std::string_view path);

// Of the pack that the repository holds; empty when there is none.
std::string version_in(const git::Clone&);

}  // namespace Vornick_core
