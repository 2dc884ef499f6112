/*
 * Finds out from a version's index which resources it needs, and later puts them under their
 * names. find_assets fetches the index itself at once, because the index says what to add to the
 * batch; the resources are merely queued. lay_out_assets copies from the files that the batch
 * brings, so it has to run after the download.
 */
#include "tillvane/moj/assets.h"

#include "base/cancelled.h"
#include "base/names.h"
#include "base/services.h"
#include "tillvane/files.h"

#include <unordered_set>

namespace tillvane::moj {

// Objects are spread over folders named after their first two digits: "ab12" lies at "ab/ab12".
// The same path serves for the address and for the file.
static std::string object_path(const AssetObject& object) {
    return object.hash.digits.substr(0, 2) + "/" + object.hash.digits;
}

Assets find_assets(const VersionAssetIndex& wanted, const std::filesystem::path& folder,
                   const std::filesystem::path& game_folder, download::Batch& missing, std::stop_token stop) {
    const std::filesystem::path file = base::below(folder / "indexes", wanted.id + ".json");
    const auto fetch = [&] {
        download::Batch batch;
        push(batch, wanted.download, file);
        download_all(batch, {}, stop);
    };
    // Only the size is compared here. An index of the right size that cannot be read is caught
    // below and fetched once more; if that one is damaged too, the error goes to the caller.
    if (!file_matches(file, wanted.download.size, {})) fetch();

    Assets out{{}, folder / "objects", {}};
    try {
        out.index = read_document<AssetIndex>(file);
    } catch (const DamagedDocument&) {
        fetch();
        out.index = read_document<AssetIndex>(file);
    }
    // "resources" in the game folder wins when the index asks for both. When it asks for neither,
    // `by_name` stays empty, which tells lay_out_assets to do nothing.
    if (out.index.map_to_resources) out.by_name = game_folder / "resources";
    else if (out.index.by_name) out.by_name = base::below(folder / "virtual", wanted.id);

    const std::string& url = base::service("mojang-assets");
    // The views point into `out.index.objects`, which must not change while this set is in use.
    std::unordered_set<std::string_view> seen;  // several names may share one object
    for (const auto& [name, object] : out.index.objects) {
        if (!seen.insert(object.hash.digits).second) continue;
        const std::string path = object_path(object);
        if (!file_matches(out.objects / path, object.size, {}))
            push(missing, {url + "/" + path, object.size, object.hash}, out.objects / path);
    }
    return out;
}

void lay_out_assets(const Assets& assets, const std::stop_token& stop) {
    if (assets.by_name.empty()) return;
    for (const auto& [name, object] : assets.index.objects) {
        base::throw_if_cancelled(stop);
        // A resource's name comes from the index, so it is joined with base::below, not with a
        // plain "/".
        const std::filesystem::path file = base::below(assets.by_name, name);
        if (!file_matches(file, object.size, {})) place_copy(assets.objects / object_path(object), file);
    }
}

}  // namespace tillvane::moj
