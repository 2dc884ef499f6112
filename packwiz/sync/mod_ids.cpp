#include "packwiz/sync/mod_ids.h"

#include "base/toml.h"
#include "base/zip.h"

#include <optional>
#include <vector>

namespace packwiz {
namespace {

struct FabricMod {
    std::string id;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&FabricMod::id>("id")};
        return {"FabricMod", fields};
    }
};

struct QuiltMod {
    FabricMod loader;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&QuiltMod::loader>("quilt_loader")};
        return {"QuiltMod", fields};
    }
};

struct ForgeMod {
    std::string id;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&ForgeMod::id>("modId")};
        return {"ForgeMod", fields};
    }
};

struct ForgeMods {
    std::vector<ForgeMod> mods;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&ForgeMods::mods>("mods")};
        return {"ForgeMods", fields};
    }
};

constexpr std::uint64_t longest = 1 << 20;

}  // namespace

std::set<std::string> mod_ids(const base::fs::path& jar) {
    std::set<std::string> ids;
    try {
        const base::ZipFile zip(jar);
        const auto read = [&](const char* name, const auto& add) {
            try {
                if (const auto text = zip.read(name, longest)) add(*text);
            } catch (const json::Error&) {}  // another loader's description may be right
        };
        read("fabric.mod.json", [&](const std::string& text) { ids.insert(json::from_text<FabricMod>(text).id); });
        read("quilt.mod.json", [&](const std::string& text) { ids.insert(json::from_text<QuiltMod>(text).loader.id); });
        for (const char* name : {"META-INF/mods.toml", "META-INF/neoforge.mods.toml"})
            read(name, [&](const std::string& text) {
                for (ForgeMod& mod : base::from_toml<ForgeMods>(text).mods) ids.insert(std::move(mod.id));
            });
    } catch (const base::ZipError&) {}
    return ids;
}

std::multimap<std::string, std::string> mods_by_id(const base::fs::path& game_folder) {
    std::multimap<std::string, std::string> mods;
    std::error_code error;
    for (base::fs::directory_iterator entry(game_folder / "mods", error), end; !error && entry != end;
         entry.increment(error))
        if (entry->path().extension() == ".jar")
            for (const std::string& id : mod_ids(entry->path()))
                mods.emplace(id, "mods/" + entry->path().filename().string());
    return mods;
}

}  // namespace packwiz
