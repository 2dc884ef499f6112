// The game's binary format NBT, as "level.dat" and "servers.dat" use it.
//
// A Value is a place in a document, read only when asked: nothing is copied, and no length in the file is believed
// before its bytes are there. Everything throws nbt::Error for a damaged document or a value of another type.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

namespace Vornick_core::nbt {

struct Error : std::runtime_error {
    using runtime_error::runtime_error;
};

enum class Type : std::uint8_t {
    end,
    byte_,
    short_,
    int_,
    long_,
    float_,
    double_,
    byte_array,
    string,
    list,
    compound,
    int_array,
    long_array
};

class Value {
public:
    Value(Type type, std::string_view bytes, int depth) : type_(type), bytes_(bytes), depth_(depth) {}

    // Of any whole type, as long as it fits.
    template <class T>
    T integer() const {
        return static_cast<T>(integer(std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
    }
    std::string text() const;  // in UTF-8
    std::string uuid() const;  // of four numbers, in the form with hyphens

    void each_member(const std::function<void(const std::string& name, const Value&)>&) const;  // of a compound
    void each_item(const std::function<void(const Value&)>&) const;                             // of a list

    // The members of a compound with these names, in their order. One that is there twice throws.
    template <std::size_t count>
    std::array<std::optional<Value>, count> members(const char* const (&names)[count]) const {
        std::array<std::optional<Value>, count> found;
        each_member([&](const std::string& name, const Value& value) {
            for (std::size_t i = 0; i < count; ++i)
                if (name == names[i] && std::exchange(found[i], value)) throw Error("duplicate field `" + name + "`");
        });
        return found;
    }

    std::string_view bytes() const;  // of the value alone, as write_raw() takes them

private:
    std::int64_t integer(std::int64_t min, std::int64_t max) const;

    Type type_;
    std::string_view bytes_;  // from the value to the end of the document
    int depth_;
};

// The root compound of a document, which must outlive it.
Value parse(std::string_view document);

// The document in a file's bytes: unpacked when they are gzip, else as they are.
std::string unpack(std::string bytes);

// Writes a document from the outside in. Each function appends one value; begin_ and end belong together.
class Writer {
public:
    void begin_root();  // a compound without a name
    void string(std::string_view name, std::string_view utf8);
    void byte(std::string_view name, std::int8_t);
    void begin_compounds(std::string_view name, std::size_t count);  // a list of compounds, each closed by end()
    void raw(std::string_view bytes) { document_ += bytes; }         // an item of such a list with its end
    void end() { document_ += '\0'; }                                // of a compound

    const std::string& document() const { return document_; }

private:
    void head(Type, std::string_view name);
    void text(std::string_view utf8);

    std::string document_;
};

}  // namespace Vornick_core::nbt
