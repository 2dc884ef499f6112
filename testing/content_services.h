// Modrinth and CurseForge with made projects, in the real services' shape and with their limits.
#pragma once

#include "testing/stand_in.h"

#include "base/json.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace testing {

// A version with its one file. All but the name may be left out.
struct ContentFile {
    std::string name;        // "lamps-1.0.jar"
    std::string bytes = {};  // else a small archive that no other file equals
    std::string version = "1.0.0";
    std::vector<std::string> game_versions = {"1.20.1"};
    std::vector<std::string> loaders = {"fabric"};
    std::vector<std::string> dependencies = {};  // ids of projects that it requires; Modrinth: also "PROJECT@VERSION"
    bool manual_only = false;                    // CurseForge: its author forbids third-party downloads
    std::string changelog = {};
    bool server_pack = false;  // CurseForge: the files of a modpack for a server

    static json::Fields json_fields();
};

struct ContentProject {
    std::string title;
    std::string type = "mod";             // or "resourcepack", "shader", "datapack", "modpack"
    std::vector<ContentFile> files = {};  // the oldest first
    std::string id = {};                  // else a new one in the provider's form
    std::string description = {}, author = "someone";
    std::vector<std::string> categories = {};  // by name, as the real services have them
    std::uint64_t downloads = 0;
    std::string organization = {};  // Modrinth: which owns it in the author's place

    static json::Fields json_fields();
};

// What became of it.
struct PublishedFile {
    std::string provider, project_id, version_id;
    std::string path;  // in a game folder: "mods/lamps-1.0.jar"
    std::string url, sha1, sha512;
    std::uint64_t size = 0;
    bool optional = false, suggested = false;  // for pack_archive

    static json::Fields json_fields();
};
struct PublishedProject {
    std::string id;
    std::vector<PublishedFile> files;

    static json::Fields json_fields();
};

// The bytes of a modpack of "modrinth" or "curseforge", to be published as the file of a project or installed from
// disk.
struct PackArchive {
    std::string provider, name;
    std::string version = "1.0.0", game_version = "1.20.1";
    std::string loader = "fabric", loader_version = "0.16.9";         // no loader: vanilla
    std::vector<PublishedFile> files = {};                            // of the same provider
    std::vector<std::pair<std::string, std::string>> overrides = {};  // by path in the game folder
    std::string folder = {};                                          // "pack-main/": all of it is in there

    std::string bytes() const;
};

// Usable from any thread, also while the services answer. `provider` is "modrinth" or "curseforge".
// A window test publishes a project with a POST of its JSON to /content/PROVIDER.
class ContentServices {
public:
    explicit ContentServices(StandIn&);

    // A project that is there already gets the files as its newest versions.
    PublishedProject publish(const std::string& provider, ContentProject);
    void publish_examples();  // a few of each type at both, packs included, whose files exist

    void set_limits(bool on);  // at first on: 300 requests a minute, and 5 a second, each free again on its own

    struct Store;

private:
    std::shared_ptr<Store> store_;
};

}  // namespace testing
