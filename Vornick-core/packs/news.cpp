/*
 * Reads the news record of one instance from the address in its settings and maps its JSON onto
 * NewsItem.
 */
#include "Vornick-core/packs/news.h"

#include "Vornick-core/remote.h"
#include "base/json_rows.h"
#include "base/text.h"

namespace Vornick_core::remote {

json::Fields NewsItem::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&NewsItem::title>("title"),
        json::if_readable<&NewsItem::body>("body"),
    };
    return {"NewsItem", fields};
}

NewsItem fetch_news(const InstanceManager& instances, const std::string& instance_id, const std::stop_token& stop) {
    // A missing address and one of nothing but blanks both end up empty here, so they give the
    // same error before a request is made.
    const std::string source(base::trim(instances.get(instance_id).news_url.value_or("")));
    if (source.empty()) throw CoreError("This instance has no news feed");
    return fetch_record<NewsItem>(source, stop);
}

}  // namespace Vornick_core::remote
