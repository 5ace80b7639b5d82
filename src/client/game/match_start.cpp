#include "base/report.h"
#include "client/flow/benchmark.h"
#include "client/flow/loading.h"
#include "client/flow/match_data.h"
#include "client/flow/net_match.h"
#include "client/flow/replay_player.h"
#include "client/flow/seating.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/lobby/lobby.h"
#include "client/view/camera_moves.h"
#include "client/visuals/impacts.h"
#include "data/archives/gameplay_digest.h"
#include "net/session/mp_client.h"
#include "platform/wall_clock.h"
#include "sim/setup/findings.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/mission_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/setup/room_match.h"
#include "sim/world/world.h"
#include "ui/screens/load_screen.h"
#include "ui/settings/settings_store.h"

#include <future>

namespace vh::client {

namespace {

// Nothing is left that reads the data set or points into its types.
void strikeStage(GameView& v) {
    v.driver.stopSimThread(SimDriver::Stop::Discard);
    v.stage.reset();
    v.lobby.reset();
    v.terrain.quiesce();
    v.sound.stopReaders();
    v.snapshots.clear();
    v.driver.idleWorld().resetForMatch();
}

void replaceData(GameView& v, MatchData match) {
    v.data.vfs = std::move(match.vfs);
    v.data.mapPath = std::move(match.mapPath);
    v.data.cosmeticModsInUse = std::move(match.cosmeticModsInUse);
    v.data.registry.clear();
    sim::setupRegistry(v.data.registry, v.data.vfs);
    v.sound.reload();
    v.cursors.load(v.lent.gpu, v.data.vfs);
    for (const std::string& pack : match.leftOut)
        v.messages.addChat({.sender = "SYSTEM", .text = "COSMETIC MOD LEFT OUT: " + pack, .system = true});
    for (const std::string& doubt : sim::findingsIn(v.data.registry).doubts())
        v.messages.addChat({.sender = "SYSTEM", .text = doubt, .system = true});
}

void setUpMission(GameView& v) {
    const std::string& mission = v.viewer.missionSpec;
    const auto setup = sim::setupMission(v.driver.idleWorld(), v.data.registry, v.data.vfs, mission);
    if (!setup) throw std::runtime_error("mission '" + mission + "' is not in this game data");
    v.viewer.revealAll |= setup->noLineOfSight && setup->noMapping;
}

// A mission brings all its rules with it, and takes nothing from the config.
void setUpWorld(GameView& v, sim::MatchConfig config) {
    if (!v.viewer.missionSpec.empty()) return setUpMission(v);
    sim::World& world = v.driver.idleWorld();
    config.ruleTrace = v.ruleTrace;
    config.dataSet = &v.data.vfs;
    config.mapName = v.data.mapPath;
    sim::setupMatch(world, v.data.registry, config);
    if (sim::hasScenarioOutcomes(world))
        logLine("map scenario: %zu units at the start", world.roster.units.size());
}

}  // namespace

void showMatch(GameView& v) {
    v.driver.beginMatch(v.viewer.facts());
    v.stage->features.loadFeatures(v.driver.door(), v.terrain.map());
    loadEffects(v.stage->art, v.data.registry, v.snapshots.facts.lavaWorld);
    v.stage->scene.bodies.stockUp();
    v.camera.setMapSize(v.terrain.mapSize().w, v.terrain.mapSize().h);
    startAtCommander(v.camera, v.stage->control, v.snapshots.frame(), v.viewer.localPlayer);
    // Who watches sees much ground at once, and nothing can stand in yet for what the first frame leaves out.
    v.terrain.view.finishChunks();
}

void startMatch(GameView& v) {
    net::MpClient& session = *v.lent.session;
    net::RoomView room = session.room();
    // Somebody may have left since, with a start and that news in one poll. Every peer sets up the seats of
    // the start, and the first ticks say who has gone.
    room.slots = session.game.seatsAtStart;
    takeSeats(v.viewer, room, session.lobby.spectator);
    const std::string mapTitle =
        v.lobby ? v.lobby->state.maps.mapTitle(room.map) : MapList(v.data.vfs).mapTitle(room.map);
    v.loadScreen = loadScreenFor(session, v.lent.gpu, v.data.vfs, v.lent.clock, mapTitle);
    LoadScreen& progress = *v.loadScreen;
    progress.overlay = v.lent.overlay;
    progress.playSound = [&v](const std::string& key, const std::string& label) {
        v.sound.playGuiSound(key, "loading", label);
    };
    progress.setPart(LoadPart::Textures, 0);
    v.driver.logSimThreads();

    MatchData match = mountForMatch(session, v.data, v.lent.settings.value);
    strikeStage(v);
    replaceData(v, std::move(match));
    progress.setPart(LoadPart::Units, 50);
    // Takes seconds with a large installation, and is asked for only when all else is loaded. Where the
    // system has no thread to spare, it is worked out then: launch::async would throw.
    std::future<std::uint64_t> dataDigest =
        std::async([&data = std::as_const(v.data.vfs)] { return hpi::gameplayHash(data); });

    v.terrain.reload(v.data.mapPath);
    v.stage = std::make_unique<Stage>(v);
    progress.setPartQuiet(LoadPart::Textures, 100);
    progress.setPart(LoadPart::Terrain, 100);

    sim::MatchConfig config = net::matchConfigFor(room.options, room.slots, session.game.seed, false);
    config.localSeat = room.mySeat;
    setUpWorld(v, std::move(config));
    progress.setPart(LoadPart::Units, 100);

    showMatch(v);
    v.stage->control.scoreTableOpen = v.viewer.spectator;
    progress.setPartQuiet(LoadPart::Animation, 100);
    progress.setPartQuiet(LoadPart::Models, 100);
    progress.setPart(LoadPart::Explosions, 100);

    v.net->beginRecording(dataDigest.get(), v.lent.clock.ms());
    if (!room.mission.empty() && !v.viewer.spectator) showBriefing(v);
    v.net->started(v.lent.clock.ms());
    if (v.benchmark) v.benchmark->baseline(v.lent.clock.ms());
    v.requests.modalShown = true;
}

void startReplay(GameView& v, net::ReplayFile replay) {
    watchReplay(v.viewer, replay);
    setUpWorld(v, replay.config);
    v.driver.logSimThreads();
    showMatch(v);
    v.replay =
        std::make_unique<ReplayPlayer>(ReplayPlayer::Parts{v.driver, v.snapshots, v.viewer, v.messages},
                                       std::move(replay.bundles), std::move(replay.checks));
}

void startLocalMatch(GameView& v, sim::MatchConfig config) {
    setUpWorld(v, std::move(config));
    showMatch(v);
}

}  // namespace vh::client
