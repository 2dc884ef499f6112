/*
 * Turns a message made of nested JSON into one text with formatting codes, and takes such codes
 * out again. Writer walks the message depth first and hands each part's style down to the parts
 * within it; style_of lays a part's own settings over the inherited ones. Writer also remembers
 * the style in force at the end of its output, so that a plain text in the same style needs no
 * codes. Members that are missing or of the wrong type count as not set.
 */
#include "Vornick-core/servers/motd.h"

#include "base/text.h"

namespace Vornick_core::ping {
namespace {

constexpr std::string_view section = "§";

// How a part of the message looks; what it holds inherits it.
struct Style {
    std::string color;  // a code, or "#rrggbb"
    bool bold = false, italic = false, underlined = false, strikethrough = false, obfuscated = false;

    bool operator==(const Style&) const = default;
};

constexpr struct {
    std::string_view name;
    char code;
} colors[] = {
    {"black", '0'},        {"dark_blue", '1'}, {"dark_green", '2'}, {"dark_aqua", '3'}, {"dark_red", '4'},
    {"dark_purple", '5'},  {"gold", '6'},      {"gray", '7'},       {"grey", '7'},      {"dark_gray", '8'},
    {"dark_grey", '8'},    {"blue", '9'},      {"green", 'a'},      {"aqua", 'b'},      {"red", 'c'},
    {"light_purple", 'd'}, {"yellow", 'e'},    {"white", 'f'},
};

constexpr struct {
    std::string_view key;
    bool Style::*flag;
    char code;
} flags[] = {
    {"bold", &Style::bold, 'l'},
    {"italic", &Style::italic, 'o'},
    {"underlined", &Style::underlined, 'n'},
    {"strikethrough", &Style::strikethrough, 'm'},
    {"obfuscated", &Style::obfuscated, 'k'},
};

template <class T>
std::optional<T> read(const json::Value* value) {
    try {
        if (value) return json::from_value<T>(*value);
    } catch (const json::Error&) {}
    return std::nullopt;
}

// Takes the inherited style by value and changes what the message sets. An unknown colour keeps
// the inherited one, while a flag given as false switches an inherited one off.
Style style_of(const json::Value& message, Style style) {
    if (const auto name = read<std::string>(member(message, "color"))) {
        for (const auto& color : colors)
            if (color.name == *name) style.color = color.code;
        if (name->size() == 7 && name->starts_with('#')) style.color = base::ascii_lower(*name);
    }
    for (const auto& [key, flag, code] : flags) style.*flag = read<bool>(member(message, key)).value_or(style.*flag);
    return style;
}

// Starts with the reset, as codes otherwise add to those before them. Bold red becomes "§r§c§l".
std::string codes(const Style& style) {
    std::string out = std::string(section) + 'r';
    if (!style.color.empty()) out += std::string(section) + style.color;
    for (const auto& [key, flag, code] : flags)
        if (style.*flag) out += std::string(section) + code;
    return out;
}

struct Writer {
    std::string out;
    std::optional<Style> current = Style();  // of the text so far; unknown after codes within it

    void write(const std::string& text) {
        out += text;
        // Codes within the text change the look in ways not followed here. An unknown style equals
        // no other, so the next part writes its codes in full.
        if (text.find(section) != text.npos) current.reset();
    }
    void write(const std::string& text, const Style& style) {
        out += codes(style);
        // Set before the text is written, because that may make it unknown again.
        current = style;
        write(text);
    }

    // {"text":"A","color":"red","extra":["B"]} gives "§r§cAB": B inherits red, which is in force
    // already. A message that is just "Hi" stays "Hi", as Writer starts with the plain style.
    void add(const json::Value& message, const Style& inherited) {
        if (json::is_text(message)) {
            const auto text = json::from_value<std::string>(message);
            if (current == inherited) write(text);
            else write(text, inherited);
        } else if (json::is_list(message)) {
            for (std::size_t i = 0; i < json::list_size(message); ++i) add(json::item(message, i), inherited);
        } else {
            const Style style = style_of(message, inherited);
            const std::string text = read<std::string>(member(message, "text")).value_or("");
            // A part without text writes no codes, but its style still holds for its extra parts.
            if (!text.empty()) write(text, style);
            const json::Value* extra = member(message, "extra");
            if (extra && json::is_list(*extra)) add(*extra, style);
        }
    }
};

}  // namespace

const json::Value* member(const json::Value& object, std::string_view key) {
    try {
        return json::find_member(object, key);
    } catch (const json::Error&) { return nullptr; }
}

std::string motd_text(const json::Value& message) {
    Writer writer;
    writer.add(message, {});
    return std::move(writer.out);
}

std::string strip_formatting(std::string_view text) {
    std::string out;
    while (!text.empty()) {
        // Without a further code this is the whole rest, and the loop ends below.
        const std::size_t code = std::min(text.find(section), text.size());
        out += text.substr(0, code);
        text.remove_prefix(code);
        if (text.empty()) break;
        text.remove_prefix(section.size());
        // The character after it, of any length.
        std::size_t next = text.empty() ? 0 : 1;
        while (next < text.size() && base::continues_letter(text[next])) ++next;
        // Removes the whole letter even when it has several bytes, so no broken UTF-8 remains.
        // "§cHi §lthere" becomes "Hi there", and a lone sign at the end just goes.
        text.remove_prefix(next);
    }
    return std::string(base::trim(out));
}

}  // namespace Vornick_core::ping
