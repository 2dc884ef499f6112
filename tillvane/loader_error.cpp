/*
 * Lets rethrow_as_error translate the exception being handled, then wraps the result, trying
 * FileFailed before the more general Error to keep its file details.
 */
#include "tillvane/loader_error.h"

#include "base/zip.h"

namespace tillvane {

void rethrow_as_loader_error() try { rethrow_as_error(); } catch (const FileFailed& error) {
    throw GameFileFailed(error);
} catch (const Error& error) { throw GameError(error); } catch (const base::ZipError& error) {
    throw GameError(Internal(error.what(), "installer jar"));
}

}  // namespace tillvane
