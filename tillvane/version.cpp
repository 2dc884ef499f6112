#include "tillvane/version.h"

#include "base/file.h"
#include "tillvane/error.h"

namespace tillvane {

json::Fields RuleOs::json_fields() {
    static constexpr json::Field fields[] = {
        json::nullable<&RuleOs::name>("name"),
        json::nullable<&RuleOs::arch>("arch"),
        json::nullable<&RuleOs::version>("version"),
    };
    return {"RuleOs", fields};
}

json::Fields Rule::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Rule::action>("action"),
        json::optional<&Rule::os>("os"),
        json::optional<&Rule::features>("features"),
    };
    return {"Rule", fields};
}

json::Fields VersionLibraryDownload::json_fields() {
    static constexpr json::Field fields[] = {
        json::nullable<&VersionLibraryDownload::path>("path"),
        json::merged<&VersionLibraryDownload::download>(),
    };
    return {"VersionLibraryDownload", fields};
}

json::Fields VersionLibraryDownloads::json_fields() {
    static constexpr json::Field fields[] = {
        json::sparse<&VersionLibraryDownloads::artifact>("artifact"),
        json::sparse<&VersionLibraryDownloads::classifiers>("classifiers"),
    };
    return {"VersionLibraryDownloads", fields};
}

std::string VersionLibrary::address_of(const maven::Gav& file) const {
    if (!url || url->empty()) return {};
    return *url + (url->ends_with('/') ? "" : "/") + file.file();
}

json::Fields VersionLibrary::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&VersionLibrary::name>("name"),     json::sparse<&VersionLibrary::downloads>("downloads"),
        json::sparse<&VersionLibrary::natives>("natives"), json::sparse<&VersionLibrary::rules>("rules"),
        json::sparse<&VersionLibrary::url>("url"),
    };
    return {"VersionLibrary", fields};
}

json::Fields VersionConditionalArgument::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&VersionConditionalArgument::value>("value"),
        json::nullable<&VersionConditionalArgument::rules>("rules"),
    };
    return {"VersionConditionalArgument", fields};
}

json::Fields VersionArguments::json_fields() {
    static constexpr json::Field fields[] = {
        json::sparse<&VersionArguments::game>("game"),
        json::sparse<&VersionArguments::jvm>("jvm"),
    };
    return {"VersionArguments", fields};
}

json::Fields VersionLoggingFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&VersionLoggingFile::id>("id"),
        json::merged<&VersionLoggingFile::download>(),
    };
    return {"VersionLoggingFile", fields};
}

json::Fields VersionLogging::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&VersionLogging::type>("type"),
        json::required<&VersionLogging::argument>("argument"),
        json::required<&VersionLogging::file>("file"),
    };
    return {"VersionLogging", fields};
}

json::Fields VersionAssetIndex::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&VersionAssetIndex::id>("id"),
        json::required<&VersionAssetIndex::total_size>("totalSize"),
        json::merged<&VersionAssetIndex::download>(),
    };
    return {"VersionAssetIndex", fields};
}

json::Fields VersionJavaVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::nullable<&VersionJavaVersion::component>("component"),
        json::required<&VersionJavaVersion::major_version>("majorVersion"),
    };
    return {"VersionJavaVersion", fields};
}

json::Fields VersionMetadata::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&VersionMetadata::id>("id"),
        json::sparse<&VersionMetadata::type>("type"),
        json::sparse<&VersionMetadata::time>("time"),
        json::sparse<&VersionMetadata::release_time>("releaseTime"),
        json::sparse<&VersionMetadata::inherits_from>("inheritsFrom"),
        json::sparse<&VersionMetadata::minimum_launcher_version>("minimumLauncherVersion"),
        json::sparse<&VersionMetadata::java_version>("javaVersion"),
        json::sparse<&VersionMetadata::asset_index>("assetIndex"),
        json::sparse<&VersionMetadata::assets>("assets"),
        json::sparse<&VersionMetadata::compliance_level>("complianceLevel"),
        json::sparse<&VersionMetadata::downloads>("downloads"),
        json::sparse<&VersionMetadata::libraries>("libraries"),
        json::sparse<&VersionMetadata::main_class>("mainClass"),
        json::sparse<&VersionMetadata::minecraft_arguments>("minecraftArguments"),
        json::sparse<&VersionMetadata::arguments>("arguments"),
        json::sparse<&VersionMetadata::logging>("logging"),
    };
    return {"VersionMetadata", fields};
}

std::optional<VersionMetadata> read_version_metadata(const std::filesystem::path& file) try {
    const std::optional<std::string> text = base::read_file_if_present(file);
    if (!text) return std::nullopt;
    return json::from_text<VersionMetadata>(*text);
} catch (const base::FileError& error) {
    throw Internal(error.what(), file.string());
} catch (const json::Error& error) { throw DamagedDocument(error.with_path(), file); }

void write_version_metadata(const std::filesystem::path& file, const VersionMetadata& version) try {
    base::create_folders(file.parent_path());
    base::replace_file(file, json::to_text(version));
} catch (const base::FileError& error) { throw FileFailed({error.path(), error.what()}); }

}  // namespace tillvane

namespace json {

using namespace tillvane;

void Codec<SingleOrVec>::read(const Value& value, SingleOrVec& out) {
    out.single = is_text(value);
    if (out.single) json::read(value, out.values.emplace_back());
    else json::read(value, out.values);
}
void Codec<SingleOrVec>::write(const SingleOrVec& in, Value& out) {
    if (in.single) json::write(in.values.at(0), out);
    else json::write(in.values, out);
}

void Codec<VersionArgument>::read(const Value& value, VersionArgument& out) try {
    if (is_text(value)) json::read(value, out.emplace<std::string>());
    else json::read(value, out.emplace<VersionConditionalArgument>());
} catch (const Error&) { throw Error("data did not match any variant of untagged enum VersionArgument"); }
void Codec<VersionArgument>::write(const VersionArgument& in, Value& out) {
    std::visit([&](const auto& argument) { json::write(argument, out); }, in);
}

}  // namespace json
