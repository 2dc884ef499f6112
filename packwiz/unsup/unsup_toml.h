// "unsup.toml" lies beside a pack's "pack.toml" and lets the player choose: groups of flavours, and the metafiles that
// belong to them.
#pragma once

#include "base/json.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace packwiz::unsup {

struct RawChoice {
    std::string id;
    std::optional<std::string> name, description;

    static json::Fields json_fields();
};

// In the file, a choice that is only an id may be given as a text.
struct Choices {
    std::vector<RawChoice> list;
};

struct RawFlavorGroup {
    std::optional<std::string> name, description, side;
    Choices choices;

    static json::Fields json_fields();
};

// In the file, a single one may be given as a text.
struct Flavors {
    std::vector<std::string> ids;
};

struct RawMetafile {
    std::optional<Flavors> flavors;

    static json::Fields json_fields();
};

struct Features {
    bool metafiles_zip = false;

    static json::Fields json_fields();
};

struct UnsupToml {
    std::map<std::string, RawFlavorGroup> flavor_groups;  // by id
    std::map<std::string, RawMetafile> metafile;  // by file name without ".pw.toml", or "/" and the path in the pack
    std::optional<Features> features;

    static json::Fields json_fields();
};

UnsupToml read_unsup_toml(std::string_view text);  // throws TomlError

}  // namespace packwiz::unsup

template <>
struct json::Codec<packwiz::unsup::Choices> {
    static void read(const Value&, packwiz::unsup::Choices&);
    static void write(const packwiz::unsup::Choices& in, Value& out) { json::write(in.list, out); }
};
template <>
struct json::Codec<packwiz::unsup::Flavors> {
    static void read(const Value&, packwiz::unsup::Flavors&);
    static void write(const packwiz::unsup::Flavors& in, Value& out) { json::write(in.ids, out); }
};
