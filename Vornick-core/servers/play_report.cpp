/*
 * Reports a play of a featured pack in two requests. report_modrinth_server_play decides on the
 * caller's thread whether there is anything to report and, if so, runs report_server_play on a new
 * one. That first sends the session server a random id together with the player's token, then
 * sends Modrinth the same id with the player's name. The second request goes out only when the
 * first succeeds.
 */
#include "Vornick-core/servers/play_report.h"

#include "Vornick-core/packs/featured.h"
#include "base/cancelled.h"
#include "base/http.h"
#include "base/json.h"
#include "base/services.h"
#include "base/text.h"
#include "base/uuid.h"

#include <algorithm>

namespace Vornick_core::modrinth_plays {
namespace {

// A pack that still carries this text as its id counts as one without a server.
constexpr std::string_view placeholder = "REPLACE_WITH_MODRINTH_SERVER_PROJECT_ID";

struct Join {
    std::string access_token, selected_profile, server_id;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Join::access_token>("accessToken"),
            json::required<&Join::selected_profile>("selectedProfile"),
            json::required<&Join::server_id>("serverId"),
        };
        return {"Join", fields};
    }
};

struct Play {
    std::string project_id, username, server_id;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Play::project_id>("project_id"),
            json::required<&Play::username>("username"),
            json::required<&Play::server_id>("server_id"),
        };
        return {"Play", fields};
    }
};

std::string without_hyphens(std::string uuid) {
    std::erase(uuid, '-');
    return uuid;
}

template <class T>
bool post(const std::string& url, const T& record, const std::stop_token& stop) {
    const std::string page = base::service("code-page");
    return http::send({.url = url,
                       .method = "POST",
                       .headers = {{"Content-Type", "application/json"}},
                       .body = json::to_text(record),
                       .user_agent = "VornickLauncher" + (page.empty() ? "" : " (" + page + ")"),
                       .total_limit = std::chrono::seconds(15),
                       .max_body = 1 << 20},
                      stop)
        .ok();
}

// The server's project at Modrinth; empty when plays of the instance are not reported.
std::string reported_server(const Instance& instance) {
    if (!instance.featured) return {};
    for (const FeaturedPack& pack : featured_packs()) {
        // The first pack with the instance's id decides. If it has no server id, value_or makes
        // that empty, which means no report.
        if (pack.id != instance.id) continue;
        const std::string id = pack.modrinth_server_id.value_or("");
        return id == placeholder ? "" : std::string(base::trim(id));
    }
    return {};
}

}  // namespace

std::jthread report_modrinth_server_play(const Instance& instance, const tillvane::moj::Player& player) {
    const std::string project_id = reported_server(instance);
    // An empty std::jthread is not joinable, so a caller that wants to join must ask first.
    if (project_id.empty() || player.user_type != "msa") return {};
    // Copies player and project_id, since the thread can outlive what the caller passed by
    // reference.
    return std::jthread([=](std::stop_token stop) { report_server_play(player, project_id, stop); });
}

void report_server_play(const tillvane::moj::Player& player, const std::string& project_id, std::stop_token stop) {
    // New for each play; both requests must carry the same one, so it is made once, before them.
    const std::string server_id = without_hyphens(base::random_uuid());
    // An exception that left a thread's function would end the program, so both kinds stop here.
    try {
        if (post(base::service("session") + "/session/minecraft/join",
                 Join{player.access_token, without_hyphens(player.uuid), server_id}, stop))
            post(base::service("modrinth-root") + "/analytics/minecraft-server-play",
                 Play{project_id, player.name, server_id}, stop);
    } catch (const http::Error&) {
    } catch (const base::Cancelled&) {}
}

}  // namespace Vornick_core::modrinth_plays
