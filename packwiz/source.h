#pragma once

#include "base/json.h"

#include <compare>
#include <concepts>
#include <string>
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

template <>
struct json::Codec<packwiz::Source> {
    static void read(const Value& value, packwiz::Source& out) {
        std::string name;
        json::read(value, name);
        out = name;
    }
    static void write(packwiz::Source in, Value& out) { json::write(std::string(in.name()), out); }
};
