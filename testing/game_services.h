// The services of the game's makers, with made documents of the real shape.
#pragma once

#include "testing/stand_in.h"

#include <nlohmann/json.hpp>

#include <memory>
#include <string>

namespace testing {

// "org.lwjgl:lwjgl:3.3.1:natives-linux" to "org/lwjgl/lwjgl/3.3.1/lwjgl-3.3.1-natives-linux.jar".
std::string repository_path(const std::string& name);

// Offers one version of each generation, all of them the small game of testing/game, which prints how it was started:
//   b1.7.3  resources in the game folder        1.6.4   resources laid out by name
//   1.7.10  the old text of arguments           1.12.2  the same, other libraries by system
//   1.16.5  lists of arguments, old natives     1.20.1  natives on the class path
//   26.2    natives in folders of their own, suggested JVM arguments
// Their Java runtimes start the Java found in PATH. To break a file, let the stand-in serve its path anew.
class GameServices {
public:
    using Json = nlohmann::ordered_json;

    explicit GameServices(StandIn&);
    ~GameServices();

    // Serves the bytes at a path; answers the "url", "size" and "sha1" that documents say of them.
    Json publish(const std::string& path, std::string bytes);
    Json publish_library(const std::string& name);  // a jar; answers its entry in a version's list

    // An index of `count` small resources of different content; answers its entry in a version document.
    Json publish_assets(const std::string& id, int count, Json more = {});

    // Replaces the one with the same id; puts a new one first.
    void publish_version(const Json& document);
    Json version(const std::string& id) const;

private:
    struct Store;
    std::shared_ptr<Store> store_;
    StandIn& server_;
};

}  // namespace testing
