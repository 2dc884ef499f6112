// A packwiz pack on a stand-in server, with right digests all through.
#pragma once

#include "testing/stand_in.h"

#include <map>
#include <string>

namespace testing {

class PackwizPack {
public:
    explicit PackwizPack(StandIn& server, std::string folder = "/pack") : server_(server), folder_(std::move(folder)) {}

    std::string url(const std::string& path = "pack.toml") const { return server_.url(folder_ + "/" + path); }

    // Plain files of the pack by their paths, and further lines for entries of the index.
    std::map<std::string, std::string> files, entries;
    // By their paths in the pack, such as "mods/lamps.pw.toml".
    std::map<std::string, std::string> metafiles;
    std::string minecraft = "1.20.1";
    bool has_digests = true;  // in its index

    // A mod whose jar lies elsewhere on the server. `more` is TOML: keys of "download", then further tables.
    void add_mod(const std::string& name, const std::string& filename, const std::string& jar,
                 const std::string& more = "");

    // All of it as it is now, by path.
    std::map<std::string, std::string> documents(const std::string& version) const;
    // Serves that in place of what was served before.
    void publish(const std::string& version);

private:
    StandIn& server_;
    const std::string folder_;
};

}  // namespace testing
