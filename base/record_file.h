// JSON records, each in a file of its own. Changes of one file wait for each other, and each sees the record as it is.
//
// A record may have a function `complete()`, which is called once it was read. It throws json::Error when the fields
// make no sense together.
#pragma once

#include "base/file.h"
#include "base/json.h"
#include "base/threads.h"

#include <stdexcept>
#include <type_traits>

namespace base {

// A file that holds no such record. what() says why.
class DamagedRecord : public std::runtime_error {
public:
    DamagedRecord(fs::path path, const char* reason) : std::runtime_error(reason), path_(std::move(path)) {}
    const fs::path& path() const { return path_; }

private:
    fs::path path_;
};

template <class T>
T record_from(const fs::path& file, const std::string& text) {
    try {
        T record = json::from_text<T>(text);
        if constexpr (requires { record.complete(); }) record.complete();
        return record;
    } catch (const json::Error& error) { throw DamagedRecord(file, error.what()); }
}

// The default one when there is no file. Throws FileError and DamagedRecord.
template <class T>
T read_record(const fs::path& file) {
    const auto text = read_file_if_present(file);
    return text ? record_from<T>(file, *text) : T{};
}

struct RecordRules {
    // A damaged file is set aside and the change made to a default record; else the change is refused.
    bool replace_damaged = true;
    mode_t mode = 0666;  // as for open(2)
};

// Changes the record and saves it if it differs then; returns what `edit` returns. `edit` is short and changes no other
// record. Throws FileError, also when there is a file that cannot be read, and DamagedRecord.
template <class T, class Edit>
auto change_record(const fs::path& file, Edit&& edit, const RecordRules& rules = {}) {
    const Turn turn(file.string(), {});
    const auto text = read_file_if_present(file);
    T record;
    bool damaged = false;
    try {
        if (text) record = record_from<T>(file, *text);
    } catch (const DamagedRecord&) {
        if (!rules.replace_damaged) throw;
        damaged = true;
    }
    const std::string before = json::to_text(record, true);
    const auto save = [&] {
        const std::string changed = json::to_text(record, true);
        if (changed == before && !damaged) return;
        if (damaged) set_aside(file);
        create_folders(file.parent_path());
        replace_file(file, changed, rules.mode);
    };
    if constexpr (std::is_void_v<std::invoke_result_t<Edit, T&>>) {
        edit(record);
        save();
    } else {
        auto answer = edit(record);
        save();
        return answer;
    }
}

}  // namespace base
