/*
 * Prepares and runs the programs of an install profile as child processes. make_data_table() comes
 * first: it resolves the profile's entries, copies files out of the installer jar and yields the
 * table that ProcessorRun holds as `data`. run() then finds the program's jar and main class,
 * builds a class path, passes the arguments through fill() and waits for the program to end.
 * fill() rests on format_processor_arg(), which puts in the values of that table. The expected
 * outputs take the same way, since their names and hashes are written like arguments.
 */
#include "tillvane/forge/processor.h"

#include "base/file.h"
#include "base/names.h"
#include "base/process.h"
#include "base/text.h"
#include "tillvane/error.h"
#include "tillvane/files.h"
#include "tillvane/forge/error.h"

#include <sstream>

namespace tillvane::forge {

namespace fs = std::filesystem;

void extract_installer_file(const base::ZipFile& jar, const std::string& entry, const fs::path& target) {
    const auto bytes = jar.read(entry);
    if (!bytes) throw InstallerFileNotFound(entry);
    base::create_folders(target.parent_path());
    base::PendingFile file(target);  // a running game may have the old one open
    file.write(*bytes);
    file.commit(base::Flush::no);
}

// The text between two marks that enclose all of `text`.
static std::optional<std::string_view> between(std::string_view text, char first, char last) {
    // The size is tested because a lone quote is both first and last character, and size() - 2
    // would wrap around for it. Two marks with nothing between them give an empty text, not
    // nothing.
    if (text.size() < 2 || text.front() != first || text.back() != last) return std::nullopt;
    return text.substr(1, text.size() - 2);
}

DataTable make_data_table(const schema::ModernInstallProfile& profile, const base::ZipFile& jar, const fs::path& folder,
                          const fs::path& libraries) {
    DataTable table;
    for (const auto& [name, entry] : profile.data.value) {
        if (const auto coordinate = between(entry.client, '[', ']')) {
            // A coordinate that does not parse leaves its name out of the table, so an argument
            // that uses the name formats to nothing.
            if (const auto gav = maven::Gav::parse(*coordinate)) table[name] = libraries / gav->file();
        } else if (const auto text = between(entry.client, '\'', '\'')) {
            table[name] = *text;
        } else {
            // "/data/a.txt" becomes "data/a.txt", which serves both to find the entry in the jar
            // and to place it below `folder`.
            const std::string file = entry.client.substr(entry.client.starts_with('/') ? 1 : 0);
            const fs::path target = base::below(folder, file);
            extract_installer_file(jar, file, target);
            table[name] = target;
        }
    }
    return table;
}

std::optional<std::string> format_processor_arg(std::string_view text, const fs::path& libraries,
                                                const DataTable& data) {
    if (const auto coordinate = between(text, '[', ']')) {
        const auto gav = maven::Gav::parse(*coordinate);
        return gav ? std::optional((libraries / gav->file()).string()) : std::nullopt;
    }
    // Inside a key or a quoted part the opening marks are ordinary text, so "'{SIDE}'" gives
    // "{SIDE}" without a lookup.
    enum { plain, key, quoted } mode = plain;
    std::string out, pending;  // `pending` collects a key or a quoted part until it is closed
    for (std::size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        if (mode == plain && (c == '{' || c == '\'')) {
            mode = c == '{' ? key : quoted;
            pending.clear();
        } else if (mode == key && c == '}') {
            const auto value = data.find(pending);
            if (value == data.end()) return std::nullopt;
            out += value->second;
            mode = plain;
        } else if (mode == quoted && c == '\'') {
            out += pending;
            mode = plain;
        } else {
            // In each mode a backslash makes the next character literal: "{A\}B}" looks up "A}B".
            // At the very end it has nothing to protect, and the argument counts as unreadable.
            if (c == '\\') {
                if (++i == text.size()) return std::nullopt;
                c = text[i];
            }
            (mode == plain ? out : pending) += c;
        }
    }
    // A part still open here stays in `pending` and is dropped: "x'y" gives "x".
    return out;
}

std::optional<std::string> find_jar_main_class(const fs::path& jar) try {
    constexpr std::string_view key = "Main-Class: ";
    std::istringstream manifest(base::ZipFile(jar).read("META-INF/MANIFEST.MF").value_or(""));
    std::string found;
    for (std::string line; std::getline(manifest, line);) {
        if (line.ends_with('\r')) line.pop_back();
        // `found` stays empty until the key is met. From then on, lines that begin with a space
        // continue the name, and the first other line ends the search.
        if (found.empty()) found = line.starts_with(key) ? line : "";
        else if (line.starts_with(' ')) found += line.substr(1);  // lines end after 72 bytes
        else break;
    }
    // Without a main class `found` is empty, and std::min keeps substr() from throwing
    // std::out_of_range.
    const std::string_view name = base::trim(std::string_view(found).substr(std::min(key.size(), found.size())));
    return name.empty() ? std::nullopt : std::optional<std::string>(name);
} catch (const base::ZipError& error) { throw Internal(error.what(), jar.string()); }

std::optional<std::string> ProcessorRun::fill(std::string_view argument) const {
    auto value = format_processor_arg(argument, libraries, data);
    // The lookup uses the formatted text, so a "[coordinate]" is redirected as well as a path
    // written out.
    if (const auto file = made.find(value.value_or("")); file != made.end()) value = file->second;
    return value;
}

void ProcessorRun::run(const schema::InstallProcessor& processor, std::stop_token stop) const {
    const auto jar = files.find(processor.jar);
    if (jar == files.end()) throw InstallerProcessorNotFound(processor.jar);
    const auto main_class = find_jar_main_class(jar->second);
    if (!main_class) throw InstallerProcessorMainClassNotFound(processor.jar);

    std::string class_path = jar->second;
    for (const maven::Gav& dependency : processor.classpath) {
        const auto file = files.find(dependency);
        if (file == files.end()) throw InstallerProcessDependencyNotFound(processor.jar, dependency);
        class_path += ":" + file->second.string();
    }

    base::Command command{{java, "-cp", class_path, *main_class}};
    // An argument that names something unknown is passed on as written instead of ending the run.
    for (const std::string& argument : processor.args) command.arguments.push_back(fill(argument).value_or(argument));
    base::Finished finished;
    try {
        finished = base::run(command, stop);
    } catch (const std::system_error& error) { throw Internal(error.code().message(), "spawn: " + java.string()); }
    if (finished.code != 0) throw InstallerProcessorFailed(processor.jar, finished);

    if (!check_outputs) return;
    // Key and value both go through fill(), so a hash may be a "{NAME}" or quoted, and a file is
    // looked for where `made` puts it.
    for (const auto& [key, value] : processor.outputs) {
        const auto file = fill(key);
        const auto sha1 = parse_hex_bytes(fill(value).value_or(""));
        if (file && sha1 && !file_matches(*file, {}, *sha1))
            throw InstallerProcessorCorrupted(processor.jar, *file, *sha1);
    }
}

}  // namespace tillvane::forge
