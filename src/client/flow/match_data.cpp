#include "client/flow/match_data.h"

#include "base/report.h"
#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "net/packages/cache.h"
#include "net/packages/cache_folders.h"
#include "net/packages/map_building.h"
#include "net/packages/mod_package.h"
#include "net/session/mp_client.h"
#include "sim/setup/mission_setup.h"
#include "ui/settings/settings.h"

#include <algorithm>
#include <cinttypes>

namespace vh::client {

namespace {

using net::maps::PackagePtr;

std::vector<std::string> alwaysOnAndMounted(const std::filesystem::path& dataDir,
                                            const std::vector<std::string>& leftOut) {
    std::vector<std::string> packs = hpi::alwaysEnabledPacks(dataDir, hpi::ModKind::Cosmetic);
    std::erase_if(packs, [&](const std::string& pack) {
        return std::ranges::any_of(leftOut,
                                   [&](const std::string& entry) { return entry.starts_with(pack + " ("); });
    });
    return packs;
}

// Whatever keeps the installation from giving a package only means that it does not have the recorded one.
template <class Build>
PackagePtr rebuilt(const std::string& digest, Build&& build) {
    try {
        if (PackagePtr package = build(); package->digest == digest) return package;
    } catch (const std::exception&) {}
    return nullptr;
}

hpi::FileMap recordedMods(const std::string& digest, const std::filesystem::path& dataDir) {
    if (digest.empty()) return {};
    const std::filesystem::path root = hpi::userMapRoot();
    PackagePtr package = root.empty() ? nullptr : net::mods::loadCache(root, digest);
    if (!package) package = rebuilt(digest, [&] { return net::mods::build(dataDir, {}); });
    if (package) return *package->files;
    // Mods of the same names are no help: it has to be the very file.
    throw std::runtime_error("its game mods are missing: copy " + std::string(net::modFolder) + "/" +
                             digest.substr(0, 8) + "... from a player of it");
}

PackagePtr recordedMap(const net::ReplayHeader& replay, const std::filesystem::path& dataDir) {
    const std::filesystem::path root = hpi::userMapRoot();
    PackagePtr package = root.empty() ? nullptr : net::maps::loadCache(root, replay.mapKey);
    // Built as its host did: with the game mods, and without what only this player sees.
    const auto build = [&] {
        hpi::Vfs data = hpi::mountRetailRoot(dataDir, {}, {});
        data.modOverlay = std::make_shared<const hpi::FileMap>(recordedMods(replay.modKey, dataDir));
        return net::maps::build(data, replay.map);
    };
    if (!package) package = rebuilt(replay.mapKey, build);
    // The page has one line for this and cuts off its end.
    if (!package)
        throw std::runtime_error("its map is missing: copy " + std::string(net::mapFolder) + "/" +
                                 replay.mapKey.substr(0, 8) + "... from a player of it (" + replay.map + ")");
    return package;
}

void playFrom(const net::maps::Package& map, MatchData& match) {
    match.vfs.packageOverlay = map.files;
    match.mapPath = map.name;
}

// They hold what only this player has, features among it. Even an empty overlay hides them.
void hideMapFolders(MatchData& match) { match.vfs.packageOverlay = std::make_shared<hpi::FileMap>(); }

}  // namespace

MatchData mountForMatch(const net::MpClient& session, const GameData& data, const Settings& settings) {
    const net::RoomView& room = session.room();
    const bool cosmetics = data.modUse.cosmetic;
    MatchData match;
    match.vfs = session.mods.modVfs(cosmetics ? settings.cosmeticPacks : std::vector<std::string>{},
                                    cosmetics, match.leftOut);
    if (cosmetics) match.cosmeticModsInUse = alwaysOnAndMounted(data.dataDir, match.leftOut);
    for (const std::string& entry : match.leftOut) logLine("mods: cosmetic mod left out: %s", entry.c_str());

    if (net::needsMapPackage(room.map, room.mission) && session.map.package &&
        session.map.verifiedFor == room.gameId) {
        playFrom(*session.map.package, match);
        return match;
    }
    hideMapFolders(match);
    match.mapPath =
        room.mission.empty() ? hpi::findMap(match.vfs, room.map) : sim::missionMapPath(room.mission);
    if (match.mapPath.empty()) throw std::runtime_error("selected map is missing: " + room.map);
    return match;
}

MatchData mountForReplay(const net::ReplayHeader& replay, const std::filesystem::path& dataDir,
                         const Settings& settings) {
    MatchData match;
    match.vfs = hpi::mountPlayVfs(
        dataDir, recordedMods(replay.modKey, dataDir),
        replay.mission.empty() ? settings.cosmeticPacks : std::vector<std::string>{}, true, &match.leftOut);
    for (const std::string& entry : match.leftOut)
        logLine("replay: cosmetic mod left out: %s", entry.c_str());

    if (!replay.mission.empty()) {
        hideMapFolders(match);
        match.mapPath = sim::missionMapPath(replay.mission);
        if (!match.vfs.has(match.mapPath))
            throw std::runtime_error("mission '" + replay.mission + "' is not in this game data");
    } else if (!replay.mapKey.empty()) {
        playFrom(*recordedMap(replay, dataDir), match);
    } else {
        hideMapFolders(match);
        match.mapPath = hpi::findMap(match.vfs, replay.map);
        if (match.mapPath.empty())
            throw std::runtime_error("map '" + replay.map + "' is not in this game data");
    }
    if (const std::uint64_t own = hpi::gameplayHash(match.vfs); own != replay.dataHash)
        logLine("replay: WARNING -- recorded on gameplay data %016" PRIx64 ", yours is %016" PRIx64
                ". Playback will diverge from the recording.",
                replay.dataHash, own);
    return match;
}

}  // namespace vh::client
