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
      picker(control, v.pointer, art, visuals, features, effects, scene.hiddenDotIds()),
      overlays(v.lent.gpu, art, v.cursors, control, v.pointer, features, effects, visuals, scene, orders,
               v.pool),
      hud({v.lent.gpu, v.data, v.terrain, art, scene.fog, features, effects, picker, v.pointer, v.messages,
           v.sound, orders, control, v.camera}),
      panels({v.lent.gpu, v.lent.settings, v.data, v.sound, v.lent.voice, v.pointer, v.messages, v.requests,
              control, v.driver, v.lent.session, v.net, v.replay, v.benchmark}),
      controller{control, v.camera, v.pointer, v.viewer, v.messages,    v.requests,
                 orders,  picker,   hud,       v.sound,  v.lent.session},
      poster(v.lent.gpu, v.lent.clock, v.messages) {
    art.textures.takeLogoColours(v.viewer.seats.colorPalette);
    art.setTextureFilter(v.prefs.textureFilter);
    art.atlas.shedGpu = [&map = v.terrain.view](std::uint64_t bytes) { map.shedGpu(bytes); };
}

}  // namespace vh::client
