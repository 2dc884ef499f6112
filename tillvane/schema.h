// Values that the documents of the game's makers share.
#pragma once

#include "base/json.h"
#include "base/time.h"

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace tillvane {

// A SHA-1 digest as 40 hexadecimal digits in lower case.
struct HexString {
    std::string digits;

    operator const std::string&() const { return digits; }
    auto operator<=>(const HexString&) const = default;
};

// The digest that a text of 40 hexadecimal digits of either case stands for.
std::optional<HexString> parse_hex_bytes(std::string_view text);

// A regular expression that is known to compile.
struct RegexString {
    std::string pattern;

    bool found_in(const std::string& text) const;
};

// A date and time whose offset may lack its colon or be missing, which means UTC.
struct DateTimeChill {
    base::DateTime value;
};

enum class VersionType { release, snapshot, old_beta, old_alpha };

constexpr auto json_names(VersionType) {
    return std::array<std::string_view, 4>{"release", "snapshot", "old_beta", "old_alpha"};
}

// A file to fetch, and what is known of it.
struct Download {
    std::string url;
    std::optional<std::uint32_t> size;
    std::optional<HexString> sha1;

    static json::Fields json_fields();
};

// A record in whose place documents may hold an empty list, which stands for its initial value.
template <class T>
struct SomeOrSeq {
    T value;
};

}  // namespace tillvane

template <class T>
struct json::Codec<tillvane::SomeOrSeq<T>> {
    static void read(const Value& value, tillvane::SomeOrSeq<T>& out) {
        if (is_list(value) && list_size(value) == 0) return;
        try {
            member_count(value);
        } catch (const Error&) { throw Error("data did not match any variant of untagged enum SomeOrSeq"); }
        json::read(value, out.value);
    }
    static void write(const tillvane::SomeOrSeq<T>& in, Value& out) { json::write(in.value, out); }
};
template <>
struct json::Codec<tillvane::HexString> {
    static void read(const Value&, tillvane::HexString&);
    static void write(const tillvane::HexString& in, Value& out) { write_text(in.digits, out); }
};
template <>
struct json::Codec<tillvane::RegexString> {
    static void read(const Value&, tillvane::RegexString&);
    static void write(const tillvane::RegexString& in, Value& out) { write_text(in.pattern, out); }
};
template <>
struct json::Codec<tillvane::DateTimeChill> {
    static void read(const Value&, tillvane::DateTimeChill&);
    static void write(const tillvane::DateTimeChill& in, Value& out) { write_text(base::to_text(in.value), out); }
};
