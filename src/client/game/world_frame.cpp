#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"

namespace vh::client {

void drawWorld(GameView& v) {
    const Moment m = v.moment();
    const RenderState restored(v.lent.gpu);
    const SDL_Rect port{m.layout.viewX0, 0, m.layout.view.w, m.layout.view.h};
    SDL_RenderSetViewport(v.lent.gpu.renderer(), &port);
    v.terrain.draw(m.camera, m.layout.view);
}

}  // namespace vh::client
