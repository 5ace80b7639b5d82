#include "client/input/controller.h"

#include "client/hud/hud.h"
#include "client/orders/order_issuer.h"
#include "client/sound/game_sound.h"
#include "client/view/camera_moves.h"

namespace vh::client {
namespace {

void followPointer(Pointer& pointer, const Layout& layout, const SDL_Event& event) {
    const auto isAt = [&](int x, int y) {
        pointer.pointerInWindow = true;
        trackMouse(pointer, layout, {static_cast<float>(x), static_cast<float>(y)});
    };
    if (event.type == SDL_MOUSEMOTION) isAt(event.motion.x, event.motion.y);
    if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP)
        isAt(event.button.x, event.button.y);
    if (event.type != SDL_WINDOWEVENT) return;
    if (event.window.event == SDL_WINDOWEVENT_ENTER) pointer.pointerInWindow = true;
    if (event.window.event == SDL_WINDOWEVENT_LEAVE || event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
        pointer.pointerInWindow = false;
}

bool letsGoOfShift(const SDL_Event& event) {
    if (event.type != SDL_KEYUP) return false;
    const SDL_Keysym& key = event.key.keysym;
    return (key.sym == SDLK_LSHIFT && (key.mod & KMOD_RSHIFT) == 0) ||
           (key.sym == SDLK_RSHIFT && (key.mod & KMOD_LSHIFT) == 0);
}

bool endsDoubleRecall(const SDL_Event& event) {
    if (event.type != SDL_KEYDOWN) return event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEWHEEL;
    const SDL_Keysym& key = event.key.keysym;
    return key.sym < SDLK_0 || key.sym > SDLK_9 || (key.mod & (KMOD_CTRL | KMOD_ALT)) != 0;
}

}  // namespace

void Controller::preamble(const Moment& m, const SDL_Event& event, const Held& held) const {
    hud.noteHeld(held);
    followPointer(pointer, m.layout, event);

    // The release of Shift may have gone to another window.
    const bool usesMouse = event.type == SDL_MOUSEMOTION || event.type == SDL_MOUSEBUTTONDOWN;
    if (control.keepOrderArmed && (letsGoOfShift(event) || (usesMouse && !held.shift))) control.disarmOrder();
    if (control.keepBuildArmed && !control.lineDrag && !control.metalDrag && letsGoOfShift(event))
        control.disarmBuild();
    if (endsDoubleRecall(event)) control.lastRecalledSquad = 0;
}

void Controller::answer(const Moment& m, const Reply& reply) const {
    if (reply.unit != 0) sound.voice(m, reply.unit, reply.word);
}

}  // namespace vh::client
