// The document that describes one version of the game, as its makers publish it and mod loaders extend it.
//
// json::from_text<VersionMetadata> reads it from memory. Everywhere a missing "rules" or "natives" is another thing
// than an empty one.
#pragma once

#include "tillvane/maven/maven.h"
#include "tillvane/schema.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace tillvane {

// ---- Rules ----

enum class RuleAction { allow, disallow };

constexpr auto json_names(RuleAction) { return std::array<std::string_view, 2>{"allow", "disallow"}; }

// What is absent sets no condition.
struct RuleOs {
    std::optional<std::string> name;  // "linux", "windows", "osx"
    std::optional<std::string> arch;  // "x86"
    std::optional<RegexString> version;

    static json::Fields json_fields();
};

struct Rule {
    RuleAction action{};
    RuleOs os;
    std::map<std::string, bool> features;  // each must have exactly this value

    static json::Fields json_fields();
};

// ---- Libraries ----

struct VersionLibraryDownload {
    std::optional<std::filesystem::path> path;  // below the libraries folder, unchecked; none: the coordinate's
    Download download;

    static json::Fields json_fields();
};

struct VersionLibraryDownloads {
    std::optional<VersionLibraryDownload> artifact;
    std::map<std::string, VersionLibraryDownload> classifiers;

    static json::Fields json_fields();
};

struct VersionLibrary {
    maven::Gav name;
    VersionLibraryDownloads downloads;
    std::optional<std::map<std::string, std::string>> natives;  // operating system to classifier, with "${arch}"
    std::optional<std::vector<Rule>> rules;
    std::optional<std::string> url;  // of the Maven repository that has it

    std::string address_of(const maven::Gav& file) const;  // there; empty when no repository is named

    static json::Fields json_fields();
};

// ---- Arguments ----

// One text or a list of them, written back in the form it came in.
struct SingleOrVec {
    std::vector<std::string> values;
    bool single = false;
};

struct VersionConditionalArgument {
    SingleOrVec value;
    std::optional<std::vector<Rule>> rules;

    static json::Fields json_fields();
};

using VersionArgument = std::variant<std::string, VersionConditionalArgument>;

struct VersionArguments {
    std::vector<VersionArgument> game, jvm;

    static json::Fields json_fields();
};

// ---- The rest ----

enum class VersionLoggingType { log4j2_xml };

constexpr auto json_names(VersionLoggingType) { return std::array<std::string_view, 1>{"log4j2-xml"}; }

struct VersionLoggingFile {
    std::string id;  // its file name, unchecked
    Download download;

    static json::Fields json_fields();
};

struct VersionLogging {
    VersionLoggingType type{};
    std::string argument;  // for the JVM, with "${path}"
    VersionLoggingFile file;

    static json::Fields json_fields();
};

struct VersionAssetIndex {
    std::string id;  // its file name without ".json", unchecked
    std::uint32_t total_size = 0;
    Download download;

    static json::Fields json_fields();
};

struct VersionJavaVersion {
    std::optional<std::string> component;
    std::uint32_t major_version = 0;

    static json::Fields json_fields();
};

struct VersionMetadata {
    std::string id;
    std::optional<VersionType> type;
    std::optional<DateTimeChill> time, release_time;
    std::optional<std::string> inherits_from;
    std::optional<std::uint32_t> minimum_launcher_version;
    std::optional<VersionJavaVersion> java_version;
    std::optional<VersionAssetIndex> asset_index;
    std::optional<std::string> assets;
    std::optional<std::uint32_t> compliance_level;
    std::map<std::string, Download> downloads;
    std::vector<VersionLibrary> libraries;
    std::optional<std::string> main_class;
    std::optional<std::string> minecraft_arguments;  // the older form of `arguments`.game, parted by blanks
    std::optional<VersionArguments> arguments;
    std::map<std::string, VersionLogging> logging;

    static json::Fields json_fields();
};

// Nothing when there is no such file. Throws DamagedDocument, which names the failing field, and Internal.
std::optional<VersionMetadata> read_version_metadata(const std::filesystem::path& file);

// Replaces the file, and creates its folder first. Throws Internal.
void write_version_metadata(const std::filesystem::path& file, const VersionMetadata&);

}  // namespace tillvane

template <>
struct json::Codec<tillvane::SingleOrVec> {
    static void read(const Value&, tillvane::SingleOrVec&);
    static void write(const tillvane::SingleOrVec&, Value& out);
};
template <>
struct json::Codec<tillvane::VersionArgument> {
    static void read(const Value&, tillvane::VersionArgument&);
    static void write(const tillvane::VersionArgument&, Value& out);
};
