// Listing many instances, and reading a large document beside the JSON library's own parser.
#include "Vornick-core/instance_manager.h"
#include "base/file.h"
#include "benchmarks/beside.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <cstdio>
#include <limits>

namespace {

using namespace Vornick_core;

// As an asset index lists its files.
struct Asset {
    std::string hash;
    std::uint64_t size = 0;

    // One table for both directions: read_document writes its text with it and reads the text back
    // into records. It is static so that it outlasts the call.
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Asset::hash>("hash"),
            json::required<&Asset::size>("size"),
        };
        return {"Asset", fields};
    }
};
using Assets = std::map<std::string, Asset>;

// Creates the instances through the manager in a folder of its own, then lists them ten times with
// that same manager and prints the fastest run.
void list_instances() {
    constexpr int count = 500;
    const base::PrivateFolder folder(fs::temp_directory_path());
    InstanceManager instances{Paths(folder.path())};
    std::uint64_t bytes = 0;
    for (int i = 0; i < count; ++i) {
        Instance instance;
        instance.id = "pack-" + std::to_string(i);
        // 7919 has no factor in common with 500, so every number comes up once but out of order:
        // 0, 419, 338 and so on. Names thus sort differently from ids.
        instance.name = "Pack " + std::to_string(i * 7919 % count);
        instance.pack = ModrinthPack{"AABBCCDD", "IIJJKKLL"};
        instance.notes = std::string(200, 'n');
        instance.optional_mods = std::vector<std::string>(20, "mods/an-optional-mod.pw.toml");
        instance.share = PackShare{.repo_owner = "owner", .repo_name = instance.id};
        // Adds up the text of what create returned, not the sizes of files on disk.
        bytes += json::to_text(instances.create(instance), true).size();
    }
    double best = std::numeric_limits<double>::max();
    for (int run = 0; run < 10; ++run)
        best = std::min(best, milliseconds([&] {
                            // Guards the measurement: a list that skipped instances would be quick
                            // but wrong.
                            if (instances.list().instances.size() != count) std::abort();
                        }));
    std::printf("list-instances %.1f ms (%d instances, %.1f MB; to stay under 50 ms)\n", best, count, bytes / 1e6);
}

// Turns 5000 entries into text once and then reads that same text in three ways, keeping the
// fastest of 50 runs for each.
void read_document() {
    constexpr int count = 5000;
    Assets assets;
    // The entries differ in their keys alone. These are distinct multiples of 7919, so the map
    // really holds 5000, which the checks below rely on.
    for (int i = 0; i < count; ++i)
        assets["minecraft/sounds/mob/" + std::to_string(i * 7919) + ".ogg"] = {
            "8e1f9c0000000000000000000000000000000000", 1234};
    const std::string text = json::to_text(assets);

    double ours = std::numeric_limits<double>::max(), parser = ours, ordered = ours;
    for (int run = 0; run < 50; ++run) {  // in turn, so that a busy moment meets all
        // The result is a temporary, so the time includes destroying it, here and for both
        // parsers.
        ours = std::min(ours, milliseconds([&] {
                            if (json::from_text<Assets>(text).size() != count) std::abort();
                        }));
        // Builds a generic tree without checking fields or filling records, so it does less than
        // the line above it measures.
        parser = std::min(parser, milliseconds([&] {
                              if (nlohmann::json::parse(text).size() != count) std::abort();
                          }));
        // Keeps the keys in the order of the text instead of sorting them.
        ordered = std::min(ordered, milliseconds([&] {
                               if (nlohmann::ordered_json::parse(text).size() != count) std::abort();
                           }));
    }
    std::printf(
        "read-document %.2f ms (%d entries into records; nlohmann::json::parse alone %.2f ms, "
        "ordered_json::parse %.2f ms)\n",
        ours, count, parser, ordered);
}

}  // namespace

int main() {
    list_instances();
    read_document();
}
