#pragma once

#include "tillvane/error.h"

#include <stdexcept>

namespace tillvane {

// A failure to install a mod loader; each loader's error.h has the kinds. what() is its one-line form, the text that
// users read.
struct LoaderError : base::Error {
    using base::Error::Error;
};

// Installing the game itself, or a step that it shares, failed.
struct GameError : LoaderError {
    explicit GameError(const Error& error) : LoaderError(std::string("Mojang(") + error.what() + ")", error.code()) {}
};

struct GameFileFailed : GameError, FileFailure {
    explicit GameFileFailed(const FileFailed& error) : GameError(error), FileFailure(error) {}
};

// The border of the loader layers, for `catch (...)`: failures of files, archives and the layers below become
// GameErrors. Everything else passes unchanged.
[[noreturn]] void rethrow_as_loader_error();

}  // namespace tillvane
