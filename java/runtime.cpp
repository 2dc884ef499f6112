#include "java/runtime.h"

#include "base/archive.h"
#include "base/cancelled.h"
#include "base/digest.h"
#include "base/download.h"
#include "base/file.h"
#include "base/json_rows.h"
#include "base/process.h"
#include "base/services.h"
#include "base/threads.h"
#include "java/installations.h"

#include <algorithm>

namespace java {
namespace {

namespace fs = std::filesystem;

#if defined(__aarch64__)
constexpr const char* architecture = "aarch64";
#else
constexpr const char* architecture = "x64";
#endif

// Both several times what a runtime takes.
constexpr std::uint64_t most_downloaded = 500'000'000, most_unpacked = 2'000'000'000;

// Adoptium's description of a release, as far as it matters here.
struct Package {
    std::string checksum;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Package::checksum>("checksum")};
        return {"Package", fields};
    }
};
struct Binary {
    Package package;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Binary::package>("package")};
        return {"Binary", fields};
    }
};
struct Release {
    Binary binary;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Release::binary>("binary")};
        return {"Release", fields};
    }
};

http::Request request_to(const std::string& path) {
    return {.url = base::service("adoptium") + path,
            .user_agent = "VornickLauncher",
            .connect_limit = std::chrono::seconds(8)};  // without network another Java may do
}

RuntimeError refused(const http::Request& request, int status) {
    return RuntimeError("Adoptium " + request.url + " -> " + http::reason(status));
}

// Downloads the latest release to `file` and answers its SHA-256.
std::string download(const std::string& major, const fs::path& file, const std::stop_token& stop) {
    const http::Request request =
        request_to("/v3/binary/latest/" + major + "/ga/linux/" + architecture + "/jre/hotspot/normal/eclipse");
    const auto check_size = [&](std::uint64_t size, std::uint64_t) {
        if (size > most_downloaded) throw RuntimeError("the download of Java " + major + " is too long");
    };
    try {
        auto archive = http::download(request, file, base::DigestKind::sha256, {.attempts = 1}, stop, check_size);
        archive.file.commit(base::Flush::no);
        return archive.digest;
    } catch (const http::Refused& refusal) { throw refused(request, refusal.status); }
}

void check_digest(const std::string& major, const std::string& sha256, const std::stop_token& stop) {
    const http::Request request = request_to("/v3/assets/latest/" + major + "/hotspot?architecture=" + architecture +
                                             "&image_type=jre&os=linux&vendor=eclipse");
    const http::Response response = http::send(request, stop);
    if (!response.ok()) throw refused(request, response.status);
    const auto releases = json::from_text<json::Rows<Release>>(response.body);
    const auto is_this = [&](const Release& release) { return release.binary.package.checksum == sha256; };
    if (std::ranges::none_of(releases, is_this))
        throw RuntimeError("the download of Java " + major +
                           " is damaged: its checksum is not the one that Adoptium names");
}

std::optional<fs::path> find_runtime(const fs::path& runtimes, std::uint32_t major, const std::stop_token& stop) {
    const std::vector<JavaInstall> installs = list_runtimes(runtimes, stop);
    const auto found = std::ranges::find(installs, std::optional(major), &JavaInstall::major);
    if (found == installs.end()) return std::nullopt;
    return found->path;
}

// Nothing appears among the runtimes before it is whole.
fs::path install_runtime(const fs::path& target, const std::string& major, const std::stop_token& stop) {
    const base::StagingFolder staging(target.parent_path().parent_path() / (target.filename().string() + ".part"));
    const fs::path archive = staging.path() / "archive", unpacked = staging.path() / "unpacked";
    check_digest(major, download(major, archive, stop), stop);
    base::unpack(archive, unpacked, stop, most_unpacked);
    const auto java = find_java_exe(unpacked);
    if (!java) throw RuntimeError("java executable not found after extraction");

    base::flush_file_system(unpacked);
    base::create_folders(target.parent_path());
    fs::remove_all(target);  // a runtime that does not tell its version, else it would have been taken
    fs::rename(unpacked, target);
    return target / java->lexically_relative(unpacked);
}

}  // namespace

fs::path ensure_runtime(const fs::path& runtimes, std::uint32_t major, std::stop_token stop) {
    if (major == 16) major = 17;
    const std::string name = std::to_string(major);
    const fs::path target = runtimes / ("temurin-" + name);
    try {
        const base::Turn turn(target, stop);
        if (auto java = find_runtime(runtimes, major, stop)) return *java;
        return install_runtime(target, name, stop);
    } catch (const base::Cancelled&) {
        throw;
    } catch (const std::exception& error) {  // of files, the network or the archive
        throw RuntimeError(error.what());
    }
}

void delete_runtime(const fs::path& runtimes, const fs::path& path) {
    const fs::path inside = path.lexically_normal().lexically_relative(runtimes.lexically_normal() / "");
    const fs::path name = inside.empty() ? inside : *inside.begin();
    if (name.empty() || name == "." || name == ".." || std::ranges::count(path, fs::path("..")))
        throw RuntimeError("not a managed runtime");
    const fs::path runtime = runtimes / name;
    if (base::runs_from(runtime)) throw RuntimeError("a game is running with this Java");

    // Out of sight at once, so that no half of a runtime is ever found.
    const fs::path away = runtimes.parent_path() / (name.string() + ".deleted");
    std::error_code error;
    fs::remove_all(away, error);
    if (!error) fs::rename(runtime, away, error);
    const bool has_moved = !error;
    // A full disk may have no room to move it.
    if (has_moved || error == std::errc::no_space_on_device) fs::remove_all(has_moved ? away : runtime, error);
    if (error) throw RuntimeError(error.message(), base::error_code(base::FileError(runtime, error)));
}

}  // namespace java
