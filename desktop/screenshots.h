// The pictures that players took, and small copies of them for the page.
#pragma once

#include "Vornick-core/launcher.h"
#include "base/json.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace desktop {

struct Screenshot {
    std::string name;
    std::string path;
    std::uint64_t modified = 0;  // milliseconds since 1970
    std::uint64_t size = 0;
    std::string instance;
    bool starred = false;

    static json::Fields json_fields();
};

// Of all instances: starred ones first, then the newest.
std::vector<Screenshot> list_screenshots(const Vornick_core::Launcher&);

void delete_screenshot(const Vornick_core::Paths&, const std::string& instance_id, const std::string& name);

// The file with a screenshot's small copy, made unless there is one of the file as it is now.
std::filesystem::path thumbnail(const std::filesystem::path& cache, const std::string& screenshot, bool large);

// SipHash-1-3 with the key 0, which names the copies.
std::uint64_t name_hash(std::string_view bytes);

}  // namespace desktop
