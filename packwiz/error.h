// What can fail in the pack library. what() is the text that the page shows.
//
// Cancelling is base::Cancelled and passes through unchanged.
#pragma once

#include "base/error.h"
#include "base/file.h"

#include <stdexcept>
#include <string>

namespace packwiz {

struct Error : base::Error {
    using base::Error::Error;
};

// A request that could not be sent or was refused, or a reply that could not be read.
struct NetworkError : Error {
    explicit NetworkError(const std::string& why, std::string_view code = {})
        : Error("network error: " + why, code), reason(why) {}
    std::string reason;
};

// A TOML document that cannot be understood; `what` names it.
struct TomlError : Error {
    TomlError(const std::string& what, const std::string& why)
        : Error("failed to parse " + what + ": " + why, what == "pack.toml" ? "no-pack" : "") {}
};

// A file that waiting does not bring: its server says that it is gone, or the pack names what nobody can fetch.
struct FileGone : Error {
    using Error::Error;
    std::string old_etag = {};  // of the last version, which the server still has in its place
};

struct IoError : Error {
    IoError(const base::fs::path& path, const std::string& why) : Error("i/o error on " + path.string() + ": " + why) {}
    explicit IoError(const base::FileError& error) : IoError(error.path(), error.what()) {}
};

// "packwiz.json" cannot be understood.
struct DamagedRecord : Error {
    explicit DamagedRecord(const std::string& why) : Error("parse manifest: " + why) {}
};

struct HashMismatch : Error {
    HashMismatch(const std::string& path, const std::string& expected, const std::string& got)
        : Error("hash mismatch for " + path + ": expected " + expected + ", got " + got) {}
};

}  // namespace packwiz
