/*
 * Works out which file each library of a version needs, queues those that are absent or differ,
 * and later unpacks the native archives. find_libraries lists a file whether or not it is there
 * yet, and leaves the download to whoever owns the batch. unpack_natives reads the archives from
 * that list, so the batch must be finished before it runs.
 */
#include "tillvane/libraries.h"

#include "base/archive.h"
#include "base/cancelled.h"
#include "base/file.h"
#include "base/names.h"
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

// A known download brings its own address, size and digest, and its path wins over the one made
// from the coordinates. Without one, only an address remains, and there is no size or digest to
// compare a file with.
Artifact artifact(const VersionLibrary& library, const maven::Gav& name, const VersionLibraryDownload* known) {
    if (known) return {known->path.value_or(name.file()), known->download};
    return {name.file(), {library.address_of(name), {}, {}}};
}

// The archive of native code for this system, if there is one.
std::optional<Artifact> native_artifact(const VersionLibrary& library) {
    // `natives` must be set here; find_libraries calls this only when it is.
    const auto native = library.natives->find(std::string(platform::os));
    if (native == library.natives->end()) return std::nullopt;
    std::string classifier = native->second;
    // The 7 is the length of "${arch}": with "64" for the bits, "natives-windows-${arch}" becomes
    // "natives-windows-64". This has to come before the lookup, whose keys are finished
    // classifiers.
    if (const std::size_t at = classifier.find("${arch}"); at != classifier.npos)
        classifier.replace(at, 7, platform::arch_bits);
    const auto& known = library.downloads.classifiers;
    const auto found = known.find(classifier);
    const auto name = library.name.with_classifier(classifier);
    if (!name) throw Internal("the classifier '" + classifier + "' is not valid", library.name.text());
    return artifact(library, *name, found == known.end() ? nullptr : &found->second);
}

}  // namespace

Libraries find_libraries(const std::vector<VersionLibrary>& libraries, const std::filesystem::path& folder, bool strict,
                         download::Batch& missing) {
    Libraries out;
    std::set<std::filesystem::path> seen;
    for (const VersionLibrary& library : libraries) {
        const auto& plain = library.downloads.artifact;
        const std::optional<Artifact> wanted =
            library.natives ? native_artifact(library) : artifact(library, library.name, plain ? &*plain : nullptr);
        if (!wanted) continue;

        const auto& [path, download] = *wanted;
        const std::filesystem::path file = base::below(folder, path.native());
        // The first library to claim a path wins, and a later one with the same path is dropped
        // even if its size or digest differs. This keeps the class path in the order of the
        // version's list, without duplicates.
        if (!seen.insert(file).second) continue;
        (library.natives ? out.native_archives : out.class_path).push_back(file);
        // The digest is compared only when `strict` is set; otherwise the size alone decides
        // whether the file is fetched again.
        if (file_matches(file, download.size, strict ? download.sha1 : std::nullopt)) continue;
        if (download.url.empty()) throw LibraryNotFound(library.name.text());
        push(missing, download, file);
    }
    return out;
}

// `most` bytes remain for what is unpacked.
static void unpack(const std::filesystem::path& path, const std::filesystem::path& folder, std::uint64_t& most,
                   const std::stop_token& stop) try {
    base::Archive archive(path);
    while (const base::ArchiveEntry* entry = archive.next()) {
        base::throw_if_cancelled(stop);
        // Folders inside the archive are dropped: "linux/x64/libfoo.so" is unpacked as
        // "libfoo.so". Without a slash, rfind gives npos, and adding 1 wraps to 0, which keeps the
        // whole name.
        const std::string name = entry->name.substr(entry->name.rfind('/') + 1);
        const bool wanted = entry->kind == base::ArchiveEntry::Kind::file && name.ends_with(platform::native_suffix) &&
                            base::is_plain_name(name);
        if (!wanted) continue;
        const std::filesystem::path file = folder / name;
        if (file_matches(file, static_cast<std::uint32_t>(entry->size), {})) continue;
        base::PendingFile pending(file);  // a running game may have the old one open
        archive.read([&](std::string_view bytes) {
            base::throw_if_cancelled(stop);
            // Comparing before subtracting keeps the unsigned `most` from wrapping around to a
            // huge allowance.
            if (bytes.size() > most) throw base::ArchiveError("the archive holds too much");
            most -= bytes.size();
            pending.write(bytes);
        });
        // Reached only after the whole entry has been read, so a cancelled or oversized one is
        // never committed.
        pending.commit(base::Flush::no);
    }
} catch (const base::ArchiveError& error) { throw Internal(error.what(), path.string()); }

void unpack_natives(const std::vector<std::filesystem::path>& archives, const std::filesystem::path& folder,
                    std::stop_token stop) {
    base::create_folders(folder);  // newer versions unpack their libraries themselves, into this folder
    // One GiB shared by all the archives together, since unpack takes it by reference. Files that
    // are skipped because they are there already use up none of it.
    std::uint64_t most = 1 << 30;
    for (const auto& archive : archives) unpack(archive, folder, most, stop);
}

}  // namespace tillvane
