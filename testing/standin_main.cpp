// standin FOLDER SERVICES [https]: serves the files of FOLDER in place of every remote service, writes a services.json
// for VORNICK_SERVICES to SERVICES, and prints its port when it is ready. FOLDER/fabric/versions/game, for instance, is
// what the service named "fabric" answers at /versions/game. With "https" all of it comes as from the real services.
// Ends with its standard input.

#include "base/file.h"
#include "testing/content_services.h"
#include "testing/game_services.h"
#include "testing/git_hosts.h"
#include "testing/loader_services.h"
#include "testing/sign_in_services.h"
#include "testing/stand_in.h"

#include <cstdio>
#include <exception>
#include <string_view>

int main(int count, char** arguments) try {
    const bool https = count == 4 && arguments[3] == std::string_view("https");
    if (count != 3 && !https) {
        std::fputs("usage: standin FOLDER SERVICES [https]\n", stderr);
        return 2;
    }
    testing::StandIn server;
    if (https) server.speak_https();
    server.serve_folder("/", arguments[1]);
    // Services whose documents are made up rather than stored: one function each, in a file of its own, called here.
    testing::GameServices game(server);
    testing::serve_loaders(server, game);
    testing::serve_sign_in(server, testing::Approval::on_page);
    testing::ContentServices content(server);
    content.publish_examples();
    const testing::GitHosts git_hosts(server);

    base::replace_file(arguments[2], server.services());
    std::printf("%d\n", server.port());
    std::fflush(stdout);
    while (std::getchar() != EOF) {}
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
