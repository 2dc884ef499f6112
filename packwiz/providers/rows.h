#pragma once

#include "base/json.h"

#include <utility>
#include <vector>

namespace packwiz {

// A list in which one entry that cannot be read is left out, instead of spoiling all others.
template <class T>
struct Rows : std::vector<T> {};

}  // namespace packwiz

template <class T>
struct json::Codec<packwiz::Rows<T>> {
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
