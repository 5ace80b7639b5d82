#include "app/test_map.h"

#include "app/start_failure.h"
#include "app/trace_log.h"
#include "base/report.h"
#include "data/archives/installation.h"
#include "data/archives/mods.h"
#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "net/packages/cache.h"
#include "net/packages/map_building.h"
#include "sim/setup/scenario_header.h"
#include "ui/settings/settings_store.h"

#include <SDL_filesystem.h>
#include <algorithm>

namespace vh::app {

namespace {

// The log goes to the map editor's own folder, where its author looks for it.
sim::RuleTrace traceFor(const net::maps::Package& map, const std::string& snapshot) {
    hpi::Vfs contents;
    contents.packageOverlay = map.files;
    if (!sim::readScenarioHeader(contents, map.name).traced) return {};
    const std::unique_ptr<char, void (*)(void*)> folder(SDL_GetPrefPath("ZEruzeze", "Plotwright"), SDL_free);
    if (!folder) throw std::runtime_error("Cannot locate the trigger log folder");
    return std::bind_front(&ScenarioTraceLog::append, std::make_shared<ScenarioTraceLog>(scenarioTracePath(
                                                          u8path(folder.get()), u8path(snapshot))));
}

Launch importMap(hpi::Vfs& data, const std::string& snapshot) {
    const net::maps::PackagePtr package = net::maps::importSnapshot(data, u8path(snapshot));
    const std::filesystem::path root = hpi::userMapRoot();
    if (root.empty()) throw std::runtime_error("Cannot locate the per-user map folder");
    net::maps::saveCache(root, *package);
    data.refreshMapCache(root);

    const std::string name =
        std::string(vpath::stem(package->name)) + " [" + package->digest.substr(0, 16) + "]";
    if (hpi::findMap(data, name).empty())
        throw std::runtime_error("Verified test map is missing from the map catalog");
    return {.kind = Launch::Kind::TestMap, .map = name, .ruleTrace = traceFor(*package, snapshot)};
}

[[noreturn]] void refuseMod(const std::string& why) {
    throw StartFailure("Test in game: " + why, "Cannot test game mod", why);
}

}  // namespace

Launch prepareTestMap(hpi::Vfs& data, const std::string& snapshot) {
    try {
        return importMap(data, snapshot);
    } catch (const std::exception& error) {
        throw StartFailure(std::string("Test Map: ") + error.what(), "Cannot test map", error.what());
    }
}

void selectGameMod(const std::string& pack, bool withTestMap, const std::string& dataDir,
                   SettingsStore& settings) {
    if (!withTestMap) refuseMod("--game-mod is only used with --play-map");
    const auto among = [&](const std::vector<std::string>& packs) {
        return std::ranges::count(packs, pack) != 0;
    };
    std::vector<std::string>& ticked = settings.value.spRoom.gamePacks;
    if (among(hpi::alwaysEnabledPacks(u8path(dataDir), hpi::ModKind::Game))) {
        ticked.clear();
        logLine("Test in game: game mod %s is already always enabled; no pack ticked for this run",
                pack.c_str());
    } else if (among(hpi::modPacks(u8path(dataDir), hpi::ModKind::Game))) {
        ticked = {pack};
        logLine("Test in game: game mod %s ticked for this run", pack.c_str());
    } else {
        refuseMod("There is no game mod \"" + pack + "\" in " + dataDir + "/mods/game or " + dataDir +
                  "/mods/game/always_enabled");
    }
    settings.setLaunchGameModPacks(ticked);
}

}  // namespace vh::app
