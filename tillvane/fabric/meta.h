// The metadata services of the Fabric family: which loader versions exist, and how a game starts with one.
#pragma once

#include "base/http.h"
#include "base/json.h"
#include "tillvane/maven/maven.h"
#include "tillvane/version.h"

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane::fabric {

enum class ApiKind { Fabric, Quilt, LegacyFabric, Babric };

// How version ids of the service's loader begin; also the service's name in services.json.
std::string_view id_prefix(ApiKind);

namespace schema {

struct Game {
    std::string version;
    bool stable = false;
    static json::Fields json_fields();
};

struct Loader {
    std::string separator;
    std::uint32_t build = 0;
    maven::Gav maven;
    std::string version;
    std::optional<bool> stable;  // Quilt does not say
    static json::Fields json_fields();
};

// Services that do not say which loaders are stable tell it by the name.
bool is_stable(std::string_view version, std::optional<bool> flag = {});

struct GameLoader {
    Loader loader;
    static json::Fields json_fields();
};

}  // namespace schema

// No answer that can be used. `status` is that of a refusal, else 0.
struct RequestError : base::Error {
    RequestError(const std::string& what, int status) : base::Error(what, http::refusal_code(status)), status(status) {}
    bool not_found() const { return status == 400 || status == 404; }  // Fabric answers 400, Quilt 404
    int status;
};

// Each call makes one request and throws RequestError or base::Cancelled.
class Api {
public:
    explicit Api(ApiKind);

    std::vector<schema::Game> raw_request_game_versions(std::stop_token) const;
    // Newest first: Quilt's service keeps no order.
    std::vector<schema::GameLoader> raw_request_game_loader_versions(std::string_view game, std::stop_token) const;
    bool raw_request_has_game_loader_versions(std::string_view game, std::stop_token) const;
    VersionMetadata raw_request_game_loader_version_metadata(std::string_view game, std::string_view loader,
                                                             std::stop_token) const;

private:
    std::string get(const std::string& path, std::stop_token) const;

    std::string base_;
};

}  // namespace tillvane::fabric
