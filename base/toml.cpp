/*
 * Reads TOML into the JSON value tree and writes such a tree as TOML. A document is first checked
 * for depth, then parsed, then converted; the parsed tree is kept so that locate can later find
 * the line and column of a value that failed. Errors of the parser are turned into json::Error, so
 * callers handle one type. Writing recurses through write_table, which puts plain values under a
 * header before the tables inside, and write_inline, which writes a value on one line.
 */
#include "base/toml.h"

#include "base/text.h"

#include <toml++/toml.h>
#include <nlohmann/json.hpp>

#include <algorithm>
#include <iterator>
#include <vector>

namespace base {

using json::Value;

// Holds the parsed tree for locate, as the converted values carry no positions. Defined here, it
// keeps the TOML library out of the header.
struct TomlDocument::Source {
    toml::table table;
};

namespace {

// Recurses once for each level, so check_depth must have run before. Members are added in the
// table's own iteration order, the one by which child counts.
void convert(const toml::node& node, Value& out) {
    switch (node.type()) {
        case toml::node_type::table: {
            const toml::table& table = *node.as_table();
            json::make_object(out, table.size());
            for (const auto& [key, value] : table) convert(value, json::add_member(out, key.str()));
            break;
        }
        case toml::node_type::array:
            json::make_list(out);
            for (const toml::node& item : *node.as_array()) convert(item, json::add_item(out));
            break;
        case toml::node_type::string: out = node.as_string()->get(); break;
        case toml::node_type::integer: out = node.as_integer()->get(); break;
        case toml::node_type::floating_point: out = node.as_floating_point()->get(); break;
        case toml::node_type::boolean: out = node.as_boolean()->get(); break;
        default: out = Value::binary({});  // dates and times: no record has any, and none may pass as a text
    }
}

// Where a string ends that begins here.
std::size_t string_size(std::string_view text) {
    const char quote = text.front();
    const std::string three(3, quote);
    const bool long_one = text.starts_with(three);
    const auto ends = [&](std::size_t at) {
        return long_one ? text.compare(at, 3, three) == 0 : text[at] == quote || text[at] == '\n';
    };
    // A backslash hides the next character only between double quotes. A short string left open
    // ends before its line break, which check_depth then still sees.
    std::size_t end = long_one ? 3 : 1;
    while (end < text.size() && !ends(end)) end += quote == '"' && text[end] == '\\' ? 2 : 1;
    // Two more quotes may stand before the three that end a long one.
    if (long_one) end = text.find_first_not_of(quote, end);
    else if (end < text.size() && text[end] == quote) ++end;
    // Covers an open long string, where the search gives npos, and an escape at the very end,
    // which steps past the text.
    return std::min(end, text.size());
}

// The library, and everything after it, goes down the stack once for each level, of which a short text can name
// thousands: "a.a.a.a = 1". Each part of a key and each open bracket is one.
void check_depth(std::string_view text) {
    constexpr std::size_t deepest = 128;  // as in JSON
    std::vector<std::size_t> outer;       // the levels at which the open brackets stand
    // Depth at the current place. In "a.b = {c.d = 1}" the first dot makes it 1, the brace 2, the
    // second dot 3, and the closing brace brings back 1.
    std::size_t level = 0;
    while (!text.empty()) {
        std::size_t size = 1;
        switch (text.front()) {
            case '"':
            case '\'': size = string_size(text); break;
            // Stops before the line break, so that it still resets the level.
            case '#': size = std::min(text.find('\n'), text.size()); break;
            // The dot in 1.5 counts too, until the next comma, line break or closing bracket takes
            // it back.
            case '.': ++level; break;
            case '[':
            case '{': outer.push_back(level++); break;
            case ']':
            case '}':
                if (!outer.empty()) level = outer.back(), outer.pop_back();
                break;
            case ',':
            // A new key or item starts here, so the parts of the last key no longer count; inside
            // brackets one level more than outside them remains.
            case '\n': level = outer.empty() ? 0 : outer.back() + 1; break;
            default: break;
        }
        if (level > deepest) throw json::Error("nested too deeply");
        text.remove_prefix(size);
    }
}

// The parent must be a list or a table and the index within its size; for a table, the index is a
// position in its iteration order.
const toml::node& child(const toml::node& parent, std::size_t index) {
    if (const toml::array* list = parent.as_array()) return (*list)[index];
    return std::next(parent.as_table()->begin(), static_cast<std::ptrdiff_t>(index))->second;
}

}  // namespace

TomlDocument::TomlDocument(std::string_view text) : root_(json::empty()) {
    // No TOML can begin with this character, so such a text gets an error of its own instead of a
    // syntax error.
    if (trim(text).starts_with('<')) throw json::Error("a web page came in its place", "web-page");
    check_depth(text);
    try {
        source_ = std::make_unique<Source>(Source{toml::parse(text)});
    } catch (const toml::parse_error& error) {
        json::Error syntax{std::string(error.description())};
        syntax.locate(error.source().begin.line, error.source().begin.column);
        throw syntax;
    }
    convert(source_->table, *root_);
}

// Defined here because unique_ptr needs the complete Source to delete it.
TomlDocument::~TomlDocument() = default;

void TomlDocument::locate(json::Error& error) const {
    const toml::node* node = &source_->table;
    // The route has its innermost step first, so it is walked backwards from the root. An empty
    // route leaves the position of the whole table.
    for (auto step = error.route().rbegin(); step != error.route().rend(); ++step) node = &child(*node, *step);
    error.locate(node->source().begin.line, node->source().begin.column);
}

namespace {

// TOML's quoted strings have JSON's escapes, but may not hold a raw DEL.
std::string toml_text(std::string_view text) {
    std::string out = json::compact(text);
    for (std::size_t at = 0; (at = out.find('\x7f', at)) != out.npos;) out.replace(at, 1, "\\u007F");
    return out;
}

std::string key_text(const std::string& key) {
    const auto is_bare = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
    };
    // An empty key has no bare form and needs its quotes.
    return !key.empty() && std::all_of(key.begin(), key.end(), is_bare) ? key : toml_text(key);
}

// An empty list is not one: having no [[header]] to stand for it, it is written as "key = []".
bool is_table_list(const Value& value) {
    return value.is_array() && !value.empty() &&
           std::all_of(value.begin(), value.end(), [](const Value& item) { return item.is_object(); });
}

void write_inline(const Value& value, std::string& out) {
    const char* separator = "";
    if (value.is_array()) {
        out += '[';
        for (const Value& item : value) {
            out += std::exchange(separator, ", ");
            write_inline(item, out);
        }
        out += ']';
    } else if (value.is_object()) {
        out += '{';
        for (const auto& [key, item] : value.items()) {
            // Skipped before the separator is used, so a null member leaves no stray comma.
            if (item.is_null()) continue;
            out += std::exchange(separator, ", ") + key_text(key) + " = ";
            write_inline(item, out);
        }
        out += '}';
    } else {
        out += value.is_string() ? toml_text(value.get_ref<const std::string&>()) : json::compact(value);
    }
}

void write_table(const Value& table, const std::string& name, std::string& out);

void write_headed(const Value& table, const std::string& name, const std::string& header, std::string& out) {
    if (!out.empty()) out += '\n';
    out += header + '\n';
    write_table(table, name, out);
}

void write_table(const Value& table, const std::string& name, std::string& out) {
    // Must be done before any header is written, since TOML gives each line after a header to that
    // table.
    for (const auto& [key, value] : table.items()) {
        if (value.is_null() || value.is_object() || is_table_list(value)) continue;
        out += key_text(key) + " = ";
        write_inline(value, out);
        out += '\n';
    }
    for (const auto& [key, value] : table.items()) {
        // Parts are quoted one by one, so a dot inside a key does not split it:
        // group.files."/mods/a b.toml".
        const std::string inner = (name.empty() ? "" : name + '.') + key_text(key);
        if (is_table_list(value)) {
            for (const Value& item : value) write_headed(item, inner, "[[" + inner + "]]", out);
        } else if (value.is_object()) {
            // A table that only holds tables exists through their headers.
            const bool has_own = value.empty() || std::any_of(value.begin(), value.end(), [](const Value& member) {
                                     return !member.is_null() && !member.is_object() && !is_table_list(member);
                                 });
            if (has_own) write_headed(value, inner, '[' + inner + ']', out);
            else write_table(value, inner, out);
        }
    }
}

}  // namespace

std::string to_toml(const Value& table) {
    std::string out;
    write_table(table, "", out);
    return out;
}

}  // namespace base
