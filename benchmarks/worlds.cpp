// Listing many worlds, and backing up a large one beside `zip -r`: bench_worlds [MEGABYTES]
#include "Vornick-core/worlds/worlds.h"
#include "Vornick-core/worlds/backups.h"
#include "base/digest.h"
#include "base/file.h"
#include "benchmarks/beside.h"

#include <cstdio>
#include <cstdlib>

#include <sys/resource.h>

namespace {

using namespace Vornick_core;

// Times the backup of one large generated world against zip, then the listing of 50 small ones.
// The backup has to run first: the memory reported is the growth of the process's peak, which
// never falls, so an earlier peak from other work could hide it. The first argument sets the size
// of the large world in megabytes, 300 without one.
double peak_mb() {
    rusage usage = {};
    ::getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes.
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

void list_many() {
    constexpr int worlds = 50, files = 2000;
    const base::PrivateFolder folder(fs::temp_directory_path());
    for (int world = 0; world < worlds; ++world) {
        const fs::path path = folder.path() / std::to_string(world);
        write(path / "level.dat", "");
        // Spreads the files over 20 subfolders with 100 in each.
        for (int i = 0; i < files; ++i) write(path / std::to_string(i % 20) / std::to_string(i), "x");
    }
    double took = not_measured;
    time(took, [&] {
        if (saves::list_worlds(folder.path()).size() != worlds) std::abort();
    });
    std::printf("list-worlds %.0f ms (%d worlds, %d files)\n", took * 1000, worlds, worlds * files);
}

// A region as the game writes it: chunks that are compressed already, each filled up to whole sectors.
void write_region(const fs::path& file, std::uint64_t size) {
    // Random bytes do not compress, like chunks that are compressed already. Made once and shared
    // by all regions, since 1 MB is enough to cut pieces from.
    static const std::string packed = base::random_bytes(1 << 20);
    constexpr std::size_t sector = 4096;
    base::create_folders(file.parent_path());
    base::PendingFile region(file);
    for (std::size_t written = 0, chunk = 0; written < size; ++chunk) {
        // Between 2000 and 13,999 bytes, rounded up to whole sectors: chunk 1 has 9919 bytes and
        // fills three sectors, 12,288 bytes, of which the last 2369 are zeros.
        const std::size_t bytes = 2000 + chunk * 7919 % 12'000, filled = (bytes + sector - 1) / sector * sector;
        // The remainder keeps the start low enough for the piece to end within packed, while the
        // large step makes neighbouring chunks differ.
        region.write(std::string_view(packed).substr(chunk * 104'729 % (packed.size() - bytes), bytes));
        region.write(std::string(filled - bytes, '\0'));
        written += filled;
    }
    region.commit(base::Flush::no);
}

void back_up(std::uint64_t megabytes) {
    constexpr std::uint64_t region_mb = 8;
    const base::PrivateFolder folder(fast_folder());
    const Paths paths(folder.path());
    const fs::path saves = paths.instance_saves_dir("i"), world = saves / "large";
    write(world / "level.dat", "");
    // Whole regions only: 300 gives 37 of them, 296 MB, and the small files below add another 4
    // MB.
    for (std::uint64_t i = 0; i < megabytes / region_mb; ++i)
        write_region(world / "region" / ("r.0." + std::to_string(i) + ".mca"), region_mb << 20);
    for (int i = 0; i < 200; ++i) write(world / "stats" / std::to_string(i), std::string(20'000, '{'));

    const fs::path zip = folder.path() / "beside.zip";
    // Taken after the world is written, so that making it does not count as memory of the backup.
    const double before = peak_mb();
    double ours = not_measured, theirs = not_measured;
    std::uintmax_t size = 0;
    for (int round = 0; round < 3; ++round) {
        fs::path made;
        time(ours, [&] { made = paths.instance_game_dir("i") / "backups" / saves::backup_world(paths, "i", "large"); });
        size = fs::file_size(made);
        fs::remove(made);
        // zip would update an archive that exists instead of writing a new one. In the first round
        // there is none, which remove accepts; the last one stays, since its size is needed below.
        fs::remove(zip);
        time(theirs, [&] { run("zip -qr " + zip.string() + " large", saves); });
    }
    // The memory is this process's own; what zip uses as a child is not in it.
    std::printf(
        "back-up-world %.0f MB/s, zip -r %.0f MB/s: %.1f times as fast; %.2f times its size, %.0f MB more memory\n",
        static_cast<double>(megabytes) / ours, static_cast<double>(megabytes) / theirs, theirs / ours,
        static_cast<double>(size) / static_cast<double>(fs::file_size(zip)), peak_mb() - before);
}

}  // namespace

int main(int argc, char** argv) {
    back_up(argc > 1 ? std::strtoull(argv[1], nullptr, 10) : 300);
    list_many();
}
