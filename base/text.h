// Unicode text in UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace base {

std::string_view trim(std::string_view);                            // without white space at both ends
std::string_view first_word(std::string_view);                      // up to the first white space
std::string_view first_bytes(std::string_view, std::size_t count);  // at most so many, and no part of a character
std::string_view whole_characters(std::string_view);  // without one at the end whose rest is still to come
bool is_utf8(std::string_view);
std::string as_utf8(std::string_view);        // with U+FFFD for what is not
std::string latin_as_utf8(std::string_view);  // of a text in ISO-8859-1, or Windows-1252
void append_character(std::string& out, char32_t);
std::string lower(std::string_view);          // every script
std::string ascii_lower(std::string_view);    // A to Z alone
std::string capitalize_first(std::string_view);
std::string simple_name(std::string_view);  // letters and digits of every script, blanks, "-", "_"; else "_"

// Whether a byte of UTF-8 belongs to the letter before it.
constexpr bool continues_letter(char c) { return (c & 0xC0) == 0x80; }

}  // namespace base
