// What the installation layers do with files and documents.
#pragma once

#include "base/file.h"
#include "base/json.h"
#include "tillvane/download/download.h"
#include "tillvane/error.h"
#include "tillvane/schema.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>

namespace tillvane {

// Whether the file is there and has the given length and SHA-1, as far as they are known.
// Without a length an empty file does not count: it is what a power cut leaves behind.
bool file_matches(const std::filesystem::path&, std::optional<std::uint32_t> size,
                  const std::optional<std::string>& sha1);

// Replaces `to`, and creates its folder first.
void place_copy(const std::filesystem::path& from, const std::filesystem::path& to);

void push(download::Batch&, const Download&, const std::filesystem::path& file);

// Downloads the whole batch or throws DownloadFailed, or FileFailed.
void download_all(const download::Batch&, const download::OnProgress&, std::stop_token);

// The cache's file for an address, brought up to date. Throws DownloadFailed.
std::filesystem::path download_cached(std::string url, std::stop_token);

// Throws DamagedDocument, which names the failing field.
template <class Record>
Record read_document(const std::filesystem::path& file) try {
    return json::from_text<Record>(base::read_file(file));
} catch (const json::Error& error) { throw DamagedDocument(error.with_path(), file); }

// The document at an address, through the cache. Throws DownloadFailed and Internal.
template <class Record>
Record download_document(const std::string& url, std::stop_token stop) {
    const std::filesystem::path file = download_cached(url, std::move(stop));
    try {
        return json::from_text<Record>(base::read_file(file));
    } catch (const json::Error& error) {
        std::error_code ignored;
        std::filesystem::remove(file, ignored);  // the login page of a public network, perhaps
        throw Internal(error.with_path(), url);
    }
}

}  // namespace tillvane
