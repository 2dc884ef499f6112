// From JSON text to values, and from a value back to its place in the text.
#include "base/json.h"
#include "base/text.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>
#include <nlohmann/json.hpp>

#include <algorithm>
#include <charconv>

namespace json {
namespace {

constexpr std::size_t deepest = 128;  // levels of lists and objects; deeper text could exhaust the stack

std::string position(std::string_view text, std::size_t end) {
    const std::string_view before = text.substr(0, end);
    const auto line = std::count(before.begin(), before.end(), '\n') + 1;
    const std::size_t column = before.size() - (before.rfind('\n') + 1);  // npos + 1 is 0
    return " at line " + std::to_string(line) + " column " + std::to_string(column);
}

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// The JSON library's own parser keeps only the last of a repeated key, looks every key up among those before it,
// and lets a byte-order mark and any depth pass.
class Parser {
public:
    explicit Parser(std::string_view text) : text_(text), at_(text.data()), end_(at_ + text.size()) {}

    void whole(Value& out) {
        value(out);
        skip_blanks();
        if (at_ != end_) fail("trailing characters");
    }

private:
    // The position counts the character at fault. A web page in place of an answer mostly comes from a network that
    // wants a sign-in first.
    [[noreturn]] void fail(const char* message) const {
        throw Error(message + position(text_, static_cast<std::size_t>(at_ - text_.data()) + 1),
                    peek() == '<' ? "web-page" : "");
    }

    char peek() const { return at_ != end_ ? *at_ : '\0'; }

    void skip_blanks() {
        while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t')) ++at_;
    }

    // The next character that is not blank.
    char next(const char* message_at_end) {
        skip_blanks();
        if (at_ == end_) fail(message_at_end);
        return *at_;
    }

    void value(Value& out) {
        switch (next("EOF while parsing a value")) {
            case '{': return object(out);
            case '[': return list(out);
            case '"': out = Value::string_t(); return string(out.get_ref<Value::string_t&>());
            case 't': out = true; return word("true");
            case 'f': out = false; return word("false");
            case 'n': out = nullptr; return word("null");
            default: return number(out);
        }
    }

    void object(Value& out) {
        const std::size_t start = members_.size();
        enter();
        while (another(members_.size() == start, '}', "EOF while parsing an object", "expected `,` or `}`")) {
            if (*at_ != '"') fail("key must be a string");
            std::string key;
            string(key);
            if (next("EOF while parsing an object") != ':') fail("expected `:`");
            ++at_;
            Value member;
            value(member);
            members_.emplace_back(std::move(key), std::move(member));
        }
        out = Value::object();
        auto& members = out.get_ref<Value::object_t&>();
        members.reserve(members_.size() - start);
        for (std::size_t i = start; i < members_.size(); ++i)
            members.emplace_back(std::move(members_[i].first), std::move(members_[i].second));
        members_.resize(start);
    }

    void list(Value& out) {
        out = Value::array();
        auto& items = out.get_ref<Value::array_t&>();
        enter();
        while (another(items.empty(), ']', "EOF while parsing a list", "expected `,` or `]`"))
            value(items.emplace_back());
    }

    void enter() {
        if (++depth_ > deepest) fail("recursion limit exceeded");
        ++at_;
    }

    // Steps to the next member or item, or past the closing bracket.
    bool another(bool first, char closing, const char* message_at_end, const char* message_otherwise) {
        const char c = next(message_at_end);
        if (c == closing) {
            ++at_;
            --depth_;
            return false;
        }
        if (first) return true;
        if (c != ',') fail(message_otherwise);
        ++at_;
        if (next(message_at_end) == closing) fail("trailing comma");
        return true;
    }

    void word(std::string_view expected) {
        for (const char c : expected) {
            if (at_ == end_) fail("EOF while parsing a value");
            if (*at_ != c) fail("expected value");
            ++at_;
        }
    }

    void number(Value& out) {
        const char* const start = at_;
        if (peek() == '-') ++at_;
        if (!is_digit(peek())) fail(at_ == start ? "expected value" : "invalid number");
        if (*at_++ == '0' && is_digit(peek())) fail("invalid number");
        skip_digits();
        bool whole = true;
        if (peek() == '.') {
            whole = false;
            ++at_;
            need_digits();
        }
        if (peek() == 'e' || peek() == 'E') {
            whole = false;
            ++at_;
            if (peek() == '+' || peek() == '-') ++at_;
            need_digits();
        }
        if (whole && (*start == '-' ? convert<std::int64_t>(start, out) : convert<std::uint64_t>(start, out))) return;
        if (!convert<double>(start, out)) fail("number out of range");
    }
    void skip_digits() {
        while (is_digit(peek())) ++at_;
    }
    void need_digits() {
        if (!is_digit(peek())) fail("invalid number");
        skip_digits();
    }
    template <class Number>
    bool convert(const char* start, Value& out) const {
        Number number;
        if (std::from_chars(start, at_, number).ec != std::errc()) return false;
        out = number;
        return true;
    }

    void string(std::string& out) {
        ++at_;
        while (true) {
            const char* const start = at_;
            while (at_ != end_ && *at_ != '"' && *at_ != '\\' && static_cast<unsigned char>(*at_) >= 0x20) {
                if (U8_IS_SINGLE(*at_)) ++at_;
                else skip_character();
            }
            out.append(start, at_);
            if (at_ == end_) fail("EOF while parsing a string");
            if (*at_ == '"') break;
            if (*at_ != '\\') fail("control character (\\u0000-\\u001F) found while parsing a string");
            ++at_;
            escape(out);
        }
        ++at_;
    }

    void skip_character() {
        const auto length = static_cast<int>(std::min<std::ptrdiff_t>(end_ - at_, U8_MAX_LENGTH));
        int size = 0;
        UChar32 character;
        U8_NEXT(at_, size, length, character);
        if (character < 0) fail("invalid unicode code point");
        at_ += size;
    }

    void escape(std::string& out) {
        if (at_ == end_) fail("EOF while parsing a string");
        static constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
        if (const std::size_t i = letters.find(*at_); i != letters.npos) {
            out += meanings[i];
            ++at_;
            return;
        }
        if (*at_ != 'u') fail("invalid escape");
        UChar32 character = code_unit();
        if (U16_IS_LEAD(character) && std::string_view(at_, end_).starts_with("\\u")) {
            ++at_;
            const UChar32 trail = code_unit();
            if (!U16_IS_TRAIL(trail)) fail("invalid unicode code point");
            character = U16_GET_SUPPLEMENTARY(character, trail);
        }
        if (U_IS_SURROGATE(character)) fail("invalid unicode code point");
        base::append_character(out, static_cast<char32_t>(character));
    }
    UChar32 code_unit() {  // at the "u"
        std::uint16_t unit = 0;
        ++at_;
        if (end_ - at_ < 4 || std::from_chars(at_, at_ + 4, unit, 16).ptr != at_ + 4) fail("invalid escape");
        at_ += 4;
        return unit;
    }

    std::string_view text_;
    const char* at_;
    const char* end_;
    std::size_t depth_ = 0;
    // Of the objects not yet closed. The library's objects copy all they hold when they grow.
    std::vector<std::pair<std::string, Value>> members_;
};

// Walks JSON text that is known to be well formed.
struct Walker {
    std::string_view text;
    std::size_t at = 0;

    void skip_blanks() { at = std::min(text.find_first_not_of(" \t\r\n,:", at), text.size()); }
    void skip_string() {
        while (text[++at] != '"') at += text[at] == '\\';
        ++at;
    }
    void skip_value() {
        skip_blanks();
        int depth = 0;
        do {
            const char c = text[at];
            if (c == '"') {
                skip_string();
                continue;
            }
            depth += (c == '{' || c == '[') - (c == '}' || c == ']');
            ++at;
            if (depth == 0 && c != '}' && c != ']') at = std::min(text.find_first_of(" \t\r\n,:]}", at), text.size());
        } while (depth > 0);
    }
    void enter_child(std::size_t index) {
        skip_blanks();
        const bool object = text[at++] == '{';
        for (std::size_t i = 0; i < index * (object ? 2 : 1); ++i) skip_value();
        if (object) skip_value();
    }
};

}  // namespace

Document parse(std::string_view text) {
    Document document = empty();
    Parser(text).whole(*document);
    return document;
}

Value parse_or_null(std::string_view text) try { return std::move(*parse(text)); } catch (const Error&) {
    return {};
}

void Error::locate(std::string_view text) {
    Walker walker{text};
    for (auto step = route_.rbegin(); step != route_.rend(); ++step) walker.enter_child(*step);
    walker.skip_value();
    message_ += position(text, walker.at);
}

void Error::locate(std::size_t line, std::size_t column) {
    message_ += " at line " + std::to_string(line) + " column " + std::to_string(column);
}

}  // namespace json
