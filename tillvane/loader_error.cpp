#include "tillvane/loader_error.h"

#include "base/file.h"
#include "base/names.h"
#include "base/zip.h"
#include "tillvane/error.h"

namespace tillvane {

static LoaderError wrapped(const Error& error) { return LoaderError(std::string("Mojang(") + error.what() + ")"); }

void rethrow_as_loader_error() {
    try {
        throw;
    } catch (const Error& error) { throw wrapped(error); } catch (const base::FileError& error) {
        throw wrapped(Internal(error.what(), error.path().string()));
    } catch (const std::filesystem::filesystem_error& error) {
        throw wrapped(Internal(error.code().message(), error.path1().string()));
    } catch (const base::ZipError& error) {
        throw wrapped(Internal(error.what(), "installer jar"));
    } catch (const base::UnsafePath& error) { throw wrapped(Internal(error.what(), error.path)); }
}

}  // namespace tillvane
