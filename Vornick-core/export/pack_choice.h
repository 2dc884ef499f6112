// What a choice for a pack means for the files that an instance has now: the one place that decides it. Exports, what
// is shared, its changes, other computers' choices and the page all have it from here.
//
// A choice names files by their paths. A file that has another name by now, as after an update, is the one that its
// signs tell (known_files.h). In order:
// - What the choice names is in the pack, or left out of it.
// - What the player left out of an earlier pack stays private.
// - New content is in the pack, and all that comes into a chosen folder.
#pragma once

#include "Vornick-core/content/installed.h"
#include "Vornick-core/export/export_config.h"
#include "Vornick-core/export/file_tree.h"
#include "Vornick-core/export/known_files.h"
#include "Vornick-core/launcher.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

struct OfferedFile {
    std::string name;  // by which choices call it: its path when it is on
    FoundFile found;
    std::optional<InstalledMod> mod;  // where it is content that is on
    bool is_on = true;

    bool has_provider() const { return mod && mod->provider(); }
};

class PackChoice {
public:
    // `selection` gets the present names of what it speaks of.
    PackChoice(ExportSelection selection, const std::vector<OfferedFile>&, const KnownFiles&);

    PackPart part(const OfferedFile&) const;
    bool names(const OfferedFile&) const;     // and does not only mean it with others
    bool declines(const OfferedFile&) const;  // by name
    const ExportSelection& selection() const { return selection_; }

private:
    ExportSelection selection_;
    PathSet chosen_, known_;
    bool takes_new_content_;
    const KnownFiles* files_;
};

struct Offer {
    std::vector<InstalledMod> content;
    std::vector<OfferedFile> files;  // content that is on, and what lies in chosen and usual folders
    KnownFiles known;
    PathSet replaced;  // by what may be private: choices named what was there before

    PackChoice choice(ExportSelection) const;
};

// Looks at the instance's files, for this selection and the saved ones, and brings the records of both up to date.
// Throws ModpackError when it cannot be told what is installed.
Offer offered_files(const Launcher&, const std::string& instance_id, const ExportSelection& = {});

// As store_export_config(), for what the player chose: what they left out stays private in later choices, too.
ExportConfig save_export_config(const Launcher&, const std::string& instance_id, ExportConfig);

// As delete_export_config(); what it left out stays private.
void forget_export_config(const Launcher&, const std::string& instance_id, const std::string& config_id);

// What most packs have.
ExportSelection default_selection(const Launcher&, const std::string& instance_id);

// What a setup that is not on record begins with. Where the share's own was lost, friends keep what they have.
ExportSelection first_selection(const Launcher&, const std::string& instance_id, const std::string& config_id);

// What somebody chose who was shown what a selection takes (export_tree.h), and ticked files and unticked files and
// folders. Into an unticked folder nothing new follows. What was in doubt and stayed ticked is still asked about.
ExportSelection export_selection(const Launcher&, const std::string& instance_id, ExportSelection shown,
                                 const std::vector<std::string>& ticked, const std::vector<std::string>& unticked);

// The files of content that a provider knows, which are not offered a second time.
PathSet files_of_content(const std::vector<InstalledMod>&);

// The setup that the instance's share follows, or will follow.
std::string shared_setup(const Instance&);

// A choice that somebody else published takes the place of the instance's own. `published`: the files of the pack with
// their digests, or without where a provider has them. What of the instance's files only comes into the pack by this is
// asked about or stays private.
ExportSelection take_over(const Launcher&, const std::string& instance_id, ExportSelection theirs,
                          const std::map<std::string, std::string>& published);

// These are public now, and no others of the instance's.
void remember_published(const Launcher&, const std::string& instance_id, const PathSet& names);

// The same after a synchronisation. What it set aside to make room stays private.
void remember_synchronised(const Launcher&, const std::string& instance_id, const PathSet& names);

// What a computer needs to go on with a pack of these files, and nothing about any other.
ExportSelection public_part(ExportSelection, const PathSet& names);

}  // namespace Vornick_core
