// What a choice for a pack means for the files that an instance has now: the one place that decides it. Exports, what
// is shared, its changes, other computers' choices and the page all have it from here.
//
// A choice names files by their paths. A file that has another name by now, as after an update, is the one that its
// signs tell (known_files.h). In order:
// - What the choice names is in the pack, or left out of it.
// - What the player left out of an earlier pack stays private.
// - New content is in the pack, and all that comes into a chosen folder.
#pragma once

#include "Vornick-core/export/export_config.h"
#include "Vornick-core/export/offered_files.h"

#include <map>
#include <string>
#include <vector>

namespace Vornick_core {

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

    bool is_private(const OfferedFile&) const;  // or may be, whatever a choice says
    PackChoice choice(ExportSelection) const;
    // What somebody chose who was shown what a selection takes, and ticked files and unticked files and folders. Into
    // an unticked folder nothing new follows. What was in doubt and stayed ticked is still asked about.
    ExportSelection changed(ExportSelection shown, const std::vector<std::string>& ticked,
                            const std::vector<std::string>& unticked) const;
};

// Looks at the instance's files, for this selection and the saved ones, and brings the records of both up to date.
// Throws ModpackError when it cannot be told what is installed.
Offer offered_files(const Launcher&, const std::string& instance_id, const ExportSelection& = {});

// As store_export_config(), for what the player chose: what they left out stays private in later choices, too.
ExportConfig save_export_config(const Launcher&, const std::string& instance_id, ExportConfig);
// The same after a look at the files, which learns of it. What was ticked just now for the shared pack is private no
// longer.
ExportConfig save_choice(const Launcher&, const std::string& instance_id, Offer&, ExportConfig,
                         const std::vector<std::string>& ticked);

// As delete_export_config(); what it left out stays private.
void forget_export_config(const Launcher&, const std::string& instance_id, const std::string& config_id);

// What most packs have.
ExportSelection default_selection(const Launcher&, const std::string& instance_id);

// What a setup that is not on record begins with, before a look at the files. Where the share's own was lost, friends
// keep what they have.
ExportConfig first_setup(const Launcher&, const std::string& instance_id, const std::string& config_id);

// The setup that the instance's share follows, or will follow.
std::string shared_setup(const Instance&);
// What it is called while the pack has its instance's name.
std::string shared_setup_name(const std::string& instance_name);

// Of a pack's files by their names, SHA-256; empty for what a provider has.
using Digests = std::map<std::string, std::string>;

// A choice that somebody else published takes the place of the instance's own. What of the instance's files only comes
// into the pack by this is asked about or stays private.
ExportSelection take_over(const Launcher&, const std::string& instance_id, ExportSelection theirs,
                          const Digests& published);

// These are public now, and no others of the instance's.
void remember_published(const Launcher&, const std::string& instance_id, const Digests&);

// The same after a synchronisation. What it set aside to make room stays private.
void remember_synchronised(const Launcher&, const std::string& instance_id, const Digests&);

// What a computer needs to go on with a pack of these files, and nothing about any other.
ExportSelection public_part(ExportSelection, const Digests&);

}  // namespace Vornick_core
