// A content list of 300 mods from Modrinth and 300 from CurseForge gets its names, icons and versions, as the page asks
// for them, from services that take 100 ms to answer and have their limits.
#include "Vornick-core/online/content_info.h"
#include "base/file.h"
#include "base/services.h"
#include "base/threads.h"
#include "testing/content_services.h"

#include <atomic>
#include <chrono>
#include <cstdio>

int main() {
    constexpr int mods = 600;
    testing::StandIn server;
    testing::ContentServices content(server);
    base::use_services(server.services());
    content.set_latency(std::chrono::milliseconds(100));
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const Vornick_core::Launcher launcher(folder.path());

    std::vector<testing::PublishedFile> files;
    std::string list;
    for (int i = 0; i < mods; ++i) {
        const bool modrinth = i % 2 == 0;
        // The reference is good for this round only: the next emplace_back may move the whole
        // vector.
        const testing::PublishedFile& file =
            files.emplace_back(content
                                   .publish(modrinth ? "modrinth" : "curseforge",
                                            {.title = "Mod " + std::to_string(i), .files = {{.name = "mod.jar"}}})
                                   .files[0]);
        // Modrinth's ids are written as JSON strings and CurseForge's as bare numbers, hence the
        // quotes in one branch only.
        list += std::string(i ? ",{" : "{") +
                (modrinth ? R"("modrinth_id":")" + file.project_id + R"(","modrinth_version":")" + file.version_id + '"'
                          : R"("curseforge_id":)" + file.project_id + R"(,"curseforge_file":)" + file.version_id) +
                "}";
    }
    base::create_folders(launcher.paths.instance_dir("a"));
    base::replace_file(launcher.paths.modpack_manifest("a"), R"({"mods":[)" + list + "]}");

    for (const char* memory : {"empty", "full"}) {
        // Keeps the publishing, and later the first pass, out of the number of requests printed
        // below.
        server.forget_requests();
        const auto start = std::chrono::steady_clock::now();
        std::atomic<int> complete = 0;
        Vornick_core::ContentInfo info(launcher);
        {
            // Each index goes to one thread, since next++ is atomic. Declared before the threads,
            // it outlives them: the jthreads join at the end of this block, which also makes the
            // clock below stop after the last answer.
            std::atomic<std::size_t> next = 0;
            std::vector<std::jthread> page;
            for (int i = 0; i < 8; ++i)
                page.emplace_back([&] {
                    for (std::size_t at; (at = next++) < files.size();) {
                        const testing::PublishedFile& file = files[at];
                        const auto got = info.mod_info("a", file.provider, file.project_id, file.version_id);
                        // Adds 1 only if all three are there, so a partial answer does not count
                        // as complete.
                        complete += got.title && got.icon_url && got.version;
                    }
                });
        }
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        std::printf("providers-%s %.2f s (%d of %d mods with name, icon and version, %zu requests of 100 ms%s)\n",
                    memory, seconds, complete.load(), mods, server.requests().size(),
                    *memory == 'e' ? "; to stay under 5 s" : "; to be none");
    }
}
