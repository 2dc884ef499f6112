/*
 * Turns an installer's settings into a Game that can be started. It works in two phases that share
 * one batch of missing files: first the hierarchy, jar, libraries, assets and Java are looked up
 * and what is absent is added to the batch, then the batch is downloaded at once. Copying the jar,
 * laying out assets, completing the runtime and unpacking natives come after that, since they need
 * the files in place. The stop token is tested whenever a step is reported.
 */
#include "tillvane/moj/installer.h"

#include "base/cancelled.h"
#include "base/file.h"
#include "base/names.h"
#include "tillvane/error.h"
#include "tillvane/files.h"
#include "tillvane/libraries.h"
#include "tillvane/moj/arguments.h"
#include "tillvane/moj/assets.h"
#include "tillvane/moj/hierarchy.h"
#include "tillvane/moj/runtimes.h"

namespace tillvane::moj {
namespace {

namespace fs = std::filesystem;

// The game's own jar. Mod loaders expect it under the name of the version that is started.
class ClientJar {
public:
    // Finds out which jar is needed and lists it if it is missing. original_ stays empty when the
    // jar is already in place, and complete() then has nothing to copy.
    ClientJar(const Installer& installer, const Hierarchy& hierarchy, download::Batch& missing) {
        const auto jar_of = [&](const std::string& id) {
            return base::below(installer.versions, id + "/" + id + ".jar");
        };
        path_ = jar_of(installer.version);
        // With no download there is no size to compare, so a jar that lies under the version's
        // name is taken as it is.
        if (hierarchy.jar_owner.empty()) {
            if (!file_matches(path_, {}, {})) throw Internal("no document names the game's jar", installer.version);
            return;
        }
        // Cannot fail to find it: jar_owner is set only from a document with a "client" entry, and
        // merging keeps that entry.
        const Download& download = hierarchy.version.downloads.at("client");
        if (file_matches(path_, download.size, {})) return;
        // Downloaded under its owner's name: for "loader" inheriting from "1.16.5" it goes to
        // 1.16.5/1.16.5.jar, and complete() copies it to loader/loader.jar. Other versions on the
        // same parent find the first one there.
        original_ = jar_of(hierarchy.jar_owner);
        if (!file_matches(original_, download.size, {})) push(missing, download, original_);
    }

    // Call once all files are there.
    const fs::path& complete() const {
        // If the started version owns the jar, both paths are equal and the download already lies
        // where it belongs.
        if (!original_.empty() && original_ != path_) place_copy(original_, path_);
        return path_;
    }

private:
    fs::path path_, original_;
};

class Installation {
public:
    Installation(const Installer& installer, Handler& handler, std::stop_token stop)
        : installer_(installer), handler_(handler), stop_(std::move(stop)) {}

    Game run() {
        tell(event::LoadHierarchy{installer_.version});
        const Hierarchy hierarchy = load_hierarchy(installer_, handler_, stop_);
        const VersionMetadata& version = hierarchy.version;
        // Tested before the large downloads start; the return below relies on it.
        if (!version.main_class) throw Internal("no document names the main class", installer_.version);
        const ClientJar jar(installer_, hierarchy, missing_);

        tell(event::LoadLibraries{});
        const Libraries libraries =
            find_libraries(version.libraries, installer_.libraries, installer_.strict_libraries, missing_);

        tell(event::LoadAssets{});
        Parts parts{libraries.class_path, base::below(installer_.natives, installer_.version), installer_.assets, {}};
        if (const auto logging = version.logging.find("client"); logging != version.logging.end())
            parts.logging_configuration = find_logging_configuration(logging->second.file);
        std::optional<Assets> assets;
        if (version.asset_index)
            assets = find_assets(*version.asset_index, installer_.assets, installer_.game_folder, missing_, stop_);

        // A version that says nothing about Java gets the component "jre-legacy" with major 8.
        const VersionJavaVersion java = version.java_version.value_or(VersionJavaVersion{"jre-legacy", 8});
        tell(event::LoadJvm{java.major_version});
        const std::optional<fs::path> given = given_java(java.major_version);
        std::optional<Runtime> runtime;
        std::string_view no_runtime = "no-java";  // the system's may do
        // A failed lookup is not fatal, since an installed Java may do. The error's code replaces
        // "no-java" and goes to find_system_java as the reason why there is no runtime.
        if (!given && !std::holds_alternative<SystemJava>(installer_.java) && java.component) try {
                runtime = find_runtime(*java.component, installer_.runtimes, missing_, stop_);
            } catch (const Error& error) { no_runtime = error.code(); }

        if (!missing_.empty())
            download_all(
                missing_, [&](const download::Progress& progress) { tell(progress); }, stop_);

        // The jar goes last, behind the libraries, and can be completed only now that the batch
        // has been downloaded.
        parts.class_path.push_back(jar.complete());
        if (assets) {
            lay_out_assets(*assets, stop_);
            if (!assets->by_name.empty()) parts.game_assets = assets->by_name;
        }
        if (runtime) complete_runtime(*runtime);
        unpack_natives(libraries.native_archives, parts.natives, stop_);
        tell(event::ExtractedBinaries{});

        // A given path wins over the runtime; the system is searched only when there is neither.
        return {.java = given     ? *given
                        : runtime ? runtime->java()
                                  : find_system_java(java.major_version, no_runtime, stop_),
                .folder = installer_.game_folder,
                .main_class = *version.main_class,
                .jvm_arguments = jvm_arguments(version, installer_, parts),
                .game_arguments = game_arguments(version, installer_, parts),
                .has_quick_play = knows_argument(version, "--quickPlayMultiplayer")};
    }

private:
    // Takes the event by value, so changes that a handler makes to these events are lost. A stop
    // is noticed before the handler is called.
    void tell(Event event) {
        base::throw_if_cancelled(stop_);
        handler_.on_event(event);
    }

    // Empty for both MojangJava and SystemJava; run() tells those two apart itself.
    std::optional<fs::path> given_java(std::uint32_t major) const {
        if (const auto* path = std::get_if<fs::path>(&installer_.java)) return *path;
        if (const auto* find = std::get_if<FindJava>(&installer_.java)) return (*find)(major);
        return std::nullopt;
    }

    // Also closes the hole in the logging library that the versions from 1.7 to 1.18 have.
    fs::path find_logging_configuration(const VersionLoggingFile& file) {
        // The returned path may not exist yet: the file is listed in missing_ and arrives with the
        // batch.
        const fs::path path = base::below(installer_.assets / "log_configs", file.id);
        if (!file_matches(path, file.download.size, {})) push(missing_, file.download, path);
        return path;
    }

    // Held by reference, so the installer and the handler must outlive this object.
    const Installer& installer_;
    Handler& handler_;
    const std::stop_token stop_;
    download::Batch missing_;
};

}  // namespace

Game Installer::install_dyn(Handler& handler, std::stop_token stop) try {
    Installer absolute = *this;  // the game runs in its own folder
    // Relative folders would mean something else to a process started in the game folder. The
    // installer itself keeps its paths as they were set.
    for (fs::path* folder : {&absolute.versions, &absolute.libraries, &absolute.assets, &absolute.natives,
                             &absolute.runtimes, &absolute.game_folder})
        *folder = fs::absolute(*folder);
    base::create_folders(absolute.game_folder);
    return Installation(absolute, handler, std::move(stop)).run();
} catch (...) { rethrow_as_error(); }

}  // namespace tillvane::moj
