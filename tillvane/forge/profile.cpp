/*
 * Tells the JSON reader how the install profile's structs map to JSON: for each struct, a name and
 * a table that ties keys to members and marks them required or optional. The structs nest, so
 * reading a profile leads from its own table to those of its libraries, processors and data
 * entries.
 */
#include "tillvane/forge/profile.h"

namespace tillvane::forge::schema {

// `server` must be present too, although make_data_table() reads nothing but `client`.
json::Fields InstallDataEntry::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&InstallDataEntry::client>("client"),
        json::required<&InstallDataEntry::server>("server"),
    };
    return {"InstallDataEntry", fields};
}

json::Fields InstallLibraryDownloads::json_fields() {
    static constexpr json::Field fields[] = {json::required<&InstallLibraryDownloads::artifact>("artifact")};
    return {"InstallLibraryDownloads", fields};
}

json::Fields InstallLibrary::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&InstallLibrary::name>("name"),
        json::required<&InstallLibrary::downloads>("downloads"),
    };
    return {"InstallLibrary", fields};
}

// A processor can consist of its jar alone. An absent or null `sides` stays std::nullopt, which
// differs from an empty list.
json::Fields InstallProcessor::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&InstallProcessor::jar>("jar"),     json::optional<&InstallProcessor::classpath>("classpath"),
        json::optional<&InstallProcessor::args>("args"),   json::optional<&InstallProcessor::outputs>("outputs"),
        json::optional<&InstallProcessor::sides>("sides"),
    };
    return {"InstallProcessor", fields};
}

// `data` has to be there even when it holds nothing; "[]" will do.
json::Fields ModernInstallProfile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ModernInstallProfile::minecraft>("minecraft"),
        json::required<&ModernInstallProfile::json>("json"),
        json::optional<&ModernInstallProfile::path>("path"),
        json::required<&ModernInstallProfile::data>("data"),
        json::optional<&ModernInstallProfile::libraries>("libraries"),
        json::optional<&ModernInstallProfile::processors>("processors"),
    };
    return {"ModernInstallProfile", fields};
}

// The JSON key is "filePath" while the member is `file_path`, so renaming one does not rename the
// other.
json::Fields LegacyInstall::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LegacyInstall::path>("path"),
        json::required<&LegacyInstall::file_path>("filePath"),
    };
    return {"LegacyInstall", fields};
}

// Shares no required key with ModernInstallProfile, so the text of one kind fails as the other
// with a missing field.
json::Fields LegacyInstallProfile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LegacyInstallProfile::install>("install"),
        json::required<&LegacyInstallProfile::version_info>("versionInfo"),
    };
    return {"LegacyInstallProfile", fields};
}

}  // namespace tillvane::forge::schema
