#include "Vornick-core/import/database.h"

#include "base/json.h"

#include <sqlite3.h>
#include <nlohmann/json.hpp>

#include <optional>

namespace Vornick_core::import {
namespace {

using Json = nlohmann::ordered_json;

struct Element {
    unsigned type;
    std::string_view content;
};

// Takes the next element off the bytes: its type and size, in one to nine bytes, and its content.
std::optional<Element> next_element(std::string_view& bytes) {
    if (bytes.empty()) return {};
    const auto byte = [&](std::size_t at) { return static_cast<unsigned char>(bytes[at]); };
    std::uint64_t size = byte(0) >> 4;
    std::size_t header = 1;
    if (size > 11) {
        const std::size_t length = std::size_t{1} << (size - 12);
        if (bytes.size() < 1 + length) return {};
        size = 0;
        for (; header <= length; ++header) size = size << 8 | byte(header);
    }
    if (size > bytes.size() - header) return {};
    const Element element{byte(0) & 0x0Fu, bytes.substr(header, size)};
    bytes.remove_prefix(header + size);
    return element;
}

Json read_element(const Element& element, int depth) {
    enum { null, yes, no, integer, hexadecimal, real, other_real, text, escaped, escaped_5, raw, list, object };
    const std::string content(element.content);
    switch (element.type) {
        case yes: return true;
        case no: return false;
        case integer:
        case real: return json::parse_or_null(content);
        case text:
        case raw: return content;
        case escaped: return json::parse_or_null('"' + content + '"');
        case list:
        case object: break;
        default: return {};
    }
    Json out = element.type == list ? Json::array() : Json::object();
    std::string_view rest = element.content;
    while (depth < 64 && !rest.empty()) {
        const auto first = next_element(rest);
        if (!first) return {};
        if (element.type == list) {
            out.push_back(read_element(*first, depth + 1));
            continue;
        }
        const Json key = read_element(*first, depth + 1);
        const auto value = next_element(rest);
        if (!value || !key.is_string()) return {};
        out[key.get<std::string>()] = read_element(*value, depth + 1);
    }
    return out;
}

}  // namespace

Json read_jsonb(std::string_view bytes) {
    const auto element = next_element(bytes);
    return element && bytes.empty() ? read_element(*element, 0) : Json();
}

bool Row::has_text(int column) const { return sqlite3_column_type(statement_, column) == SQLITE_TEXT; }

std::string Row::text(int column) const {
    if (!has_text(column)) return {};
    const auto* bytes = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
    return {bytes, static_cast<std::size_t>(sqlite3_column_bytes(statement_, column))};
}

Json Row::json(int column) const {
    if (has_text(column)) return ::json::parse_or_null(text(column));
    if (sqlite3_column_type(statement_, column) != SQLITE_BLOB) return {};
    const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement_, column));
    return read_jsonb({bytes, static_cast<std::size_t>(sqlite3_column_bytes(statement_, column))});
}

Database::Database(const std::filesystem::path& file) : database_(nullptr, sqlite3_close) {
    sqlite3* opened = nullptr;
    const int result = sqlite3_open_v2(file.c_str(), &opened, SQLITE_OPEN_READONLY | SQLITE_OPEN_EXRESCODE, nullptr);
    database_.reset(opened);  // there is one after most failures, too
    if (result != SQLITE_OK) database_.reset();
    else sqlite3_busy_timeout(opened, 2000);
}

void Database::each_row(std::string_view query, const std::function<void(const Row&)>& use) const {
    sqlite3_stmt* prepared = nullptr;
    if (!database_ || sqlite3_prepare_v2(database_.get(), query.data(), static_cast<int>(query.size()), &prepared,
                                         nullptr) != SQLITE_OK)
        return;
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement(prepared, sqlite3_finalize);
    while (sqlite3_step(prepared) == SQLITE_ROW) use(Row(prepared));
}

}  // namespace Vornick_core::import
