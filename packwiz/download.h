#pragma once

#include "base/download.h"
#include "packwiz/error.h"

#include <stop_token>
#include <string>

namespace packwiz {

struct CorruptDownload : Error {
    CorruptDownload() : Error("hash mismatch (corrupt download)") {}
};

// As http::download(); throws CorruptDownload for a file with another digest than this one. An empty one fits all.
http::IncomingFile::Finished download(const http::Request&, const base::fs::path& target, base::DigestKind,
                                      const std::string& digest, const http::Retries&, const std::stop_token&,
                                      const http::OnBytes& = {});

}  // namespace packwiz
