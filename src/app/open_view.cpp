/*
 * Builds the view of a game from a launch or a replay. For a launch, `openGameView` mounts the
 * data, finds a map and creates the view; then it either leaves a plan in `autoRoom`, as for a
 * mission, a skirmish or a benchmark, or opens the lobby. `makeReplayView` lets the replay decide
 * what is mounted and starts it at once. A map or replay that cannot be had is thrown as a text.
 */
#include "app/open_view.h"

#include "app/server_visit.h"
#include "app/shell.h"
#include "base/report.h"
#include "client/flow/benchmark.h"
#include "client/flow/match_data.h"
#include "client/flow/net_match.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/room/lobby_state.h"
#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "data/archives/sides.h"
#include "data/archives/virtual_path.h"
#include "net/replays/replay_file.h"
#include "ui/screens/load_screen.h"
#include "ui/settings/settings_store.h"

#include <algorithm>

namespace vh::app {

namespace {

using Kind = Launch::Kind;

// The map on which a view is opened. Until a room has chosen one, any will do.
std::string firstMapPath(const hpi::Vfs& data, const Launch& launch, const std::string& dataDir) {
    // Without a name the usual map is taken, and only data without maps is an error. A name that
    // is given must be found: no other map takes its place.
    if (launch.map.empty()) {
        std::string path = hpi::usualMap(data).second;
        if (path.empty()) throw std::runtime_error("this game data has no maps");
        return path;
    }
    if (std::string path = hpi::findMap(data, launch.map); !path.empty()) return path;
    logLine("map '%s' not found in %s", launch.map.c_str(), dataDir.c_str());
    throw std::runtime_error("map '" + launch.map + "' not found");
}

void openLobby(client::GameView& view, const Launch& launch, ServerVisit& visit) {
    using As = client::Entrance::As;
    client::LobbyState& lobby = client::openLobby(view);
    // The kinds exclude each other, so at most one of these applies. A visit to a server with an
    // account matches none, and its lobby stays as it was opened.
    if (launch.kind == Kind::SinglePlay) lobby.openSinglePlayerRoom({});
    if (launch.kind == Kind::TestMap) lobby.openSinglePlayerRoom(launch.map);
    if (launch.kind == Kind::HostLan) lobby.hostLanGame(launch.password);
    if (launch.kind == Kind::JoinLan) lobby.joinLanGame(As::Player, launch.password);
    if (launch.kind == Kind::WatchLan) lobby.joinLanGame(As::Watcher, launch.password);
    // Without a load screen there are no steps to show, and the map list is not built here either.
    if (!visit.progress) return;

    visit.progress->setPartQuiet(LoadPart::GameRoom, 100);
    visit.step("Finding maps");
    lobby.buildMapList([&](std::size_t done, std::size_t all) {
        visit.progress->setPartQuiet(LoadPart::MapList, 100);
        // Multiplying comes first, because whole numbers would otherwise give 0 until the last
        // map: 30 of 120 makes 3000 / 120 = 25.
        visit.progress->setPartQuiet(LoadPart::Maps, static_cast<int>(100 * done / all));
        visit.step("Reading maps " + std::to_string(done) + " / " + std::to_string(all));
    });
    visit.step("Ready");
}

// In data without the usual arena, the map with the most seats stands in.
std::string arenaIn(const hpi::Vfs& data) {
    constexpr const char* usual = "broadlevels";
    if (!hpi::findMap(data, usual).empty()) return usual;
    // The number of seats is the key of the comparison, and among equals the first map wins. `max`
    // needs at least one map; `firstMapPath` has run before this and throws when it finds none.
    return std::ranges::max(hpi::listMaps(data), {},
                            [&](const auto& map) { return client::capacityFor(data, map.second); })
        .first;
}

void openBenchmark(client::GameView& view, int level) {
    const Settings& settings = view.lent.settings.value;
    const std::string arena = arenaIn(view.data.vfs);
    view.viewer.benchmarkMode = true;
    view.benchmark =
        std::make_unique<client::Benchmark>(level, arena, view.messages.status, view.lent.gpu.budget);
    // The plan in `autoRoom` is also what makes `openGameView` pass over the lobby.
    view.net->autoRoom.emplace(
        client::benchmarkPlan(arena, level, settings.benchmarkPathfinding, settings.benchmarkSpeed));
}

void openRoom(client::GameView& view, const Launch& launch) {
    // A LAN host runs its server here as well, but does not count as a single player. On the next
    // line only those who join or watch are guests, as the host is not remote.
    view.viewer.singlePlayer = launch.needsLocalServer() && !launch.onLan();
    view.net->lifeline.lanGuest = launch.onLan() && launch.remote();
    view.net->carriesServer = launch.kind == Kind::HostLan;
    if (launch.kind == Kind::Benchmark) openBenchmark(view, launch.benchmarkLevel);
    if (launch.kind == Kind::Mission) {
        view.chapter = {launch.chapter, launch.missionTitle};
        view.net->autoRoom.emplace(
            client::missionPlan(launch.missionSpec, launch.map, launch.side, view.data.modUse.game));
    }
    // The seats are counted on the map with which the view was created, so the view must have its
    // data by now.
    if (launch.kind == Kind::Skirmish)
        view.net->autoRoom.emplace(client::skirmishPlan(
            launch.skirmish, client::capacityFor(view.data.vfs, view.data.mapPath), view.data.modUse.game));
}

}  // namespace

std::unique_ptr<client::GameView> openGameView(Shell& shell, const Launch& launch, ServerVisit& visit,
                                               const client::SimThreads& threads) {
    visit.step("Preparing the game room");
    // A benchmark takes no mods, or its load would depend on what the player has installed.
    const bool mods = launch.kind != Kind::Benchmark;
    client::ViewSource source{
        .vfs = {}, .mapPath = {}, .dataDir = u8path(shell.folder.path), .modUse = {mods, mods}};
    // The data is mounted before the map is looked up in it. Both must be in place before `source`
    // is moved into the view.
    source.vfs = hpi::mountRetailRoot(source.dataDir, {}, {});
    source.mapPath = firstMapPath(source.vfs, launch, shell.folder.path);

    auto view =
        std::make_unique<client::GameView>(client::Lent{shell.window.gpu, shell.settings, shell.clock,
                                                        &visit.session, &shell.voice, &shell.streaming},
                                           std::move(source));
    view->driver.latchSimThreads(threads);
    view->ruleTrace = launch.ruleTrace;
    if (visit.server) view->messages.status.benchServerPid = visit.server->processId();
    openRoom(*view, launch);
    // This has to follow `openRoom`, which sets the plan if the launch has one.
    if (!view->net->autoRoom) openLobby(*view, launch, visit);
    // The load screen goes last, since `openLobby` and its steps still report to it.
    visit.progress.reset();
    return view;
}

std::unique_ptr<client::GameView> makeReplayView(Shell& shell, const std::string& path,
                                                 const client::SimThreads& threads) {
    // A random map has to be made again, and a large installation takes its time too.
    LoadScreen progress(shell.window.gpu, shell.data, shell.clock);
    progress.overlay = &shell.streaming;
    progress.setPart(LoadPart::Textures, 0);

    net::ReplayFile replay;
    // The reader's own reason is preferred; the general text serves when it gave none.
    if (!net::loadReplayFile(u8path(path), replay))
        throw std::runtime_error(replay.error.empty() ? "cannot read that replay" : replay.error);
    const std::filesystem::path dataDir = u8path(shell.folder.path);
    client::MatchData data = client::mountForReplay(replay, dataDir, shell.settings.value);

    // The null stands where a launched game passes its server session, which a replay does not
    // have.
    auto view = std::make_unique<client::GameView>(
        client::Lent{shell.window.gpu, shell.settings, shell.clock, nullptr, &shell.voice, &shell.streaming},
        client::ViewSource{std::move(data.vfs), data.mapPath, dataDir, {true, true}});
    for (const LoadPart part : {LoadPart::Textures, LoadPart::Animation, LoadPart::Models})
        progress.setPartQuiet(part, 100);
    progress.setPart(LoadPart::Terrain, 100);
    view->driver.latchSimThreads(threads);
    logLine("replay: %s -- map '%s', %zu ticks (format %u, recorded by %s, %zu hash checkpoints)",
            path.c_str(), replay.map.c_str(), replay.bundles.size(), replay.format, replay.version.c_str(),
            replay.checks.size());
    // The replay is moved away here, so the log line that reads it has to come before.
    client::startReplay(*view, std::move(replay));
    return view;
}

}  // namespace vh::app
