/*
 * Composes the texts of the loader errors: the type's name, then its fields in braces. The
 * constructors hand the finished text to LoaderError, some with a short code such as "no-loader",
 * and keep no fields of their own.
 */
#include "tillvane/forge/error.h"

#include "tillvane/error.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <vector>

namespace tillvane::forge {
namespace {

std::string form(const maven::Gav& name) { return "Gav(" + in_quotes(name.text()) + ")"; }

// The end of a program's output, where it tells what went wrong.
std::string last_part(std::string_view output) {
    // Applies to each stream by itself. Of 5000 characters the last 4000 stay, from offset 1000;
    // for shorter output std::min makes the offset 0, where a plain subtraction would wrap around
    // and substr() would throw.
    constexpr std::size_t most = 4000;
    return in_quotes(output.substr(output.size() - std::min(output.size(), most)));
}

// Shows a digest as a list of byte values: "0aff" becomes [10, 255]. The digits must be
// hexadecimal, as std::stoi throws if it can read none, and an odd last digit is left out.
std::string bytes(const HexString& digest) {
    std::vector<int> numbers;
    for (std::size_t i = 0; i + 1 < digest.digits.size(); i += 2)
        numbers.push_back(std::stoi(digest.digits.substr(i, 2), {}, 16));
    return fmt::format("{}", numbers);
}

}  // namespace

// Doubled braces in the format give single ones in the text.
LatestVersionNotFound::LatestVersionNotFound(std::string_view game_version, bool stable)
    : LoaderError(
          fmt::format("LatestVersionNotFound {{ game_version: {}, stable: {} }}", in_quotes(game_version), stable),
          "no-loader-for-game") {}

// Also thrown for a version from which install_config() derives nothing, before any installer jar
// is looked for.
InstallerNotFound::InstallerNotFound(std::string_view version)
    : LoaderError(fmt::format("InstallerNotFound {{ version: {} }}", in_quotes(version)), "no-loader") {}

// Thrown before the installed version is looked at, and only if the game folder has no "lib".
LibrariesLost::LibrariesLost(std::string_view game_version)
    : LoaderError(fmt::format("LibrariesLost {{ game_version: {} }}", in_quotes(game_version)), "loader-ended") {}

InstallerFileNotFound::InstallerFileNotFound(std::string_view entry)
    : LoaderError(fmt::format("InstallerFileNotFound {{ entry: {} }}", in_quotes(entry))) {}

InstallerProcessorNotFound::InstallerProcessorNotFound(const maven::Gav& name)
    : LoaderError(fmt::format("InstallerProcessorNotFound {{ name: {} }}", form(name))) {}

InstallerProcessorMainClassNotFound::InstallerProcessorMainClassNotFound(const maven::Gav& name)
    : LoaderError(fmt::format("InstallerProcessorMainClassNotFound {{ name: {} }}", form(name))) {}

InstallerProcessDependencyNotFound::InstallerProcessDependencyNotFound(const maven::Gav& name,
                                                                       const maven::Gav& dependency)
    : LoaderError(fmt::format("InstallerProcessDependencyNotFound {{ name: {}, dependency: {} }}", form(name),
                              form(dependency))) {}

InstallerProcessorFailed::InstallerProcessorFailed(const maven::Gav& name, const base::Finished& output)
    : LoaderError(fmt::format(
          "InstallerProcessorFailed {{ name: {}, output: Output {{ status: {}, stdout: {}, stderr: {} }} }}",
          form(name), output.code, last_part(output.out), last_part(output.err))) {}

// Tells the expected digest only; the file's path is there to look up what was made instead.
InstallerProcessorCorrupted::InstallerProcessorCorrupted(const maven::Gav& name, const std::filesystem::path& file,
                                                         const HexString& expected_sha1)
    : LoaderError(fmt::format("InstallerProcessorCorrupted {{ name: {}, file: {}, expected_sha1: {} }}", form(name),
                              in_quotes(file.string()), bytes(expected_sha1))) {}

}  // namespace tillvane::forge
