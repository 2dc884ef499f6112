/*
 * Keeps the user's Discord in step with the games that run. Calls from outside only post tasks to
 * a single worker, which changes the setting or the list of games and then calls show. That
 * derives the activity from both and sends it, connecting first where needed. As one thread runs
 * all tasks in order, the fields need no lock.
 */
#include "desktop/discord.h"

#include "base/services.h"
#include "base/text.h"
#include "desktop/discord_connection.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>

namespace desktop {

namespace discord {

json::Fields Assets::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Assets::large_image>("large_image"),
        json::required<&Assets::large_text>("large_text"),
        json::sparse<&Assets::small_image>("small_image"),
        json::sparse<&Assets::small_text>("small_text"),
    };
    return {"Assets", fields};
}

json::Fields Button::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Button::label>("label"),
        json::required<&Button::url>("url"),
    };
    return {"Button", fields};
}

json::Fields Timestamps::json_fields() {
    static constexpr json::Field fields[] = {json::required<&Timestamps::start>("start")};
    return {"Timestamps", fields};
}

json::Fields Activity::json_fields() {
    // Sparse fields are left out of the JSON when they hold nothing: an idle activity has no
    // "timestamps" at all.
    static constexpr json::Field fields[] = {
        json::required<&Activity::state>("state"),         json::required<&Activity::details>("details"),
        json::sparse<&Activity::timestamps>("timestamps"), json::required<&Activity::assets>("assets"),
        json::sparse<&Activity::buttons>("buttons"),
    };
    return {"Activity", fields};
}

}  // namespace discord

namespace {

using namespace Vornick_core;
using discord::Activity;

constexpr std::size_t longest_text = 128;  // Discord refuses an activity with a longer one

std::optional<std::string> pack_page(const PackSource& pack) {
    // A Modrinth pack may lack a project id; it then has no page and gets the button of a plain
    // instance.
    if (const auto* modrinth = std::get_if<ModrinthPack>(&pack); modrinth && modrinth->project_id)
        return base::service("modrinth-web") + "/modpack/" + *modrinth->project_id;
    if (const auto* curseforge = std::get_if<CurseforgePack>(&pack))
        return base::service("curseforge-web") + "/projects/" + curseforge->project_id;
    return std::nullopt;
}

std::vector<discord::Button> button(const PackSource& pack) {
    if (const auto page = pack_page(pack)) return {{"View modpack", *page}};
    if (const std::string website = base::service("website"); !website.empty()) return {{"Website", website}};
    return {};
}

// The limit counts bytes and includes the 8 of "Playing ", so 120 are left for the name. A name of
// 118 x, a two-byte ü and "!" loses just the "!".
Activity playing(const Instance& instance) {
    const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    Activity activity{.state = "In game",
                      .details = std::string(base::first_bytes("Playing " + instance.name, longest_text)),
                      .timestamps = discord::Timestamps{now.time_since_epoch().count()},
                      .assets = {},
                      .buttons = button(instance.pack)};
    // Other icons, such as "builtin:cube", are no address that Discord could load, so they and
    // their text are left out.
    if (instance.icon && instance.icon->starts_with("http")) {
        activity.assets.small_image = instance.icon;
        // Discord refuses a text of one letter, too.
        const auto letters = std::ranges::count(instance.name, false, base::continues_letter);
        // Bytes that continue a letter were not counted, so "Ж" is one letter although it has two
        // bytes.
        if (letters > 1) activity.assets.small_text = base::first_bytes(instance.name, longest_text);
    }
    return activity;
}

Activity idle() { return {.state = "Idle", .details = "In the launcher", .buttons = button(NoPack{})}; }

}  // namespace

Discord::Discord() = default;
// Defined here, where Connection is a complete type, as the unique_ptr needs. The worker is the
// last member and is therefore destroyed first, before the fields that its tasks use.
Discord::~Discord() = default;

void Discord::allow(bool allowed) {
    worker_.post([this, allowed] {
        // The exchange gives the former setting, so setting the same value again sends nothing.
        if (std::exchange(allowed_, allowed) != allowed) show();
    });
}

void Discord::game_started(const Instance& instance) {
    // The activity is built before the task is posted: its start is the moment of this call, and
    // the task needs no reference to the instance.
    worker_.post([this, game = Game{instance.id, playing(instance)}] {
        games_.push_back(game);
        show();
    });
}

void Discord::game_ended(const std::string& instance_id) {
    worker_.post([this, instance_id] {
        std::erase_if(games_, [&](const Game& game) { return game.instance_id == instance_id; });
        show();
    });
}

void Discord::show() {
    const std::string id = base::service("discord-application-id");
    // When no longer allowed, an open connection is still used once more, to take the activity
    // away; without one there is nothing to take away.
    if (id.empty() || (!allowed_ && !connection_)) return;
    std::optional<Activity> activity;  // none takes the last one away
    // Once the newest game ends, the one started before it is shown again, with its own start
    // time.
    if (allowed_) activity = games_.empty() ? idle() : games_.back().activity;

    // A connection of earlier may have ended with the Discord that it led to; then a new one is tried.
    for (int attempt = connection_ && allowed_ ? 1 : 2; attempt <= 2; ++attempt) {
        // With an open connection there are two attempts, as the first may find it dead and the
        // second then connects anew. Without one, a failure to connect is final until the next
        // change. Withdrawing gets one attempt, since a fresh connection would have nothing to
        // withdraw.
        try {
            if (!connection_) connection_ = std::make_unique<discord::Connection>(id);
            connection_->set_activity(activity);
            break;
        } catch (const std::runtime_error&) { connection_.reset(); }
    }
    if (!allowed_) connection_.reset();
}

}  // namespace desktop
