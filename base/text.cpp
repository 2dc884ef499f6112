#include "base/text.h"

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

namespace base {

std::string_view trim(std::string_view text) {
    const char* bytes = text.data();
    std::int32_t begin = 0, end = static_cast<std::int32_t>(text.size());
    UChar32 character;
    for (std::int32_t next = begin; next < end; begin = next) {
        U8_NEXT(bytes, next, end, character);
        if (!u_isUWhiteSpace(character)) break;
    }
    for (std::int32_t previous = end; previous > begin; end = previous) {
        U8_PREV(bytes, begin, previous, character);
        if (!u_isUWhiteSpace(character)) break;
    }
    return text.substr(begin, end - begin);
}

std::string_view first_word(std::string_view text) {
    const auto size = static_cast<std::int32_t>(text.size());
    UChar32 character;
    for (std::int32_t at = 0, next = 0; next < size; at = next) {
        U8_NEXT(text.data(), next, size, character);
        if (u_isUWhiteSpace(character)) return text.substr(0, at);
    }
    return text;
}

std::string_view first_bytes(std::string_view text, std::size_t count) {
    if (count >= text.size()) return text;
    while (count > 0 && U8_IS_TRAIL(text[count])) --count;
    return text.substr(0, count);
}

std::string_view whole_characters(std::string_view text) {
    std::size_t size = text.size();
    U8_TRUNCATE_IF_INCOMPLETE(text.data(), 0, size);
    return text.substr(0, size);
}

bool is_utf8(std::string_view text) {
    for (std::size_t next = 0; next < text.size();) {
        UChar32 character;
        U8_NEXT(text.data(), next, text.size(), character);
        if (character < 0) return false;
    }
    return true;
}

std::string as_utf8(std::string_view text) {
    std::string out;
    return icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())}).toUTF8String(out);
}

std::string latin_as_utf8(std::string_view text) {
    std::string out;
    return icu::UnicodeString(text.data(), static_cast<std::int32_t>(text.size()), "windows-1252").toUTF8String(out);
}

void append_character(std::string& out, char32_t character) {
    char bytes[U8_MAX_LENGTH];
    std::size_t size = 0;
    U8_APPEND_UNSAFE(bytes, size, character);
    out.append(bytes, size);
}

std::string lower(std::string_view text) {
    std::string out;
    icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())})
        .toLower(icu::Locale::getRoot())
        .toUTF8String(out);
    return out;
}

std::string ascii_lower(std::string_view text) {
    std::string out(text);
    for (char& c : out)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return out;
}

std::string capitalize_first(std::string_view text) {
    std::int32_t end = 0;
    U8_FWD_1(text.data(), end, static_cast<std::int32_t>(text.size()));
    std::string out;
    icu::UnicodeString::fromUTF8({text.data(), end}).toUpper(icu::Locale::getRoot()).toUTF8String(out);
    return out += text.substr(end);
}

std::string simple_name(std::string_view text) {
    constexpr std::uint32_t numbers = U_GC_N_MASK;
    std::string out;
    const auto size = static_cast<std::int32_t>(text.size());
    UChar32 character;
    for (std::int32_t at = 0, next = 0; next < size; at = next) {
        U8_NEXT(text.data(), next, size, character);
        const bool stays = character == ' ' || character == '-' || character == '_' ||
                           (character > 0 && (u_isUAlphabetic(character) || (U_GET_GC_MASK(character) & numbers)));
        out += stays ? text.substr(at, next - at) : "_";
    }
    return std::string(trim(out));
}

}  // namespace base
