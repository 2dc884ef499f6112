/*
 * Reads, unpacks and writes NBT held in byte strings. The take functions check the bounds and move
 * a view past what they return, and skip() builds on them to find where a value ends. parse()
 * strips only the type and name of the root; each Value then walks its bytes again whenever it is
 * asked, so damage shows when a walk reaches it. A gzip file goes through unpack() first, and the
 * result has to stay alive while Values point into it. Writer appends to a single string and
 * leaves it to the caller to balance begin and end.
 */
#include "Vornick-core/nbt.h"

#include "base/digest.h"
#include "base/text.h"
#include "base/uuid.h"

#include <zlib.h>

namespace Vornick_core::nbt {
namespace {

constexpr int deepest = 512;                        // as the game itself allows
constexpr std::size_t longest_document = 64 << 20;  // unpacked
constexpr std::size_t longest_list = 10'000'000;

// The readers below get their bytes through this check, so a damaged length cannot lead past the
// end. The view moves only when the bytes are there.
std::string_view take(std::string_view& from, std::size_t count) {
    if (count > from.size()) throw Error("unexpected end of file");
    const std::string_view taken = from.substr(0, count);
    from.remove_prefix(count);
    return taken;
}

// Big-endian: the bytes 01 2C give 1 << 8 | 0x2C, which is 300. Without the cast, a byte from 0x80
// up could be negative and set all the higher bits.
std::uint64_t take_number(std::string_view& from, std::size_t size) {
    std::uint64_t number = 0;
    for (const char byte : take(from, size)) number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

std::string_view take_string(std::string_view& from) { return take(from, take_number(from, 2)); }

Type take_type(std::string_view& from) {
    const auto number = take_number(from, 1);
    if (number > static_cast<std::uint64_t>(Type::long_array)) throw Error("unknown tag " + std::to_string(number));
    return static_cast<Type>(number);
}

// A negative length counts as empty: FF FF FF FF is -1 and gives 0. Cast straight to std::size_t
// it would become an enormous count.
std::size_t take_length(std::string_view& from) {
    const auto length = static_cast<std::int32_t>(take_number(from, 4));
    return length < 0 ? 0 : static_cast<std::size_t>(length);
}

struct ListHead {
    Type type;
    std::size_t length;
};
ListHead take_list_head(std::string_view& from) {
    const Type type = take_type(from);
    const std::size_t length = take_length(from);
    if (type == Type::end && length > 0) throw Error("a list without a type is not empty");
    if (length > longest_list) throw Error("a list is too long");
    return {type, length};
}

// Leaves out one value.
void skip(std::string_view& from, Type type, int depth) {
    // Each level of nesting is one more call on the stack, and this bounds how far it can grow.
    // The root has depth 1, so 511 compounds fit inside one another below it.
    if (depth > deepest) throw Error("nested too deeply");
    switch (type) {
        case Type::end: throw Error("a value without a type");
        case Type::byte_: take(from, 1); break;
        case Type::short_: take(from, 2); break;
        case Type::int_:
        case Type::float_: take(from, 4); break;
        case Type::long_:
        case Type::double_: take(from, 8); break;
        case Type::byte_array: take(from, take_length(from)); break;
        case Type::int_array: take(from, 4 * take_length(from)); break;
        case Type::long_array: take(from, 8 * take_length(from)); break;
        case Type::string: take_string(from); break;
        case Type::list: {
            const ListHead list = take_list_head(from);
            for (std::size_t i = 0; i < list.length; ++i) skip(from, list.type, depth + 1);
            break;
        }
        case Type::compound:
            for (Type member; (member = take_type(from)) != Type::end;) {
                take_string(from);
                skip(from, member, depth + 1);
            }
            break;
    }
}

// Java writes UTF-16 units one by one: a character beyond U+FFFF becomes two of three bytes, and NUL two bytes.
std::string from_java(std::string_view text) {
    constexpr char32_t replacement = 0xFFFD;
    const auto unit_at = [&](std::size_t& at) -> char32_t {
        // Past the end this gives 0, which is no continuation, so a sequence cut short falls
        // through to the replacement instead of reading outside the text.
        const auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
        const auto continues = [&](std::size_t i) { return (byte(i) & 0xC0) == 0x80; };
        const unsigned lead = byte(at);
        if (lead < 0x80) return at += 1, lead;
        if ((lead & 0xE0) == 0xC0 && continues(at + 1)) return at += 2, (lead & 0x1F) << 6 | (byte(at - 1) & 0x3F);
        if ((lead & 0xF0) == 0xE0 && continues(at + 1) && continues(at + 2))
            return at += 3, (lead & 0x0F) << 12 | (byte(at - 2) & 0x3F) << 6 | (byte(at - 1) & 0x3F);
        return at += 1, replacement;
    };
    std::string out;
    out.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        char32_t c = unit_at(at);
        if (c >= 0xD800 && c < 0xDC00) {
            // The next unit is read through a copy of the position. Only a fitting second half
            // moves `at`; otherwise that unit is decoded again in the next round and not lost.
            std::size_t after = at;
            const char32_t low = at < text.size() ? unit_at(after) : 0;
            const bool pair = low >= 0xDC00 && low < 0xE000;
            // D83C and DF0D give 0x10000 + (0x3C << 10) + 0x30D, which is U+1F30D.
            c = pair ? 0x10000 + ((c - 0xD800) << 10) + (low - 0xDC00) : replacement;
            if (pair) at = after;
        } else if (c >= 0xDC00 && c < 0xE000) {
            c = replacement;
        }
        base::append_character(out, c);
    }
    return out;
}

std::string to_java(std::string_view utf8) {
    std::string out;
    out.reserve(utf8.size());
    for (std::size_t at = 0; at < utf8.size(); ++at) {
        const auto byte = [&](std::size_t i) { return i < utf8.size() ? static_cast<unsigned char>(utf8[i]) : 0u; };
        if (byte(at) == 0) {
            out += "\xC0\x80";
        } else if (byte(at) < 0xF0) {
            out += utf8[at];
        } else {
            // Expects valid UTF-8, with three continuations behind the lead. F0 9F 8C 8D gives
            // U+1F30D; less 0x10000 that is 0xF30D, whose upper bits make D83C and whose lower ten
            // make DF0D.
            const char32_t c =
                (byte(at) & 7) << 18 | (byte(at + 1) & 0x3F) << 12 | (byte(at + 2) & 0x3F) << 6 | (byte(at + 3) & 0x3F);
            base::append_character(out, 0xD800 + ((c - 0x10000) >> 10));
            base::append_character(out, 0xDC00 + ((c - 0x10000) & 0x3FF));
            at += 3;
        }
    }
    return out;
}

void append_number(std::string& out, std::uint64_t number, int size) {
    for (int i = size - 1; i >= 0; --i) out += static_cast<char>(number >> 8 * i);
}

}  // namespace

std::int64_t Value::integer(std::int64_t min, std::int64_t max) const {
    std::string_view rest = bytes_;
    std::int64_t number = 0;
    switch (type_) {
        // Each cast goes through the signed type of the value's own width, so that FF as a byte is
        // -1 and not 255.
        case Type::byte_: number = static_cast<std::int8_t>(take_number(rest, 1)); break;
        case Type::short_: number = static_cast<std::int16_t>(take_number(rest, 2)); break;
        case Type::int_: number = static_cast<std::int32_t>(take_number(rest, 4)); break;
        case Type::long_: number = static_cast<std::int64_t>(take_number(rest, 8)); break;
        default: throw Error("expected a whole number");
    }
    if (number < min || number > max) throw Error("the number " + std::to_string(number) + " is out of range");
    return number;
}

std::string Value::text() const {
    if (type_ != Type::string) throw Error("expected a text");
    std::string_view rest = bytes_;
    return from_java(take_string(rest));
}

std::string Value::uuid() const {
    std::string_view rest = bytes_;
    // take_length() runs only for an int array and leaves `rest` at the numbers: four of 4 bytes,
    // which make 32 hexadecimal digits.
    if (type_ != Type::int_array || take_length(rest) != 4) throw Error("expected a UUID");
    return base::parse_uuid(base::hex(take(rest, 16))).value();
}

void Value::each_member(const std::function<void(const std::string&, const Value&)>& visit) const {
    if (type_ != Type::compound) throw Error("expected a compound");
    std::string_view rest = bytes_;
    for (Type type; (type = take_type(rest)) != Type::end;) {
        const std::string name = from_java(take_string(rest));
        const Value member(type, rest, depth_ + 1);
        // Skipping before the visit walks the whole member first, so one that is cut short throws
        // before visit() sees it. It also puts `rest` at the next type, whatever visit() reads.
        skip(rest, type, depth_ + 1);
        visit(name, member);
    }
}

void Value::each_item(const std::function<void(const Value&)>& visit) const {
    if (type_ != Type::list) throw Error("expected a list");
    std::string_view rest = bytes_;
    const ListHead list = take_list_head(rest);
    for (std::size_t i = 0; i < list.length; ++i) {
        const Value item(list.type, rest, depth_ + 1);
        skip(rest, list.type, depth_ + 1);
        visit(item);
    }
}

std::string_view Value::bytes() const {
    // Walks the value once to find its end. For a compound the result includes the closing end
    // byte but neither type nor name, which is the form of a list item.
    std::string_view rest = bytes_;
    skip(rest, type_, depth_);
    return bytes_.substr(0, bytes_.size() - rest.size());
}

Value parse(std::string_view document) {
    if (take_type(document) != Type::compound) throw Error("the document is not a compound");
    take_string(document);
    return {Type::compound, document, 1};
}

std::string unpack(std::string bytes) {
    // The two bytes that gzip data starts with. A document starts with the type of its root, 0A,
    // so the two cannot be confused.
    if (!bytes.starts_with("\x1F\x8B")) return bytes;
    z_stream stream = {};
    if (inflateInit2(&stream, 16 + MAX_WBITS) != Z_OK) throw Error("not enough memory");
    // Declared only after the init has succeeded, so that inflateEnd() runs on every way out from
    // here, the throws included.
    const struct Closer {
        z_stream& stream;
        ~Closer() { inflateEnd(&stream); }
    } closer{stream};
    stream.next_in = reinterpret_cast<Bytef*>(bytes.data());
    stream.avail_in = static_cast<uInt>(bytes.size());

    std::string out;
    for (int result = Z_OK; result != Z_STREAM_END;) {
        if (out.size() >= longest_document) throw Error("the document is too long");
        const std::size_t before = out.size();
        out.resize(before + (64 << 10) + before / 2);
        stream.next_out = reinterpret_cast<Bytef*>(out.data() + before);
        stream.avail_out = static_cast<uInt>(out.size() - before);
        result = inflate(&stream, Z_NO_FLUSH);
        out.resize(out.size() - stream.avail_out);
        // Input that stops early ends in Z_BUF_ERROR, for which zlib sets no message; the fallback
        // text is for that case.
        if (result != Z_OK && result != Z_STREAM_END) throw Error(stream.msg ? stream.msg : "unexpected end of file");
    }
    return out;
}

void Writer::begin_root() { head(Type::compound, ""); }

void Writer::string(std::string_view name, std::string_view utf8) {
    head(Type::string, name);
    text(utf8);
}

void Writer::byte(std::string_view name, std::int8_t number) {
    head(Type::byte_, name);
    document_ += static_cast<char>(number);
}

// The count goes in ahead of the items, so exactly that many compounds have to follow. An empty
// list gets the type end, which take_list_head() accepts only with length 0.
void Writer::begin_compounds(std::string_view name, std::size_t count) {
    head(Type::list, name);
    document_ += static_cast<char>(count == 0 ? Type::end : Type::compound);
    append_number(document_, count, 4);
}

void Writer::head(Type type, std::string_view name) {
    document_ += static_cast<char>(type);
    text(name);
}

void Writer::text(std::string_view utf8) {
    const std::string encoded = to_java(utf8);
    // Measured after encoding, since the two-byte length counts encoded bytes and to_java() can
    // make a text longer.
    if (encoded.size() > std::numeric_limits<std::uint16_t>::max())
        throw Error("a text of " + std::to_string(encoded.size()) + " bytes is too long");
    append_number(document_, encoded.size(), 2);
    document_ += encoded;
}

}  // namespace Vornick_core::nbt
