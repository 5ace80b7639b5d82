/*
 * Readies a frame before it is drawn. present picks the snapshot, by the clock for a session or
 * replay and otherwise the newest, and then fits selection and placement to it. prepare takes the
 * window size, applies requested settings and sets up camera, filter and sound.
 */
#include "client/flow/net_match.h"
#include "client/flow/replay_player.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/view/camera_moves.h"
#include "platform/wall_clock.h"

#include <utility>

namespace vh::client {

void present(GameView& v) {
    if (v.lent.session || v.replay) {
        v.snapshots.presentByClock(v.lent.clock.ns(), v.viewer.animSpeed());
    } else {
        v.snapshots.presentNewest(v.lent.clock.ns());
    }
    v.viewer.inLobby = v.net && v.net->inLobbyPhase();
    NetStatus& status = v.messages.status;
    // Zero means not started: the clock starts once, at the first frame with a tick other than 0.
    if (status.statsClockStartMs == 0 && v.snapshots.frame().tick != 0)
        status.statsClockStartMs = v.lent.clock.ms();

    pruneSelection(v.stage->control, v.snapshots.frame(), v.viewer);
    v.stage->orders.placement.newFrame();
}

void prepare(GameView& v, PixelSize window) {
    // Read before the window and the settings change, since either can alter the layout.
    const PixelSize before = v.moment().layout.view;
    v.window = window;
    if (std::exchange(v.requests.applySettings, false)) applySettings(v);
    if (const PixelSize now = v.moment().layout.view; now != before) v.camera.resizeView(before, now);
    prepareCamera(v.camera, v.moment());
    v.terrain.view.setBilinear(v.stage->art.updateWorldFilter(v.camera.zoom));
    v.sound.listen(v.moment());
}

}  // namespace vh::client
