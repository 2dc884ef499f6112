/*
 * Checks that an error thrown anew with other words keeps the code of the one being handled,
 * whether that came from a file error, an explicit code or a parser.
 */
#include "base/error.h"

#include "base/file.h"
#include "base/json.h"
#include "base/toml.h"

#include <doctest/doctest.h>

TEST_CASE("an error keeps its code under new words") {
    // Throws, catches and rewords as a caller would, then returns the code as a string.
    const auto code = [](const auto& fail) {
        try {
            try {
                fail();
            } catch (const std::exception& error) { throw base::Error(std::string("while saving: ") + error.what()); }
        } catch (const base::Error& error) { return std::string(base::error_code(error)); }
        return std::string("no error");
    };
    const auto no_space = std::make_error_code(std::errc::no_space_on_device);
    CHECK(code([&] { throw base::FileError("file", no_space); }) == "disk-full");
    const auto denied = std::make_error_code(std::errc::permission_denied);
    CHECK(code([&] { throw base::FileError("file", denied); }) == "no-access");
    CHECK(code([] { throw base::Error("no answer", "unreachable"); }) == "unreachable");
    CHECK(code([] { json::parse("\n<!doctype html>"); }) == "web-page");
    CHECK(code([] { base::TomlDocument("\n<html>"); }) == "web-page");
    // Broken JSON that does not look like a web page has no code.
    CHECK(code([] { json::parse("{"); }).empty());
    CHECK(code([] { throw std::runtime_error("else"); }).empty());
    // No exception is being handled here.
    CHECK(base::Error("afterwards").code().empty());
}
