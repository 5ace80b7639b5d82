/*
 * Draws what is shown before a match and routes events to it. Drawing registers the controls in
 * the pen and stores the layout, and input() tests events against both, so a press is judged by
 * the frame the user saw. The state of the session picks the screen; inside a room, flags in the
 * shared state put overlays over it. Events go to the topmost overlay first and reach the pen
 * last.
 */
#include "client/lobby/lobby.h"

#include "client/lobby/notices.h"
#include "client/lobby/room_screen.h"
#include "platform/wall_clock.h"

namespace vh::client {

namespace {

bool isEscape(const SDL_Event& event) {
    return event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_ESCAPE;
}

}  // namespace

Lobby::Lobby(const LobbyState::Parts& parts, Gpu& gpu, const WallClock& wallClock,
             Widgets::SoundHook playSound)
    : state(parts), clock(wallClock), pen(gpu, std::move(playSound)) {}

Lobby::~Lobby() { pen.focus(Field::None); }

void Lobby::draw(PixelSize window) {
    layout = CanvasLayout::fitted(window);
    pen.beginFrame(layout.toCanvas(pointer), clock.ms());
    drawCanvasGround(pen.gpu, layout);
    {
        const OnCanvas canvas(pen.gpu, layout);
        drawScreen();
    }
    if (!state.links.inRoom()) bigMap.close();
    bigMap.follow();
    if (bigMap.isOpen()) {
        // Keeps the scale and resets the rest of the layout for the big map. The second
        // beginFrame() drops the controls of the screen beneath, which would otherwise still take
        // clicks.
        layout = {.scale = layout.scale};
        pen.beginFrame(layout.toCanvas(pointer), clock.ms());
        bigMap.draw(window, layout.scale);
    }
    pen.endFrame();
    // Tells the guard what is on view now, so that input() can spot a press aimed at the screen
    // before it.
    guard.shown(fingerprint(), clock.ms());
}

void Lobby::drawScreen() {
    const char* const title = state.modsScreenOpen         ? "MODS"
                              : state.links.singlePlayer() ? "PLAY THE MACHINE"
                                                           : "PLAY AN OPPONENT";
    pen.centred(title, canvasMiddle, 20, 2.6F, {210, 200, 150, 255});

    const net::SessionState phase = state.links.session.state();
    if (phase == net::SessionState::Handshake) drawConnecting(pen);
    else if (phase == net::SessionState::Closed) drawClosed(pen, state);
    else if (state.links.inRoom() && state.links.room().gameId != 0) drawRoomScreens();
    else if (state.lanJoin) drawLanJoin(pen, state);
    else if (state.ownsServer()) drawRoomOpening(pen, state);
    else browser.draw();
}

void Lobby::drawRoomScreens() {
    if (state.modsScreenOpen) return mods.draw();
    // Must precede the drawing of the room, whose controls would otherwise light up under the
    // overlay. The dialog of the leave prompt clears the flag again for its own buttons.
    pen.ui.hoverOff = state.picker.isOpen() || state.lanLeavePromptOpen;
    column.draw();
    drawRoom(pen, state);
    if (state.picker.isOpen()) picker.draw();
    if (state.lanLeavePromptOpen) drawLanLeavePrompt(pen, state);
}

// Packs the screen into one number, as digits of mixed base. With session state 2, mode 1 and only
// the picker open: 3, then 3 * 4 + 1 = 13, then 26, 53, 106 and 212. Two screens stay distinct as
// long as the mode is below 4.
int Lobby::fingerprint() const {
    int print = static_cast<int>(state.links.session.state()) + 1;
    print = print * 4 + static_cast<int>(state.window.form.mode);
    for (const bool open :
         {state.modsScreenOpen, state.picker.isOpen(), state.lanLeavePromptOpen, bigMap.isOpen()})
        print = print * 2 + open;
    return print;
}

void Lobby::input(const SDL_Event& event) {
    if (event.type == SDL_MOUSEMOTION) pointer = {float(event.motion.x), float(event.motion.y)};
    if (event.type == SDL_MOUSEBUTTONDOWN) {
        pointer = {float(event.button.x), float(event.button.y)};
        if (guard.stale(fingerprint(), event.button.clicks, clock.ms()))
            return logRoomLine("lobby: press dropped (the screen under it had just changed)");
    }
    const CanvasPoint at = layout.toCanvas(pointer);
    if (bigMap.isOpen()) return bigMapInput(event, at);
    if (state.window.isOpen() && browser.windowInput(event, at)) return;
    if (state.picker.isOpen() && picker.input(event, at)) return;
    if (closesOverlay(event)) return;
    pen.input(event, at);
}

void Lobby::bigMapInput(const SDL_Event& event, CanvasPoint at) {
    if (isEscape(event)) bigMap.close();
    else if (event.type == SDL_MOUSEBUTTONDOWN && event.button.button == SDL_BUTTON_LEFT)
        pen.ui.hots.clickThrough(at.x, at.y);
}

bool Lobby::closesOverlay(const SDL_Event& event) {
    // While a text field has the focus, Escape goes on to the pen for that field. Without one it
    // is used up here, even if nothing was open.
    if (!isEscape(event) || !pen.hasFocus(Field::None)) return false;
    state.modsScreenOpen = state.lanLeavePromptOpen = false;
    state.scenario.dropQuestion();
    return true;
}

}  // namespace vh::client
