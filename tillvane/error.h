// Failures of an installation.
#pragma once

#include "base/error.h"
#include "tillvane/download/download.h"

#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane {

std::string in_quotes(std::string_view);  // in double quotes, with backslash escapes

// what() is the failure's one-line form, the text that users read: Base(VersionNotFound { version: "1.99" }).
struct Error : base::Error {
    explicit Error(const std::string& form, std::string_view code = {}) : base::Error("Base(" + form + ")", code) {}
};

// Anything that has no type of its own; `origin` is the file, address or step in question.
struct Internal : Error {
    Internal(std::string_view error, std::string_view origin, std::string_view code = {});
};

// What errors have, of whatever layer, that come from a file or folder that cannot be read or written.
struct FileFailure {
    std::filesystem::path file;
    std::string reason;  // as the system has it
};

struct FileFailed : Internal, FileFailure {
    explicit FileFailed(const FileFailure& failure, std::string_view code = {})
        : Internal(failure.reason, failure.file.string(), code), FileFailure(failure) {}
};

// A file that should hold a document does not, since it was emptied or cut, perhaps.
struct DamagedDocument : Internal {
    DamagedDocument(std::string_view error, const std::filesystem::path& file)
        : Internal(error, file.string()), file(file) {}
    std::filesystem::path file;
};

// The border of this library, for `catch (...)`: failures of files become FileFailed, those of paths Internal, all else
// passes unchanged.
[[noreturn]] void rethrow_as_error();

struct DownloadFailed : Error {
    explicit DownloadFailed(std::vector<download::EntryError> failed);
    std::vector<download::EntryError> failed;
};

struct VersionNotFound : Error {
    explicit VersionNotFound(std::string version);
    std::string version;
};

// The library's file is missing and has no address.
struct LibraryNotFound : Error {
    explicit LibraryNotFound(std::string name);
    std::string name;  // its coordinate
};

struct JavaNotFound : Error {
    JavaNotFound(unsigned major, std::string_view code);
};

}  // namespace tillvane
