#include "desktop/call_types.h"

#include "base/digest.h"

#include <glib.h>

namespace desktop {

std::map<std::string, std::string> as_map(const std::optional<std::vector<StringPair>>& pairs) {
    std::map<std::string, std::string> map;
    if (pairs)
        for (const auto& [key, value] : *pairs) map[key] = value;
    return map;
}

}  // namespace desktop

namespace json {

void Codec<desktop::Bytes>::read(const Value& value, desktop::Bytes& out) {
    try {
        json::read(value, out.text);  // the bridge sends Base64, which is far quicker than a list of numbers
    } catch (const Error&) {
        std::vector<std::uint8_t> numbers;
        json::read(value, numbers);
        out.text.assign(numbers.begin(), numbers.end());
        return;
    }
    gsize size = 0;
    if (!out.text.empty()) g_base64_decode_inplace(out.text.data(), &size);
    out.text.resize(size);
}

void Codec<desktop::Bytes>::write(const desktop::Bytes& in, Value& out) { write_text(base::base64(in.text), out); }

void Codec<desktop::StringPair>::read(const Value& value, desktop::StringPair& out) {
    std::vector<std::string> texts;
    json::read(value, texts);
    if (texts.size() != out.size())
        throw Error("invalid length " + std::to_string(texts.size()) + ", expected a tuple of size 2");
    std::move(texts.begin(), texts.end(), out.begin());
}

void Codec<desktop::StringPair>::write(const desktop::StringPair& in, Value& out) {
    make_list(out);
    for (const std::string& text : in) json::write(text, add_item(out));
}

}  // namespace json
