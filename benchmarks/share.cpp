// Publishing an instance with 300 mods and 50 MB of settings, and then an update of one mod, beside Git itself, which
// adds, commits and pushes the same files to the same server. And looking whether anything is left to publish.
#include "Vornick-core/sharing/share_state.h"
#include "Vornick-core/sharing/sharing_fixture.h"
#include "benchmarks/beside.h"

#include <cstdio>
#include <random>

using namespace Vornick_core;

namespace {

// An instance is published through the Sharing fixture, and the files that this produced are
// copied into a Git clone, so that both sides send the same content. That is timed once for
// everything and three times for one added mod. At the end 100 more mods are installed but not
// published, and the check for unpublished changes is timed, first once and then five times more.
constexpr int mods = 300, settings = 500;

// Half of it compresses well, as settings do.
std::string settings_text(int number) {
    // Seeded with the file's number: every run gets the same text, and every file another one. At
    // 100 kB each, 500 files make the 50 MB.
    std::mt19937 random(static_cast<unsigned>(number));
    std::string text;
    while (text.size() < 100'000) text += "option_" + std::to_string(random()) + " = " + std::string(20, 'x') + "\n";
    return text;
}

void write_tree(const fs::path& folder, const std::map<std::string, std::string>& files) {
    for (const auto& [path, bytes] : files) write(folder / path, bytes);
}

}  // namespace

int main() {
    Sharing all;
    for (int i = 0; i < mods; ++i)
        all.install_mod(i % 2 ? "modrinth" : "curseforge", "mod-" + std::to_string(i) + ".jar");
    for (int i = 0; i < settings; ++i) all.write("a", "scripts/" + std::to_string(i) + ".zs", settings_text(i));

    all.hosts.create("github", "plain");
    const fs::path work = all.folder.path() / "work";
    // Given to each push on the command line instead of being stored in the clone's config. The
    // space at the end separates it from the push command.
    const std::string login = "-c http.extraHeader='Authorization: Basic " +
                              base::base64(std::string("x-access-token:") + testing::GitHosts::token) + "' ";
    // A commit needs a name and an address. Git sends a push larger than http.postBuffer in
    // chunks; with this limit it goes as one body.
    run("git clone -q '" + all.server.url("/github-web/someone/plain.git") +
            "' . && git config user.name a && "
            "git config user.email a && git config http.postBuffer 1000000000",
        work);
    const auto push = [&] { run("git add -A && git commit -qm pack && git " + login + "push -q", work); };

    double ours = not_measured, git = not_measured;
    has_unpublished_changes(all.launcher, "a");
    time(ours, [&] { all.publish(); });
    // Has to follow the publishing, whose result it copies, and stays outside both measurements.
    write_tree(work, all.published());
    time(git, push);
    std::printf(
        "share-first %.2f s (publishing %d mods and 50 MB of settings; git add, commit and push %.2f s, ratio %.2f)\n",
        ours, mods, git, ours / git);

    // Forgets the first publishing, which must not count as an update.
    ours = git = not_measured;
    for (int i = 0; i < 3; ++i) {
        // A new name each round, since git commit fails when nothing has changed.
        all.install_mod("modrinth", "new-" + std::to_string(i) + ".jar");
        time(ours, [&] { all.publish(); });
        write_tree(work, all.published());
        time(git, push);
    }
    std::printf("share-update %.2f s (one more mod; git %.2f s, ratio %.2f)\n", ours, git, ours / git);

    // With the 300 from the start and 3 from the updates this makes 403, printed as 400.
    for (int i = 0; i < 100; ++i) all.install_mod("modrinth", "more-" + std::to_string(i) + ".jar");
    double first = not_measured, again = not_measured;
    time(first, [&] { has_unpublished_changes(all.launcher, "a"); });
    // The requests printed are those of the five repeated looks together, without the first.
    all.server.forget_requests();
    for (int i = 0; i < 5; ++i) time(again, [&] { has_unpublished_changes(all.launcher, "a"); });
    std::printf(
        "share-pending %.0f ms (400 mods, the second look; the first %.0f ms; to stay under 300 ms), %zu requests\n",
        again * 1000, first * 1000, all.server.requests().size());
}
