#include "tillvane/moj/runtimes.h"

#include "base/file.h"
#include "base/links.h"
#include "base/names.h"
#include "base/services.h"
#include "java/installations.h"
#include "tillvane/error.h"
#include "tillvane/files.h"
#include "tillvane/platform.h"

namespace tillvane::moj {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view offer = "/v1/products/java-runtime/2ec0cc96c44e5a76b9c8b7c39df7210883d12871/all.json";

// False when no such runtime is offered here.
bool fetch_manifest(const std::string& component, const fs::path& file, const std::stop_token& stop) {
    const auto offered = download_document<JavaRuntimes>(base::service("mojang-meta") + std::string(offer), stop);
    const auto platform = offered.find(std::string(platform::runtimes));
    if (platform == offered.end()) return false;
    const auto runtimes = platform->second.find(component);
    if (runtimes == platform->second.end() || runtimes->second.empty()) return false;
    download::Batch batch;
    push(batch, runtimes->second.front().manifest, file);
    download_all(batch, {}, stop);
    return true;
}

// No entry may lie beyond a link, and no link may lead out of the runtime.
void check_links(const RuntimeManifest& manifest) {
    for (const auto& [name, entry] : manifest.files) {
        const fs::path folder = fs::path(name).parent_path();
        for (fs::path parent = folder; !parent.empty(); parent = parent.parent_path()) {
            const auto found = manifest.files.find(parent.string());
            if (found != manifest.files.end() && std::holds_alternative<RuntimeLink>(found->second))
                throw base::UnsafePath(name);
        }
        if (const auto* link = std::get_if<RuntimeLink>(&entry))
            if (!base::is_safe_path((folder / link->target).lexically_normal().string()))
                throw base::UnsafePath(link->target);
    }
}

}  // namespace

fs::path Runtime::java() const { return folder / platform::java_executable; }

std::optional<Runtime> find_runtime(const std::string& component, const fs::path& runtimes, download::Batch& missing,
                                    std::stop_token stop) {
    Runtime out{base::below(runtimes, component), {}};
    const fs::path file = out.folder / ".manifest.json";
    const auto read = [&] {
        try {
            if (file_matches(file, {}, {})) return out.manifest = read_document<RuntimeManifest>(file), true;
        } catch (const DamagedDocument&) {}
        return false;
    };
    if (!read() && !(fetch_manifest(component, file, stop) && read())) return std::nullopt;

    check_links(out.manifest);
    for (const auto& [name, entry] : out.manifest.files) {
        const auto* wanted = std::get_if<RuntimeFile>(&entry);
        if (!wanted) continue;
        const Download& download = wanted->downloads.raw;
        const fs::path path = base::below(out.folder, name);
        if (!file_matches(path, download.size, {})) push(missing, download, path);
    }
    return out;
}

void complete_runtime(const Runtime& runtime) {
    std::vector<base::Link> links;
    for (const auto& [name, entry] : runtime.manifest.files) {
        const fs::path path = runtime.folder / name;
        if (const auto* file = std::get_if<RuntimeFile>(&entry)) {
            if (file->executable) fs::permissions(path, fs::perms(0111), fs::perm_options::add);
        } else if (const auto* link = std::get_if<RuntimeLink>(&entry)) {
            base::create_folders(path.parent_path());
            if (!fs::exists(fs::symlink_status(path))) links.push_back({path, link->target});
        } else {
            base::create_folders(path);
        }
    }
    base::make_links(links);
}

fs::path find_system_java(std::uint32_t major, std::string_view no_runtime, std::stop_token stop) {
    const auto java = java::find_system_java(major, std::move(stop));
    if (!java) throw JavaNotFound(major, no_runtime);
    return java->path;
}

}  // namespace tillvane::moj
