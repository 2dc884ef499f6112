// For tests: an instance with mods of both providers, beside Git hosts where its player has an account.
#pragma once

#include "Vornick-core/export/export_fixture.h"
#include "Vornick-core/sharing/publish.h"
#include "Vornick-core/sharing/tokens.h"
#include "testing/git_hosts.h"

namespace Vornick_core {

struct Sharing : Exports {
    // Uses the server of the base class, which is constructed before this member.
    testing::GitHosts hosts{server};

    Sharing() {
        launcher.set_session_git_token(GitHost::github, testing::GitHosts::token);
        launcher.set_session_git_token(GitHost::gitlab, testing::GitHosts::token);
        install_mod("modrinth", "lamps.jar");
        install_mod("curseforge", "doors.jar");
        write("a", "scripts/lamps.zs", "bright = true\n");
    }

    PublishResult publish(std::vector<std::string> agreed_on = {}, GitHost host = GitHost::github,
                          const std::stop_token& stop = {}) {
        // The stages are appended, so a second publication in the same test adds to those of the
        // first.
        return Vornick_core::publish_pack(
            launcher, {.instance_id = "a", .host = host, .agreed_on = std::move(agreed_on)},
            [&](const PublishProgress& progress) { stages.push_back(progress.stage); }, stop);
    }
    std::vector<std::string> stages;

    std::string failure_of_publish() {
        // An empty text means that the publication went through; otherwise it is the message of
        // the exception. The answer of publish(), such as a question to the player, is not looked
        // at.
        try {
            publish();
        } catch (const std::exception& error) { return error.what(); }
        return "";
    }

    std::map<std::string, std::string> published(const std::string& name = "my-pack") const {
        return hosts.files("github", name);
    }
    // value() throws when the instance has no share, so this is for use after a publication.
    PackShare share() const { return launcher.instances.get("a").share.value(); }
};

}  // namespace Vornick_core
