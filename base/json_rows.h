// For what services answer: one odd value does not make the rest unreadable.
#pragma once

#include "base/json.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace json {

// A list or map of the entries that can be read. When none can, the first one's error counts.
template <class T>
struct Rows : std::vector<T> {};
template <class T>
struct NamedRows : std::map<std::string, T> {};

template <class T>
struct Codec<Rows<T>> {
    static void read(const Value& value, Rows<T>& out) {
        std::optional<Error> first;
        out.clear();
        for (std::size_t i = 0, count = list_size(value); i < count; ++i) {
            try {
                out.push_back(from_value<T>(item(value, i)));
            } catch (Error& error) {
                error.inside(i);
                if (!first) first = error;
            }
        }
        if (out.empty() && first) throw *first;
    }
    static void write(const Rows<T>& in, Value& out) { Codec<std::vector<T>>::write(in, out); }
};

template <class T>
struct Codec<NamedRows<T>> {
    static void read(const Value& value, NamedRows<T>& out) {
        std::optional<Error> first;
        out.clear();
        for (std::size_t i = 0, count = member_count(value); i < count; ++i) {
            const auto& [name, member] = member_at(value, i);
            try {
                out[name] = from_value<T>(member);
            } catch (Error& error) {
                error.inside(name, i);
                if (!first) first = error;
            }
        }
        if (out.empty() && first) throw *first;
    }
    static void write(const NamedRows<T>& in, Value& out) { Codec<std::map<std::string, T>>::write(in, out); }
};

namespace {  // as in json.h

template <class T>
void read_rows(const Value& value, T& out) {
    json::read(value, out);
}
template <class T>
void read_rows(const Value& value, std::vector<T>& out) {
    Rows<T> rows;
    json::read(value, rows);
    out = std::move(rows);
}

template <auto member>
struct IfReadable;
template <class R, class T, T R::*member>
struct IfReadable<member> {
    static void read(const Value& value, void* record) {
        T found = static_cast<R*>(record)->*member;
        try {
            read_rows(value, found);
        } catch (const Error&) { return; }
        static_cast<R*>(record)->*member = std::move(found);
    }
};

}  // namespace

// Like optional(), but a value that cannot be read counts as missing, and so do such entries of a list.
template <auto member>
constexpr Field if_readable(std::string_view key) {
    return {key, Field::Kind::optional, IfReadable<member>::read, Member<member>::write};
}

}  // namespace json
