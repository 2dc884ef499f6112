// What can fail in the core. what() is the text that the page shows.
//
// Cancelling is base::Cancelled and passes through unchanged.
#pragma once

#include "base/error.h"
#include "base/file.h"
#include "packwiz/error.h"

#include <stdexcept>
#include <string>

namespace Vornick_core {

struct CoreError : base::Error {
    using base::Error::Error;
};

// A file operation on a named path.
struct IoError : CoreError {
    IoError(const base::fs::path& path, const std::string& reason, std::string_view code = {})
        : CoreError("i/o error on " + path.string() + ": " + reason, code) {}
    IoError(const base::fs::path& path, std::error_code code) : IoError(base::FileError(path, code)) {}
    explicit IoError(const base::FileError& error) : IoError(error.path(), error.what(), base::error_code(error)) {}
};

// Runs `action`; a file operation that fails in it becomes an IoError.
template <class Action>
auto with_io_errors(Action&& action) {
    try {
        return action();
    } catch (const base::FileError& error) { throw IoError(error); }
}

// A record that cannot be understood; `subject` says which.
struct SerializationError : CoreError {
    SerializationError(const std::string& subject, const std::string& reason, std::string_view code = {})
        : CoreError("failed to (de)serialize " + subject + ": " + reason, code) {}
};

struct InstanceNotFound : CoreError {
    explicit InstanceNotFound(const std::string& id) : CoreError("instance '" + id + "' was not found") {}
};

struct InstanceExists : CoreError {
    explicit InstanceExists(const std::string& id) : CoreError("an instance with id '" + id + "' already exists") {}
};

// The instance's game runs, or an operation works on it.
struct InstanceInUse : CoreError {
    explicit InstanceInUse(const std::string& id)
        : CoreError("instance '" + id + "' is in use; wait until its game or operation has ended", "in-use") {}
};

struct NoAccount : CoreError {
    NoAccount() : CoreError("no account is configured; add an account before launching") {}
};

struct NoDataDir : CoreError {
    NoDataDir() : CoreError("could not resolve a data directory for the launcher") {}
};

// What somebody chose for a new instance; `what` is "Fabric 0.1 for Minecraft 1.20.1".
struct NoSuchVersion : CoreError {
    explicit NoSuchVersion(const std::string& what) : CoreError("there is no " + what) {}
};

// The game's installation or start failed.
struct LaunchError : CoreError {
    explicit LaunchError(const std::string& reason, std::string_view code = {})
        : CoreError("the launcher process failed: " + reason, code) {}
};

// No token could be had, but signing in again would not help.
struct AuthError : CoreError {
    explicit AuthError(const std::string& reason, std::string_view code = {})
        : CoreError("authentication failed: " + reason, code) {}
};

// The user must sign in again; the text is a whole sentence that says so.
struct SignInNeeded : CoreError {
    using CoreError::CoreError;
};

// The Minecraft services refused the session's token.
struct SessionExpired : CoreError {
    SessionExpired() : CoreError("session expired") {}
};

struct ModpackError : CoreError {
    explicit ModpackError(const std::string& reason, std::string_view code = {})
        : CoreError("modpack error: " + reason, code) {}
};

// A file that was to be a pack, and is no archive or a damaged one.
struct BadPackFile : ModpackError {
    explicit BadPackFile(const std::string& reason) : ModpackError(reason, "bad-pack-file") {}
};

// The server of a pack or of its files does not answer, or refuses.
struct PackUnreachable : ModpackError {
    using ModpackError::ModpackError;
};

// Runs `action`; what fails in the pack library becomes a ModpackError.
template <class Action>
auto with_modpack_errors(Action&& action) {
    try {
        return action();
    } catch (const packwiz::NetworkError& error) {
        throw PackUnreachable(error.what());
    } catch (const packwiz::Error& error) { throw ModpackError(error.what()); }
}

struct RemoteError : CoreError {
    explicit RemoteError(const std::string& reason, std::string_view code = {})
        : CoreError("remote request failed: " + reason, code) {}
};

}  // namespace Vornick_core
