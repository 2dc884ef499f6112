// Writing zip archives of any size.
#pragma once

#include "base/archive.h"

#include <ctime>
#include <exception>
#include <filesystem>
#include <functional>
#include <stop_token>
#include <string>
#include <string_view>
#include <unordered_set>

struct archive;

namespace base {

// Hands an archive over in pieces, as its files are added: nothing of it stays in memory. What `sink` throws passes
// through. After a failure other than the one that add_file() names, the archive cannot be completed.
class ZipWriter {
public:
    using Sink = std::function<void(std::string_view bytes)>;

    explicit ZipWriter(Sink sink, std::time_t time_of_files = std::time(nullptr));
    ZipWriter(const ZipWriter&) = delete;
    ZipWriter& operator=(const ZipWriter&) = delete;
    ~ZipWriter();

    // Names are in UTF-8, with "/"; anything else in one of them is replaced. One that was given before throws
    // ArchiveError.
    void add(const std::string& name, std::string_view bytes);
    // With the file's content, or its beginning where the file grows meanwhile. A file that cannot be opened throws
    // FileError before anything is written: the next one can follow.
    void add_file(const std::string& name, const std::filesystem::path&, std::stop_token = {});
    void finish();

private:
    void begin(const std::string& name, std::uint64_t size);
    void write(std::string_view bytes);
    void check(int result);
    static ssize_t pass_on(::archive*, void* writer, const void* bytes, std::size_t size);

    Sink sink_;
    std::exception_ptr failure_;  // of the sink
    const std::time_t time_;
    std::unordered_set<std::string> names_;
    ::archive* const archive_;
};

}  // namespace base
