/*
 * Checks how flavours are resolved, tested and written, mostly by comparing whole JSON or TOML
 * texts, so order and null values count as well. Two small builders make metafiles by parsing
 * TOML, which sends their defaults through the real reader.
 */
#include "packwiz/unsup/flavors.h"

#include "packwiz/error.h"

#include <doctest/doctest.h>

using namespace packwiz;
using namespace packwiz::unsup;
using Ids = std::vector<std::string>;

namespace {

// The extra keys go before [download], since in TOML whatever follows that header would belong to
// its table.
MetafileRef file(const std::string& path, const std::string& more = "") {
    return {path, model::read_metafile("name = 'Name'\nfilename = 'a.jar'\n" + more + "\n[download]", path)};
}
// The description is blank on purpose: it must come out as null and not as a space.
MetafileRef optional_file(const std::string& path, bool chosen, const std::string& side = "both") {
    return file(path, "side = '" + side + "'\noption = {optional = true, default = " + (chosen ? "true" : "false") +
                          ", description = ' '}");
}

std::string to_json(const Resolution& resolution) { return json::to_text(resolution.groups); }

}  // namespace

TEST_CASE("declared groups are offered by id, without those of the server") {
    const Resolution resolution = resolve(read_unsup_toml(R"(
unknown = 1
[flavor_groups.shaders]
description = " "
side = "Client"
choices = [{id = "no"}, {id = "yes", name = "Yes", description = " pretty ", default = true}]
[flavor_groups.map]
name = ""
side = "client"
choices = ["big", "small"]
[flavor_groups.backup]
side = "server"
)"),
                                          {});
    // "map" comes before "shaders" though it was declared later. "Client" is no known side and
    // becomes "both"; the empty name stays, while the missing one becomes the id. The default of
    // "yes" does not reach the result.
    CHECK(to_json(resolution) == R"([{"id":"map","name":"","description":null,"side":"client","choices":[)"
                                 R"({"id":"big","name":"big","description":null,"default":false},)"
                                 R"({"id":"small","name":"small","description":null,"default":false}]},)"
                                 R"({"id":"shaders","name":"shaders","description":null,"side":"both","choices":[)"
                                 R"({"id":"no","name":"no","description":null,"default":false},)"
                                 R"({"id":"yes","name":"Yes","description":" pretty ","default":false}]}])");
}

TEST_CASE("an optional metafile that no flavour names can be switched on and off") {
    // "listed" has an empty list, which is enough to keep it from getting a group, while "other"
    // has no list and gets one. The two metafiles called x differ in folder and default.
    const Resolution resolution = resolve(
        read_unsup_toml("[metafile]\nlisted = {flavors = []}\n\"/mods/long.pw.toml\" = {flavors = 'a'}\nother = {}"),
        {optional_file("mods/x.pw.toml", true), optional_file("resourcepacks/x.pw.toml", false),
         optional_file("mods/listed.pw.toml", true), optional_file("mods/long.pw.toml", true),
         optional_file("mods/server.pw.toml", true, "server"), file("mods/always.pw.toml"),
         optional_file("mods/other.pw.toml", false, "client")});
    // There is one group for both x files, with the default of the first, true. For "other" the
    // default is false, so its "Off" is the chosen one.
    CHECK(to_json(resolution) == R"([{"id":"x","name":"Name","description":null,"side":"both","choices":[)"
                                 R"({"id":"x_on","name":"On","description":null,"default":true},)"
                                 R"({"id":"x_off","name":"Off","description":null,"default":false}]},)"
                                 R"({"id":"other","name":"Name","description":null,"side":"client","choices":[)"
                                 R"({"id":"other_on","name":"On","description":null,"default":false},)"
                                 R"({"id":"other_off","name":"Off","description":null,"default":true}]}])");
    CHECK(resolution.flavors_of("mods/x.pw.toml") == Ids{"x_on"});
    // Shares the short key "x", so the switch of mods/x decides here too.
    CHECK(resolution.flavors_of("resourcepacks/x.pw.toml") == Ids{"x_on"});
    CHECK(resolution.flavors_of("mods/long.pw.toml") == Ids{"a"});
    // These are empty for four reasons: an empty list, the server's side, a metafile that is not
    // optional, and a path that was not given at all.
    for (const char* path : {"mods/listed.pw.toml", "mods/server.pw.toml", "mods/always.pw.toml", "unknown"})
        CHECK(resolution.flavors_of(path).empty());
}

TEST_CASE("a metafile is kept when one of its flavours is chosen, or when it has none") {
    const Resolution resolution =
        resolve(read_unsup_toml("[metafile]\n\"/mods/x.pw.toml\" = {flavors = ['a', 'b']}\nx = {flavors = 'c'}"),
                {file("mods/x.pw.toml")});
    // A reference into the resolution, which has to live as long as it is used.
    const Ids& flavors = resolution.flavors_of("mods/x.pw.toml");
    // The ids under the long name come before the one under the short name.
    CHECK(flavors == Ids{"a", "b", "c"});
    CHECK(keep_metafile(flavors, {"c", "z"}));
    CHECK(!keep_metafile(flavors, {"A"}));
    CHECK(!keep_metafile(flavors, {}));
    // Without flavours a metafile is installed whatever is chosen, even when nothing is.
    CHECK(keep_metafile({}, {}));
}

TEST_CASE("a bad unsup.toml is refused") {
    // The same message ends all the cases about choices: a bare string, strings mixed with tables,
    // a table without an id, and a list within the list.
    const std::string choices = "choices: data did not match any variant of untagged enum Choices";
    struct {
        const char* text;
        std::string error;
    } const cases[] = {
        {"flavor_groups = []", "flavor_groups: invalid type: sequence, expected a map"},
        {"flavor_groups = {g = 'x'}", "flavor_groups.g: invalid type: string \"x\", expected struct RawFlavorGroup"},
        {"flavor_groups = {g = {side = 1}}", "flavor_groups.g.side: invalid type: integer `1`, expected a string"},
        {"flavor_groups = {g = {choices = 'x'}}", "flavor_groups.g." + choices},
        {"flavor_groups = {g = {choices = ['x', {id = 'y'}]}}", "flavor_groups.g." + choices},
        {"flavor_groups = {g = {choices = [{name = 'x'}]}}", "flavor_groups.g." + choices},
        {"flavor_groups = {g = {choices = [['a', 'b', 'c', 'd']]}}", "flavor_groups.g." + choices},
        {"metafile = {m = {flavors = 1}}",
         "metafile.m.flavors: data did not match any variant of untagged enum StringOrVec"},
        {"features = {metafiles_zip = 'true'}",
         "features.metafiles_zip: invalid type: string \"true\", expected a boolean"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        try {
            read_unsup_toml(c.text);
            // Ends the test case at once, as its exception is no TomlError and the handler below
            // does not catch it.
            FAIL("was read");
        } catch (const TomlError& error) {
            // Only the beginning is compared, so the message may go on after it.
            CHECK(std::string(error.what()).starts_with("failed to parse unsup.toml: " + c.error));
        }
    }
}

// The short name "same" fits every path here, so the list is copied once for each metafile. The
// characters alone are 100'000 for one and 100'000'000 for a thousand, far over the limit of
// 16'777'216.
TEST_CASE("a long list of flavours cannot be meant for thousands of metafiles") {
    UnsupToml document;
    document.metafile["same"].flavors = Flavors{Ids(1000, std::string(100, 'x'))};
    std::vector<MetafileRef> files;
    for (int i = 0; i < 1000; ++i) files.push_back(file("mods/" + std::to_string(i) + "/same.pw.toml"));
    CHECK_THROWS_WITH_AS(resolve(document, files), "failed to parse unsup.toml: too many flavors", TomlError);
    // With 100 metafiles it fits: where a string object takes 32 bytes, they come to 100 * 1000 *
    // 132 = 13'200'000. The second argument is needed only because a MetafileRef has no default
    // constructor; shrinking adds none.
    files.resize(100, files[0]);
    // The last one that is left still gets the whole list, not a shortened one.
    CHECK(resolve(document, files).flavors_of("mods/99/same.pw.toml").size() == 1000);
}

TEST_CASE("an author's groups are written in order and cleaned, and read back") {
    // Holds what the writer must clean: spaces around texts, blank names, a side that is not
    // known, and two groups with one id.
    const std::vector<FlavorGroup> groups = {
        {"zeta", " Z ", " about ", " server ", {{"a", " ", " ", true}, {"b", "B", "bees"}}},
        {"alpha", "old", {}, "client", {{"x", "x"}}},
        {"alpha", " ", " ", "Client", {}},
    };
    const std::string text =
        render_unsup_toml(groups, {{"/mods/b.pw.toml", {"a", "a"}}, {"/mods/a.pw.toml", {"b"}}, {"/mods/c", {}}});
    // The second "alpha" has replaced the first, its blank name became the id, and groups come
    // sorted by id. "/mods/c" is gone since its list was empty, the doubled "a" stays, and the
    // chosen mark of choice "a" is not written.
    CHECK(text == R"([flavor_groups.alpha]
name = "alpha"
side = "both"
choices = []

[flavor_groups.zeta]
name = " Z "
description = "about"
side = "server"

[[flavor_groups.zeta.choices]]
id = "a"
name = "a"

[[flavor_groups.zeta.choices]]
id = "b"
name = "B"
description = "bees"

[metafile."/mods/a.pw.toml"]
flavors = ["b"]

[metafile."/mods/b.pw.toml"]
flavors = ["a", "a"]
)");
    const UnsupToml read = read_unsup_toml(text);
    // Resolving drops "zeta" as a group of the server, so only the text before it can come back.
    // The cut takes the empty line between the groups with it.
    CHECK(render_unsup_toml(resolve(read, {}).groups, {}) == text.substr(0, text.find("\n[flavor_groups.zeta]")));
    // Looked up in the document itself, because the resolution no longer has this group.
    CHECK(read.flavor_groups.at("zeta").choices.list.at(1).description == "bees");
    CHECK(render_unsup_toml({}, {}) == "");
}
