/*
 * Moves the match on by one frame's time. Camera and panels go first, then a single source steps
 * the match: a replay if there is one, else the network match, else the local world. The source
 * answers with a Due, by which advance starts a match, silences the sound, resets the display or
 * runs a cosmetic step.
 */
#include "client/flow/benchmark.h"
#include "client/flow/net_match.h"
#include "client/flow/replay_player.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/lobby/lobby.h"
#include "client/view/camera_moves.h"
#include "platform/wall_clock.h"

namespace vh::client {

namespace {

// A pause still hands over the pending commands and updates with zero seconds. The cosmetic time
// is then 0 but set, so cosmeticStep runs all the same.
Due stepLocalWorld(GameView& v, float dt) {
    v.driver.applyLocal(std::exchange(v.outbox.pendingCommands, {}));
    const float seconds = v.viewer.paused ? 0 : dt * v.viewer.speedMult();
    v.driver.update(seconds, v.viewer.facts());
    return {.cosmetic = seconds};
}

Due stepMatch(GameView& v, float dt) {
    if (v.replay) return v.replay->step(dt, v.stage->control);
    if (v.net) return v.net->step(v.lent.clock.ms());
    return stepLocalWorld(v, dt);
}

}  // namespace

void advance(GameView& v, float dt) {
    if (v.benchmark && v.benchmark->done()) return;  // The match stands still under its results.
    cameraFrame(v.camera, v.moment(), v.pointer, v.stage->control, dt);
    v.camera.clampOffset(v.moment().layout.view);  // Following and scrolling know no edge of the map.
    v.messages.ageChat(v.viewer.paused ? 0 : dt, v.lent.clock.ms());

    v.stage->panels.step(v.moment(), v.held);
    const Due due = stepMatch(v, dt);
    if (due.start) startMatch(v);
    if (v.lobby) v.lobby->state.step(v.lent.clock.ms());
    if (v.net) {
        v.viewer.inLobby = v.net->inLobbyPhase();
        v.sound.soundsFrom = v.net->catchUpTarget();
    }
    v.sound.bank.silenced = due.silenced;
    // Before the cosmetic step, or the reset would wipe what that step has just put up.
    if (due.resetDisplay) resetDisplay(v);
    if (due.cosmetic) cosmeticStep(v, *due.cosmetic);

    if (v.benchmark) v.benchmark->step(v.moment(), v.camera);
    v.stage->visuals.animFrame(v.moment(), v.stage->control.selection, dt);
}

}  // namespace vh::client
