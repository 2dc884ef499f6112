#include "Vornick-core/content/manual_files.h"

#include "base/archive.h"
#include "base/text.h"
#include "packwiz/error.h"
#include "packwiz/hash.h"

#include <mutex>
#include <set>
#include <tuple>

namespace Vornick_core {
namespace {

namespace fs = base::fs;

bool is_archive_name(const fs::path& path) {
    const std::string name = base::ascii_lower(path.filename().string());
    const std::string extension = name.substr(name.rfind('.') + 1);
    return extension == "jar" || extension == "zip";
}

bool opens(const fs::path& path) try {
    base::Archive archive(path);
    archive.next();
    return true;
} catch (const base::ArchiveError&) { return false; }

// Files that were refused, as they were then.
using Refused = std::set<std::tuple<std::string, std::uintmax_t, fs::file_time_type, std::string>>;

}  // namespace

json::Fields BlockedMod::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&BlockedMod::id>("id"),
        json::required<&BlockedMod::project_id>("project_id"),
        json::required<&BlockedMod::file_id>("file_id"),
        json::required<&BlockedMod::filename>("filename"),
        json::required<&BlockedMod::name>("name"),
        json::required<&BlockedMod::url>("url"),
        json::required<&BlockedMod::required>("required"),
        json::optional<&BlockedMod::sha1>("sha1"),
    };
    return {"BlockedMod", fields};
}

json::Fields ManualWant::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ManualWant::filename>("filename"),
        json::optional<&ManualWant::sha1>("sha1"),
    };
    return {"ManualWant", fields};
}

std::optional<std::string> refusal(const fs::path& path, const std::optional<std::string>& sha1) {
    if (base::OpenFile(path).size() == 0) return "manual download is empty (0 bytes) — please download it again";
    if (sha1 && !sha1->empty() && !packwiz::same_digest(*sha1, base::file_digest(base::DigestKind::sha1, path)))
        return "manual download doesn't match the expected file — please download it again";
    if (is_archive_name(path) && !opens(path))
        return "manual download is corrupt or incomplete — please download it again";
    return std::nullopt;
}

bool is_wanted_file(const fs::path& path, const std::optional<std::string>& sha1) try {
    return fs::is_regular_file(path) && !refusal(path, sha1);
} catch (const std::system_error&) { return false; }

http::IncomingFile::Finished copy_manual_file(const fs::path& path, const std::optional<std::string>& sha1,
                                              const fs::path& target, base::DigestKind kind) {
    if (const auto reason = refusal(path, sha1)) throw packwiz::Error(*reason);
    http::IncomingFile copy(target, kind);
    const base::OpenFile file(path);
    std::vector<char> buffer(1 << 20);
    for (std::string_view bytes; !(bytes = file.read(buffer)).empty();) copy.add(bytes);
    return copy.finish();
}

std::vector<std::pair<std::string, std::string>> find_manual_files(const std::vector<std::string>& folders,
                                                                   const std::vector<ManualWant>& wanted) {
    static std::mutex mutex;  // one search at a time: a second one finds what the first has remembered
    static Refused refused;
    const std::lock_guard lock(mutex);

    std::map<std::string, ManualWant> missing;
    for (const ManualWant& want : wanted) missing[base::lower(want.filename)] = want;

    std::vector<std::pair<std::string, std::string>> found;
    std::set<std::string> others;
    for (const std::string& folder : folders) {
        std::error_code unreadable;
        for (fs::directory_iterator entry(folder, unreadable), end; entry != end; entry.increment(unreadable)) {
            const auto want = missing.find(base::lower(entry->path().filename().string()));
            if (want == missing.end() || !entry->is_regular_file(unreadable)) continue;
            const auto state = std::tuple(entry->path().string(), entry->file_size(unreadable),
                                          entry->last_write_time(unreadable), want->second.sha1.value_or(""));
            if (refused.contains(state)) {  // and has not grown since: it is no download under way
                if (std::get<std::uintmax_t>(state) > 0) others.insert(want->first);
            } else if (is_wanted_file(entry->path(), want->second.sha1)) {
                found.emplace_back(want->second.filename, entry->path().string());
                missing.erase(want);
            } else {
                refused.insert(state);
            }
        }
    }
    for (const auto& [key, want] : missing)
        if (others.contains(key)) found.emplace_back(want.filename, "");
    return found;
}

}  // namespace Vornick_core
