#include "tillvane/libraries.h"

#include "base/file.h"
#include "base/names.h"
#include "base/zip.h"
#include "tillvane/error.h"
#include "tillvane/files.h"
#include "tillvane/platform.h"

#include <algorithm>
#include <set>

namespace tillvane {
namespace {

// A file of the library, from its own address or from the Maven repository that the library names.
struct Artifact {
    std::filesystem::path path;  // below the libraries folder, unchecked
    Download download;           // an empty address: cannot be downloaded
};

Artifact artifact(const maven::Gav& name, const VersionLibraryDownload* known, const std::optional<std::string>& url) {
    if (known) return {known->path.value_or(name.file()), known->download};
    Artifact out{name.file(), {}};
    if (url && !url->empty()) out.download.url = *url + (url->ends_with('/') ? "" : "/") + name.file();
    return out;
}

// The archive of native code for this system, if there is one.
std::optional<Artifact> native_artifact(const VersionLibrary& library) {
    const auto native = library.natives->find(std::string(platform::os));
    if (native == library.natives->end()) return std::nullopt;
    std::string classifier = native->second;
    if (const std::size_t at = classifier.find("${arch}"); at != classifier.npos)
        classifier.replace(at, 7, platform::arch_bits);
    const auto& known = library.downloads.classifiers;
    const auto found = known.find(classifier);
    const auto name = library.name.with_classifier(classifier);
    if (!name) throw Internal("the classifier '" + classifier + "' is not valid", library.name.text());
    return artifact(*name, found == known.end() ? nullptr : &found->second, library.url);
}

}  // namespace

Libraries find_libraries(const std::vector<VersionLibrary>& libraries, const std::filesystem::path& folder, bool strict,
                         download::Batch& missing) {
    Libraries out;
    std::set<std::filesystem::path> seen;
    for (const VersionLibrary& library : libraries) {
        const auto& plain = library.downloads.artifact;
        const std::optional<Artifact> wanted =
            library.natives ? native_artifact(library) : artifact(library.name, plain ? &*plain : nullptr, library.url);
        if (!wanted) continue;

        const auto& [path, download] = *wanted;
        const std::filesystem::path file = base::below(folder, path.native());
        if (!seen.insert(file).second) continue;
        (library.natives ? out.native_archives : out.class_path).push_back(file);
        if (file_matches(file, download.size, strict ? download.sha1 : std::nullopt)) continue;
        if (download.url.empty()) throw LibraryNotFound(library.name.text());
        push(missing, download, file);
    }
    return out;
}

static void unpack(const std::filesystem::path& archive, const std::filesystem::path& folder) try {
    const base::ZipFile zip(archive);
    for (const auto& [path, size] : zip.entries()) {
        const std::string name = path.substr(path.rfind('/') + 1);
        if (!name.ends_with(platform::native_suffix) || !base::is_plain_name(name)) continue;
        const std::filesystem::path file = folder / name;
        if (file_matches(file, static_cast<std::uint32_t>(size), {})) continue;
        base::PendingFile pending(file);  // a running game may have the old one open
        pending.write(zip.read(path).value());
        pending.commit(base::Flush::no);
    }
} catch (const base::ZipError& error) { throw Internal(error.what(), archive.string()); }

void unpack_natives(const std::vector<std::filesystem::path>& archives, const std::filesystem::path& folder) {
    base::create_folders(folder);  // newer versions unpack their libraries themselves, into this folder
    for (const auto& archive : archives) unpack(archive, folder);
}

}  // namespace tillvane
