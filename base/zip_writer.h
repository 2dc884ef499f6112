// Writing zip archives of any size.
#pragma once

#include "base/archive.h"

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>
#include <unordered_set>

namespace base {

// Hands an archive over in pieces, as its files are added: nothing but their names stays in memory. What `sink` throws
// passes through. After a failure other than the one that add_file() names, the archive cannot be completed.
class ZipWriter {
public:
    using Sink = std::function<void(std::string_view bytes)>;

    enum class Packing {
        well,
        fast,
        gaps,  // for content that is compressed already: only runs of zeros get smaller, at the speed of the disk
    };

    explicit ZipWriter(Sink sink, std::time_t time_of_files = std::time(nullptr));
    ZipWriter(const ZipWriter&) = delete;
    ZipWriter& operator=(const ZipWriter&) = delete;
    ~ZipWriter();

    // Names are in UTF-8, with "/"; anything else in one of them is replaced. One that was given before throws
    // ArchiveError.
    void add(const std::string& name, std::string_view bytes);
    // With the file's content, or its beginning where the file grows meanwhile. One that cannot be read throws
    // FileError before anything is written: the next one can follow.
    void add_file(const std::string& name, const std::filesystem::path&, std::stop_token = {}, Packing = Packing::well);
    void finish();

private:
    class Deflater;
    struct Entry;

    Entry begin(const std::string& name, std::uint64_t size, Packing);
    void write(Entry&, std::string_view bytes);
    void end(Entry&);
    void put(std::string_view bytes);

    const Sink sink_;
    const std::unique_ptr<Deflater> deflater_;
    std::string waiting_;  // for the sink
    std::uint64_t size_ = 0, contents_ = 0, entries_ = 0;
    std::string directory_;  // the archive's last part
    std::unordered_set<std::string> names_;
    const std::string time_;
};

// Whether files of this name are compressed already, as jars, images and the game's regions are.
bool is_packed(const std::filesystem::path&);

}  // namespace base
