#include "client/flow/loading.h"
#include "client/flow/net_match.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/panels/status_texts.h"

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
    drawLoadingTexts(v.stage->panels.links, v.moment());
    drawLeaveWarning(v.stage->panels.links, v.moment());
    return true;
}

}  // namespace vh::client
