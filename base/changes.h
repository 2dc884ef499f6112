// What the page changed of a record: the rest stays as it is stored, whatever the page still believes of it.
#pragma once

#include "base/json.h"

namespace json {

// The record with these members in place of its own.
Document replaced(Document record, const Value& members);

template <Record T>
struct Changes {
    Any members;  // those that were changed, of T as an object

    void apply(T& record) const {
        Document document = empty();
        json::write(record, *document);
        record = from_value<T>(*replaced(std::move(document), *members));
    }
};

template <Record T>
struct Codec<Changes<T>> {
    static void read(const Value& value, Changes<T>& out) {
        member_count(value);  // throws for what is no object
        json::read(value, out.members);
        try {
            T any;
            out.apply(any);
        } catch (const Error& error) { throw Error(error.with_path()); }
    }
    static void write(const Changes<T>& in, Value& out) { json::write(in.members, out); }
};

}  // namespace json
