#include "client/game/stage.h"

#include "client/game/game_view.h"

namespace vh::client {

Stage::Stage(GameView& v)
    : art(v.lent.gpu, v.data.vfs),
      features(art, v.terrain.ground()),
      visuals(art, effects, v.sound, v.pool),
      orders(v.lent.session ? OrderIssuer::Receiver::Server : OrderIssuer::Receiver::LocalWorld, v.outbox,
             v.messages, v.driver.door(), control) {
    art.textures.takeLogoColours(v.viewer.seats.colorPalette);
    art.setTextureFilter(v.prefs.textureFilter);
    art.atlas.shedGpu = [&map = v.terrain.view](std::uint64_t bytes) { map.shedGpu(bytes); };
}

}  // namespace vh::client
