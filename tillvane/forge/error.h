// Why Forge or NeoForge could not be installed, apart from failures of the layers below.
#pragma once

#include "base/process.h"
#include "tillvane/loader_error.h"
#include "tillvane/maven/maven.h"
#include "tillvane/schema.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace tillvane::forge {

struct LatestVersionNotFound : LoaderError {
    LatestVersionNotFound(std::string_view game_version, bool stable);
};

// No loader version, or one whose installer jar does not exist.
struct InstallerNotFound : LoaderError {
    explicit InstallerNotFound(std::string_view version);
};

// The loader would fetch its libraries at each start, from an address that is gone.
struct LibrariesLost : LoaderError {
    explicit LibrariesLost(std::string_view game_version);
};

// ---- An installer jar that lacks something or contradicts itself ----

struct InstallerProfileNotFound : LoaderError {
    InstallerProfileNotFound() : LoaderError("InstallerProfileNotFound") {}
};
// It is for another game version.
struct InstallerProfileIncoherent : LoaderError {
    InstallerProfileIncoherent() : LoaderError("InstallerProfileIncoherent") {}
};
struct InstallerVersionMetadataNotFound : LoaderError {
    InstallerVersionMetadataNotFound() : LoaderError("InstallerVersionMetadataNotFound") {}
};
struct InstallerFileNotFound : LoaderError {
    explicit InstallerFileNotFound(std::string_view entry);
};

// ---- One of the programs that it has run ----

struct InstallerProcessorNotFound : LoaderError {
    explicit InstallerProcessorNotFound(const maven::Gav& name);
};
struct InstallerProcessorMainClassNotFound : LoaderError {
    explicit InstallerProcessorMainClassNotFound(const maven::Gav& name);
};
struct InstallerProcessDependencyNotFound : LoaderError {
    InstallerProcessDependencyNotFound(const maven::Gav& name, const maven::Gav& dependency);
};
struct InstallerProcessorFailed : LoaderError {
    InstallerProcessorFailed(const maven::Gav& name, const base::Finished& output);
};
// It made another file than it should.
struct InstallerProcessorCorrupted : LoaderError {
    InstallerProcessorCorrupted(const maven::Gav& name, const std::filesystem::path& file,
                                const HexString& expected_sha1);
};

}  // namespace tillvane::forge
