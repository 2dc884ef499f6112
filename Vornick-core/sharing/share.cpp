#include "Vornick-core/sharing/share.h"

#include "base/text.h"

namespace Vornick_core {

std::span<const std::string_view> json_names(GitHost) {
    static constexpr std::string_view names[] = {"github", "gitlab"};
    return names;
}

bool SharedNews::is_empty() const { return base::trim(title).empty() && base::trim(body).empty(); }

json::Fields SharedNews::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&SharedNews::title>("title"),
        json::optional<&SharedNews::body>("body"),
    };
    return {"SharedNews", fields};
}

json::Fields SharePackParams::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&SharePackParams::author>("author"),
        json::optional<&SharePackParams::description>("description"),
        json::optional<&SharePackParams::min_memory_mb>("min_memory_mb"),
        json::optional<&SharePackParams::max_memory_mb>("max_memory_mb"),
        json::optional<&SharePackParams::jvm_args>("jvm_args"),
        json::optional<&SharePackParams::news_url>("news_url"),
        json::optional<&SharePackParams::playercount_url>("playercount_url"),
        json::optional<&SharePackParams::news>("news"),
    };
    return {"SharePackParams", fields};
}

json::Fields PackShare::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PackShare::repo_owner>("repo_owner"),
        json::required<&PackShare::repo_name>("repo_name"),
        json::required<&PackShare::repo_url>("repo_url"),
        json::optional<&PackShare::branch>("branch"),
        json::required<&PackShare::pack_url>("pack_url"),
        json::required<&PackShare::config_id>("config_id"),
        json::required<&PackShare::created_at>("created_at"),
        json::optional<&PackShare::last_published>("last_published"),
        json::optional<&PackShare::published_version>("published_version"),
        json::optional<&PackShare::published_index_hash>("published_index_hash"),
        json::optional<&PackShare::published_signature>("published_signature"),
        json::optional<&PackShare::incomplete>("incomplete"),
        json::optional<&PackShare::host>("provider"),
        json::optional<&PackShare::params>("params"),
        json::optional<&PackShare::published_params>("published_params"),
    };
    return {"PackShare", fields};
}

}  // namespace Vornick_core
