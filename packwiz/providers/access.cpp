#include "packwiz/providers/access.h"

namespace packwiz {

FilterOptions remembered_options(const ReplyCache& cache, const std::string& project_type,
                                 const std::function<FetchedOptions()>& fetch) {
    const std::string key = "filteropts-v2-" + project_type;
    auto known = cache.read<FilterOptions>(key);
    if (known && cache.younger_than(std::chrono::hours(24), key)) return *std::move(known);
    FetchedOptions fetched = fetch();
    if (fetched.complete) cache.write(key, fetched.options);
    else if (known) return *std::move(known);
    return std::move(fetched.options);
}

}  // namespace packwiz
