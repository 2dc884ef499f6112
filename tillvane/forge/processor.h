// The programs that an installer jar has run: their arguments, their main class, their results.
#pragma once

#include "base/zip.h"
#include "tillvane/forge/profile.h"

#include <filesystem>
#include <map>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace tillvane::forge {

// What "{NAME}" stands for in an argument.
using DataTable = std::map<std::string, std::string>;

// Copies a file out of the installer jar; throws LoaderError when it is not there.
void extract_installer_file(const base::ZipFile& jar, const std::string& entry, const std::filesystem::path& target);

// The profile's own entries, whose files are extracted to `folder`. All paths must be absolute.
DataTable make_data_table(const schema::ModernInstallProfile&, const base::ZipFile& jar,
                          const std::filesystem::path& folder, const std::filesystem::path& libraries);

// An argument as the program gets it: "[coordinate]" becomes a path, "{NAME}" a value; quotes and backslashes protect.
// Nothing when it names something unknown.
std::optional<std::string> format_processor_arg(std::string_view text, const std::filesystem::path& libraries,
                                                const DataTable&);

std::optional<std::string> find_jar_main_class(const std::filesystem::path& jar);

// What a profile's processors share.
struct ProcessorRun {
    std::filesystem::path java, libraries;
    std::map<maven::Gav, std::filesystem::path> files;  // of the profile's libraries
    DataTable data;
    bool check_outputs;
    std::map<std::filesystem::path, std::filesystem::path> made = {};  // library to where the programs make it

    // Blocks; a stop request ends the program. Throws LoaderError.
    void run(const schema::InstallProcessor&, std::stop_token) const;

private:
    std::optional<std::string> fill(std::string_view argument) const;
};

}  // namespace tillvane::forge
