#include "base/services.h"

#include "base/file.h"

#include <nlohmann/json.hpp>

#include <cstdlib>
#include <mutex>
#include <optional>
#include <stdexcept>

namespace base {

extern const char built_in_services[];  // written by CMake from services.json

namespace {

struct Services {
    std::string document;
    nlohmann::json values;
};

std::mutex mutex;

Services parse(std::string document) {
    auto values = nlohmann::json::parse(document);
    return {std::move(document), std::move(values)};
}

// To be called, and its result used, under the lock.
Services& services() {
    static Services loaded = [] {
        const char* replacement = std::getenv("VORNICK_SERVICES");
        return parse(replacement && *replacement ? read_file(replacement) : built_in_services);
    }();
    return loaded;
}

}  // namespace

std::string service(std::string_view name) {
    const std::lock_guard lock(mutex);
    const nlohmann::json& values = services().values;
    const auto value = values.find(name);
    if (value == values.end() || !value->is_string())
        throw std::logic_error("services.json has no text under '" + std::string(name) + "'");
    return value->get<std::string>();
}

std::string services_document() {
    const std::lock_guard lock(mutex);
    return services().document;
}

void use_services(std::string document) {
    Services replacement = parse(std::move(document));
    const std::lock_guard lock(mutex);
    services() = std::move(replacement);
}

}  // namespace base
