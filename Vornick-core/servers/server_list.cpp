/*
 * Reads and writes an instance's list of multiplayer servers, which the game changes too.
 * list_servers puts the featured server first, leaves out stored ones that are hidden or repeat
 * it, and marks the starred. write_servers gets the new list together with the one known before,
 * and merged compares both with the file as it is now to tell the player's changes from the
 * game's. Entries already in the file go back as their original bytes, so fields not read here
 * survive.
 */
#include "Vornick-core/servers/server_list.h"

#include "Vornick-core/error.h"
#include "Vornick-core/nbt.h"
#include "Vornick-core/packs/featured.h"
#include "Vornick-core/worlds/stars.h"
#include "base/text.h"
#include "base/threads.h"

#include <algorithm>

namespace Vornick_core {
namespace {

// Trimming comes first, or a space at the end would hide the port: " Play.Example:25565 " becomes
// "play.example". Any other port stays and makes another server.
std::string plain_address(std::string_view address) {
    constexpr std::string_view usual_port = ":25565";
    std::string plain = base::ascii_lower(base::trim(address));
    if (plain.ends_with(usual_port)) plain.resize(plain.size() - usual_port.size());
    return plain;
}

}  // namespace

bool server_ip_eq(std::string_view a, std::string_view b) { return plain_address(a) == plain_address(b); }

namespace saves {
namespace {

struct StoredServer {
    ServerEntry entry;
    bool hidden = false;
    std::string bytes;  // as they stand in the file
};

constexpr std::size_t most_servers = 5000;

StoredServer read_server(const nbt::Value& item) {
    // The values come in the order of the names, so the two lists must stay in step.
    const auto [name, ip, icon, accept_textures, hidden] =
        item.members({"name", "ip", "icon", "acceptTextures", "hidden"});
    if (!name || !ip) throw nbt::Error("a server without a name or an address");
    StoredServer server;
    server.entry.name = name->text();
    server.entry.ip = ip->text();
    if (icon) server.entry.icon = icon->text();
    if (accept_textures) server.entry.accept_textures = accept_textures->integer<std::int8_t>();
    server.hidden = hidden && hidden->integer<std::int8_t>() != 0;
    server.bytes = item.bytes();
    return server;
}

std::vector<StoredServer> read_servers(std::string bytes) {
    const std::string document = nbt::unpack(std::move(bytes));
    std::vector<StoredServer> servers;
    if (const auto list = nbt::parse(document).members({"servers"})[0])
        list->each_item([&](const nbt::Value& item) {
            // The 5000th server is still read; one more makes the whole list unreadable.
            if (servers.size() == most_servers) throw nbt::Error("too many servers");
            servers.push_back(read_server(item));
        });
    return servers;
}

// For servers that are not in the file yet. The result must have the same form as item.bytes(),
// since document_of puts both into the list as they are.
std::string encode(const ServerEntry& server) {
    nbt::Writer entry;
    entry.string("name", server.name);
    entry.string("ip", server.ip);
    if (server.icon) entry.string("icon", *server.icon);
    if (server.accept_textures) entry.byte("acceptTextures", *server.accept_textures);
    entry.end();
    return entry.document();
}

std::optional<FeaturedServer> featured_server(const Launcher& launcher, const std::string& instance_id) {
    try {
        if (!launcher.settings().show_featured) return std::nullopt;
    } catch (const CoreError&) {}  // shown unless the user said otherwise
    try {
        if (!launcher.instances.get(instance_id).featured) return std::nullopt;
    } catch (const CoreError&) { return std::nullopt; }
    // A featured instance whose pack is not in the list gets nothing.
    for (const FeaturedPack& pack : featured_packs())
        if (pack.id == instance_id) return pack.server;
    return std::nullopt;
}

// The page does not see it, so that it comes back with no list from there.
bool is_out_of_sight(const StoredServer& server, const std::optional<FeaturedServer>& featured) {
    // Compared by address alone, so a stored copy under another name, in capitals or with :25565
    // is out of sight too.
    return server.hidden || (featured && server_ip_eq(server.entry.ip, featured->ip));
}

// Nothing when there is no list, or none that anybody can read: that one is kept beside the new one.
std::optional<std::vector<StoredServer>> stored_servers(const fs::path& file) {
    try {
        // Only nbt::Error is caught. Any other failure to read passes on, so that file is not
        // replaced by a new list.
        if (auto bytes = base::read_file_if_present(file)) return read_servers(*std::move(bytes));
    } catch (const nbt::Error&) { base::set_aside(file); }
    return std::nullopt;
}

// Stricter than server_ip_eq: an entry whose name or address was edited in any way counts as one
// removed and another added.
bool is_same(const ServerEntry& a, const ServerEntry& b) { return a.name == b.name && a.ip == b.ip; }

bool contains(const std::vector<ServerEntry>& list, const ServerEntry& server) {
    return std::ranges::any_of(list, [&](const ServerEntry& one) { return is_same(one, server); });
}

// The list as the player left it, with what the game did to the file since: both may have added and removed servers.
std::vector<std::string> merged(const std::vector<ServerEntry>& wanted, const std::vector<ServerEntry>& known,
                                std::vector<StoredServer> stored, const std::optional<FeaturedServer>& featured) {
    // With A and B known, B and C wanted, and A, B and D stored, B keeps its bytes and C is
    // encoded. A is dropped because the player removed it, and D, which the game added, goes in at
    // index 2. The result is B, C, D.
    std::vector<std::string> servers;
    // Lets two equal wanted entries take two stored ones, not the same one twice.
    std::vector<bool> placed(stored.size());
    for (const ServerEntry& server : wanted) {
        // It comes from the pack, not from the file, and list_servers adds it afresh.
        if (server.featured) continue;
        std::size_t at = 0;
        while (at < stored.size() && (placed[at] || stored[at].hidden || !is_same(stored[at].entry, server))) ++at;
        if (at < stored.size()) {
            placed[at] = true;
            servers.push_back(std::move(stored[at].bytes));
        } else if (!contains(known, server)) {
            // Only a server that was not known is new. A known one that is no longer stored was
            // removed by the game and stays removed.
            servers.push_back(encode(server));
        }
    }
    // A stored entry that no wanted one took was either removed by the player or never shown to
    // them, and only the second kind comes back. min keeps its place inside a list that may have
    // become shorter.
    for (std::size_t i = 0; i < stored.size(); ++i)  // each where it stood
        if (!placed[i] && (is_out_of_sight(stored[i], featured) || !contains(known, stored[i].entry)))
            servers.insert(servers.begin() + static_cast<std::ptrdiff_t>(std::min(i, servers.size())),
                           std::move(stored[i].bytes));
    return servers;
}

std::string document_of(const std::vector<std::string>& servers) {
    nbt::Writer writer;
    writer.begin_root();
    // The list states its length before its entries, so the count must match the raw entries that
    // follow.
    writer.begin_compounds("servers", servers.size());
    for (const std::string& server : servers) writer.raw(server);
    writer.end();
    return writer.document();
}

}  // namespace

json::Fields ServerEntry::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ServerEntry::name>("name"),
        json::required<&ServerEntry::ip>("ip"),
        json::sparse<&ServerEntry::icon>("icon"),
        json::sparse<&ServerEntry::accept_textures>("accept_textures"),
        json::optional<&ServerEntry::featured>("featured"),
        json::optional<&ServerEntry::starred>("starred"),
    };
    return {"ServerEntry", fields};
}

std::vector<ServerEntry> list_servers(const Launcher& launcher, const std::string& instance_id) {
    const auto featured = featured_server(launcher, instance_id);
    std::vector<ServerEntry> servers;
    if (featured) servers.push_back({.name = featured->name, .ip = featured->ip, .featured = true, .starred = true});
    try {
        // read_servers gives the whole list or throws, so a damaged file adds no servers at all,
        // not half a list.
        for (StoredServer& server : read_servers(base::read_file(launcher.paths.instance_servers_file(instance_id))))
            if (!is_out_of_sight(server, featured)) servers.push_back(std::move(server.entry));
    } catch (const base::FileError&) {
    } catch (const nbt::Error&) {}

    const auto starred = stars::load(launcher.paths, instance_id).servers;
    for (ServerEntry& server : servers)
        if (!server.featured)
            server.starred = std::ranges::count(starred, stars::server_key(server.name, server.ip)) > 0;
    return servers;
}

void write_servers(const Launcher& launcher, const std::string& instance_id, const std::vector<ServerEntry>& wanted,
                   const std::vector<ServerEntry>& known) {
    const fs::path file = launcher.paths.instance_servers_file(instance_id);
    // Taken before the file is read and held past the replacement, since a merge with an older
    // reading would undo what another writer did in between.
    const base::Turn turn(file.string(), {});
    try {
        with_io_errors([&] {
            base::create_folders(file.parent_path());
            auto stored = stored_servers(file);
            // Without a stored list, known has to be empty too. Otherwise merged would take the
            // known servers for ones the game removed and write none of them.
            const bool is_new = !stored;
            base::replace_file(file, document_of(merged(wanted, is_new ? std::vector<ServerEntry>() : known,
                                                        std::move(stored).value_or(std::vector<StoredServer>()),
                                                        featured_server(launcher, instance_id))));
        });
    } catch (const nbt::Error& error) {
        // stored_servers deals with an unreadable old list itself, so an error that arrives here
        // comes from building the new document.
        throw ModpackError("failed to write servers.dat: " + std::string(error.what()));
    }
}

}  // namespace saves
}  // namespace Vornick_core
