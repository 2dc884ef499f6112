// Both providers against the stand-in, with an empty memory. For tests.
#pragma once

#include "base/file.h"
#include "base/services.h"
#include "packwiz/providers/curseforge/curseforge.h"
#include "packwiz/providers/modrinth/modrinth.h"
#include "testing/content_services.h"

#include <string>
#include <vector>

struct Providers {
    testing::StandIn server;
    testing::ContentServices content{server};
    base::PrivateFolder folder{std::filesystem::temp_directory_path()};

    Providers() { base::use_services(server.services()); }

    packwiz::modrinth::Modrinth modrinth() { return packwiz::modrinth::Modrinth({.cache = folder.path()}); }
    packwiz::curseforge::Curseforge curseforge(std::string key = "key") {
        return packwiz::curseforge::Curseforge({.cache = folder.path(), .curseforge_key = std::move(key)});
    }

    // What was asked since the last time: "GET /modrinth/version/a", with the body of a POST.
    std::vector<std::string> asked() {
        std::vector<std::string> out;
        for (const testing::Request& request : server.requests())
            out.push_back(request.method + " " + request.target + (request.body.empty() ? "" : " " + request.body));
        server.forget_requests();
        return out;
    }
};

// The text of the error in which an action ends.
template <class Action>
std::string failure(Action action) {
    try {
        action();
    } catch (const std::exception& error) { return error.what(); }
    return "none";
}
