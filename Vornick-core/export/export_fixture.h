// For tests: an instance whose content comes from both providers, to make packs of.
#pragma once

#include "Vornick-core/content/user_content.h"
#include "Vornick-core/export/export_tree.h"
#include "Vornick-core/export/pack_choice.h"
#include "Vornick-core/export/pack_content.h"
#include "Vornick-core/packs/archives/provider_pack_fixture.h"
#include "Vornick-core/record_file.h"

namespace Vornick_core {

// One instance, "a", with Fabric 0.16.9 for Minecraft 1.20.1, on top of the launcher and the
// providers of Packs. Tests add content with install_mod(), then build a request and gather its
// content. The default selection is taken when request() is called, so what is installed later has
// to be added to it by hand.
struct Exports : Packs {
    Exports() {
        Instance instance{.id = "a", .name = "My Pack", .minecraft_version = "1.20.1", .loader = LoaderKind::fabric};
        instance.loader_version = ExactLoader{"0.16.9"};
        instance.modpack_locked = false;
        launcher.instances.create(instance);
    }

    // As if the player had installed it; answers its path.
    std::string install_mod(const std::string& provider, const std::string& name, const std::string& type = "mod",
                            bool manual_only = false) {
        const PublishedFile file = publish(provider, name, type, manual_only);
        // The file's bytes are its own name, which lets tests tell by the contents which file they
        // have.
        write("a", file.path, name);
        // The category is the first folder of the path: "mods/fast.jar" gives "mods".
        UserItem item{.name = "The " + name,
                      .filename = name,
                      .path = file.path,
                      .category = file.path.substr(0, file.path.find('/')),
                      .source = provider};
        // Modrinth's ids are kept as text, CurseForge's as numbers. For any provider but
        // "modrinth" both ids must therefore be numeric, or std::stoll throws.
        if (provider == "modrinth") {
            item.modrinth_id = file.project_id;
            item.modrinth_version = file.version_id;
        } else {
            item.curseforge_id = std::stoll(file.project_id);
            item.curseforge_file = std::stoll(file.version_id);
        }
        // Recorded as the player's own content, apart from the file itself; without the record it
        // would be a file of unknown origin.
        change_record<UserContent>(launcher.paths.user_content("a"),
                                   [&](UserContent& own) { own.items.push_back(item); });
        return file.path;
    }

    // Leaves the description empty, so that the instance's name, versions and loader are used.
    PackRequest request(ExportFormat format = ExportFormat::packwiz) {
        return {.instance_id = "a", .format = format, .selection = default_selection(launcher, "a")};
    }
    PackContent content_of(const PackRequest& wanted) { return pack_content(launcher, wanted); }
};

}  // namespace Vornick_core
