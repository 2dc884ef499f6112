#include "base/json.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace json {
namespace {

// Builds a Value from parser events. The library's own builder would keep only the last of a repeated key,
// and look every key up among those before it.
class Builder : public nlohmann::json_sax<Value> {
public:
    Value root;

    bool null() override { return add(nullptr); }
    bool boolean(bool v) override { return add(v); }
    bool number_integer(number_integer_t v) override { return add(v); }
    bool number_unsigned(number_unsigned_t v) override { return add(v); }
    bool number_float(number_float_t v, const string_t&) override { return add(v); }
    bool string(string_t& v) override { return add(std::move(v)); }
    bool binary(binary_t&) override { return false; }
    bool key(string_t& v) override { key_ = std::move(v); return true; }
    bool start_object(std::size_t) override { return open(Value::object()); }
    bool start_array(std::size_t) override { return open(Value::array()); }
    bool end_object() override { stack_.pop_back(); return true; }
    bool end_array() override { stack_.pop_back(); return true; }
    bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception& e) override {
        std::string text = e.what();
        throw Error(text.substr(text.find("] ") + 2));
    }

private:
    bool add(Value v) { place(std::move(v)); return true; }
    bool open(Value v) { stack_.push_back(&place(std::move(v))); return true; }
    Value& place(Value v) {
        if (stack_.empty()) return root = std::move(v);
        Value& parent = *stack_.back();
        if (parent.is_array()) return parent.get_ref<Value::array_t&>().emplace_back(std::move(v));
        return parent.get_ref<Value::object_t&>().emplace_back(std::move(key_), std::move(v)).second;
    }

    std::vector<Value*> stack_;
    std::string key_;
};

[[noreturn]] void wrong_type(const Value& found, std::string_view expected) {
    throw Error("invalid type: " + std::string(found.type_name()) + ", expected " + std::string(expected));
}

std::string ticked(std::string_view name) { return '`' + std::string(name) + '`'; }

// Walks JSON text that is known to be well formed.
struct Walker {
    std::string_view text;
    std::size_t at = 0;

    void skip_blanks() { at = std::min(text.find_first_not_of(" \t\r\n,:", at), text.size()); }
    void skip_string() { while (text[++at] != '"') at += text[at] == '\\'; ++at; }
    void skip_value() {
        skip_blanks();
        int depth = 0;
        do {
            const char c = text[at];
            if (c == '"') { skip_string(); continue; }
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

void Error::inside(std::string_view key, std::size_t index) {
    path_ = std::string(key) + (path_.empty() || path_[0] == '[' ? "" : ".") + path_;
    route_.push_back(index);
}

void Error::inside(std::size_t index) {
    path_ = '[' + std::to_string(index) + ']' + (path_.empty() || path_[0] == '[' ? "" : ".") + path_;
    route_.push_back(index);
}

void Error::locate(std::string_view text) {
    Walker walker{text};
    for (auto step = route_.rbegin(); step != route_.rend(); ++step) walker.enter_child(*step);
    walker.skip_value();
    const std::string_view before = text.substr(0, walker.at);
    const auto line = std::count(before.begin(), before.end(), '\n') + 1;
    const std::size_t column = before.size() - (before.rfind('\n') + 1);  // npos + 1 is 0
    message_ += " at line " + std::to_string(line) + " column " + std::to_string(column);
}

void Delete::operator()(Value* value) const { delete value; }
Document empty() { return Document(new Value); }
Document parse(std::string_view text) {
    Builder builder;
    Value::sax_parse(text, &builder);
    return Document(new Value(std::move(builder.root)));
}

std::string compact(const Value& value) { return value.dump(); }
std::string pretty(const Value& value) { return value.dump(2); }

void Fields::read(const Value& value, void* record) const {
    if (value.is_array()) return read_list(value, record);
    if (!value.is_object()) wrong_type(value, "struct " + std::string(record_name));
    std::vector<bool> seen(list.size());
    std::size_t index = 0, likely = 0;  // keys mostly come in the order of the list
    for (const auto& [key, item] : value.get_ref<const Value::object_t&>()) {
        for (std::size_t n = 0; n < list.size(); ++n) {
            const std::size_t i = (likely + n) % list.size();
            if (list[i].kind == Field::Kind::merged || list[i].key != key) continue;
            try {
                if (seen[i]) throw Error("duplicate field " + ticked(key));
                list[i].read(item, record);
            } catch (Error& error) {
                error.inside(key, index);
                throw;
            }
            seen[i] = true;
            likely = i + 1;
            break;
        }
        ++index;
    }
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (list[i].kind == Field::Kind::merged) list[i].read(value, record);
        else if (list[i].kind == Field::Kind::required && !seen[i]) throw Error("missing field " + ticked(list[i].key));
    }
}

void Fields::read_list(const Value& values, void* record) const {
    for (std::size_t i = 0; i < std::max(list.size(), values.size()); ++i) {
        if (i < list.size() && i < values.size()) list[i].read(values[i], record);
        else if (i >= list.size() || list[i].kind == Field::Kind::required)
            throw Error("invalid length " + std::to_string(i) + ", expected struct " + std::string(record_name) +
                        " with " + std::to_string(list.size()) + " elements");
    }
}

void Fields::write(const void* record, Value& object) const {
    if (!object.is_object()) make_object(object);  // a merged record adds to its owner's object
    for (const Field& field : list)
        field.write(record, field.kind == Field::Kind::merged ? object : add_member(object, field.key));
}

std::size_t read_name(const Value& value, std::span<const std::string_view> names) {
    std::string name;
    read(value, name);
    for (std::size_t i = 0; i < names.size(); ++i)
        if (names[i] == name) return i;
    std::string expected = names.size() > 2 ? "one of " : "";
    for (std::size_t i = 0; i < names.size(); ++i)
        expected += (i == 0 ? "" : names.size() == 2 ? " or " : ", ") + ticked(names[i]);
    throw Error("unknown variant " + ticked(name) + ", expected " + expected);
}

std::size_t list_size(const Value& list) {
    if (!list.is_array()) wrong_type(list, "a sequence");
    return list.size();
}
const Value& item(const Value& list, std::size_t index) { return list[index]; }

std::size_t member_count(const Value& object) {
    if (!object.is_object()) wrong_type(object, "a map");
    return object.size();
}
std::pair<const std::string&, const Value&> member_at(const Value& object, std::size_t index) {
    const auto& [key, value] = object.get_ref<const Value::object_t&>().begin()[index];
    return {key, value};
}
const Value& member_named(const Value& object, std::string_view key) {
    const Value* found = nullptr;
    for (std::size_t i = 0, count = member_count(object); i < count; ++i) {
        if (member_at(object, i).first != key) continue;
        if (found) throw Error("duplicate field " + ticked(key));
        found = &member_at(object, i).second;
    }
    if (!found) throw Error("missing field " + ticked(key));
    return *found;
}

bool is_null(const Value& value) { return value.is_null(); }

std::uint64_t read_unsigned(const Value& value, std::uint64_t max) {
    if (!value.is_number_unsigned() || value.get<std::uint64_t>() > max)
        wrong_type(value, "a whole number up to " + std::to_string(max));
    return value.get<std::uint64_t>();
}

void make_list(Value& out) { out = Value::array(); }
void make_object(Value& out) { out = Value::object(); }
Value& add_item(Value& list) { return list.emplace_back(nullptr); }
Value& add_member(Value& object, std::string_view key) {
    return object.get_ref<Value::object_t&>().emplace_back(std::string(key), nullptr).second;
}
void write_unsigned(std::uint64_t in, Value& out) { out = in; }
void write_text(std::string_view in, Value& out) { out = in; }

void Codec<std::string>::read(const Value& value, std::string& out) {
    if (!value.is_string()) wrong_type(value, "a string");
    out = value.get_ref<const std::string&>();
}

void Codec<bool>::read(const Value& value, bool& out) {
    if (!value.is_boolean()) wrong_type(value, "a boolean");
    out = value.get<bool>();
}
void Codec<bool>::write(bool in, Value& out) { out = in; }

}  // namespace json
