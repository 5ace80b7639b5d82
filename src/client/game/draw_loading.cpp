#include "client/flow/loading.h"
#include "client/flow/net_match.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/panels/status_texts.h"
#include "ui/text/text.h"

namespace vh::client {

bool drawLoading(GameView& v) {
    if (!v.net) return false;
    // A room that opens and starts by itself has nothing else to show meanwhile.
    const bool awaitsRoom = v.net->autoRoom && !v.net->matchStarted();
    if (awaitsRoom && !v.loadScreen)
        v.loadScreen = std::make_unique<LoadScreen>(v.lent.gpu, v.data.vfs, v.lent.clock);
    if (v.net->played() > 0) v.loadScreen.reset();
    if (!v.loadScreen) return false;

    showOthersProgress(*v.loadScreen, *v.lent.session);
    v.loadScreen->draw();
    drawWaits(v.stage->panels.links, v.moment(), v.window.w);
    if (const std::string& failure = v.messages.failureText; !failure.empty()) {
        hudBanner(v.lent.gpu, failure, 150, 2, {255, 140, 120, 255}, v.window.w);
        hudBanner(v.lent.gpu, "ESC TO RETURN", 190, 2, {240, 240, 240, 255}, v.window.w);
    }
    return true;
}

}  // namespace vh::client
