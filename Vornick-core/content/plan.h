// What has to be fetched for a project: a version of it, and all that this requires and that is not there yet.
#pragma once

#include "Vornick-core/content/fetch.h"
#include "Vornick-core/content/fit.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/content/records.h"

#include <memory>

namespace Vornick_core {

// Functions throw packwiz::Error, CoreError, base::FileError and base::Cancelled.
class Plan {
public:
    // `version`: the one to have, where it is known already. What `installed` requires too is left as it is.
    Plan(const Launcher&, const std::string& instance_id, WantedContent, const std::stop_token&,
         const std::optional<packwiz::ResolvedVersion>& version = {},
         const std::optional<packwiz::ResolvedVersion>& installed = {});

    // The chosen project comes first.
    std::vector<NewContent> fetch(NewContent::As chosen) const;
    std::vector<BlockedMod> blocked() const;
    const std::optional<packwiz::Project>& chosen_project() const { return projects_.front(); }

private:
    // The best first.
    std::vector<packwiz::ResolvedVersion> find(const std::string& project_id, const Fit&,
                                               const std::optional<std::string>& version_id) const;
    FoundContent find_chosen() const;
    void add_required_by(const packwiz::ResolvedVersion&, int level);
    bool is_there_from_other_provider(const std::string& id);
    std::set<std::string> titles_of_other_provider() const;
    // Nothing where the instance needs none: for a library of other loaders, and one that the player has put there.
    std::optional<FoundContent> find_dependency(const std::string& id,
                                                const std::optional<std::string>& version_id) const;
    bool is_there_by_hand(const std::string& filename) const;

    const Launcher& launcher_;
    const std::string& instance_id_;
    const WantedContent wanted_;
    const std::stop_token& stop_;
    const std::unique_ptr<packwiz::Provider> provider_;
    ContentRecords records_;
    std::optional<std::set<std::string>> other_titles_;  // in lower case; looked up when it matters
    std::set<std::string> seen_;
    std::vector<FoundContent> all_;
    std::vector<std::optional<packwiz::Project>> projects_;
};

}  // namespace Vornick_core
