// What is installed of an instance's pack, of whatever kind it is.
#pragma once

#include "Vornick-core/launcher.h"
#include "packwiz/sync/transaction.h"

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

packwiz::InstallPlace install_place(const Paths&, const std::string& instance_id);

// What the last installation recorded; empty when there was none. Throws ModpackError.
packwiz::Manifest installed_pack(const Launcher&, const std::string& instance_id);

// Asks nobody, so that it can be told without a network.
enum class PackState : std::uint8_t {
    unfinished,  // mods are missing: a world would be damaged
    playable,    // all is there that could be had, or that another launcher had installed
    complete,
};
PackState pack_state(const Launcher&, const Instance&);  // throws ModpackError for a damaged record

// For installations into the instance: with its files, game version, loader and the pack's version change, and never
// without them. An unlocked instance keeps its own versions as long as the pack's stay the same.
packwiz::OnInstalled follow_installed(Launcher&, const std::string& instance_id);

// For an instance that is locked again: the game version and loader that belong to its pack's files.
void take_back_versions(Instance&, const packwiz::Manifest& installed);

// Whether a pack is there to bring the instance to: at its provider, at an address, or in a kept archive.
bool follows_pack(const Launcher&, const Instance&);
std::optional<packwiz::Source> kept_archive_provider(const Paths&, const Instance&);

// For the start of the launcher, before anything else works on instances: installations that were killed, of packs and
// of the player's own content, are finished, or undone where they cannot go on.
void finish_installations(Launcher&);
// What killed ones left that nobody needs any more. May run beside other work.
void remove_leftovers(const Launcher&);
// Before the game starts. Throws CoreError.
void finish_installation(Launcher&, const std::string& instance_id, const std::stop_token&);

}  // namespace Vornick_core
