// Digests as packs name them.
#pragma once

#include "base/digest.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace packwiz {

// "md5", "sha1", "sha512"; every other name stands for SHA-256.
base::DigestKind digest_kind(std::string_view format);
std::string hex_digest(std::string_view format, std::string_view bytes);

// Whether files are checked against digests of this format: "md5", "sha1", "sha256" and "sha512". Others are only
// compared with each other.
bool is_checked(std::string_view format);

bool is_of_nothing(std::string_view format, std::string_view digest);  // that of an empty file

bool same_digest(std::string_view, std::string_view);  // in either case; an empty one equals none

inline constexpr std::uint64_t longest_text = 4 << 20;  // what is longer is no text that people write

// Git changes the line ends of texts on their way between an author and a host: the text with those that give it this
// digest. Nothing when none do, and for binary files.
std::optional<std::string> as_written(std::string_view text, std::string_view format, std::string_view digest);

// Whether the file has this digest, the second also with other line ends. False also when nobody can tell. Both throw
// base::Cancelled.
bool has_exact_digest(const std::filesystem::path&, const std::string& digest, const std::string& format,
                      const std::stop_token& = {});
bool has_digest(const std::filesystem::path&, const std::string& digest, const std::string& format,
                const std::stop_token& = {});

// Digests that tell files apart for good, whoever made them, and name their kind by their length alone.
bool is_strong(std::string_view format);
std::string strong_digest(const std::filesystem::path&);  // throws base::FileError
bool has_strong_digest(const std::filesystem::path&, const std::string& digest);

}  // namespace packwiz
