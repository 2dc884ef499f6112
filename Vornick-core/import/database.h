// Another program's SQLite database, which that program may be using.
#pragma once

#include <nlohmann/json_fwd.hpp>

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

namespace Vornick_core::import {

class Row {
public:
    explicit Row(sqlite3_stmt* statement) : statement_(statement) {}

    bool has_text(int column) const;
    std::string text(int column) const;  // empty for anything else
    // From text, or from the binary form that newer versions of SQLite write and the system's may not know. Null when
    // it is neither.
    nlohmann::ordered_json json(int column) const;

private:
    sqlite3_stmt* statement_;
};

class Database {
public:
    explicit Database(const std::filesystem::path&);  // opened for reading; without rows when it cannot be

    // Ends early where the rest cannot be read.
    void each_row(std::string_view query, const std::function<void(const Row&)>& use) const;

private:
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> database_;
};

// The binary form of a JSON value.
nlohmann::ordered_json read_jsonb(std::string_view bytes);

}  // namespace Vornick_core::import
