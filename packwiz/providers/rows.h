/*
 * Reads JSON lists and objects entry by entry, so that an entry that throws json::Error costs only
 * itself. Rows and NamedRows add nothing to their standard containers but a type of their own, by
 * which the codecs below are chosen; writing is left to the containers' codecs.
 */
#pragma once

#include "base/json.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

namespace packwiz {

// A list in which one entry that cannot be read is left out, instead of spoiling all others.
template <class T>
struct Rows : std::vector<T> {};
template <class T>
struct NamedRows : std::map<std::string, T> {};

}  // namespace packwiz

template <class T>
struct json::Codec<packwiz::Rows<T>> {
    // Entries move up: if the second of three is unreadable, the third ends at position 1.
    static void read(const Value& value, packwiz::Rows<T>& out) {
        out.clear();
        for (std::size_t i = 0, count = list_size(value); i < count; ++i) {
            try {
                out.push_back(from_value<T>(item(value, i)));
            } catch (const Error&) {}
        }
    }
    static void write(const packwiz::Rows<T>& in, Value& out) { Codec<std::vector<T>>::write(in, out); }
};

template <class T>
struct json::Codec<packwiz::NamedRows<T>> {
    static void read(const Value& value, packwiz::NamedRows<T>& out) {
        out.clear();
        for (std::size_t i = 0, count = member_count(value); i < count; ++i) {
            const auto& [name, member] = member_at(value, i);
            try {
                // The right side is evaluated first, so a member that throws leaves no empty entry
                // under its name.
                out[name] = from_value<T>(member);
            } catch (const Error&) {}
        }
    }
    static void write(const packwiz::NamedRows<T>& in, Value& out) { Codec<std::map<std::string, T>>::write(in, out); }
};
