#pragma once

#include "base/file.h"

namespace base {

// A large file for the user, such as an archive. It appears when it is complete, under a name that was free; until then
// it has no name, so that nothing is left of it when the process is killed.
class NewFile {
public:
    explicit NewFile(fs::path wanted);  // the folder must exist
    NewFile(const NewFile&) = delete;
    ~NewFile();

    void write(std::string_view bytes);
    fs::path commit();  // where it is now: as wanted, or "name (2).zip"

private:
    fs::path wanted_;
    fs::path temporary_;  // where the file system knows no files without a name
    int descriptor_;
};

// Fails with `false` instead of replacing what has the new name already.
bool rename_if_free(const fs::path& from, const fs::path& to);

}  // namespace base
