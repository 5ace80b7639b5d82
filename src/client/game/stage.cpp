#include "client/game/stage.h"

#include "client/game/game_view.h"

namespace vh::client {

Stage::Stage(GameView& v)
    : art(v.lent.gpu, v.data.vfs),
      features(art, v.terrain.ground()),
      visuals(art, effects, v.sound, v.pool),
      scene(v.lent.gpu, v.pool, v.data.vfs, art, features, effects, visuals),
      orders(v.lent.session ? OrderIssuer::Receiver::Server : OrderIssuer::Receiver::LocalWorld, v.outbox,
             v.messages, v.driver.door(), control),
      overlays(v.lent.gpu, art, v.cursors, control, v.pointer, features, effects, visuals, scene, orders),
      poster(v.lent.gpu, v.lent.clock, v.messages) {
    art.textures.takeLogoColours(v.viewer.seats.colorPalette);
    art.setTextureFilter(v.prefs.textureFilter);
    art.atlas.shedGpu = [&map = v.terrain.view](std::uint64_t bytes) { map.shedGpu(bytes); };
}

}  // namespace vh::client
