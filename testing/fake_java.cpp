/*
 * Writes a shell script as bin/java that prints a version line to standard error, or just exits
 * with 1.
 */
#include "testing/fake_java.h"

#include "base/file.h"

namespace testing {

void make_java(const std::filesystem::path& home, const std::optional<std::string>& version) {
    const std::string answer = version ? "echo 'openjdk version \"" + *version + "\"' >&2" : "exit 1";
    base::create_folders(home / "bin");
    base::replace_file(home / "bin" / "java", "#!/bin/sh\n" + answer + "\n", 0755);
}

}  // namespace testing
