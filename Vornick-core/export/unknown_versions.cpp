#include "Vornick-core/export/unknown_versions.h"

#include <chrono>
#include <map>
#include <mutex>
#include <utility>

namespace Vornick_core {
namespace {

using Clock = std::chrono::steady_clock;

std::mutex mutex;
std::map<std::pair<packwiz::Source, packwiz::VersionRef>, Clock::time_point> asked;

}  // namespace

bool is_unknown_version(packwiz::Source provider, const packwiz::VersionRef& version) {
    const std::lock_guard lock(mutex);
    const auto found = asked.find({provider, version});
    return found != asked.end() && Clock::now() - found->second < std::chrono::minutes(10);
}

void remember_unknown_version(packwiz::Source provider, const packwiz::VersionRef& version) {
    const std::lock_guard lock(mutex);
    asked.insert_or_assign({provider, version}, Clock::now());
}

}  // namespace Vornick_core
