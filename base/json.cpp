#include "base/json.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace json {
namespace {

std::string describe(const Value& value) {
    switch (value.type()) {
        case Value::value_t::object: return "map";
        case Value::value_t::array: return "sequence";
        case Value::value_t::string: return "string " + compact(value);
        case Value::value_t::boolean: return "boolean `" + compact(value) + '`';
        case Value::value_t::number_float: return "floating point `" + compact(value) + '`';
        case Value::value_t::number_integer:
        case Value::value_t::number_unsigned: return "integer `" + compact(value) + '`';
        case Value::value_t::binary: return "date or time";  // from TOML; see toml.cpp
        default: return "null";
    }
}

[[noreturn]] void wrong_length(std::size_t found, const std::string& expected) {
    throw Error("invalid length " + std::to_string(found) + ", expected " + expected);
}

std::string ticked(std::string_view name) { return '`' + std::string(name) + '`'; }

// The keys of a merged record stand at its owner's level, and so do its errors.
void read_merged(const Field& field, const Value& value, void* record) {
    try {
        field.read(value, record);
    } catch (const Error& error) { throw Error(error.what()); }
}

bool has_key(const Field& field, std::string_view key) {
    if (field.kind == Field::Kind::merged) return false;
    return field.key == key || (!field.other_key.empty() && field.other_key == key);
}

std::size_t find_name(const std::string& name, std::span<const std::string_view> names) {
    for (std::size_t i = 0; i < names.size(); ++i)
        if (names[i] == name) return i;
    std::string expected = names.size() > 2 ? "one of " : "";
    for (std::size_t i = 0; i < names.size(); ++i)
        expected += (i == 0 ? "" : names.size() == 2 ? " or " : ", ") + ticked(names[i]);
    throw Error("unknown variant " + ticked(name) + ", expected " + expected);
}

[[noreturn]] void wrong_number(const Value& found, const std::string& min, const std::string& max) {
    wrong_type(found, "a whole number from " + min + " to " + max);
}

}  // namespace

void Error::inside(std::string_view key, std::size_t index) {
    path_ = std::string(key) + (path_.empty() || path_[0] == '[' ? "" : ".") + path_;
    route_.push_back(index);
}

void Error::inside(std::size_t index) {
    path_ = '[' + std::to_string(index) + ']' + (path_.empty() || path_[0] == '[' ? "" : ".") + path_;
    route_.push_back(index);
}

void Delete::operator()(Value* value) const { delete value; }
Document empty() { return Document(new Value); }

// What is not UTF-8 is written as U+FFFD.
std::string compact(const Value& value) { return value.dump(-1, ' ', false, Value::error_handler_t::replace); }
std::string pretty(const Value& value) { return value.dump(2, ' ', false, Value::error_handler_t::replace); }

void wrong_type(const Value& found, std::string_view expected) {
    throw Error("invalid type: " + describe(found) + ", expected " + std::string(expected));
}

// Records of a choice are called "PackSource::Packwiz".
std::string Fields::full_name() const {
    return (record_name.find("::") == record_name.npos ? "struct " : "struct variant ") + std::string(record_name);
}

void Fields::read(const Value& value, void* record) const {
    const bool merges =
        std::any_of(list.begin(), list.end(), [](const Field& f) { return f.kind == Field::Kind::merged; });
    if (value.is_array() && !merges) return read_list(value, 0, record);
    if (!value.is_object()) wrong_type(value, full_name());
    std::vector<bool> seen(list.size());
    std::size_t index = 0, likely = 0;  // keys mostly come in the order of the list
    for (const auto& [key, item] : value.get_ref<const Value::object_t&>()) {
        for (std::size_t n = 0; n < list.size(); ++n) {
            const std::size_t i = (likely + n) % list.size();
            if (!has_key(list[i], key)) continue;
            try {
                if (seen[i]) throw Error("duplicate field " + ticked(list[i].key));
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
        if (list[i].kind == Field::Kind::merged) read_merged(list[i], value, record);
        else if (list[i].kind == Field::Kind::required && !seen[i]) throw Error("missing field " + ticked(list[i].key));
    }
}

void Fields::read_choice(const Value& value, void* record) const {
    if (list.empty()) return;
    if (value.is_array()) read_list(value, 1, record);
    else read(value, record);
}

void Fields::read_list(const Value& values, std::size_t first, void* record) const {
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (first + i >= values.size()) {
            if (list[i].kind == Field::Kind::optional) continue;
            wrong_length(i, full_name() + " with " + std::to_string(list.size()) + " elements");
        }
        try {
            list[i].read(values[first + i], record);
        } catch (Error& error) {
            error.inside(first + i);
            throw;
        }
    }
    if (values.size() > first + list.size() && surplus == Surplus::refused) throw Error("trailing characters");
}

void Fields::write(const void* record, Value& object) const {
    if (!object.is_object()) make_object(object, list.size());  // a merged record adds to its owner's object
    for (const Field& field : list) {
        if (field.kind == Field::Kind::merged) {
            field.write(record, object);
            continue;
        }
        Value& member = add_member(object, field.key);
        field.write(record, member);
        if (field.sparse && member.is_null()) object.get_ref<Value::object_t&>().pop_back();
    }
}

void drop_if_empty(Value& out) {
    if (out.empty() || out == false) out = nullptr;
}

std::size_t read_name(const Value& value, std::span<const std::string_view> names) {
    if (value.is_string()) return find_name(value.get_ref<const std::string&>(), names);
    if (!value.is_object() || value.size() != 1) throw Error("expected value");
    const auto& [name, nothing] = member_at(value, 0);  // {"fabric": null}
    const std::size_t found = find_name(name, names);
    if (!nothing.is_null()) wrong_type(nothing, "null");
    return found;
}

std::size_t read_kind(const Value& value, std::span<const std::string_view> keys,
                      std::span<const std::string_view> kinds, std::span<const Fields> records) {
    const bool adjacent = keys.size() > 1;
    const std::string_view record = records[0].record_name;
    const std::string expected = (adjacent ? "adjacently tagged enum " : "internally tagged enum ") +
                                 std::string(record.substr(0, record.find("::")));
    if (!value.is_object() && !value.is_array()) wrong_type(value, expected);
    if (value.is_array() && value.size() < keys.size()) wrong_length(value.size(), expected);

    const Value& kind = value.is_array() ? value[0] : member_named(value, keys[0]);
    if (!adjacent && !kind.is_string()) wrong_type(kind, "variant identifier");
    const std::size_t chosen = read_name(kind, kinds);
    if (adjacent && records[chosen].list.empty()) {
        const Value* content = value.is_array() ? &value[1] : find_member(value, keys[1]);
        if (content && !content->is_null())
            wrong_type(*content, "unit variant " + std::string(records[chosen].record_name));
    }
    return chosen;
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
const Value* find_member(const Value& object, std::string_view key) {
    const Value* found = nullptr;
    for (std::size_t i = 0, count = member_count(object); i < count; ++i) {
        if (member_at(object, i).first != key) continue;
        if (found) throw Error("duplicate field " + ticked(key));
        found = &member_at(object, i).second;
    }
    return found;
}
const Value& member_named(const Value& object, std::string_view key) {
    const Value* found = find_member(object, key);
    if (!found) throw Error("missing field " + ticked(key));
    return *found;
}

bool is_null(const Value& value) { return value.is_null(); }

bool is_text(const Value& value) { return value.is_string(); }
bool is_list(const Value& value) { return value.is_array(); }

std::uint64_t read_unsigned(const Value& value, std::uint64_t max) {
    const bool fits = value.is_number_unsigned() || (value.is_number_integer() && value.get<std::int64_t>() >= 0);
    if (!fits || value.get<std::uint64_t>() > max) wrong_number(value, "0", std::to_string(max));
    return value.get<std::uint64_t>();
}
std::int64_t read_signed(const Value& value, std::int64_t min, std::int64_t max) {
    const bool fits = value.is_number_unsigned() ? value.get<std::uint64_t>() <= static_cast<std::uint64_t>(max)
                                                 : value.is_number_integer();
    const std::int64_t number = fits ? value.get<std::int64_t>() : 0;
    if (!fits || number < min || number > max) wrong_number(value, std::to_string(min), std::to_string(max));
    return number;
}

void check_length(const Value& list, std::size_t length) {
    if (list_size(list) < length) wrong_length(list.size(), "a list of " + std::to_string(length));
    if (list.size() > length) throw Error("trailing characters");
}

void make_list(Value& out) { out = Value::array(); }
void make_object(Value& out, std::size_t members) {
    out = Value::object();
    out.get_ref<Value::object_t&>().reserve(members);
}
Value& add_item(Value& list) { return list.emplace_back(nullptr); }
Value& add_member(Value& object, std::string_view key) {
    return object.get_ref<Value::object_t&>().emplace_back(std::string(key), nullptr).second;
}
void write_unsigned(std::uint64_t in, Value& out) { out = in; }
void write_signed(std::int64_t in, Value& out) { out = in; }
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

void Codec<double>::read(const Value& value, double& out) {
    if (!value.is_number()) wrong_type(value, "a number");
    out = value.get<double>();
}
void Codec<double>::write(double in, Value& out) { out = in; }

void Codec<base::Instant>::read(const Value& value, base::Instant& out) {
    if (!value.is_string()) wrong_type(value, "an RFC 3339 formatted date and time string");
    const std::optional<base::Instant> instant = base::parse_instant(value.get_ref<const std::string&>());
    if (!instant) throw Error("invalid date and time " + compact(value));
    out = *instant;
}
void Codec<base::Instant>::write(base::Instant in, Value& out) { out = base::to_text(in); }

void Codec<std::filesystem::path>::read(const Value& value, std::filesystem::path& out) {
    if (!value.is_string()) wrong_type(value, "path string");
    out = value.get_ref<const std::string&>();
}
void Codec<std::filesystem::path>::write(const std::filesystem::path& in, Value& out) { out = in.string(); }

void Codec<Any>::read(const Value& value, Any& out) { out = std::make_shared<const Value>(value); }
void Codec<Any>::write(const Any& in, Value& out) {
    if (in) out = *in;
}

}  // namespace json
