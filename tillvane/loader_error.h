#pragma once

#include <stdexcept>
#include <string>

namespace tillvane {

// A failure to install a mod loader. what() is its one-line form, the text that users read.
struct LoaderError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The border of the loader layers, for `catch (...)`: failures of files, archives and the layers below become
// LoaderErrors, "Mojang(...)" around the form below. Everything else passes unchanged.
[[noreturn]] void rethrow_as_loader_error();

}  // namespace tillvane
