#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"

namespace vh::client {

void dropRenderTargets(GameView& v) {
    v.terrain.view.invalidateRenderTargets();
    v.stage->art.invalidateRenderTargets();
    v.stage->scene.bodies.invalidateRenderTargets();
    v.stage->scene.fog.invalidateRenderTargets();
    v.stage->hud.minimap.invalidateRenderTargets();
}

}  // namespace vh::client
