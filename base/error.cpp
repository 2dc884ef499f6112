/*
 * Finds the short code that belongs to an error. An Error made without a code, while another
 * exception is being handled, takes over that one's; system errors get theirs from the error
 * number.
 */
#include "base/error.h"

#include <system_error>

namespace base {
namespace {

std::string_view code_of_handled() {
    const std::exception_ptr handled = std::current_exception();
    // Outside of a handler there is nothing to inherit.
    if (!handled) return {};
    // An exception_ptr reveals its type only when it is thrown again.
    try {
        std::rethrow_exception(handled);
    } catch (const std::exception& error) { return error_code(error); } catch (...) {
        return {};
    }
}

}  // namespace

Error::Error(const std::string& text, std::string_view code)
    : runtime_error(text), code_(code.empty() ? code_of_handled() : code) {}

std::string_view error_code(const std::exception& error) {
    if (const auto* coded = dynamic_cast<const Error*>(&error)) return coded->code();
    if (const auto* failure = dynamic_cast<const std::system_error*>(&error)) {
        const std::error_code& code = failure->code();
        if (code == std::errc::no_space_on_device || code == std::error_code(EDQUOT, std::generic_category()))
            return "disk-full";
        if (code == std::errc::permission_denied || code == std::errc::read_only_file_system) return "no-access";
    }
    return {};
}

}  // namespace base
