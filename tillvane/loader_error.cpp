#include "tillvane/loader_error.h"

#include "base/zip.h"
#include "tillvane/error.h"

namespace tillvane {

static LoaderError wrapped(const Error& error) { return LoaderError(std::string("Mojang(") + error.what() + ")"); }

void rethrow_as_loader_error() try { rethrow_as_error(); } catch (const Error& error) {
    throw wrapped(error);
} catch (const base::ZipError& error) { throw wrapped(Internal(error.what(), "installer jar")); }

}  // namespace tillvane
