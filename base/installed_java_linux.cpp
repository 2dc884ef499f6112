#include "base/installed_java.h"

#include "base/file.h"
#include "base/process.h"

#include <charconv>
#include <cstdlib>
#include <sstream>

namespace base {

std::vector<fs::path> java_in_environment() {
    std::vector<fs::path> found;
    const auto look_at = [&](const fs::path& java) {
        if (is_executable(java)) found.push_back(java);
    };
    if (const char* home = std::getenv("JAVA_HOME"); home && *home) look_at(fs::path(home) / "bin" / "java");
    const char* path = std::getenv("PATH");
    std::istringstream folders(path ? path : "");
    for (std::string folder; std::getline(folders, folder, ':');)
        if (!folder.empty()) look_at(fs::path(folder) / "java");  // else whatever folder the launcher was started in
    return found;
}

std::optional<std::uint32_t> java_major(const fs::path& executable) {
    std::error_code error;
    const fs::path real = fs::canonical(executable, error);  // often a link into the installation
    if (error) return std::nullopt;
    const fs::path home = real.parent_path().parent_path();
    for (const fs::path& folder : {home, home.parent_path()}) {  // the executable may be that of "jre" in there
        constexpr std::string_view key = "JAVA_VERSION=\"";
        const std::string notes = read_file_if_present(folder / "release").value_or("");
        std::size_t at = notes.find(key);
        if (at == notes.npos) continue;
        at += key.size();
        if (notes.compare(at, 2, "1.") == 0) at += 2;
        std::uint32_t major = 0;
        std::from_chars(notes.data() + at, notes.data() + notes.size(), major);
        return major;
    }
    return std::nullopt;
}

}  // namespace base
