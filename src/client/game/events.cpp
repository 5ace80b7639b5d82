#include "client/flow/net_match.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/input/chat_line.h"
#include "client/input/keys.h"
#include "client/input/mouse.h"
#include "client/lobby/lobby.h"
#include "net/session/mp_client.h"
#include "ui/screens/load_screen.h"

#include <utility>

namespace vh::client {
namespace {

bool matchIsOver(const GameView& v) {
    return v.driver.matchOutcome() != 0 || !v.messages.failureText.empty() ||
           (v.lent.session && v.lent.session->game.gameOver);
}

// The loading screen has no menu that could warn a host, so it asks for the key once more.
void leaveLoading(GameView& v) {
    const bool warns = v.net && v.net->guests() > 0 && v.messages.failureText.empty();
    v.requests.leave |= !warns || std::exchange(v.net->leaveWarned, true);
}

// Where nothing is at stake the close button leads out; a match asks first.
void askToClose(GameView& v) {
    if (v.lobby) return v.lobby->state.askToClose();
    if (v.loadScreen) return leaveLoading(v);
    if (v.viewer.inLobby || v.benchmark || matchIsOver(v)) {
        v.requests.leave = true;
    } else {
        v.stage->panels.settingsScreens.close();
        v.stage->panels.openMenu();
    }
}

}  // namespace

// From what lies on top to the world. The first that takes the event ends its way.
void handleEvent(GameView& v, const SDL_Event& event, const Held& held) {
    Stage& s = *v.stage;
    const Moment m = v.moment();
    const OrderIssuer::Batch oneClick = s.orders.openBatch();
    s.controller.preamble(m, event, held);

    if (event.type == SDL_QUIT) return askToClose(v);
    if (voiceKey(v, event)) return;
    if (v.lobby) return v.lobby->input(event);
    if (v.viewer.inLobby || v.loadScreen) {
        if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_ESCAPE && event.key.repeat == 0)
            leaveLoading(v);
        if (v.loadScreen && event.type == SDL_MOUSEBUTTONDOWN) v.loadScreen->press(event.button);
        return;
    }
    if (v.benchmark) return s.panels.benchmarkInput(m, event);
    if (s.panels.modalInput(event)) return;
    if (s.control.diplomacyOpen) return s.hud.diplomacy.input(m, event, held, v.viewer.diplomacy);
    if (s.hud.unitInfo.input(m, event)) return;
    if (s.panels.replayInput(m, event)) return;
    if (chatLineInput(s.controller, m, event)) return;
    if (event.type != SDL_KEYDOWN) return mouseInput(s.controller, m, event, held);
    keyInput(s.controller, m, event, matchIsOver(v));
    if (std::exchange(v.requests.gameMenu, false)) s.panels.openMenu();
}

void coverWorld(GameView& v) { v.stage->control.dropDrags(); }

}  // namespace vh::client
