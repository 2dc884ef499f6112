#pragma once

#include "base/download.h"
#include "packwiz/error.h"
#include "packwiz/providers/records.h"

#include <stop_token>
#include <string>

namespace packwiz {

struct CorruptDownload : Error {
    CorruptDownload() : Error("hash mismatch (corrupt download)", "download") {}
};

// Fetches a version's file, checked against the provider's digest; committing it puts it in place of `target`. Throws
// CorruptDownload and other Errors, also for a file that only the user may fetch, base::FileError and base::Cancelled.
base::PendingFile fetch_file(const ResolvedVersion&, const base::fs::path& target, const std::string& curseforge_key,
                             const std::stop_token&, const http::OnBytes& = {});

// Whether there is a file and the provider's digest is its own. Without a digest nobody can tell.
bool is_file_of(const ResolvedVersion&, const base::fs::path&);

}  // namespace packwiz
