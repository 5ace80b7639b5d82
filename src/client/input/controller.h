#pragma once

#include "client/view/control.h"
#include "client/view/moment.h"
#include "ui/gfx/events.h"

namespace vh::net {
class MpClient;
}

namespace vh::client {

class GameSound;
class Hud;
struct Messages;
class OrderIssuer;
class Picker;
struct Reply;
struct Requests;

// What keys and pointer act on. It has no state of its own: all that lasts between two events lies in
// `control`.
struct Controller {
    Control& control;
    Camera& camera;
    Pointer& pointer;
    Viewer& viewer;
    Messages& messages;
    Requests& requests;
    OrderIssuer& orders;
    const Picker& picker;
    Hud& hud;
    GameSound& sound;
    net::MpClient* session;  // Null for a replay and for a local World.

    // Sees every event, whoever takes it afterwards: follows the pointer, and ends what lasts only while
    // Shift is held.
    void preamble(const Moment& m, const SDL_Event& event, const Held& held) const;

    void answer(const Moment& m, const Reply& reply) const;
};

}  // namespace vh::client
