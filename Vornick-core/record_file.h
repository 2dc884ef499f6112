// The core's records in files of their own: base/record_file.h with the errors of the core.
#pragma once

#include "Vornick-core/error.h"
#include "base/record_file.h"

namespace Vornick_core {

template <class Action>
auto with_record_errors(Action&& action) {
    try {
        return with_io_errors(action);
    } catch (const base::DamagedRecord& error) { throw SerializationError(error.path().string(), error.what()); }
}

// The default one when there is no file. Throws IoError and SerializationError.
template <class T>
T read_record(const base::fs::path& file) {
    return with_record_errors([&] { return base::read_record<T>(file); });
}

// For small records that nothing else depends on, such as an instance's stars: the default one whatever is wrong. The
// next change sets a damaged file aside.
template <class T>
T load_record(const base::fs::path& file) {
    try {
        return base::read_record<T>(file);
    } catch (const base::FileError&) {
    } catch (const base::DamagedRecord&) {}
    return {};
}

// Throws IoError, and SerializationError where the rules refuse a damaged file.
template <class T, class Edit>
auto change_record(const base::fs::path& file, Edit&& edit, const base::RecordRules& rules = {}) {
    return with_record_errors([&] { return base::change_record<T>(file, edit, rules); });
}

}  // namespace Vornick_core
