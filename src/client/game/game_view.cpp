#include "client/game/game_view.h"

#include "client/flow/benchmark.h"
#include "client/flow/net_match.h"
#include "client/flow/replay_player.h"
#include "client/flow/voice_chat.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/lobby/lobby.h"
#include "data/archives/sides.h"
#include "platform/wall_clock.h"
#include "sim/setup/registry_setup.h"
#include "ui/screens/load_screen.h"
#include "ui/settings/settings_store.h"

#include <random>

namespace vh::client {

namespace {

// A view that waited for the mouse to move would show it in the corner.
Pointer restingPointer(const Gpu& gpu) {
    if (!gpu.window() || SDL_GetMouseFocus() != gpu.window()) return {};
    return {.pointerRaw = readPointer(gpu), .pointerInWindow = true};
}

}  // namespace

GameView::GameView(const Lent& borrowed, ViewSource source)
    : lent(borrowed),
      data{std::move(source.vfs),     {}, std::move(source.dataDir), source.modUse,
           std::move(source.mapPath), {}},
      prefs(lent.settings.value),
      window(lent.gpu.outputSize()),
      pool(std::thread::hardware_concurrency()),
      driver(data.registry, snapshots, lent.clock),
      terrain(lent.gpu, lent.clock, data.vfs, data.mapPath),
      sound(data.vfs, messages, std::random_device{}()) {
    sim::setupRegistry(data.registry, data.vfs);
    viewer.hudSidePrefix = sides::lowerPrefix(0);
    camera.setMapSize(terrain.mapSize().w, terrain.mapSize().h);
    stage = std::make_unique<Stage>(*this);
    pointer = restingPointer(lent.gpu);
    applySettings(*this);
    cursors.load(lent.gpu, data.vfs);
    if (lent.session)
        net = std::make_unique<NetMatch>(
            NetMatch::Parts{*lent.session, driver, snapshots, viewer, messages, outbox, requests},
            lent.settings.replayDir());
    if (lent.session && lent.voice)
        voice = std::make_unique<VoiceChat>(
            VoiceChat::Parts{*lent.voice, *lent.session, viewer, lent.settings.value, prefs.hotkeys});
}

GameView::~GameView() { driver.stopSimThread(SimDriver::Stop::Discard); }

Moment GameView::moment() const {
    return {snapshots.frame(), snapshots.alpha(), snapshots.facts, terrain.ground(), viewer, prefs, camera,
            {prefs, window},   lent.clock.ms()};
}

}  // namespace vh::client
