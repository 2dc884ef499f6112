#include "packwiz/sync/mod_ids.h"

#include "base/text.h"
#include "base/toml.h"
#include "base/zip.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <vector>

#include <sys/stat.h>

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

// Of Forge before Minecraft 1.13.
struct OldForgeMod {
    std::string id;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&OldForgeMod::id>("modid")};
        return {"OldForgeMod", fields};
    }
};

struct OldForgeMods {
    std::vector<OldForgeMod> mods;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&OldForgeMods::mods>("modList")};
        return {"OldForgeMods", fields};
    }
};

// The loaders take raw line breaks in strings, a mark before the text, and any encoding.
std::string plain_json(std::string text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    if (text.starts_with(mark)) text.erase(0, mark.size());
    std::ranges::replace_if(
        text, [](char c) { return c >= 0 && c < ' '; }, ' ');
    return text;
}

std::vector<OldForgeMod> old_forge_mods(const std::string& text) {
    if (base::trim(text).starts_with('[')) return json::from_text<std::vector<OldForgeMod>>(text);
    return json::from_text<OldForgeMods>(text).mods;
}

// That loader goes by its mods' code. Their description may still be the one that all authors begin with.
bool is_filled_in(const std::string& id) { return id != "examplemod" && id.find('$') == id.npos; }

std::set<std::string> read_mod_ids(const base::fs::path& jar) {
    constexpr std::uint64_t longest = 1 << 20;
    std::set<std::string> ids;
    try {
        const base::ZipFile zip(jar);
        const auto read = [&](const char* name, const auto& add) {
            try {
                if (const auto text = zip.read(name, longest))
                    add(base::is_utf8(*text) ? *text : base::latin_as_utf8(*text));
            } catch (const json::Error&) {}  // another loader's description may be right
        };
        read("fabric.mod.json",
             [&](const std::string& text) { ids.insert(json::from_text<FabricMod>(plain_json(text)).id); });
        read("quilt.mod.json",
             [&](const std::string& text) { ids.insert(json::from_text<QuiltMod>(plain_json(text)).loader.id); });
        for (const char* name : {"META-INF/mods.toml", "META-INF/neoforge.mods.toml"})
            read(name, [&](const std::string& text) {
                for (ForgeMod& mod : base::from_toml<ForgeMods>(text).mods) ids.insert(std::move(mod.id));
            });
        if (!ids.empty()) return ids;
        read("mcmod.info", [&](const std::string& text) {
            for (OldForgeMod& mod : old_forge_mods(plain_json(text)))
                if (is_filled_in(mod.id)) ids.insert(std::move(mod.id));
        });
    } catch (const base::ZipError&) {}
    return ids;
}

// What has changed since it was read is read again. The time is that of any change, which nothing sets back.
class KnownJars {
public:
    std::set<std::string> ids(const base::fs::path& jar) {
        struct ::stat now = {};
        if (::stat(jar.c_str(), &now) != 0) return {};
        const State state(now.st_ino, now.st_size, now.st_ctim.tv_sec, now.st_ctim.tv_nsec);
        {
            const std::lock_guard lock(mutex_);
            if (const auto known = jars_.find(jar.native()); known != jars_.end() && known->second.first == state)
                return known->second.second;
        }
        std::set<std::string> ids = read_mod_ids(jar);
        const std::lock_guard lock(mutex_);
        if (jars_.size() >= most) jars_.clear();
        jars_[jar.native()] = {state, ids};
        return ids;
    }

private:
    static constexpr std::size_t most = 10'000;

    using State = std::tuple<ino_t, off_t, time_t, long>;
    std::mutex mutex_;
    std::unordered_map<std::string, std::pair<State, std::set<std::string>>> jars_;
};

}  // namespace

std::set<std::string> mod_ids(const base::fs::path& jar) {
    static KnownJars known;
    return known.ids(jar);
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
