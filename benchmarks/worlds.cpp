// Listing many worlds, and backing up a large one: bench_worlds [MEGABYTES]
#include "Vornick-core/worlds/worlds.h"
#include "Vornick-core/worlds/backups.h"
#include "base/digest.h"
#include "base/file.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>

#include <sys/resource.h>

namespace {

using namespace Vornick_core;

template <class Work>
double seconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double peak_mb() {
    rusage usage = {};
    ::getrusage(RUSAGE_SELF, &usage);
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

void write(const fs::path& file, std::string_view bytes) {
    base::create_folders(file.parent_path());
    base::PendingFile pending(file);
    pending.write(bytes);
    pending.commit(base::Flush::no);
}

void list_many() {
    constexpr int worlds = 50, files = 2000;
    const base::PrivateFolder folder(fs::temp_directory_path());
    for (int world = 0; world < worlds; ++world) {
        const fs::path path = folder.path() / std::to_string(world);
        write(path / "level.dat", "");
        for (int i = 0; i < files; ++i) write(path / std::to_string(i % 20) / std::to_string(i), "x");
    }
    const double took = seconds([&] {
        if (saves::list_worlds(folder.path()).size() != worlds) std::abort();
    });
    std::printf("list-worlds %.0f ms (%d worlds, %d files)\n", took * 1000, worlds, worlds * files);
}

// One file holds nearly all of it, as packed as the game's own: such bytes do not get smaller.
void back_up(std::uint64_t megabytes) {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path());
    const fs::path world = paths.instance_saves_dir("i") / "large";
    write(world / "level.dat", "");
    {
        const std::string packed = base::random_bytes(1 << 20);
        base::PendingFile region(world / "region.mca");
        for (std::uint64_t i = 0; i < megabytes; ++i) region.write(packed);
        region.commit(base::Flush::no);
    }
    const double before = peak_mb();
    const double took = seconds([&] { saves::backup_world(paths, "i", "large"); });
    std::printf(
        "back-up-world %.0f MB/s (%llu MB in one file; %.0f MB more memory at the peak, to stay under 100 MB)\n",
        static_cast<double>(megabytes) / took, static_cast<unsigned long long>(megabytes), peak_mb() - before);
}

}  // namespace

int main(int argc, char** argv) {
    back_up(argc > 1 ? std::strtoull(argv[1], nullptr, 10) : 300);
    list_many();
}
