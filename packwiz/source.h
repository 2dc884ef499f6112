#pragma once

#include <compare>
#include <concepts>
#include <string_view>

namespace packwiz {

// The service that content comes from. Texts of records and of the page become one by themselves: "curseforge", or
// Modrinth by any other name.
class Source {
public:
    enum Service { modrinth, curseforge };
    static constexpr Service all[] = {modrinth, curseforge};

    constexpr Source(Service service = modrinth) : service_(service) {}
    template <std::convertible_to<std::string_view> Text>
    constexpr Source(const Text& name) : service_(std::string_view(name) == "curseforge" ? curseforge : modrinth) {}

    constexpr std::string_view name() const { return service_ == curseforge ? "curseforge" : "modrinth"; }
    constexpr auto operator<=>(const Source&) const = default;

private:
    Service service_;
};

}  // namespace packwiz
