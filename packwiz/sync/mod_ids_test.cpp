#include "packwiz/sync/mod_ids.h"

#include "testing/zip.h"

#include <doctest/doctest.h>

#include <chrono>
#include <fstream>
#include <thread>

using namespace packwiz;

TEST_CASE("a jar tells which mods it has") {
    const struct {
        std::vector<std::pair<std::string, std::string>> files;
        std::set<std::string> ids;
    } cases[] = {
        {{{"fabric.mod.json", R"({"id": "lamps"})"}}, {"lamps"}},
        {{{"fabric.mod.json", "{\"description\": \"two\r\n\tlines\",\n\"id\": \"lamps\"}"}}, {"lamps"}},
        {{{"quilt.mod.json", R"({"quilt_loader": {"id": "lamps"}})"}, {"fabric.mod.json", "{}"}}, {"lamps"}},
        {{{"META-INF/mods.toml", "[[mods]]\nmodId = 'lamps'\n[[mods]]\nmodId = 'doors'"}}, {"doors", "lamps"}},
        {{{"META-INF/mods.toml", "[[mods]]\nmodId = 'lamps'\nauthors = 'Ren\xE9'"}}, {"lamps"}},
        {{{"mcmod.info", "\xEF\xBB\xBF[{\"modid\": \"lamps\"}]"}}, {"lamps"}},
        {{{"mcmod.info", R"([{"modid": "lamps", "name": "Lamps"}, {"modid": "doors"}])"}}, {"doors", "lamps"}},
        {{{"mcmod.info", "{\"modListVersion\": 2, \"modList\": [{\"modid\": \"lamps\",\n\"url\": \"a\nb\"}]}"}},
         {"lamps"}},
        // An old description that nobody filled in, or that a newer one has replaced.
        {{{"mcmod.info", R"([{"modid": "examplemod"}, {"modid": "${id}"}])"}}, {}},
        {{{"mcmod.info", R"([{"modid": "old"}])"}, {"META-INF/mods.toml", "[[mods]]\nmodId = 'lamps'"}}, {"lamps"}},
        {{{"lamps.class", ""}}, {}},
    };
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    for (const auto& c : cases) {
        CAPTURE(c.files.front().second);
        base::replace_file(folder.path() / "a.jar", testing::make_zip(c.files));
        CHECK(mod_ids(folder.path() / "a.jar") == c.ids);
    }
}

TEST_CASE("a jar that was overwritten is read anew, even when size and date are the same") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    const base::fs::path jar = folder.path() / "a.jar";
    const auto write = [&](const std::string& id) {
        std::ofstream(jar, std::ios::binary) << testing::make_zip({{"fabric.mod.json", "{\"id\":\"" + id + "\"}"}});
        base::fs::last_write_time(jar, {});
        return mod_ids(jar);
    };
    for (const std::string id : {"lamps", "doors"}) {
        CHECK(write(id) == std::set{id});
        CHECK(mod_ids(jar) == std::set{id});
        std::this_thread::sleep_for(std::chrono::milliseconds(20));  // the file system's clock has coarse steps
    }
}
