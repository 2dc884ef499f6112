#include "tillvane/error.h"

#include "base/file.h"
#include "base/names.h"

#include <algorithm>
#include <utility>

namespace tillvane {
namespace {

// The first few failures tell enough: a whole batch may hold thousands.
std::string form(const std::vector<download::EntryError>& failed) {
    constexpr std::size_t most = 3;
    std::string out = "Download { batch: [";
    for (std::size_t i = 0; i < std::min(failed.size(), most); ++i) {
        const download::EntryError& error = failed[i];
        out += (i ? ", " : "") + in_quotes(error.file.filename().string() + " from " + error.url + ": " + error.reason);
    }
    if (failed.size() > most) out += ", and " + std::to_string(failed.size() - most) + " more";
    return out + "] }";
}

std::string_view first_code(const std::vector<download::EntryError>& failed) {
    for (const download::EntryError& error : failed)
        if (!error.code.empty()) return error.code;
    return "download";
}

}  // namespace

std::string in_quotes(std::string_view text) {
    std::string out = "\"";
    for (const char c : text) {
        switch (c) {
            case '"': out += "\\\""; break;
            case '\\': out += "\\\\"; break;
            case '\n': out += "\\n"; break;
            case '\r': out += "\\r"; break;
            case '\t': out += "\\t"; break;
            default: out += c;
        }
    }
    return out + '"';
}

Internal::Internal(std::string_view error, std::string_view origin, std::string_view code)
    : Error("Internal { error: " + in_quotes(error) + ", origin: " + in_quotes(origin) + " }", code) {}

void rethrow_as_error() {
    try {
        throw;
    } catch (const base::FileError& error) {
        throw FileFailed({error.path(), error.what()});
    } catch (const std::filesystem::filesystem_error& error) {
        throw FileFailed({error.path1(), error.code().message()});
    } catch (const base::UnsafePath& error) { throw Internal(error.what(), error.path); }
}

DownloadFailed::DownloadFailed(std::vector<download::EntryError> failed)
    : Error(form(failed), first_code(failed)), failed(std::move(failed)) {}

VersionNotFound::VersionNotFound(std::string version)
    : Error("VersionNotFound { version: " + in_quotes(version) + " }", "no-version"), version(std::move(version)) {}

LibraryNotFound::LibraryNotFound(std::string name)
    : Error("LibraryNotFound { name: Gav(" + in_quotes(name) + ") }"), name(std::move(name)) {}

JavaNotFound::JavaNotFound(unsigned major, std::string_view code)
    : Error("JavaNotFound { major: " + std::to_string(major) + " }", code) {}

}  // namespace tillvane
