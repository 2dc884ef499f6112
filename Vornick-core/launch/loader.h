// The mod loader of an instance and the choice of its version.
#pragma once

#include "base/json.h"

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <variant>

namespace Vornick_core {

enum class LoaderKind { vanilla, neo_forge, forge, fabric, quilt };

std::span<const std::string_view> json_names(LoaderKind);
std::string_view display_name(LoaderKind);       // "NeoForge"
LoaderKind parse_loader_kind(std::string_view);  // in any case; an unknown name is vanilla

// The newest build of the kind, found when the game is launched.
struct StableLoader {
    static constexpr std::string_view kind = "stable";

    static json::Fields json_fields();
    bool operator==(const StableLoader&) const = default;
};

struct UnstableLoader {
    static constexpr std::string_view kind = "unstable";

    static json::Fields json_fields();
    bool operator==(const UnstableLoader&) const = default;
};

struct ExactLoader {
    static constexpr std::string_view kind = "exact";

    std::string value;

    static json::Fields json_fields();
    bool operator==(const ExactLoader&) const = default;
};

// However a pack or a repository names it: "1.20.1-47.1.106" and "47.1.106" are one version, known as the latter.
ExactLoader exact_loader(std::string_view name, std::string_view game_version);

using LoaderVersion = std::variant<StableLoader, UnstableLoader, ExactLoader>;

constexpr auto json_keys(const LoaderVersion&) { return std::array<std::string_view, 2>{"channel", "value"}; }

// What somebody typed: "latest", "snapshot", "0.16.5". An exact version comes out in lower case.
LoaderVersion parse_loader_version(std::string_view);

}  // namespace Vornick_core
