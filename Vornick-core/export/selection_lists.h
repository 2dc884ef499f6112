// The lists of a selection while names are added: each name stays in a list once, also among thousands.
#pragma once

#include "Vornick-core/export/export_config.h"
#include "Vornick-core/export/file_tree.h"

#include <string>
#include <vector>

namespace Vornick_core {

class NameList {
public:
    explicit NameList(std::vector<std::string>& names) : names_(names), known_(names.begin(), names.end()) {}

    bool has(const std::string& name) const { return known_.contains(name); }
    void add(const std::string& name) {
        if (known_.insert(name).second) names_.push_back(name);
    }

private:
    std::vector<std::string>& names_;
    PathSet known_;
};

struct SelectionLists {
    explicit SelectionLists(ExportSelection& selection)
        : mods(selection.mods), files(selection.files), known_mods(selection.known_mods) {}

    NameList mods, files, known_mods;
};

}  // namespace Vornick_core
