/*
 * Tells by its content whether a download is a web page or a damaged archive. check_is_whole first
 * gives the file's beginning, at most 16 KiB, to check_is_no_page, and then reads .jar and .zip
 * files entry by entry to the end; both report trouble as NetworkError.
 */
#include "packwiz/whole_file.h"

#include "base/archive.h"
#include "base/file.h"
#include "base/text.h"
#include "packwiz/error.h"

#include <algorithm>
#include <string>
#include <vector>

namespace packwiz {
namespace {

bool is_whole_archive(const std::filesystem::path& file) try {
    base::Archive archive(file);
    while (archive.next()) archive.read([](std::string_view) {});
    return true;
} catch (const base::ArchiveError&) { return false; }

// Where a text begins to say something.
std::string_view without_remarks(std::string_view text) {
    for (;;) {
        // The three bytes of the byte order mark are skipped singly, like blanks. When nothing
        // else is left, find gives npos, for which substr would throw without min.
        text = text.substr(std::min(text.find_first_not_of("\xef\xbb\xbf \t\r\n"), text.size()));
        const std::string_view end = text.starts_with("<!--") ? "-->" : text.starts_with("<?") ? "?>" : "";
        const std::size_t at = end.empty() ? text.npos : text.find(end);
        // This also ends the loop at a remark that is never closed.
        if (at == text.npos) return text;
        text.remove_prefix(at + end.size());
    }
}

}  // namespace

void check_is_no_page(std::string_view name, std::string_view text) {
    if (name.ends_with(".html") || name.ends_with(".htm")) return;
    // 14 is the length of "<!doctype html", the longer of the two beginnings.
    const std::string begin = base::ascii_lower(without_remarks(text).substr(0, 14));
    if (begin.starts_with("<!doctype html") || begin.starts_with("<html"))
        throw NetworkError("a web page came in its place", "web-page");
}

void check_is_whole(const std::filesystem::path& file, std::string_view name) {
    std::vector<char> buffer(16 << 10);
    check_is_no_page(name, base::OpenFile(file).read(buffer));
    const bool is_archive = name.ends_with(".jar") || name.ends_with(".zip");
    if (is_archive && !is_whole_archive(file)) throw NetworkError("it arrived damaged", "download");
}

}  // namespace packwiz
