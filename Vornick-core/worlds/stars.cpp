/*
 * Keeps an instance's starred worlds, servers and screenshots as lists of keys in one record file,
 * which toggle changes and load reads.
 */
#include "Vornick-core/worlds/stars.h"

#include "Vornick-core/record_file.h"

#include <algorithm>

namespace Vornick_core::stars {
namespace {

// Answers with a pointer to a member, so toggle can choose the list before it has a Stars. An
// unknown kind therefore throws before the record is touched.
std::vector<std::string> Stars::*list_of(const std::string& kind) {
    if (kind == "world" || kind == "worlds") return &Stars::worlds;
    if (kind == "server" || kind == "servers") return &Stars::servers;
    if (kind == "screenshot" || kind == "screenshots") return &Stars::screenshots;
    throw ModpackError("unknown star kind: " + kind);
}

}  // namespace

json::Fields Stars::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&Stars::worlds>("worlds"),
        json::optional<&Stars::servers>("servers"),
        json::optional<&Stars::screenshots>("screenshots"),
    };
    return {"Stars", fields};
}

// The separator keeps pairs apart that would read the same when joined, such as "ab" with "c" and
// "a" with "bc".
std::string server_key(std::string_view name, std::string_view address) {
    return std::string(name) + '\1' + std::string(address);
}

Stars load(const Paths& paths, const std::string& instance_id) {
    return load_record<Stars>(paths.stars_file(instance_id));
}

bool toggle(const Paths& paths, const std::string& instance_id, const std::string& kind, const std::string& key) {
    const auto list = list_of(kind);
    // Looks up and changes the key within one change of the record, and hands on the answer.
    return change_record<Stars>(paths.stars_file(instance_id), [&](Stars& stars) {
        std::vector<std::string>& keys = stars.*list;
        const auto found = std::ranges::find(keys, key);
        const bool add = found == keys.end();
        if (add) keys.push_back(key);
        else keys.erase(found);
        return add;
    });
}

}  // namespace Vornick_core::stars
