/*
 * Carries out one run of a loader's installer jar: fetches it to a private temporary folder,
 * installs the game version, then follows the jar's install_profile.json. A legacy profile
 * contains the version document and has one file copied out; a modern one lists libraries to
 * deliver and programs that make further files. Run holds what these steps share, and its run()
 * fixes their order. The version document is written last, so a run that fails earlier writes
 * none.
 */
#include "tillvane/forge/install.h"

#include "base/cancelled.h"
#include "base/file.h"
#include "base/names.h"
#include "base/services.h"
#include "base/zip.h"
#include "tillvane/download/download.h"
#include "tillvane/files.h"
#include "tillvane/forge/error.h"
#include "tillvane/forge/processor.h"
#include "tillvane/forge/profile.h"

#include <algorithm>

namespace tillvane::forge {
namespace {

namespace fs = std::filesystem;

// One run, whose steps share these.
struct Run {
    // These refer to the arguments of try_install(), which outlive the Run it creates.
    Handler& handler;
    moj::Installer& mojang;
    const InstallConfig& config;
    const std::string& id;
    const std::stop_token stop;
    const base::PrivateFolder folder{fs::temp_directory_path()};
    // Initialised from `folder`, so it has to stay declared after it.
    const fs::path installer = folder.path() / "installer.jar";

    void tell(Event event) const { handler.on_event(event); }

    void download(const download::Batch& batch) const {
        download_all(
            batch, [this](const download::Progress& progress) { tell(progress); }, stop);
    }

    // For 1.20.1-47.1.0 the path ends in forge-1.20.1-47.1.0-installer.jar. Throws
    // InstallerNotFound when the server has no such file and InstallerUnreachable when there was
    // no answer.
    base::ZipFile fetch_installer() const {
        const auto gav = config.gav.with_classifier("installer");
        if (!gav) throw InstallerNotFound(config.gav.version());
        download::Batch batch;
        batch.push(config.repo_url + "/" + gav->file(), installer);
        try {
            download(batch);
        } catch (const DownloadFailed& error) {
            // The batch holds a single file, so the first failure is the only one.
            const int status = error.failed.front().status;
            if (status == 404) throw InstallerNotFound(config.gav.version());
            if (status == 0) throw InstallerUnreachable(error.failed);
            throw;
        }
        try {
            return base::ZipFile(installer);
        } catch (const base::ZipError& error) { throw Internal(error.what(), installer.string()); }
    }

    // Parses a document from the jar. A failure becomes an Internal error that names the entry and
    // the jar, so it reaches callers as a LoaderError.
    template <class Record>
    Record read(const std::string& entry, const std::string& text) const {
        try {
            return json::from_text<Record>(text);
        } catch (const json::Error& error) {
            throw Internal(error.with_path(), "entry: " + entry + ", from: " + installer.string());
        }
    }

    // The jar keeps its artifacts in Maven layout below "maven/": g:a:1 is the entry
    // maven/g/a/1/a-1.jar.
    void extract_artifact(const base::ZipFile& jar, const maven::Gav& name, const fs::path& target) const {
        extract_installer_file(jar, "maven/" + name.file(), target);
    }

    VersionMetadata install_legacy(const base::ZipFile& jar, const std::string& text, const fs::path& libraries) const {
        auto [install, version] = read<schema::LegacyInstallProfile>("install_profile.json", text);
        // The profile may leave out a library's URL and the parent version; both are filled in
        // here, before the document is written.
        for (VersionLibrary& library : version.libraries)
            if (!library.url) library.url = base::service("mojang-libraries");
        if (!version.inherits_from) version.inherits_from = config.game_version;
        extract_installer_file(jar, install.file_path, libraries / install.path.file());
        return version;
    }

    // Returns where each library lies, by its coordinates; the programs' jars and class paths are
    // looked up in this map.
    std::map<maven::Gav, fs::path> install_libraries(const base::ZipFile& jar,
                                                     const schema::ModernInstallProfile& profile,
                                                     const fs::path& libraries) const {
        tell(event::FetchLibraries{});
        std::map<maven::Gav, fs::path> files;
        if (profile.path) {
            const fs::path file = files[*profile.path] = libraries / profile.path->file();
            extract_artifact(jar, *profile.path, file);
        }
        download::Batch batch;
        for (const auto& [name, downloads] : profile.libraries) {
            // The loader's own artifact was entered above, and a name may be listed twice; the
            // first entry stands.
            if (files.contains(name)) continue;
            const auto& [path, source] = downloads.artifact;
            // The path comes from the jar, and below() throws for one that leaves the libraries
            // folder, such as "/etc/x".
            const fs::path file = base::below(libraries, path ? path->string() : name.file());
            files[name] = file;
            // No URL means that the jar carries the library, which is then extracted on every run.
            // Others are downloaded only when the file on disk does not match, with the SHA-1
            // compared only under strict_libraries.
            if (source.url.empty()) {
                extract_artifact(jar, name, file);
            } else if (!file_matches(file, source.size, mojang.strict_libraries ? source.sha1 : std::nullopt)) {
                push(batch, source, file);
            }
        }
        if (!batch.empty()) download(batch);
        tell(event::FetchedLibraries{});
        return files;
    }

    void run_processors(const base::ZipFile& jar, const schema::ModernInstallProfile& profile, const fs::path& java,
                        const fs::path& libraries, std::map<maven::Gav, fs::path> files) const {
        ProcessorRun processors{.java = java,
                                .libraries = libraries,
                                .files = std::move(files),
                                .data = make_data_table(profile, jar, folder.path(), libraries),
                                .check_outputs = config.check_processor_outputs};
        const std::string& game = config.game_version;
        processors.data["SIDE"] = "client";
        // Points at the jar of the plain game version, which run() has installed by this time.
        processors.data["MINECRAFT_JAR"] = fs::absolute(mojang.versions / game / (game + ".jar"));
        processors.data["MINECRAFT_VERSION"] = game;
        processors.data["INSTALLER"] = installer;
        processors.data["LIBRARY_DIR"] = libraries;

        // The programs write in place, while a running game may have the old file open, and after a failure half a
        // file would pass for a whole one. So they work in a folder of their own.
        const base::StagingFolder made(libraries / ".installing");
        for (const auto& [name, entry] : profile.data.value) {
            const auto value = processors.data.find(name);
            // A client value in square brackets names a file among the libraries; the other kinds
            // have no place there to stage.
            if (!entry.client.starts_with('[') || value == processors.data.end()) continue;
            const fs::path file = value->second;
            const auto is_this = [&](const auto& library) { return library.second == file; };
            if (std::ranges::any_of(processors.files, is_this)) continue;  // delivered, not made
            // Keeps the layout: <libraries>/net/a.jar is staged as
            // <libraries>/.installing/net/a.jar.
            const fs::path staged = made.path() / file.lexically_relative(libraries);
            base::create_folders(staged.parent_path());
            // Changes the table too, so the programs write to the staged path and later ones read
            // it there, while `made` remembers where the file belongs.
            processors.made[file] = value->second = staged;
        }
        for (const schema::InstallProcessor& processor : profile.processors) run_processor(processor, processors);

        // The bytes have to reach the disk before the renames, or a crash could leave a final name
        // on an incomplete file.
        base::flush_file_system(libraries);
        for (const auto& [file, staged] : processors.made) {
            if (!fs::exists(staged)) continue;  // what only a server needs
            base::create_folders(file.parent_path());
            // A rename cannot put a file in the place of a folder.
            if (fs::is_directory(file)) fs::remove_all(file);
            fs::rename(staged, file);
        }
    }

    void run_processor(const schema::InstallProcessor& processor, const ProcessorRun& processors) const {
        // A processor that lists no sides runs on every side.
        if (processor.sides && !std::ranges::count(*processor.sides, schema::InstallSide::client)) return;
        const auto& args = processor.args;
        // The task is recognised only as the first argument with a value after it: "--task", "T",
        // "x" gives "T".
        const bool has_task = args.size() > 1 && args[0] == "--task";
        tell(event::RunProcessor{processor.jar.text(), has_task ? std::optional(args[1]) : std::nullopt});
        processors.run(processor, stop);
    }

    VersionMetadata install_modern(const base::ZipFile& jar, const std::string& text, const fs::path& libraries,
                                   const fs::path& java) const {
        const auto profile = read<schema::ModernInstallProfile>("install_profile.json", text);
        if (profile.minecraft != config.game_version) throw InstallerProfileIncoherent();
        // Zip entries have no leading slash, so "/version.json" is looked up as "version.json".
        const std::string entry = profile.json.substr(profile.json.starts_with('/') ? 1 : 0);
        const auto version_text = jar.read(entry);
        if (!version_text) throw InstallerVersionMetadataNotFound();
        // Parsed before any library or program is touched, so a bad document fails early.
        auto version = read<VersionMetadata>(entry, *version_text);
        run_processors(jar, profile, java, libraries, install_libraries(jar, profile, libraries));
        return version;
    }

    void run(event::InstallReason reason) const {
        tell(event::Installing{folder.path(), reason});
        tell(event::FetchInstaller{config.gav.version()});
        const base::ZipFile jar = fetch_installer();
        tell(event::FetchedInstaller{config.gav.version()});

        tell(event::InstallingGame{});
        mojang.version = config.game_version;
        // The game's installation also supplies the Java that runs the programs.
        const fs::path java = mojang.install_dyn(handler, stop).java;

        const auto profile = jar.read("install_profile.json");
        if (!profile) throw InstallerProfileNotFound();
        // canonical() throws for a folder that does not exist, so it is created first.
        base::create_folders(mojang.libraries);
        const fs::path libraries = fs::canonical(mojang.libraries);
        // A colon separates the entries of a class path, so such a folder would be split in two.
        if (libraries.string().find(':') != std::string::npos)
            throw Internal("a class path cannot hold a folder with a colon in its name", libraries.string());

        VersionMetadata version = config.legacy_profile ? install_legacy(jar, *profile, libraries)
                                                        : install_modern(jar, *profile, libraries, java);
        base::throw_if_cancelled(stop);
        // The document's own id gives way to the name of the folder and file it is stored under.
        version.id = id;
        base::flush_file_system(libraries);  // once there is a version document, all else counts as whole
        write_version_metadata(mojang.versions / id / (id + ".json"), version);
        tell(event::Installed{});
    }
};

}  // namespace

void try_install(Handler& handler, moj::Installer& mojang, const InstallConfig& config, const std::string& id,
                 event::InstallReason reason, std::stop_token stop) {
    // The Run is a temporary: its folder and the installer jar go at the end of this statement,
    // also when it throws.
    Run{handler, mojang, config, id, stop}.run(reason);
}

}  // namespace tillvane::forge
