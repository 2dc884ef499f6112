// Packs and players that change at random, on every road, while servers, disk and launcher fail.
#include "Vornick-core/content/changes.h"
#include "Vornick-core/export/pack_choice.h"
#include "Vornick-core/packs/promises_fixture.h"
#include "Vornick-core/packs/weather_fixture.h"
#include "Vornick-core/sharing/publish.h"
#include "Vornick-core/story_fixture.h"
#include "base/digest.h"
#include "testing/git_hosts.h"
#include "testing/zip.h"

#include <nlohmann/json.hpp>

using namespace Vornick_core;

namespace {

// A mod or a setting as one version of the pack has it.
struct Part {
    std::string name;
    bool is_mod = true;
    bool has_project = true;   // at a provider
    std::string about = {};    // the file in the jar that has its id
    bool is_renamed = true;    // with each version
    bool by_metafile = false;  // a setting that lies elsewhere
    bool optional = false, suggested = false;
    int version = 1;

    bool is_options() const { return name == "options.txt"; }
    std::string label() const { return name + " " + std::to_string(version); }
    std::string path() const {
        if (is_options()) return name;
        if (!is_mod) return "config/" + name;
        return "mods/" + name + (is_renamed ? "-" + std::to_string(version) : "") + ".jar";
    }
    std::string bytes() const {
        if (about.empty()) return label();
        const bool is_old = about == "mcmod.info";  // beside a description that nobody can read
        const std::string ids = is_old ? "[{\"modid\":\"" + name + "\"}]" : "{\"id\":\"" + name + "\"}";
        return testing::make_zip(
            {{about, ids}, {is_old ? "fabric.mod.json" : "mcmod.info", "{"}, {"version", label()}});
    }
};
using Parts = std::vector<Part>;

// Where a part of the pack lies now.
struct Copy {
    std::string location;
    int version;
    bool is_off() const { return location.ends_with(".disabled"); }
};

// Shares the pack from an instance of their own.
class Author {
public:
    Author(testing::StandIn& server, const fs::path& data) : hosts_(server), launcher_(data) {
        launcher_.paths.ensure_base();
        launcher_.set_session_git_token(GitHost::github, testing::GitHosts::token);
        Instance instance{.id = "a", .name = "Valley", .loader = LoaderKind::fabric, .modpack_locked = false};
        instance.loader_version = ExactLoader{"0.16.9"};
        launcher_.instances.create(instance);
    }

    std::string publish(const std::string& minecraft, const Parts& parts,
                        const std::map<std::string, PublishedFile>& files) {
        const fs::path game = launcher_.paths.instance_game_dir("a");
        fs::remove_all(game);
        config_.selection = {.files = {"config"}};
        UserContent own;
        for (const Part& part : parts) {
            base::create_folders((game / part.path()).parent_path());
            base::replace_file(game / part.path(), part.bytes());
            if (!part.is_mod) continue;
            config_.selection.mods.push_back(part.path());
            if (part.optional) config_.selection.optional[part.path()] = {.chosen = part.suggested};
            if (!part.has_project) continue;
            const PublishedFile& file = files.at(part.label());
            UserItem item{.name = part.name, .filename = part.path().substr(5), .path = part.path()};
            item.category = "mods";
            item.source = "modrinth";
            item.modrinth_id = file.project_id;
            item.modrinth_version = file.version_id;
            own.items.push_back(item);
        }
        change_record<UserContent>(launcher_.paths.user_content("a"), [&](UserContent& now) { now = own; });
        launcher_.instances.change("a", [&](Instance& now) { now.minecraft_version = minecraft; });
        config_ = save_export_config(launcher_, "a", config_);
        PublishRequest request{.instance_id = "a", .config_id = config_.id};
        PublishResult result = publish_pack(launcher_, request, [](const PublishProgress&) {});
        if (result.needs_confirm) {
            request.agreed_on = result.embedded;
            request.agreed_on.insert(request.agreed_on.end(), result.personal.begin(), result.personal.end());
            result = publish_pack(launcher_, request, [](const PublishProgress&) {});
        }
        return result.share.value().pack_url;
    }

private:
    testing::GitHosts hosts_;
    Launcher launcher_;
    ExportConfig config_{.name = "Valley"};
};

struct PackStory : Disturbed {
    PackStory(Story& s, std::string on_road)
        : story(s), session(folder.path(), s.happens(50)), weather(server, s.random()) {
        road = std::move(on_road);
        if (weather.happens(15)) speak_https();
        if (road == "share") author.emplace(server, folder.path() / "author");
        share = [this](const Version& version) { return author->publish(version.minecraft, versions.back(), files); };
        story.tell(session.trash().empty() ? "without a trash" : "with a trash");
        if (road != "modrinth" || !story.happens(25)) return;
        story.tell("Modrinth does not say which mods these are");
        server.serve("/modrinth/version_files", {.status = 400});
    }

    void speak_https() {
        story.tell("all by https");
        server.speak_https();
        content = testing::ContentServices(server);
        content.set_limits(false);
        base::use_services(server.services());
        base::replace_file(folder.path() / "services.json", server.services());
    }

    // --- the pack

    Part new_part(bool may_be_optional) {
        Part part{.name = "part" + std::to_string(++named), .is_mod = story.happens(75)};
        if (!part.is_mod) {
            part.has_project = false;
            part.by_metafile = knows_metafiles() && story.happens(50);
            if (road == "share" || has_options || story.happens(50)) return part;
            has_options = true;
            part.name = "options.txt";
            return part;
        }
        part.has_project = story.happens(50);
        if (story.happens(30)) part.about = story.any_of<std::string>({"fabric.mod.json", "mcmod.info"});
        part.is_renamed = story.happens(70);
        if (may_be_optional && story.happens(30)) make_optional(part, true);
        return part;
    }
    bool knows_metafiles() const { return is_packwiz(road) && road != "share"; }
    // Else it travels in the pack itself.
    bool is_fetched(const Part& part) const {
        return part.by_metafile || (part.is_mod && (part.has_project || (road != "curseforge" && road != "share")));
    }

    void make_optional(Part& part, bool optional) {
        part.optional = optional && part.is_mod && is_fetched(part);
        part.suggested = part.optional && road != "curseforge" && story.happens(50);
    }

    Parts next_parts() {
        Parts parts, all = versions.back();
        std::swap(dropped, parts);
        all.insert(all.end(), parts.begin(), parts.end());
        const std::size_t present = versions.back().size();
        parts.clear();
        for (std::size_t i = 0; i < all.size(); ++i) {
            Part part = all[i];
            if (story.happens(i < present ? 15 : 50)) {
                dropped.push_back(part);
                continue;
            }
            if (story.happens(40)) ++part.version;
            if (story.happens(25)) make_optional(part, !part.optional);
            parts.push_back(part);
        }
        parts.push_back(new_part(true));
        return parts;
    }

    // What the player decided holds, and what they never decided follows the pack, but for what they have.
    bool is_wanted(const Part& part) const {
        if (!part.optional) return true;
        const auto answer = decided.find(part.name);
        return answer == decided.end() ? part.suggested || had.contains(part.name) : answer->second;
    }

    PublishedFile publish(const Part& part) {
        const std::string name(packwiz::last_name(part.path())), bytes = part.bytes();
        if (part.has_project) {
            testing::ContentProject project{.title = part.name, .files = {{.name = name, .bytes = bytes}}};
            project.id = project_ids[part.name];
            const auto published = content.publish(provider(), project);
            project_ids[part.name] = published.id;
            return published.files.back();
        }
        const std::string address = "/jars/" + std::to_string(part.version) + "/" + name;
        server.serve(address, {.body = bytes});
        return {.path = part.path(),
                .url = server.url(address),
                .sha1 = base::hex_digest(base::DigestKind::sha1, bytes),
                .sha512 = base::hex_digest(base::DigestKind::sha512, bytes),
                .size = bytes.size()};
    }

    Version publish(const Parts& parts) {
        versions.push_back(parts);
        const std::string number = std::to_string(versions.size());
        Version version{number, "1.20." + number, {}, {}};
        if (story.happens(50)) version.metafile_ending = "-" + number;  // which gives all parts other ids
        version.has_digests = !knows_metafiles() || story.happens(70);
        std::string line = "version " + number + (version.has_digests ? ":" : " without digests:");
        for (const Part& part : parts) {
            line += " " + part.path() + (part.has_project ? " P" : "") + (part.about.empty() ? "" : " I") +
                    (part.by_metafile ? " M" : "") + (part.optional ? part.suggested ? " O+" : " O" : "") + " (" +
                    part.label() + ")";
            labels[part.bytes()] = part;
            PublishedFile& file = files[part.label()];
            if (is_fetched(part) && file.url.empty()) file = publish(part);
            file.optional = part.optional;
            file.suggested = part.suggested;
            if (is_fetched(part)) version.mods.push_back(file);
            else version.files.emplace_back(part.path(), part.bytes());
        }
        story.tell(line);
        published.push_back(version);
        return version;
    }

    // --- the game folder

    std::map<std::string, std::vector<Copy>> copies() {
        std::map<std::string, std::vector<Copy>> found;
        for (const auto& [path, bytes] : tree(id))
            if (const auto part = labels.find(bytes); part != labels.end() && !player->owns(bytes))
                found[part->second.name].push_back({path, part->second.version});
        return found;
    }

    std::vector<std::string> choose(const std::vector<OptionalComponent>& optional) {
        std::vector<std::string> chosen;
        for (const OptionalComponent& part : optional)
            if (story.happens(50)) chosen.push_back(part.id);
        return chosen;
    }

    // What has begun is there, and goes on.
    void install_again(const Version& first) {
        const std::vector<Instance> begun = launcher.instances.list().instances;
        const auto no_progress = [](const LaunchProgress&) {};
        if (!begun.empty()) {
            id = begun[0].id;
            Story::expect(tree(id).empty(), "it is there in part");
            if (weather.happens(50) && stopped().can_go_on) {
                story.tell("go on");
                player.emplace(game(id), session.trash());
                sync_modpack(launcher, id, SyncMode::go_on, no_progress, {});
                for (const Part& part : versions.back())
                    if (!part.optional) had.insert(part.name);
                check_says_what_it_lacks(true);
            }
        }
        clear_up();
        if (begun.empty()) return install_first(first, [&](const auto& optional) { return choose(optional); });
        story.tell("try again");
        if (weather.happens(50)) update_before_launch(launcher, id, no_progress, {});
        else sync_modpack(launcher, id, SyncMode::update, no_progress, {});
    }

    void install() {
        Parts parts;
        for (int i = 0; i < 4; ++i) parts.push_back(new_part(road != "import"));
        const Version first = publish(parts);
        if (road != "import" && weather.happens(30)) hold_up(parts);
        try {
            install_first(first, [&](const auto& optional) { return choose(optional); });
        } catch (const ModpackError& error) {
            story.tell("  failed: " + std::string(error.what()));
            install_again(first);
        }
        clear_up();
        player.emplace(game(id), session.trash());
        is_unlocked = story.happens(50);
        if (is_unlocked) {
            story.tell("the pack is unlocked");
            set_modpack_locked(launcher, id, false);
        }
        const auto there = copies();
        for (const Part& part : parts)
            if (part.optional) {
                decided[part.name] = there.contains(part.name);
                story.tell("the player " + std::string(there.contains(part.name) ? "takes " : "declines ") + part.name);
            } else {
                Story::expect(there.contains(part.name), part.label() + " was not installed");
            }
        follow_version();
    }

    void play() {
        const auto there = copies();
        const Part part = story.any_of(versions.back());
        const auto found = there.find(part.name);
        const auto is_free = [&](const std::string& path) { return !fs::exists(game(id) / path); };
        const auto act = [&](const std::string& what) { story.tell("the player " + what); };
        if (found == there.end() || found->second.size() > 1 || story.happens(25)) {
            Part future = part;
            future.version += story.below(2);
            const std::string path =
                story.any_of<std::string>({"mods/own.jar", future.path(), future.path() + ".disabled"});
            if (!is_free(path)) return;
            act("adds " + path);
            return player->write(path);
        }
        if (resting.contains(part.name)) return;
        const std::string lies = found->second[0].location;
        const bool is_off = found->second[0].is_off();
        const std::string plain = is_off ? lies.substr(0, lies.size() - 9) : lies;
        const int deed = story.below(5);
        // Of a file that is gone, nobody knows that it was switched on last.
        if (deed > 1 && !is_off && switched.contains(part.name)) return;
        switch (deed) {
            case 0:
            case 1:
                if (!part.is_mod || !is_free(is_off ? plain : plain + ".disabled")) return;
                act((is_off ? "switches on " : "switches off ") + plain);
                if (is_unlocked) set_content_enabled(launcher, id, plain, is_off);
                else fs::rename(game(id) / lies, game(id) / (is_off ? plain : plain + ".disabled"));
                switched.insert(part.name);
                if (is_off) off.erase(part.name);
                else off.insert(part.name);
                return;
            case 2:
                act("writes " + plain);  // beside the one that is off
                return player->write(plain);
            case 3:
                if (is_off) return;
                act("deletes " + plain);
                return player->remove(plain);
            default:
                if (is_off || !is_free(plain + ".old")) return;
                act("renames " + plain + " to .old");
                return player->move(plain, plain + ".old");
        }
    }

    // --- what holds after each start of the launcher

    std::string newest_minecraft() const { return "1.20." + std::to_string(versions.size()); }
    const Parts& installed_version() {
        const std::string game_version = minecraft();
        return versions.at(std::stoul(game_version.substr(5)) - 1);
    }

    // Nobody decided about it, and whether it was installed when it became optional depends on a lost metafile.
    bool may_lack(const Part& part) const {
        return part.optional && unsure.contains(part.name) && !decided.contains(part.name);
    }

    void follow_version() {
        std::set<std::string> has;
        for (const Part& part : installed_version()) {
            if (is_wanted(part)) has.insert(part.name);
            if (without_metafile.contains(part.label())) unsure.insert(part.name);
        }
        had = std::move(has);
    }

    // As records name it, be there its metafile or not.
    std::set<std::string> names_of(const Part& part, const Version& version) {
        const PublishedFile& file = files[part.label()];
        std::set<std::string> names = {part.path()};
        if (!file.path.empty()) names.insert(metafile_of(file, version));
        if (road == "curseforge") names.insert("curseforge:" + file.project_id + ":" + file.version_id);
        return names;
    }

    // What the installed version has on record as missing, by name.
    std::set<std::string> played_without() {
        const Version& version = published.at(&installed_version() - versions.data());
        std::set<std::string> missing;
        for (const std::string& path : record(id).failed)
            for (const Part& part : installed_version())
                if (names_of(part, version).contains(path)) missing.insert(part.name);
        return missing;
    }

    // After an installation, the pack is whole or says what it lacks. Settings that the player deletes come with the
    // next version.
    void check_says_what_it_lacks(bool is_new) {
        const std::set<std::string> missing = played_without();
        const auto now = copies();
        for (const Part& part : installed_version()) {
            const auto there = now.find(part.name);
            const bool has_it = there != now.end() && std::ranges::any_of(there->second, [&](const Copy& copy) {
                                    return copy.version == part.version;
                                });
            if (has_it || (!part.is_mod && !is_new) || !had.contains(part.name) || may_lack(part) || part.is_options())
                continue;
            if (player->owns(part.bytes()) || fs::exists(game(id) / part.path())) continue;
            Story::expect(missing.contains(part.name), "it does not say that " + part.label() + " is missing");
            Story::expect(!record(id).complete, "it lacks " + part.label() + " and is complete");
        }
    }

    void check(const std::map<std::string, std::vector<Copy>>& before, const std::string& minecraft_before) {
        player->check_nothing_is_lost();
        const auto now = copies();
        const bool is_new = minecraft() != minecraft_before;
        follow_version();
        // What was not there before holds up no later version.
        const std::set<std::string> lacked = std::exchange(lacking, {}), rested = std::exchange(resting, {});
        const auto may_be_missing = [&](const Part& part) {
            return out_of_reach.contains(part.label()) || lacked.contains(part.name);
        };
        for (const Part& part : installed_version()) {
            if (part.is_options()) continue;
            const auto there = now.find(part.name), was = before.find(part.name);
            if (there == now.end()) {
                const bool is_players = player->owns(part.bytes()) || fs::exists(game(id) / part.path());
                Story::expect(
                    !is_new || !had.contains(part.name) || is_players || may_lack(part) || may_be_missing(part),
                    "the game is " + minecraft() + " now, " + part.name + " is not there");
                lacking.insert(part.name);
                Story::expect(was == before.end() || !had.contains(part.name) || may_lack(part),
                              part.name + " is gone");
                continue;
            }
            const bool is_known = !without_metafile.contains(part.label());  // else it stays as it was
            Story::expect(!is_known || had.contains(part.name) || may_lack(part), part.name + " is there, unwanted");
            for (const Copy& copy : there->second) {
                const bool has_changed = was == before.end() || was->second[0].version != part.version;
                const bool is_right = copy.version == part.version;
                // It was made for another version of the game, as far as is known.
                const bool may_rest = part.is_mod && (!is_right || !is_known || rested.contains(part.name));
                if (copy.is_off() && !off.contains(part.name)) resting.insert(part.name);
                Story::expect(copy.is_off() ? off.contains(part.name) || may_rest : !off.contains(part.name),
                              copy.location + " was switched");
                Story::expect(copy.is_off() || is_right || !is_new || !part.is_mod,
                              copy.location + " is of another game");
                Story::expect(is_right || !record(id).complete, copy.location + " is not that of " + minecraft());
                Story::expect(!is_new || is_right || !has_changed || may_be_missing(part),
                              "the game is " + minecraft() + " now, " + copy.location + " is not");
                if (!is_right) lacking.insert(part.name);
            }
        }
        lacking.merge(played_without());
    }

    // What the player wrote stays in its place, unless the pack has something new for it.
    void check_settings(const Tree& before) {
        const Tree now = tree(id);
        for (const auto& [path, bytes] : before) {
            if (path.starts_with("mods/") || !player->owns(bytes) || labels.contains(bytes)) continue;
            const auto there = now.find(path);
            if (there != now.end() && there->second == bytes) continue;
            const bool is_packs = std::ranges::count(installed_version(), path, &Part::path);
            Story::expect(is_packs && path != "options.txt", path + " is no longer the player's");
        }
    }

    // Exactly the pack's content, and the player's.
    void check_end() {
        Tree rest = tree(id);
        for (const Part& part : versions.back()) {
            if (may_lack(part)) std::erase_if(rest, [&](const auto& file) { return file.second == part.bytes(); });
            if (!had.contains(part.name) || may_lack(part) || part.is_options()) continue;
            const std::string location = part.path() + (off.contains(part.name) ? ".disabled" : "");
            const auto file = rest.find(location);
            Story::expect(file != rest.end(), "there is no " + location);
            Story::expect(file->second == part.bytes() || player->owns(file->second), "wrong bytes in " + location);
            rest.erase(file);
        }
        std::erase_if(rest, [](const auto& file) { return file.first.starts_with("options"); });  // or stepped aside
        for (const auto& [path, bytes] : rest) Story::expect(player->owns(bytes), "left over: " + path);
        Story::expect(minecraft() == newest_minecraft(), "the game's version is " + minecraft());
    }

    // Answers whether it came to its end.
    bool run(const std::string& what, int percent) {
        const auto before = copies();
        const std::string minecraft_before = minecraft();
        const Tree tree_before = tree(id);
        const bool goes_on = what == "go on" || what == "try again";  // as what has stopped
        const bool replaces_players = what == "reinstall" || (goes_on && stopped().replace_players);
        base::Command command = update_command();
        if (!what.ends_with("update")) command.environment["PACK_ROAD"] = what;
        const bool is_cancelled = percent > 0 && weather.happens(10);
        if (is_cancelled) command.environment["PACK_CANCELLED_AFTER"] = std::to_string(weather.below(100));
        story.tell(what + (is_cancelled ? ", cancelled" : ""));
        // Either all is on the failing disk or only the mods, as when their folder is a link.
        const Session::Disk disk = story.happens(25) ? Session::Disk{game(id) / "mods", 3}
                                                     : Session::Disk{launcher.paths.instance_dir(id), 60};
        const bool has_succeeded = session.run(story, command, disk, percent);
        command.environment["PACK_ROAD"] = "start";
        if (!has_succeeded) session.run(story, command, {}, 0);
        check(before, minecraft_before);
        if (!replaces_players) check_settings(tree_before);
        if (has_succeeded && what != "play") check_says_what_it_lacks(minecraft() != minecraft_before);
        Story::expect(!has_succeeded || !what.ends_with("update") || minecraft() == newest_minecraft(),
                      "it succeeded and did nothing");
        return has_succeeded;
    }

    packwiz::Stopped stopped() const { return packwiz::Stopped::load(install_place(launcher.paths, id)); }
    bool waits_for_newest() const { return stopped().version == (is_packwiz(road) ? published.back().name : next); }

    // Without what stopped the update, where the player may: in the end it always leads somewhere.
    void go_on() {
        const packwiz::Stopped last = stopped();
        // Of documents that do not belong together, nobody knows what comes.
        if (!last.can_go_on || !waits_for_newest() || has_old_documents) return;
        std::set<std::string> known = played_without();
        for (const Part& part : installed_version())  // the player may play with something of their own instead
            if (fs::exists(game(id) / part.path())) known.erase(part.name);
        for (const packwiz::FileFailure& failure : last.failures)
            for (const Part& part : versions.back()) {
                if (!names_of(part, published.back()).contains(failure.path)) continue;
                Story::expect(!known.contains(part.name), "it waits for " + part.name + " again");
                out_of_reach.insert(part.label());
                if (failure.path != part.path()) without_metafile.insert(part.label());
            }
        if (!run("go on", 30)) run("go on", 0);
        Story::expect(minecraft() == newest_minecraft(), "nothing helps");
    }

    // --- the servers

    std::string address_of(const std::string& url) const { return url.substr(server.url().size()); }
    std::string address_in_pack(const std::string& path) const {
        return (next.empty() ? "/main/" : address_of(packwiz::base_url(next))) + path;
    }

    void lose(const Parts& parts, int percent) {
        for (const Part& part : parts) {
            const PublishedFile& file = files[part.label()];
            if (file.url.empty() || story.below(100) >= percent) continue;
            out_of_reach.insert(part.label());
            if (knows_metafiles() && road != "folder" && story.happens(40)) {
                without_metafile.insert(part.label());
                story.tell("  " + weather.lose(address_in_pack(metafile_of(file, published.back())), false));
            } else if (road == "curseforge" && weather.happens(40)) {
                hide_at_curseforge(file);
            } else {
                story.tell("  " + weather.lose(address_of(file.url), true));
            }
        }
    }

    // It has no address there, as its author wishes, or is not known at all.
    void hide_at_curseforge(const PublishedFile& file) {
        hidden[std::stoll(file.version_id)] = weather.happens(50);
        const auto hide = [hidden = hidden](testing::Reply reply) {
            auto answer = nlohmann::json::parse(reply.body), known = nlohmann::json::array();
            for (auto& each : answer["data"]) {
                const auto found = hidden.find(each["id"].get<std::int64_t>());
                if (found != hidden.end() && found->second) continue;
                if (found != hidden.end()) each["downloadUrl"] = nullptr;
                known.push_back(each);
            }
            answer["data"] = known;
            reply.body = answer.dump();
            return reply;
        };
        story.tell("  " + weather.change("/curseforge/mods/files", "hides " + file.path, hide));
    }

    // Some servers fail for now: their files may come back, and no version is there without them.
    void hold_up(const Parts& parts) {
        const auto hold_up = [&](const std::string& address) { story.tell("  " + weather.hold_up(address)); };
        if (!is_packwiz(road) && weather.happens(15)) hold_up("/" + provider() + "/*");
        if (is_packwiz(road) && road != "folder" && (road != "share" || !next.empty()) && weather.happens(10))
            hold_up(address_in_pack(weather.happens(50) ? "pack.toml" : "index.toml"));
        for (const Part& part : parts) {
            const bool stays_away = lacking.contains(part.name) && weather.happens(50);
            if ((!weather.happens(8) && !stays_away) || out_of_reach.contains(part.label())) continue;
            const PublishedFile& file = files[part.label()];
            if (file.url.empty() && road != "packwiz" && road != "branch") continue;  // it travels in the archive
            if (!file.url.empty() && knows_metafiles() && road != "folder" && weather.happens(30))
                hold_up(address_in_pack(metafile_of(file, published.back())));
            else hold_up(file.url.empty() ? address_in_pack(part.path()) : address_of(file.url));
        }
    }

    // Hosts cache each document for some minutes.
    void keep_old_document(const std::string& name, const std::string& text) {
        has_old_documents = true;
        const auto keep = [text](testing::Reply reply) {
            reply.body = text;
            return reply;
        };
        story.tell("  " + weather.change(address_in_pack(name), "is the old one", keep));
    }

    void clear_up() {
        weather.clear_up();
        hidden.clear();
        fs::remove_all(launcher.paths.curseforge_cache_dir());  // which remembers for good what it hid
        without_metafile.clear();
        out_of_reach.clear();
        has_old_documents = false;
    }

    void publish_next() {
        const bool may_be_old =
            (road == "packwiz" || road == "flavors") && minecraft() == newest_minecraft() && weather.happens(10);
        const std::string document = weather.happens(50) ? "pack.toml" : "index.toml";
        const std::string old = may_be_old ? http::send({.url = server.url("/main/" + document)}).body : "";
        const Parts parts = next_parts();
        Promises::publish_next(publish(parts));
        lose(parts, 15);
        hold_up(parts);
        if (may_be_old) keep_old_document(document, old);
    }

    void tell(int steps) try {
        install();
        for (int step = 0; step < steps; ++step) {
            for (int i = story.below(4); i > 0; --i) play();
            if (story.happens(70)) publish_next();
            else if (next.empty()) continue;
            run("update", 60);
            for (int i = story.below(3); i > 0; --i) {
                const std::string button =
                    story.any_of<std::string>({"go on", "go on", "try again", "repair", "reinstall", "play"});
                if (button == "go on") go_on();
                else run(button, 30);
            }
            clear_up();
            if (stopped().failures.empty() || !waits_for_newest() || story.happens(50)) continue;
            run("try again", 0);
            check_end();
        }
        Promises::publish_next(publish(next_parts()));
        run("last update", 0);
        check_end();
    } catch (const Story::Broken&) {
        for (const auto& [path, bytes] : tree(id)) {
            const auto part = labels.find(bytes);
            story.tell("there is " + path + ": " + (part == labels.end() ? bytes.substr(0, 30) : part->second.label()));
        }
        throw;
    }

    Story& story;
    const Session session;
    Weather weather;  // by numbers of its own, so that it changes no story
    std::optional<Player> player;
    std::vector<Parts> versions;
    std::map<std::string, Part> labels;          // by bytes
    std::map<std::string, PublishedFile> files;  // by label
    std::map<std::string, std::string> project_ids;
    Parts dropped;                        // which may come back
    std::map<std::string, bool> decided;  // what the player was asked about, by name
    std::set<std::string> had;            // what the installed version gave them
    std::set<std::string> off, switched;
    std::set<std::string> out_of_reach;  // by label
    std::set<std::string> lacking;       // what the installed version is played without, by name
    std::set<std::string> resting;       // last versions that the launcher has switched off, by name
    std::optional<Author> author;
    int named = 0;
    bool has_options = false, is_unlocked = false;
    std::vector<Version> published;
    std::map<std::int64_t, bool> hidden;  // files that CurseForge gives no address of, or does not know at all
    bool has_old_documents = false;
    std::set<std::string> without_metafile;  // by label
    std::set<std::string> unsure;            // whose metafile was once missing, by name
};

}  // namespace

TEST_CASE("whatever becomes of a pack, its player and their disk, nothing of the player's is lost") {
    const std::pair<const char*, std::vector<unsigned>> seeds[] = {
        {"packwiz", {8, 1016}},   {"flavors", {8, 1029}},           {"folder", {4}},    {"branch", {1028}},
        {"modrinth", {22, 1000}}, {"curseforge", {36, 1000, 1023}}, {"import", {1026}}, {"share", {1011}},
    };
    for (const auto& [road, known] : seeds)
        tell_stories(road, known, 2, [&](Story& story, int steps) { PackStory(story, road).tell(steps); });
}
