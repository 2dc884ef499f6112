#include "tillvane/schema.h"

#include <memory>

#include <unicode/regex.h>

namespace tillvane {

std::optional<HexString> parse_hex_bytes(std::string_view text) {
    HexString out{std::string(text)};
    for (char& c : out.digits) {
        if (c >= 'A' && c <= 'F') c = static_cast<char>(c - 'A' + 'a');
        if ((c < '0' || c > '9') && (c < 'a' || c > 'f')) return std::nullopt;
    }
    if (text.size() != 40) return std::nullopt;
    return out;
}

// Throws json::Error.
static std::unique_ptr<icu::RegexMatcher> compile(const std::string& pattern) {
    UErrorCode error = U_ZERO_ERROR;
    auto matcher = std::make_unique<icu::RegexMatcher>(icu::UnicodeString::fromUTF8(pattern), 0, error);
    if (U_FAILURE(error)) throw json::Error(std::string("not a regular expression: ") + u_errorName(error));
    return matcher;
}

bool RegexString::found_in(const std::string& text) const {
    const auto matcher = compile(pattern);
    const icu::UnicodeString subject = icu::UnicodeString::fromUTF8(text);
    UErrorCode error = U_ZERO_ERROR;
    matcher->setTimeLimit(100, error);  // about as many milliseconds: some patterns take longer than the sun will last
    matcher->reset(subject);
    return matcher->find(error) && U_SUCCESS(error);
}

json::Fields Download::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Download::url>("url"),
        json::nullable<&Download::size>("size"),
        json::nullable<&Download::sha1>("sha1"),
    };
    return {"Download", fields};
}

namespace {

base::DateTime parse_leniently(const std::string& text) {
    try {
        return base::parse_date_time(text);
    } catch (const base::DateTimeCharacterError& first) {  // perhaps an offset like "+0200"
        const std::size_t sign = text.find_last_of("+-");
        if (sign == text.npos || text.size() - sign != 5) throw;
        try {
            return base::parse_date_time(std::string(text).insert(text.size() - 2, ":"));
        } catch (const base::DateTimeError&) { throw first; }
    } catch (const base::DateTimeEndError& first) {
        try {
            return base::parse_date_time(text + 'Z');
        } catch (const base::DateTimeError&) { throw first; }
    }
}

}  // namespace
}  // namespace tillvane

namespace json {

using namespace tillvane;

void Codec<HexString>::read(const Value& value, HexString& out) {
    if (!is_text(value)) wrong_type(value, "a bytes string (40 hex characters)");
    std::string text;
    json::read(value, text);
    std::optional<HexString> digest = parse_hex_bytes(text);
    if (!digest) throw Error("invalid bytes string (40 hex characters)");
    out = std::move(*digest);
}

void Codec<RegexString>::read(const Value& value, RegexString& out) {
    if (!is_text(value)) wrong_type(value, "a string regex");
    json::read(value, out.pattern);
    if (out.pattern.size() > 1000) throw Error("the pattern is too long");
    compile(out.pattern);
}

void Codec<DateTimeChill>::read(const Value& value, DateTimeChill& out) {
    if (!is_text(value)) wrong_type(value, "an RFC 3339 formatted date and time string");
    std::string text;
    json::read(value, text);
    try {
        out.value = parse_leniently(text);
    } catch (const base::DateTimeError& error) { throw Error(error.what()); }
}

}  // namespace json
