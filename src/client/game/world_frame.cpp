#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/scene/frame_camera.h"
#include "ui/settings/settings_store.h"

namespace vh::client {
namespace {

// While it lives, drawing goes into the world's part of the window.
class WorldPort {
  public:
    WorldPort(Gpu& gpu, const Layout& layout) : outside(gpu) {
        const SDL_Rect port{layout.viewX0, 0, layout.view.w, layout.view.h}, clip{0, 0, port.w, port.h};
        SDL_RenderSetViewport(gpu.renderer(), &port);
        SDL_RenderSetClipRect(gpu.renderer(), &clip);
    }

  private:
    RenderState outside;
};

// The world itself, up to the fog. A poster shows it too.
void drawScene(GameView& v, const Moment& m, UnitIds selection) {
    Stage& s = *v.stage;
    v.terrain.draw(m.camera, m.layout.view, s.hud.minimap.texture());

    s.scene.collect(m);
    s.scene.buildBodies(m, selection);
    s.scene.groundShadows(m);
    s.scene.findHiddenUnits(m);
    s.scene.buildDrawList(m);

    s.scene.paintGround(m);
    s.scene.airShadows();
    s.overlays.dots(m);
    s.overlays.queuedGhosts(m);
    s.scene.lateEffects(m);
    s.scene.paintAir(m);
    s.scene.drawFog(m);
}

}  // namespace

void drawWorld(GameView& v) {
    Stage& s = *v.stage;
    v.camera.farZoom = wantsFarZoom(v.camera, v.prefs, v.moment().layout.view);
    const Camera camera = shaken(v.camera, s.effects);
    const Moment m = seenThrough(v.moment(), camera);
    const WorldPort port(v.lent.gpu, m.layout);

    drawScene(v, m, s.control.selection);
    s.overlays.blips(m, s.picker.pointerUnit(m));
    s.overlays.outlines(m);
    s.overlays.orders(m, v.held, v.messages.chatOpen);
    s.overlays.badges(m);
    s.overlays.obstacles(m);
    s.hud.drawOffMap(m);
    s.overlays.hand(m);

    s.scene.trim(m.nowMs);
    s.overlays.trim(m.nowMs);
}

void posterStep(GameView& v) {
    Poster& poster = v.stage->poster;
    poster.showNotes();
    if (std::exchange(v.requests.poster, false))
        poster.start(v.terrain.mapSize(), std::array{v.data.dataDir, v.lent.settings.replayDir()});
    const std::optional<SDL_Rect> tile =
        v.viewer.inLobby ? std::nullopt : poster.nextTile(v.moment().layout.view);
    if (!tile) return;

    const Camera camera = posterCamera(*tile);
    Moment m = seenThrough(v.moment(), camera);
    m.layout = Layout::withoutHud({tile->w, tile->h});
    {
        const WorldPort port(v.lent.gpu, m.layout);
        v.terrain.view.finishChunks();
        drawScene(v, m, {});
        v.stage->overlays.blips(m, nullptr);
    }
    poster.takeTile(*tile);
    v.lent.gpu.clear({0, 0, 0, 255});
}

}  // namespace vh::client
