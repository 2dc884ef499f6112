/*
 * Checks both walks of the game folder against real files in a temporary folder. Game fills the
 * folder, each file with the four bytes of "text", and describe turns a tree into lines that can
 * be compared at once, with sizes and order.
 */
#include "Vornick-core/export/file_tree.h"

#include "base/file.h"

#include <doctest/doctest.h>

#include <sys/stat.h>

using namespace Vornick_core;

namespace {

namespace fs = std::filesystem;

struct Game {
    const base::PrivateFolder folder{fs::temp_directory_path()};

    // A name that ends with "/" makes just the folder, since its parent path is the folder itself.
    explicit Game(const std::vector<std::string>& files) {
        for (const std::string& file : files) {
            const fs::path path = folder.path() / file;
            base::create_folders(path.parent_path());
            if (!file.ends_with('/')) base::replace_file(path, "text");
        }
    }
};

// "mods/ 8*" is a folder of 8 bytes that belongs to most packs.
void describe(const std::vector<ExportNode>& nodes, std::string& out) {
    for (const ExportNode& node : nodes) {
        out += node.rel_path + (node.is_dir ? "/ " : " ") + std::to_string(node.size);
        out += node.default_selected ? "*\n" : "\n";
        describe(node.children, out);
    }
}

}  // namespace

TEST_CASE("the tree has the files that can travel, by name") {
    const Game game({"mods/a.jar", "mods/b.jar", "mods/deep/er/c", "resourcepacks/", "shaderpacks/Desktop.INI",
                     "shaderpacks/.x", "Mods/a", "config/THUMBS.db", "config/thumbs.db.bak", "config/a.disabled",
                     ".git/a", "b.txt", "A.txt", "bad\xff", "empty/"});
    // Neither may show up in the tree: the link would lead out of the game folder, and the pipe is
    // no regular file.
    fs::create_directory_symlink("..", game.folder.path() / "loop");
    ::mkfifo((game.folder.path() / "pipe").c_str(), 0600);
    std::string tree;
    // "mods" is a folder, so naming it leaves nothing out. Its 8 bytes are those of "b.jar" and
    // "deep/er/c", 4 each.
    describe(file_tree(game.folder.path(), {"mods/a.jar", "mods"}), tree);
    CHECK(tree ==
          "A.txt 4\nMods/ 4\nMods/a 4\nb.txt 4\nbad\uFFFD 4\nconfig/ 4\nconfig/thumbs.db.bak 4\nempty/ 0\n"
          "mods/ 8*\nmods/b.jar 4*\nmods/deep/ 4*\nmods/deep/er/ 4*\nmods/deep/er/c 4*\n");
    CHECK(file_tree(game.folder.path() / "gone", {}).empty());
}

TEST_CASE("a chosen folder stands for the files below it") {
    const Game game({"config/a", "config/b/c", "config.txt", "mods/a.jar", "mods/own.jar"});
    // The found paths come in the order of the tree, each once, even when a folder and a file in
    // it are both chosen. In the last case "mods/a.jar" is left out, and the slash after "own.jar"
    // keeps it from matching a file.
    const struct {
        std::vector<std::string> chosen;
        std::string found;
    } cases[] = {
        {{}, ""},
        {{""}, ""},
        {{"config"}, "config/a config/b/c "},
        {{"config/", "config/a"}, "config/a config/b/c "},
        {{"config/b/c", "config.txt", "gone"}, "config/b/c config.txt "},
        {{"mods"}, "mods/own.jar "},
        {{"mods/a.jar", "mods/own.jar/"}, ""},
    };
    for (const auto& [chosen, expected] : cases) {
        std::string found;
        for (const FoundFile& file : chosen_files(game.folder.path(), {"mods/a.jar"}, chosen)) found += file.path + ' ';
        CHECK(found == expected);
    }
}
