#include "Vornick-core/import/candidate.h"

#include "base/digest.h"
#include "base/file.h"
#include "base/folders.h"
#include "base/text.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace Vornick_core::import {

json::Fields Candidate::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Candidate::source>("source"),
        json::required<&Candidate::key>("key"),
        json::required<&Candidate::name>("name"),
        json::required<&Candidate::minecraft>("minecraft"),
        json::required<&Candidate::loader>("loader"),
        json::optional<&Candidate::loader_version>("loader_version"),
        json::optional<&Candidate::group>("group"),
        json::optional<&Candidate::icon>("icon"),
        json::required<&Candidate::path>("path"),
        json::optional<&Candidate::notes>("notes"),
        json::optional<&Candidate::pack_provider>("pack_provider"),
        json::optional<&Candidate::pack_id>("pack_id"),
        json::optional<&Candidate::pack_version>("pack_version"),
        json::sparse<&Candidate::unsupported>("unsupported"),
    };
    return {"ImportCandidate", fields};
}

Places Places::usual() {
    Places out;
    if (const auto data = base::data_home()) {
        out.prism.push_back(*data / "PrismLauncher");
        out.modrinth.push_back(*data / "ModrinthApp");
    }
    if (const auto config = base::config_home()) out.modrinth.push_back(*config / "com.modrinth.theseus");
    if (const auto home = base::home())
        out.prism.push_back(*home / ".var/app/org.prismlauncher.PrismLauncher/data/PrismLauncher");
    return out;
}

std::vector<Candidate> scan(const Places& places) {
    const auto first_of = [](const std::vector<fs::path>& folders) {
        std::error_code error;
        const auto found = std::ranges::find_if(folders, [&](const fs::path& f) { return fs::is_directory(f, error); });
        return found == folders.end() ? fs::path() : *found;
    };
    std::vector<Candidate> out;
    if (const fs::path folder = first_of(places.prism); !folder.empty()) out = scan_prism(folder);
    if (const fs::path folder = first_of(places.modrinth); !folder.empty())
        std::ranges::move(scan_modrinth(folder), std::back_inserter(out));
    std::ranges::stable_sort(out, {}, [](const Candidate& c) { return base::lower(c.name); });
    return out;
}

std::optional<std::string> icon_data_uri(const fs::path& image) {
    constexpr std::uintmax_t largest = 300'000;
    std::error_code error;
    const auto size = fs::file_size(image, error);
    if (error || size == 0 || size > largest) return {};
    const std::string extension = base::ascii_lower(image.extension().string());
    const char* type = extension == ".jpg" || extension == ".jpeg" ? "image/jpeg"
                       : extension == ".gif"                       ? "image/gif"
                       : extension == ".webp"                      ? "image/webp"
                                                                   : "image/png";
    try {
        return std::string("data:") + type + ";base64," + base::base64(base::read_file(image));
    } catch (const base::FileError&) { return {}; }
}

std::string text_at(const json::Value& object, const char* key) {
    const auto found = object.is_object() ? object.find(key) : object.end();
    return found != object.end() && found->is_string() ? found->get<std::string>() : "";
}

}  // namespace Vornick_core::import
