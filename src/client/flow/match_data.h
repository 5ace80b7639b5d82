#pragma once

#include "client/view/game_data.h"

namespace vh {
struct Settings;
}
namespace vh::net {
class MpClient;
struct ReplayHeader;
}  // namespace vh::net

// Puts together the very data on which a match is played, or was. All of it throws a text for the player, and
// changes nothing that exists.
namespace vh::client {

struct MatchData {
    hpi::Vfs vfs;
    std::string mapPath;
    std::vector<std::string> cosmeticModsInUse;  // Of those that are always on.
    std::vector<std::string> leftOut;  // Cosmetic packs that would change the match, each with its reason.
};

// For the game that the session's room has begun: its game mods and its copy of the map, and the player's
// cosmetic packs.
MatchData mountForMatch(const net::MpClient& session, const GameData& data, const Settings& settings);

// For a replay: the packages that it names, from the cache or made anew from the installation.
MatchData mountForReplay(const net::ReplayHeader& replay, const std::filesystem::path& dataDir,
                         const Settings& settings);

}  // namespace vh::client
