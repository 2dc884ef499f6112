#pragma once

#include "base/file.h"

#include <optional>

namespace base {

// A large file for the user, such as an archive. It appears when it is complete, under a name that was free; until then
// it has no name, so that nothing is left of it when the process is killed; or, where that cannot be, the next one
// removes what is left.
class NewFile {
public:
    // The folder must exist. When the name is taken, "name (2).zip" is next, or as `next_number` has it.
    explicit NewFile(fs::path wanted, int next_number = 2);
    NewFile(const NewFile&) = delete;
    ~NewFile();

    void write(std::string_view bytes);
    fs::path commit();  // where it is now

private:
    fs::path wanted_;
    int next_number_;
    std::optional<PendingFile> named_;  // where the file system knows no files without a name
    int descriptor_;
};

// Fails with `false` instead of replacing what has the new name already.
bool rename_if_free(const fs::path& from, const fs::path& to);

}  // namespace base
