/*
 * Draws a frame as the loading screen, the lobby or the match, whichever applies first. The match
 * is painted from the world upwards, with the modal panel last and so on top. Music and emote
 * sounds are handled before that choice, so they run in all three cases.
 */
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/lobby/lobby.h"
#include "ui/gfx/screen_overlay.h"

#include <algorithm>

namespace vh::client {

void draw(GameView& v) {
    // With bars that end at 30 and a streamBannerBottom of 20, statusTop is 54.
    v.stage->control.hudRects.statusTop =
        v.streamBannerBottom > 0 ? bannerCorner(v).y + v.streamBannerBottom + 4 : 0;
    v.viewer.seats.noteDances(v.snapshots.frame(), v.moment().nowMs);
    v.sound.manageMusic(v.moment());
    v.sound.emoteSounds(v.moment());

    if (drawLoading(v)) return;
    if (v.lobby) {
        v.lobby->draw(v.window);
        return drawVoices(v);
    }
    drawMatch(v);
}

void drawMatch(GameView& v) {
    drawWorld(v);
    const Moment m = v.moment();
    v.stage->panels.layOut(m);
    // Asked after layOut and before hud.draw, so the interface is drawn with this frame's answer.
    v.stage->hud.covered = v.stage->panels.coversView() || (v.lent.overlay && v.lent.overlay->shown());
    v.stage->hud.draw(m);
    v.stage->hud.hoverCard.keepOff = v.stage->panels.drawStatus(m);
    drawVoices(v);
    v.stage->hud.drawTop(m);
    v.stage->panels.drawModal(m);
}

// The lower of the two bars decides, so that a banner overlaps neither.
WindowPoint bannerCorner(const GameView& v) {
    if (v.viewer.inLobby || v.loadScreen) return {};
    const HudRects& rects = v.stage->control.hudRects;
    return {static_cast<float>(v.moment().layout.viewX0),
            std::max(rects.resourceBar.bottom(), rects.replayBar.bottom())};
}

void drawCursor(GameView& v) { v.stage->hud.drawCursorOverlay(v.moment(), v.cursors); }

}  // namespace vh::client
