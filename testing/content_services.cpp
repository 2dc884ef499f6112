#include "testing/content_store.h"

#include "base/digest.h"
#include "base/http.h"
#include "base/text.h"
#include "base/time.h"
#include "testing/zip.h"

#include <algorithm>
#include <stdexcept>

namespace testing {
namespace {

using namespace std::literals;

std::string folder_of(const std::string& type) {
    if (type == "resourcepack") return "resourcepacks/";
    if (type == "shader") return "shaderpacks/";
    if (type == "datapack") return "datapacks/";
    return type == "modpack" ? "" : "mods/";
}

// Later publications are newer.
std::string date_of(int number) {
    constexpr auto first = std::chrono::sys_days(std::chrono::year(2024) / 1 / 1);
    return base::to_text(first + std::chrono::hours(number));
}

// A coloured evening with hills, so that pictures can be told apart: a bitmap, from the lowest row up.
std::string draw(const std::string& title, bool large) {
    const unsigned width = large ? 320 : 64, height = large ? 180 : 64;
    const auto number = [](std::uint32_t value) {
        std::string bytes;
        for (int i = 0; i < 4; ++i, value >>= 8) bytes += static_cast<char>(value);
        return bytes;
    };
    std::string out = "BM" + number(54 + 3 * width * height) + number(0) + number(54) + number(40) + number(width) +
                      number(height) + number(1 | 24 << 16) + std::string(24, '\0');
    const std::string digest = base::hex_digest(base::DigestKind::sha1, title);
    const auto colour = [&](int light) {  // in percent
        for (const std::size_t part : {0, 2, 4})
            out += static_cast<char>((64 + std::stoi(digest.substr(part, 2), nullptr, 16) / 2) * light / 100);
    };
    const auto is_in = [&](double x, double y, double at_x, double at_y, double wide, double high) {
        const double dx = (x / width - at_x) / wide, dy = (y / height - at_y) / high;
        return dx * dx + dy * dy < 1;
    };
    for (unsigned y = 0; y < height; ++y) {
        for (unsigned x = 0; x < width; ++x) {
            if (is_in(x, y, 0.85, -0.1, 0.5, 0.4)) colour(45);
            else if (is_in(x, y, 0.25, -0.05, 0.6, 0.45)) colour(30);
            else if (is_in(x, y, 0.7, 0.65, 0.12 * height / width, 0.12)) colour(130);
            else colour(static_cast<int>(100 - 50 * y / height));
        }
    }
    return out;
}

Json modrinth_index(const PackArchive& pack) {
    Json files = Json::array();
    for (const PublishedFile& file : pack.files)
        files.push_back({{"path", file.path},
                         {"hashes", {{"sha1", file.sha1}, {"sha512", file.sha512}}},
                         {"env",
                          {{"client", file.optional && !file.suggested ? "optional" : "required"},
                           {"server", file.optional ? "optional" : "required"}}},
                         {"downloads", {file.url}},
                         {"fileSize", file.size}});
    Json dependencies = {{"minecraft", pack.game_version}};
    if (!pack.loader.empty())
        dependencies[pack.loader == "fabric" || pack.loader == "quilt" ? pack.loader + "-loader" : pack.loader] =
            pack.loader_version;
    return {{"formatVersion", 1},
            {"game", "minecraft"},
            {"versionId", pack.version},
            {"name", pack.name},
            {"summary", "Made for a test."},
            {"files", std::move(files)},
            {"dependencies", std::move(dependencies)}};
}

Json curseforge_manifest(const PackArchive& pack) {
    Json files = Json::array(), loaders = Json::array();
    for (const PublishedFile& file : pack.files)
        files.push_back({{"projectID", std::stoll(file.project_id)},
                         {"fileID", std::stoll(file.version_id)},
                         {"required", !file.optional}});
    if (!pack.loader.empty()) loaders.push_back({{"id", pack.loader + "-" + pack.loader_version}, {"primary", true}});
    return {{"minecraft", {{"version", pack.game_version}, {"modLoaders", std::move(loaders)}}},
            {"manifestType", "minecraftModpack"},
            {"manifestVersion", 1},
            {"name", pack.name},
            {"version", pack.version},
            {"author", "someone"},
            {"files", std::move(files)},
            {"overrides", "overrides"}};
}

}  // namespace

json::Fields ContentFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ContentFile::name>("name"),
        json::optional<&ContentFile::bytes>("bytes"),
        json::optional<&ContentFile::version>("version"),
        json::optional<&ContentFile::game_versions>("game_versions"),
        json::optional<&ContentFile::loaders>("loaders"),
        json::optional<&ContentFile::dependencies>("dependencies"),
        json::optional<&ContentFile::manual_only>("manual_only"),
        json::optional<&ContentFile::changelog>("changelog"),
        json::optional<&ContentFile::server_pack>("server_pack"),
    };
    return {"ContentFile", fields};
}

json::Fields ContentProject::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ContentProject::title>("title"),
        json::optional<&ContentProject::type>("type"),
        json::optional<&ContentProject::files>("files"),
        json::optional<&ContentProject::id>("id"),
        json::optional<&ContentProject::description>("description"),
        json::optional<&ContentProject::author>("author"),
        json::optional<&ContentProject::categories>("categories"),
        json::optional<&ContentProject::downloads>("downloads"),
        json::optional<&ContentProject::organization>("organization"),
    };
    return {"ContentProject", fields};
}

json::Fields PublishedFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PublishedFile::provider>("provider"),
        json::required<&PublishedFile::project_id>("project_id"),
        json::required<&PublishedFile::version_id>("version_id"),
        json::required<&PublishedFile::path>("path"),
        json::required<&PublishedFile::url>("url"),
        json::required<&PublishedFile::sha1>("sha1"),
        json::required<&PublishedFile::sha512>("sha512"),
        json::required<&PublishedFile::size>("size"),
    };
    return {"PublishedFile", fields};
}

json::Fields PublishedProject::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PublishedProject::id>("id"),
        json::required<&PublishedProject::files>("files"),
    };
    return {"PublishedProject", fields};
}

std::string PackArchive::bytes() const {
    const bool modrinth = provider == "modrinth";
    std::vector<std::pair<std::string, std::string>> entries = {
        modrinth ? std::pair{"modrinth.index.json"s, modrinth_index(*this).dump(2)}
                 : std::pair{"manifest.json"s, curseforge_manifest(*this).dump(2)}};
    for (const auto& [path, content] : overrides) entries.emplace_back("overrides/" + path, content);
    for (auto& [path, content] : entries) path = folder + path;
    return make_zip(entries);
}

std::string StoredProject::title_in_lower_case() const { return base::lower(project.title); }

bool StoredProject::fits_game_version(const std::string& version) const {
    return std::ranges::any_of(files,
                               [&](const StoredFile& f) { return std::ranges::count(f.file.game_versions, version); });
}

bool StoredProject::fits_loader(const std::string& loader) const {
    return std::ranges::any_of(files, [&](const StoredFile& f) { return std::ranges::count(f.file.loaders, loader); });
}

bool Limit::take() {
    if (left() <= 0) return false;
    all_free = std::max(all_free, std::chrono::steady_clock::now()) + each();
    return true;
}

std::chrono::milliseconds Limit::until_all_free() const {
    const auto now = std::chrono::steady_clock::now();
    return std::chrono::ceil<std::chrono::milliseconds>(std::max(all_free, now) - now);
}

const StoredProject* ContentServices::Store::find_project(const std::string& provider, const std::string& id) const {
    const auto& list = projects.at(provider);
    const auto found =
        std::ranges::find_if(list, [&](const auto& p) { return p.project.id == id || p.slug == base::lower(id); });
    return found == list.end() ? nullptr : &*found;
}

std::pair<const StoredProject*, const StoredFile*> ContentServices::Store::find_file(const std::string& provider,
                                                                                     const std::string& id) const {
    for (const StoredProject& project : projects.at(provider))
        for (const StoredFile& file : project.files)
            if (file.published.version_id == id) return {&project, &file};
    return {};
}

std::string ContentServices::Store::picture_path(const StoredProject& project, bool large) const {
    return std::string("/content/pictures/") + (large ? "large/" : "") + project.slug + ".bmp";
}

std::string ContentServices::Store::picture(const StoredProject& project, bool large) const {
    return base + picture_path(project, large);
}

std::map<std::string, std::string> query_of(const Request& request) {
    std::map<std::string, std::string> out;
    const std::size_t begin = std::min(request.path().size() + 1, request.target.size());
    for (const auto& [name, value] : http::parse_form(std::string_view(request.target).substr(begin)))
        out[name] = value;
    return out;
}

std::vector<std::string> path_of(const Request& request) {
    std::vector<std::string> out;
    const std::string path = request.path().substr(1);
    for (std::size_t begin = path.find('/'); begin != path.npos;) {
        const std::size_t end = path.find('/', begin + 1);
        out.push_back(http::percent_decode(path.substr(begin + 1, end == path.npos ? end : end - begin - 1)));
        begin = end;
    }
    return out;
}

ContentServices::ContentServices(StandIn& server) : store_(std::make_shared<Store>()) {
    store_->base = server.url();
    store_->projects = {{"modrinth", {}}, {"curseforge", {}}};
    const auto answer = [&](const char* path, Reply (Store::*how)(const Request&)) {
        server.answer(path, [store = store_, how](const Request& request) {
            const std::lock_guard lock(store->mutex);
            return ((*store).*how)(request);
        });
    };
    answer("/modrinth/*", &Store::answer_modrinth);
    answer("/modrinth-root/v3/organization/*", &Store::answer_organization);
    answer("/curseforge/*", &Store::answer_curseforge);

    const auto serve_file = [store = store_](const Request& request) -> Reply {
        const std::lock_guard lock(store->mutex);
        const auto found = store->files.find(request.path());
        if (found == store->files.end()) return {.status = 404};
        return {.body = found->second, .type = found->first.ends_with(".bmp") ? "image/bmp" : "application/zip"};
    };
    server.answer("/content/*", serve_file);
    server.answer("/curseforge-cdn/*", [serve_file](const Request& request) -> Reply {
        if (request.header("x-api-key").empty()) return {.body = "API key required", .status = 401};
        return serve_file(request);
    });

    const auto publish_from_test = [services = *this](const Request& request) mutable -> Reply {
        const std::string provider = path_of(request).front();
        return {.body = json::to_text(services.publish(provider, json::from_text<ContentProject>(request.body)))};
    };
    // The handlers live as long as the stand-in, and the store as long as they.
    server.answer("/content/modrinth", publish_from_test);
    server.answer("/content/curseforge", publish_from_test);
}

PublishedProject ContentServices::publish(const std::string& provider, ContentProject project) {
    const std::lock_guard lock(store_->mutex);
    const bool modrinth = provider == "modrinth";
    const std::string number = std::to_string(++store_->published);
    if (project.id.empty())
        project.id = modrinth ? base::hex_digest(base::DigestKind::sha1, project.title + number).substr(0, 8)
                              : std::to_string(230'000 + store_->published);

    StoredProject stored{.slug = base::lower(project.title), .date = date_of(store_->published)};
    std::ranges::replace_if(
        stored.slug, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); }, '-');
    PublishedProject out{project.id, {}};
    for (ContentFile& file : project.files) {
        const int file_number = ++store_->published;
        if (file.bytes.empty())
            file.bytes =
                make_zip({{"content.txt", project.title + " " + file.name + " " + std::to_string(file_number)}});
        const std::string version_id =
            modrinth ? base::hex_digest(base::DigestKind::sha1, file.name + std::to_string(file_number)).substr(0, 8)
                     : std::to_string(4'567'000 + file_number);
        const std::string folder = modrinth ? "/content/modrinth-files/" + project.id + "/versions/" + version_id + "/"
                                            : "/curseforge-cdn/files/" + version_id.substr(0, 4) + "/" +
                                                  std::to_string(std::stoi(version_id.substr(4))) + "/";
        const std::string path = folder + http::percent_encode(file.name);
        PublishedFile published{provider,
                                project.id,
                                version_id,
                                folder_of(project.type) + file.name,
                                store_->base + path,
                                base::hex_digest(base::DigestKind::sha1, file.bytes),
                                base::hex_digest(base::DigestKind::sha512, file.bytes),
                                file.bytes.size()};
        store_->files[path] = std::move(file.bytes);
        file.bytes.clear();
        out.files.push_back(published);
        stored.files.insert(stored.files.begin(), {std::move(file), std::move(published), date_of(file_number)});
    }
    project.files.clear();
    stored.project = std::move(project);
    for (const bool large : {false, true})
        store_->files[store_->picture_path(stored, large)] = draw(stored.project.title, large);
    std::vector<StoredProject>& projects = store_->projects.at(provider);
    const auto former =
        std::ranges::find(projects, stored.project.id, [](const StoredProject& one) { return one.project.id; });
    if (former != projects.end()) {
        stored.files.insert(stored.files.end(), former->files.begin(), former->files.end());
        *former = std::move(stored);
    } else {
        projects.push_back(std::move(stored));
    }
    return out;
}

void ContentServices::set_limits(bool on) {
    const std::lock_guard lock(store_->mutex);
    store_->limited = on;
}

}  // namespace testing
