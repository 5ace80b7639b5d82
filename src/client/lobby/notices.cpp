/*
 * Draws the screens that hold one message and a button or two. A failure text returns the height
 * at which it ends, which places the button below it. The buttons keep a reference to the lobby
 * state and act on a later press, so the state must outlive the frame.
 */
#include "client/lobby/notices.h"

#include "client/lobby/pen.h"
#include "client/room/lobby_state.h"
#include "client/view/messages.h"
#include "client/view/viewer.h"

namespace vh::client {

namespace {

constexpr float top = canvasHeight / 2 - 40;

void drawWaiting(Pen& pen, std::string_view text, float y) {
    pen.centred(text, canvasMiddle, y, 2, progressColour);
}

// Returns the place for a button below the text.
float drawFailure(Pen& pen, std::string_view heading, std::string_view reason) {
    pen.centred(heading, canvasMiddle, top, 2.6F, redTone);
    float y = top + 34;
    for (const std::string& line : twoLines(reason, 1.8F, 600)) {
        pen.centred(line, canvasMiddle, y, 1.8F, {215, 218, 228, 255});
        y += 22;
    }
    // twoLines() gives at most two lines, so the button is at most 98 below the heading: 34, twice
    // 22, and 20.
    return y + 20;
}

void drawWayBack(Pen& pen, LobbyState& state, float y) {
    const bool onLan = state.lanJoin || state.hostsLanGame();
    // A view without a main menu has nowhere to return to and offers to quit. Otherwise the label
    // depends on whether a LAN game is joined or hosted; the press does the same in each case.
    const char* const label = !state.links.viewer.hasMainMenu ? "QUIT" : onLan ? "BACK" : "BACK TO MENU";
    pen.ui.button({canvasMiddle - 90, y, 180, 32}, label, true, [&state] { state.leaveServer(); });
}

}  // namespace

void drawConnecting(Pen& pen) { drawWaiting(pen, "CONNECTING TO SERVER...", canvasHeight / 2); }

void drawClosed(Pen& pen, LobbyState& state) {
    const LobbyState::Farewell farewell = state.farewell();
    drawWayBack(pen, state, drawFailure(pen, farewell.heading, farewell.reason));
}

void drawLanJoin(Pen& pen, LobbyState& state) {
    const bool waits = state.lanJoin->waitsForStart();
    drawWaiting(pen, waits ? "WAITING FOR THE GAME TO START..." : "JOINING THE GAME...", canvasHeight / 2);
    drawWayBack(pen, state, top + 96);
}

void drawRoomOpening(Pen& pen, LobbyState& state) {
    if (const std::string failure = state.opener.failure(); failure.empty())
        drawWaiting(pen, "OPENING THE GAME...", top + 20);
    else drawFailure(pen, "CANNOT OPEN A GAME", failure);
    // A fixed place, so the button doesn't jump when waiting turns into failure. The second line
    // of a reason starts at 56 below the top, well above it.
    drawWayBack(pen, state, top + 96);
}

void drawLanLeavePrompt(Pen& pen, LobbyState& state) {
    // Has to come before the buttons: it clears the controls of the room beneath, which leaves YES
    // and NO as the only things to click.
    const Rect panel = pen.dialog(520, 150);
    pen.centred(leavingCloses(state.othersInRoom()), canvasMiddle, panel.y + 30, 1.8F, prompt);
    pen.centred("LEAVE?", canvasMiddle, panel.y + 58, 1.8F, prompt);
    pen.ui.button({panel.x + 120, panel.y + 100, 120, 30}, "YES", true, [&state] { state.roomLeave(); });
    pen.ui.button({panel.x + 280, panel.y + 100, 120, 30}, "NO", true,
                  [&state] { state.lanLeavePromptOpen = false; });
}

}  // namespace vh::client
