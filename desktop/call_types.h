// What the headers written from commands.table are made of.
#pragma once

#include "base/json.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace desktop {

// Where a command runs; see commands.table.
enum class Mode { sync, async, lookup, window };

// An event that the page can listen to.
template <class T>
struct Event {
    using Payload = T;
    std::string_view name;
    bool progress = false;  // a newer one may take the place of an older one that the page has not got yet
};

// File contents from the page.
struct Bytes {
    std::string text;
};

using StringPair = std::array<std::string, 2>;
std::map<std::string, std::string> as_map(const std::optional<std::vector<StringPair>>&);

}  // namespace desktop

namespace json {

template <>
struct Codec<desktop::Bytes> {
    static void read(const Value&, desktop::Bytes&);
    static void write(const desktop::Bytes&, Value&);
};

template <>
struct Codec<desktop::StringPair> {
    static void read(const Value&, desktop::StringPair&);
    static void write(const desktop::StringPair&, Value&);
};

}  // namespace json
