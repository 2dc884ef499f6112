// Small records that nothing else depends on, such as an instance's stars. What cannot be read counts as empty, but is
// never destroyed by the next change.
#pragma once

#include "Vornick-core/error.h"
#include "base/json.h"
#include "base/threads.h"

#include <optional>

namespace Vornick_core {

// The default when the file is missing, unreadable or damaged.
template <class T>
T load_record(const base::fs::path& file) {
    try {
        if (const auto text = base::read_file_if_present(file)) return json::from_text<T>(*text);
    } catch (const base::FileError&) {
    } catch (const json::Error&) {}
    return {};
}

// Changes the record as it is now and saves it; changes of one file wait for each other. A damaged file is first set
// aside. Answers what `edit` does. Throws IoError, also when there is a file that cannot be read.
template <class T, class Edit>
auto change_record(const base::fs::path& file, Edit edit) {
    const base::Turn turn(file.string(), {});
    return with_io_errors([&] {
        T record;
        if (const auto text = base::read_file_if_present(file)) {
            try {
                record = json::from_text<T>(*text);
            } catch (const json::Error&) {
                base::set_aside(file);
                record = {};
            }
        }
        const auto save = [&] {
            base::create_folders(file.parent_path());
            base::replace_file(file, json::to_text(record, true));
        };
        if constexpr (std::is_void_v<decltype(edit(record))>) {
            edit(record);
            save();
        } else {
            auto answer = edit(record);
            save();
            return answer;
        }
    });
}

}  // namespace Vornick_core
