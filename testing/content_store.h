// What content_services.cpp and the two services' own files share.
#pragma once

#include "testing/content_services.h"

#include <nlohmann/json.hpp>

#include <map>
#include <mutex>

namespace testing {

using Json = nlohmann::ordered_json;

struct StoredFile {
    ContentFile file;
    PublishedFile published;
    std::string date;
};

struct StoredProject {
    ContentProject project;
    std::string slug, date;
    std::vector<StoredFile> files;  // the newest first

    std::string title_in_lower_case() const;
    bool fits_game_version(const std::string&) const;  // one of its files
    bool fits_loader(const std::string&) const;
};

// So many requests at once; each is free again after its share of the time.
struct Limit {
    const int most;
    const std::chrono::milliseconds within;
    std::chrono::steady_clock::time_point all_free = {};

    bool take();  // false: too many
    std::chrono::milliseconds each() const { return within / most; }
    std::chrono::milliseconds until_all_free() const;
    int left() const { return static_cast<int>((within - until_all_free()) / each()); }
};

struct ContentServices::Store {
    std::mutex mutex;
    std::string base;                                            // the stand-in's address
    std::map<std::string, std::vector<StoredProject>> projects;  // by provider
    std::map<std::string, std::string> files;                    // bytes by path
    bool limited = true;
    Limit modrinth{300, std::chrono::minutes(1)}, curseforge{5, std::chrono::seconds(1)};
    int published = 0;

    const StoredProject* find_project(const std::string& provider, const std::string& id_or_slug) const;
    std::pair<const StoredProject*, const StoredFile*> find_file(const std::string& provider,
                                                                 const std::string& version_id) const;
    std::string picture_path(const StoredProject&, bool large) const;
    std::string picture(const StoredProject&, bool large) const;  // its address

    Reply answer_modrinth(const Request&);
    Reply answer_organization(const Request&);
    Reply answer_curseforge(const Request&);
};

// The decoded fields of a request's query, and the parts of its path below the service's name.
std::map<std::string, std::string> query_of(const Request&);
std::vector<std::string> path_of(const Request&);

}  // namespace testing
