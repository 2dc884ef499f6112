/*
 * Checks bytes and files against digests whose kind is given by name. digest_kind turns the name
 * into a kind, and same_digest does the comparing, so upper and lower case count alike and an
 * empty digest matches nothing. has_digest first tries the exact bytes and then, for a short text,
 * as_written with other line ends. A blank digest, an unknown format or a base::FileError gives
 * false in the has_... checks rather than an error.
 */
#include "packwiz/hash.h"

#include "base/file.h"
#include "base/text.h"

namespace packwiz {

// Names are compared as they are: "SHA1" is not "sha1" and ends at SHA-256 like an unknown name.
// What must not pass for SHA-256 has to go through is_checked first.
base::DigestKind digest_kind(std::string_view format) {
    if (format == "md5") return base::DigestKind::md5;
    if (format == "sha1") return base::DigestKind::sha1;
    if (format == "sha512") return base::DigestKind::sha512;
    return base::DigestKind::sha256;
}

std::string hex_digest(std::string_view format, std::string_view bytes) {
    return base::hex_digest(digest_kind(format), bytes);
}

bool is_checked(std::string_view format) {
    return format == "sha1" || format == "sha256" || format == "sha512" || format == "md5";
}

bool is_of_nothing(std::string_view format, std::string_view digest) {
    return is_checked(format) && same_digest(digest, hex_digest(format, ""));
}

bool same_digest(std::string_view a, std::string_view b) {
    return !a.empty() && base::ascii_lower(a) == base::ascii_lower(b);
}

namespace {

// First makes every line end a plain "\n" by dropping the "\r" before it, then writes `end` there.
// With "\r\n", "a\r\nb\nc" becomes "a\r\nb\r\nc"; a "\r" that stands alone stays.
std::string with_line_ends(std::string_view text, std::string_view end) {
    std::string out;
    out.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text.substr(i, 2) == "\r\n") continue;
        if (text[i] == '\n') out += end;
        else out += text[i];
    }
    return out;
}

}  // namespace

std::optional<std::string> as_written(std::string_view text, std::string_view format, std::string_view digest) {
    // A NUL byte marks the content as binary.
    if (!is_checked(format) || text.find('\0') != text.npos) return std::nullopt;
    for (const char* end : {"\r\n", "\n"})
        if (std::string own = with_line_ends(text, end); same_digest(digest, hex_digest(format, own))) return own;
    return std::nullopt;
}

bool has_exact_digest(const std::filesystem::path& file, const std::string& digest, const std::string& format,
                      const std::stop_token& stop) try {
    return !digest.empty() && is_checked(format) &&
           same_digest(digest, base::file_digest(digest_kind(format), file, stop));
} catch (const base::FileError&) { return false; }

bool has_digest(const std::filesystem::path& file, const std::string& digest, const std::string& format,
                const std::stop_token& stop) try {
    // The exact digest goes first and has no limit on size. Only when it fails is the file read
    // whole into memory, and then only up to 4 MiB.
    if (has_exact_digest(file, digest, format, stop)) return true;
    return !digest.empty() && base::OpenFile(file).size() <= longest_text &&
           as_written(base::read_file(file), format, digest);
} catch (const base::FileError&) { return false; }

bool is_strong(std::string_view format) { return is_checked(format) && format != "md5"; }

std::string strong_digest(const std::filesystem::path& file) {
    return base::file_digest(base::DigestKind::sha256, file);
}

bool has_strong_digest(const std::filesystem::path& file, const std::string& digest) {
    // Lengths in hex digits: 20 bytes of SHA-1 make 40, 64 bytes of SHA-512 make 128. Any other
    // length is tried as SHA-256, so the 32 digits of an MD5 never match.
    constexpr std::size_t sha1 = 40, sha512 = 128;
    return has_digest(file, digest, digest.size() == sha1 ? "sha1" : digest.size() == sha512 ? "sha512" : "sha256");
}

}  // namespace packwiz
