#include "client/input/game_speed.h"

#include "client/orders/order_issuer.h"
#include "client/view/printed.h"
#include "net/session/mp_client.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr int normalSpeed = 10;  // A room counts tenths from standing still.
constexpr int slowestStep = -9, fastestPlainStep = 10, fastestStep = 100, unlimitedStep = 101;

// Only with Ctrl does it go beyond twice the normal speed.
int stepped(int step, bool up, bool ctrl, int most) {
    if (!up) return std::max(step - 1, slowestStep);
    return step < (ctrl ? most : fastestPlainStep) ? step + 1 : step;
}

void changeSpeed(const Controller& c, bool up, bool ctrl) {
    if (!c.session) {
        c.viewer.speedStep = stepped(c.viewer.speedStep, up, ctrl, fastestStep);
        return c.orders.postNotice(speedNotice(c.viewer.speedStep));
    }
    net::GameOptions options = c.session->room().options;
    if (options.speedUnlock == 0) return c.orders.postNotice("SPEED LOCKED (host can unlock in the lobby)");
    if (!c.session->lobby.isHost()) return c.orders.postNotice("ONLY THE HOST CAN CHANGE SPEED");
    const int step = stepped(options.speed - normalSpeed, up, ctrl, unlimitedStep);
    options.speed = static_cast<std::uint8_t>(step + normalSpeed);
    if (options != c.session->room().options) c.session->lobby.setGameOptions(options);
    c.orders.postNotice(speedNotice(step));
}

void togglePause(const Controller& c) {
    // The server refuses all but the host, so what was last asked for says nothing of how the game stands.
    if (c.session) return c.session->lobby.setPause(!c.session->game.paused);
    c.viewer.paused = !c.viewer.paused;
}

}  // namespace

bool speedKey(const Controller& c, const SDL_KeyboardEvent& event) {
    const SDL_Keycode key = event.keysym.sym;
    const bool up = key == SDLK_PLUS || key == SDLK_EQUALS || key == SDLK_KP_PLUS;
    const bool down = key == SDLK_MINUS || key == SDLK_KP_MINUS;
    if (!up && !down && key != SDLK_PAUSE) return false;

    // Nobody else could end the pause of a host who has fallen.
    const bool watchesOwnRoom =
        c.session && (c.viewer.singlePlayer || c.viewer.fallen) && c.session->lobby.isHost();
    if (c.viewer.watches() && !watchesOwnRoom) return true;
    if (up || down) changeSpeed(c, up, (event.keysym.mod & KMOD_CTRL) != 0);
    else if (!event.repeat) togglePause(c);
    return true;
}

std::string speedNotice(int step) {
    if (step == 0) return "GAME SPEED NORMAL";
    if (step > fastestStep) return "GAME SPEED MAX (DEBUG)";
    return printed("GAME SPEED %+d%s", step, step > fastestPlainStep ? " (DEBUG)" : "");
}

}  // namespace vh::client
