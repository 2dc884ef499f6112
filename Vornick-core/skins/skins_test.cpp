// The skins of a player, against the stand-in for the Minecraft services.
#include "Vornick-core/error.h"
#include "Vornick-core/skins/library.h"
#include "Vornick-core/skins/profile.h"
#include "base/file.h"
#include "base/services.h"
#include "testing/sign_in_services.h"

#include <doctest/doctest.h>

#include <atomic>
#include <csignal>
#include <latch>
#include <thread>

#include <sys/resource.h>

using namespace Vornick_core;
using namespace Vornick_core::skins;

namespace {

const std::string player = "853c80ef-3c37-49fd-aa49-938b674adae6";
const std::string cape = testing::Player().cape;
const std::string profile = "/mc-services/minecraft/profile";
const std::string token_path = "/ms-login/consumers/oauth2/v2.0/token";
const std::string png = "\x89PNG one", other_png = "\x89PNG two";

struct Player {
    base::PrivateFolder folder{fs::temp_directory_path()};
    Launcher launcher{folder.path()};
    testing::StandIn server;

    // Signed in with a token that has expired.
    Player() {
        testing::serve_sign_in(server);
        base::use_services(server.services());
        launcher.accounts.add_microsoft({"stand-in", "refresh-0", "expired", player, "PlayerOne", ""});
    }

    SkinProfile worn() { return launcher.accounts.with_token(player, get_profile); }
    std::string texture() const { return download_texture(server.url("/textures/skin")); }
    SavedSkin save(const std::string& name) { return create_preset(launcher, player, {name, "classic", {}}, png); }
    std::string names() const {
        std::string all;
        for (const SavedSkin& skin : list_skins(launcher, player).skins) all += skin.name + "|";
        return all;
    }
    std::size_t images() const {
        std::size_t count = 0;
        for (const auto& file : fs::directory_iterator(launcher.paths.skins_dir()))
            count += file.path().extension() == ".png";
        return count;
    }
    std::size_t renewals() const { return server.requests(token_path).size(); }
};

template <class Action>
std::string failure(Action action) {
    try {
        action();
        return "none";
    } catch (const CoreError& error) { return error.what(); }
}

}  // namespace

TEST_CASE("a saved skin is worn with its arms and its cape, also when the token expires on the way") {
    Player f;
    const SavedSkin slim = create_preset(f.launcher, player, {"Slim", "slim", cape}, png);
    const SavedSkin wide = create_preset(f.launcher, player, {"Wide", "classic", {}}, other_png);

    apply_saved_skin(f.launcher, player, slim.id);
    CHECK(f.renewals() == 1);
    CHECK(f.texture() == png);
    SkinProfile worn = f.worn();
    CHECK(worn.model == "slim");
    CHECK(worn.capes.at(0).active);
    CHECK(list_skins(f.launcher, player).selected == slim.id);

    // Between the skin and its cape.
    std::atomic<int> hidden = 0;
    f.server.answer(profile + "/capes/active", [&](const testing::Request& request) -> testing::Reply {
        CHECK(request.method == "DELETE");
        return {.status = ++hidden == 1 ? 403 : 200};
    });
    apply_saved_skin(f.launcher, player, wide.id);
    CHECK(hidden == 2);
    CHECK(f.renewals() == 2);
    CHECK(f.texture() == other_png);
    CHECK(f.worn().model == "classic");

    // What is refused changes nothing here.
    f.server.serve(profile + "/skins", {.status = 429});
    CHECK(failure([&] { apply_saved_skin(f.launcher, player, slim.id); }) ==
          "remote request failed: minecraft services -> 429 Too Many Requests");
    CHECK(list_skins(f.launcher, player).selected == wide.id);
    CHECK(f.renewals() == 2);
}

TEST_CASE("a skin of a size that the game does not take says so") {
    using namespace std::string_literals;
    Player f;
    const std::string large = "\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x80\0\0\0\x80"s;
    const SavedSkin skin = create_preset(f.launcher, player, {"Sharp", "classic", {}}, large);
    CHECK(failure([&] { apply_saved_skin(f.launcher, player, skin.id); }) ==
          "Minecraft takes skins of 64 × 64 pixels, and this one has 128 × 128");
}

TEST_CASE("the worn skin is changed once the new look is on; until then what is worn stays") {
    Player f;
    const SavedSkin skin = f.save("Alex");
    apply_saved_skin(f.launcher, player, skin.id);
    CHECK(update_worn_skin(f.launcher, player, skin.id, {"Alex", "slim", {}}, other_png).id == skin.id);
    CHECK(f.texture() == other_png);
    CHECK(f.names() == "Alex|");
    CHECK(f.images() == 1);

    f.server.serve(profile + "/skins", {.status = 503});
    CHECK(failure([&] {
              update_worn_skin(f.launcher, player, skin.id, {"Hero", "slim", {}}, png);
          }).starts_with("modpack error: saved, but not put on: remote request failed: "));
    const AccountSkins now = list_skins(f.launcher, player);
    REQUIRE(f.names() == "Alex 2|Hero|");
    CHECK(now.selected == now.skins[0].id);
    CHECK(base::read_file(now.skins[0].file) == other_png);
    CHECK(base::read_file(now.skins[1].file) == png);
    CHECK(failure([&] { update_worn_skin(f.launcher, player, now.skins[0].id, {"Old", "slim", {}}, {}); }) != "none");
    CHECK(f.names() == "Old|Hero|");
}

TEST_CASE("a skin that was put on elsewhere takes the selection from the saved one") {
    Player f;
    const auto selected = [&] {
        worn_skin(f.launcher, player);
        return list_skins(f.launcher, player).selected;
    };
    const auto put_on_elsewhere = [&](const std::string& image, const std::string& model) {
        f.launcher.accounts.with_token(player, [&](const std::string& token) { upload_skin(token, image, model); });
    };
    seed_current_skin(f.launcher, player);
    CHECK(selected() != std::nullopt);
    const SavedSkin skin = f.save("Alex");
    for (const auto& [image, model] : {std::pair{other_png, "classic"}, {png, "slim"}}) {
        apply_saved_skin(f.launcher, player, skin.id);
        CHECK(selected() == skin.id);
        put_on_elsewhere(image, model);
        CHECK(selected() == std::nullopt);
    }
    delete_skin(f.launcher, player, skin.id);
}

TEST_CASE("a skin stays selected whose address could not be asked for when it was put on") {
    Player f;
    const SavedSkin skin = f.save("Alex");
    f.worn();  // renews the session
    f.server.disturb(profile, {.cut_at = 5});
    apply_saved_skin(f.launcher, player, skin.id);
    f.server.disturb(profile, {});
    for (int look = 0; look < 2; ++look) {
        worn_skin(f.launcher, player);
        CHECK(list_skins(f.launcher, player).selected == skin.id);
    }
    f.launcher.accounts.with_token(player, [](const auto& token) { upload_skin(token, other_png, "classic"); });
    worn_skin(f.launcher, player);
    CHECK(list_skins(f.launcher, player).selected == std::nullopt);
}

TEST_CASE("threads that are refused with the same token renew it once") {
    Player f;
    constexpr int count = 8;
    std::latch all(count);
    std::atomic<int> refused = 0;
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < count; ++i)
            threads.emplace_back([&] {
                f.launcher.accounts.with_token(player, [&, first = true](const std::string& token) mutable {
                    if (std::exchange(first, false)) all.arrive_and_wait();
                    try {
                        const std::string name = get_profile(token).name;
                        CHECK(name == "PlayerOne");
                    } catch (const SessionExpired&) {
                        ++refused;
                        throw;
                    }
                });
            });
    }
    CHECK(refused == count);
    CHECK(f.renewals() == 1);
}

TEST_CASE("why there is no token") {
    Player f;
    const auto ask = [&](const std::string& id) {
        return failure([&] { f.launcher.accounts.with_token(id, get_profile); });
    };
    const std::string offline = *f.launcher.accounts.add_offline("Notch").selected;
    CHECK(ask("nobody") == "authentication failed: account not found");
    CHECK(ask(offline) == "authentication failed: Skins require a Microsoft account");
    CHECK(f.server.requests().empty());

    f.server.serve(profile, {.status = 401});
    CHECK(ask(player) == "authentication failed: session expired, sign in again (OutdatedToken)");
    f.server.serve(token_path, {.status = 500});
    CHECK(ask(player) == "authentication failed: session expired, sign in again (InvalidStatus(500))");
    fs::remove(f.launcher.paths.msa_db_file());
    CHECK(ask(player) == "authentication failed: Sign in again");
}

TEST_CASE("which skin and capes a profile shows") {
    Player f;
    const struct {
        const char* reply;
        const char* shown;
    } cases[] = {
        {"{}", R"({"id":"","name":"","skin_url":null,"model":"classic","capes":[]})"},
        {R"({"id":"i","name":"n","skins":null,"capes":[{"alias":"no id"},{"id":"x","alias":null}]})",
         R"({"id":"i","name":"n","skin_url":null,"model":"classic","capes":[)"
         R"({"id":"x","name":"x","url":"","active":false}]})"},
        {R"({"id":"i","name":"n","more":1,"skins":[{"state":"INACTIVE","url":"http://a/1","variant":"Slim"},
             {"state":"active","url":"http://a/2"}]})",
         R"({"id":"i","name":"n","skin_url":"https://a/1","model":"slim","capes":[]})"},
        {R"({"skins":[{"url":"a"},{"state":"ACTIVE","url":"HTTP://b","variant":"SLIMMER"},{"state":"ACTIVE"}]})",
         R"({"id":"","name":"","skin_url":"HTTP://b","model":"classic","capes":[]})"},
        {R"({"skins":[{"state":"ACTIVE","variant":"SLIM"}],"capes":[{"id":"x","state":"ACTIVE","url":"http://c"},
             {"id":"y","alias":"Y"}]})",
         R"({"id":"","name":"","skin_url":null,"model":"slim","capes":[)"
         R"({"id":"x","name":"x","url":"https://c","active":true},{"id":"y","name":"Y","url":"","active":false}]})"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.reply);
        f.server.serve(profile, {.body = c.reply});
        CHECK(json::to_text(f.worn()) == c.shown);
    }
    f.server.serve(profile, {.body = "<html>"});
    CHECK(failure([&] { f.worn(); }).starts_with("remote request failed: decode profile: "));
    CHECK(failure([&] { download_texture(f.server.url("/none")); }) ==
          "remote request failed: texture -> 404 Not Found");
}

TEST_CASE("the library keeps names apart and images in step with its entries") {
    Player f;
    CHECK(f.names().empty());
    CHECK(!fs::exists(f.launcher.paths.skins_dir()));

    const SavedSkin first = f.save("  ");
    const SavedSkin second = f.save(" skin ");
    CHECK(f.names() == "skin 2|Skin|");
    CHECK(duplicate_skin(f.launcher, player, first.id, "SKIN").name == "SKIN 3");

    SavedSkin changed = update_preset(f.launcher, player, second.id, {"skin 2", "SLIM", cape}, other_png);
    CHECK(changed.name == "skin 2");
    CHECK(changed.model == "classic");
    CHECK(changed.cape_id == cape);
    CHECK(base::read_file(changed.file) == other_png);
    changed = update_preset(f.launcher, player, second.id, {"sKin", "slim", {}}, {});
    CHECK(changed.name == "sKin 2");
    CHECK(!changed.cape_id);
    CHECK(base::read_file(changed.file) == other_png);
    CHECK(f.images() == 3);

    apply_saved_skin(f.launcher, player, first.id);
    CHECK(failure([&] { delete_skin(f.launcher, player, first.id); }) ==
          "modpack error: Can't delete the selected skin — apply another first");
    CHECK(failure([&] { update_preset(f.launcher, player, "gone", {}, png); }) == "modpack error: Skin not found");
    CHECK(failure([&] { duplicate_skin(f.launcher, "nobody", first.id, ""); }) == "modpack error: Skin not found");
    delete_skin(f.launcher, player, second.id);
    delete_skin(f.launcher, player, second.id);
    CHECK(f.names() == "SKIN 3|Skin|");
    CHECK(f.images() == 2);

    fs::remove(first.file);
    CHECK(failure([&] { apply_saved_skin(f.launcher, player, first.id); }) ==
          "i/o error on " + first.file + ": No such file or directory");
}

TEST_CASE("a skin whose record cannot be written stays with its image") {
    Player f;
    const SavedSkin skin = f.save("One");
    f.save(std::string(2000, 'x'));
    rlimit usual;
    REQUIRE(::getrlimit(RLIMIT_FSIZE, &usual) == 0);
    const auto usual_signal = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit small{1000, usual.rlim_max};  // enough for the trash's own notes
    REQUIRE(::setrlimit(RLIMIT_FSIZE, &small) == 0);
    CHECK_THROWS_AS(delete_skin(f.launcher, player, skin.id, base::Removal::to_trash), IoError);
    ::setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, usual_signal);
    CHECK(list_skins(f.launcher, player).skins.size() == 2);
    CHECK(fs::exists(skin.file));
}

TEST_CASE("a library of an older form is taken over, and a damaged one is set aside by the first change") {
    Player f;
    const fs::path file = f.launcher.paths.skins_index();
    const auto skin = [](const std::string& id, const std::string& name) {
        return R"({"id":")" + id + R"(","name":")" + name + R"(","file":"/f","model":"slim"})";
    };
    base::create_folders(file.parent_path());
    base::replace_file(file, R"({"skins":[)" + skin("a", "Cape") + "," + skin("b", "cape") + "," + skin("c", " ") +
                                 R"(],"accounts":{")" + player + R"(":{"selected":"gone"}}})");
    CHECK(f.names() == "Cape|cape 2|Skin|");
    const std::string tidied = base::read_file(file);
    CHECK(tidied.ends_with("\"skins\": []\n}"));
    CHECK(tidied.find("\"selected\": null") != std::string::npos);

    base::replace_file(file, "{\"accounts\":");
    const std::string damaged = "failed to (de)serialize " + file.string() + ": ";
    CHECK(failure([&] { list_skins(f.launcher, player); }).starts_with(damaged));
    CHECK(failure([&] { seed_current_skin(f.launcher, player); }).starts_with(damaged));
    CHECK(base::read_file(file) == "{\"accounts\":");
    f.save("New");
    CHECK(f.names() == "New|");
    CHECK(base::read_file(file.string() + ".damaged") == "{\"accounts\":");
}

TEST_CASE("a copied data folder has skins of its own, and without a trash none goes unasked") {
    const fs::path in_memory = "/dev/shm";  // has no trash
    if (!fs::exists(in_memory)) return;
    Player f;
    const SavedSkin skin = f.save("One");
    const base::PrivateFolder folder(in_memory);
    const auto copy_with = [&](const std::string& written, const std::string& instead) {
        fs::copy(f.folder.path(), folder.path(), fs::copy_options::recursive | fs::copy_options::overwrite_existing);
        const Launcher copy(folder.path());
        std::string record = base::read_file(copy.paths.skins_index());
        base::replace_file(copy.paths.skins_index(), record.replace(record.find(written), written.size(), instead));
    };
    const Launcher copy(folder.path());
    const std::string recorded = "\"" + fs::path(skin.file).filename().string() + "\"";
    for (const std::string& file : {recorded, "\"" + skin.file + "\""}) {  // older records have whole paths
        CAPTURE(file);
        copy_with(recorded, file);
        CHECK(fs::path(list_skins(copy, player).skins.at(0).file).parent_path() == copy.paths.skins_dir());
        update_preset(copy, player, skin.id, {"Two", "classic", {}}, other_png);
        CHECK(base::read_file(list_skins(copy, player).skins.at(0).file) == other_png);
        CHECK(base::read_file(skin.file) == png);
    }

    const std::string image = list_skins(copy, player).skins.at(0).file;
    CHECK_THROWS_AS(delete_skin(copy, player, skin.id, base::Removal::to_trash), base::Error);
    CHECK(list_skins(copy, player).skins.size() == 1);
    CHECK(fs::exists(image));
    delete_skin(copy, player, skin.id);
    CHECK(list_skins(copy, player).skins.empty());
    CHECK_FALSE(fs::exists(image));
}

TEST_CASE("an empty library begins with the worn skin, once") {
    Player f;
    f.launcher.accounts.with_token(player, [](const std::string& token) { set_cape(token, cape); });
    {
        std::jthread one([&] { seed_current_skin(f.launcher, player); });
        std::jthread two([&] { seed_current_skin(f.launcher, player); });
    }
    const AccountSkins seeded = seed_current_skin(f.launcher, player);
    REQUIRE(seeded.skins.size() == 1);
    CHECK(seeded.skins[0].name == "Current skin");
    CHECK(seeded.skins[0].cape_id == cape);
    CHECK(seeded.selected == seeded.skins[0].id);
    CHECK(base::read_file(seeded.skins[0].file) == f.texture());

    CHECK(seed_current_skin(f.launcher, *f.launcher.accounts.add_offline("Notch").selected).skins.empty());
}
