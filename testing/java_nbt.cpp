/*
 * Runs a Java program in a child process to write or print a data file; both functions share one
 * helper, which passes the verb, path and tags as arguments and throws the program's error output
 * on a nonzero exit code.
 */
#include "testing/java_nbt.h"

#include "base/process.h"

#include <stdexcept>

namespace testing {
namespace {

std::string run(const std::string& what, const std::filesystem::path& file, const std::vector<std::string>& tags) {
    base::Command command{{"java", "-cp", NBT_JAR, "Nbt", what, file.string()}};
    command.arguments.insert(command.arguments.end(), tags.begin(), tags.end());
    const base::Finished finished = base::run(command);
    if (finished.code != 0) throw std::runtime_error(finished.err);
    return finished.out;
}

}  // namespace

void write_nbt(const std::filesystem::path& file, const std::vector<std::string>& tags) { run("write", file, tags); }
std::string print_nbt(const std::filesystem::path& file) { return run("print", file, {}); }

}  // namespace testing
