// Where everything lies in the data folder.
#pragma once

#include "packwiz/source.h"

#include <cstdint>
#include <filesystem>
#include <string_view>

namespace Vornick_core {

namespace fs = std::filesystem;

// Only builds paths; nothing is looked up or made, but for ensure_base().
// Functions that take an instance id throw InstanceNotFound for one that is not a plain folder name.
class Paths {
public:
    explicit Paths(fs::path root) : root_(std::move(root)) {}

    // Makes the data folder, readable by its owner alone, with the folders that must always exist.
    void ensure_base() const;

    const fs::path& root() const { return root_; }
    fs::path settings_file() const { return root_ / "settings.json"; }
    fs::path accounts_file() const { return root_ / "accounts.json"; }
    fs::path msa_db_file() const { return root_ / "msa_accounts.json"; }
    fs::path image_cache_dir() const { return root_ / "image-cache"; }

    fs::path imported_dir() const { return root_ / "imported"; }  // packs that came as files

    fs::path instances_dir() const { return root_ / "instances"; }
    fs::path removed_dir() const { return instances_dir() / ".removed"; }  // what is being made or deleted
    fs::path instance_dir(std::string_view id) const;
    fs::path instance_config(std::string_view id) const { return instance_dir(id) / "instance.json"; }
    fs::path instance_game_dir(std::string_view id) const { return instance_dir(id) / "minecraft"; }
    fs::path instance_saves_dir(std::string_view id) const { return instance_game_dir(id) / "saves"; }
    fs::path instance_servers_file(std::string_view id) const { return instance_game_dir(id) / "servers.dat"; }
    fs::path instance_branding_dir(std::string_view id) const { return instance_dir(id) / "branding"; }
    fs::path modpack_manifest(std::string_view id) const { return instance_dir(id) / "packwiz.json"; }
    // Of a pack that was installed from a file, as long as something of it is missing; see modpack_archive_cache().
    fs::path kept_archive(std::string_view id, packwiz::Source provider) const {
        return instance_dir(id) / ("pack." + std::string(provider.name()));
    }
    fs::path user_content(std::string_view id) const { return instance_dir(id) / "user_content.json"; }
    fs::path export_configs(std::string_view id) const { return instance_dir(id) / "export_configs.json"; }
    fs::path known_files(std::string_view id) const { return instance_dir(id) / "known_files.json"; }
    fs::path unsup_signing(std::string_view id) const { return instance_dir(id) / "unsup_signing.json"; }
    fs::path datapacks_index(std::string_view id) const { return instance_dir(id) / "datapacks.json"; }
    fs::path stars_file(std::string_view id) const { return instance_dir(id) / "stars.json"; }

    fs::path shared_dir() const { return root_ / "shared"; }
    fs::path jvm_dir() const { return shared_dir() / "jvm"; }
    fs::path skins_dir() const { return shared_dir() / "skins"; }
    fs::path skins_index() const { return skins_dir() / "skins.json"; }
    fs::path modrinth_cache_dir() const { return shared_dir() / "modrinth-cache"; }
    fs::path curseforge_cache_dir() const { return shared_dir() / "curseforge-cache"; }
    fs::path modpack_cache_dir() const { return shared_dir() / "modpack-cache"; }
    // A downloaded pack archive; `key` names it at its provider.
    fs::path modpack_archive_cache(packwiz::Source provider, std::string_view key) const;

private:
    fs::path root_;
};

// Bytes in the regular files below a folder. Links are not followed; what cannot be read counts nothing.
std::uint64_t dir_size(const fs::path& folder);

}  // namespace Vornick_core
