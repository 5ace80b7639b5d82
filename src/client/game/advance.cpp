#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/view/camera_moves.h"

namespace vh::client {

void advance(GameView& v, float dt) {
    cameraFrame(v.camera, v.moment(), v.pointer, v.stage->control, dt);

    v.driver.applyLocal(std::exchange(v.outbox.pendingCommands, {}));
    if (!v.viewer.paused) v.driver.update(dt * v.viewer.speedMult(), v.viewer.viewpoint());
    cosmeticStep(v, v.viewer.paused ? 0 : dt * v.viewer.speedMult());

    v.stage->visuals.animFrame(v.moment(), v.stage->control.selection, dt);
}

}  // namespace vh::client
