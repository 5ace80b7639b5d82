/*
 * Draws the list of games, the line at the bottom and the window for creating a game or giving a
 * password, and handles input for that window. Everything is laid out anew at each draw, and
 * buttons, rows and text fields hand over callbacks that act on the shared LobbyState. The screen
 * itself keeps just the scroll position and what it needs to restore the typing focus.
 * followWindow has to run before drawWindow, so that the fields are drawn with the focus already
 * settled.
 */
#include "client/lobby/browser_screen.h"

#include "client/room/lobby_state.h"

#include <utility>

namespace vh::client {

namespace {

using Mode = BrowserWindow::Mode;

constexpr float rowPitch = 34;
constexpr int visibleRows = 10;
// Ten rows of 34 less the last gap of 4 make 336. Each row is drawn 30 high.
constexpr Rect listArea(60, 134, canvasWidth - 120, rowPitch* visibleRows - 4);
constexpr float nameX = 68, mapX = 340, playersX = canvasWidth - 260;
constexpr float windowWidth = 520, contentWidth = 472;
constexpr const char* exposed = "NOT ENCRYPTED, NOT SIGNED IN";
constexpr TextFilter nameFilter{TextFilter::Characters::Printable, 32},
    passwordFilter{TextFilter::Characters::Printable, 128};

}  // namespace

void BrowserScreen::draw() {
    pen.ui.hoverOff = state.window.isOpen();
    pen.text("GAMES", listArea.x, 80, 2.2F, {200, 205, 220, 255});
    if (state.links.isExposed()) pen.centred(exposed, canvasMiddle, 82, 1.8F, redTone);
    pen.ui.button({canvasWidth - 260, 74, 95, 26}, "REFRESH", true,
                  [this] { state.links.session.lobby.listGames(); });
    pen.ui.button({canvasWidth - 160, 74, 100, 26}, "CREATE", true,
                  [this] { state.window.openCreateWindow(); });
    drawGames();
    drawBottomLine();
    pen.ui.button({canvasWidth - 140, canvasHeight - 40, 120, 30}, "BACK", true,
                  [this] { state.leaveServer(); });
    followWindow();
    if (state.window.isOpen()) drawWindow();
}

void BrowserScreen::drawGames() {
    pen.text("NAME", nameX, 114, 1.6F, dim);
    pen.text("MAP", mapX, 114, 1.6F, dim);
    pen.text("PLAYERS", playersX, 114, 1.6F, dim);
    const std::vector<net::GameInfo>& games = state.links.session.lobby.gameList;
    if (games.empty()) pen.text("NO GAMES -- CREATE ONE, OR REFRESH", nameX, 144, 1.8F, faint);

    const ListWindow list{static_cast<int>(games.size()), visibleRows};
    // The list may have become shorter, and the wheel callback changes scroll without limits.
    // Clamping here, before the loop, keeps the index in range: with 14 games and 10 rows, scroll
    // may be at most 4.
    scroll = list.clamp(scroll);
    for (int i = 0; i < std::min(list.visible, list.rows); ++i)
        drawGame(games[scroll + i], {listArea.x, listArea.y + rowPitch * i, listArea.w, rowPitch - 4});
    pen.scrolls(listArea, [this](int notches) { scroll -= notches; });
    if (!list.overflows()) return;
    const Rect track(listArea.right() + 6, listArea.y, 8, listArea.h);
    fill(pen.gpu, track, well);
    fill(pen.gpu, list.thumb(track, scroll, 24), controlEdge);
}

void BrowserScreen::drawGame(const net::GameInfo& game, const Rect& row) {
    const bool lit = !game.running && pen.ui.hot(row);
    fill(pen.gpu, row, lit ? SDL_Color{46, 52, 72, 255} : SDL_Color{30, 34, 44, 255});
    const float y = row.y + 8, smallY = y + 1;
    pen.fitted(game.name, nameX, y, 264, 1.8F, 1.4F, bright);
    // The title ends at 340 + canvasWidth - 662, which is canvasWidth - 322. That is 10 units
    // before the place where LOCK stands in a running game's row.
    pen.shortened(state.maps.mapTitle(game.map), mapX, smallY, canvasWidth - 662, 1.6F, soft);
    pen.text(std::to_string(game.players) + "/" + std::to_string(game.capacity), playersX, y, 1.8F, plain);
    // A running game has LIVE and a button at the right, so LOCK moves to the left of the player
    // count.
    if (game.locked) pen.text("LOCK", canvasWidth - (game.running ? 312 : 180), smallY, 1.6F, amber);

    // The id and the running flag are copied, because the game list can be replaced before the
    // click comes.
    const auto enter = [this, id = game.id, running = game.running] {
        state.window.gameClick(id, running ? Entrance::As::Watcher : Entrance::As::Player);
    };
    // A game that has not started is entered by a click anywhere in its row. A running one reacts
    // only to its button.
    if (!game.running) return pen.ui.hots.addClick(row, enter);
    pen.text("LIVE", canvasWidth - 202, smallY, 1.6F, {230, 140, 120, 255});
    // A game that cannot be watched differs in caption and colour only. Its button stays enabled
    // and also leads to gameClick.
    pen.ui.button({canvasWidth - 156, row.y + 3, 92, 24}, game.watchable ? "WATCH" : "NO WATCH",
                  !state.entrance.watchLoading(), enter,
                  {.fill = game.watchable ? buttonFill : SDL_Color{86, 52, 52, 255}});
}

void BrowserScreen::drawBottomLine() {
    // The open window shows progress and refusals itself, in drawWindowStatus.
    if (state.window.isOpen()) return;
    const float y = canvasHeight - 31;
    const std::string loading = state.entrance.loadingLine();
    if (loading.empty()) {
        pen.shortened(state.entrance.statusLine(), listArea.x, y, canvasWidth - 260, 1.6F, redTone);
        return;
    }
    // This text is narrower than the status line above, to leave room for CANCEL. It ends at
    // canvasWidth - 330, and the button starts at canvasWidth - 270.
    pen.shortened(loading, listArea.x, y, canvasWidth - 390, 1.6F, progressColour);
    pen.ui.button({canvasWidth - 270, canvasHeight - 40, 120, 30}, "CANCEL", true,
                  [this] { state.entrance.takeBack(); });
}

// Gives the focus to a field whenever the window begins to take typing, and remembers which field
// had it last. Closing the window forgets that field, so the next opening starts with the game
// name when creating and with the password otherwise.
void BrowserScreen::followWindow() {
    const BrowserWindow& window = state.window;
    if (!window.isOpen()) lastField = Field::None;
    else if (lastField == Field::None)
        lastField = window.form.mode == Mode::Create ? Field::GameName : Field::Password;
    // The exchange returns the old state and stores the new one, so this holds only on the change
    // from not typing to typing. Focusing at every draw would undo the player's own change of
    // field.
    if (!std::exchange(tookTyping, window.takesTyping()) && tookTyping) pen.focus(lastField);
    for (const Field field : {Field::GameName, Field::Password})
        if (window.isOpen() && pen.hasFocus(field)) lastField = field;
}

void BrowserScreen::drawWindow() {
    BrowserWindow& window = state.window;
    BrowserWindow::Form& form = window.form;
    const bool creates = form.mode == Mode::Create;
    // The exposure warning takes a line of its own. The panel grows by the same 18 units that its
    // contents move down.
    const float warningHeight = state.links.isExposed() ? 18 : 0;
    const Rect panel = pen.dialog(windowWidth, (creates ? 240 : 176) + warningHeight);
    const float x = panel.x + 24, top = panel.y + 36 + warningHeight;
    pen.shortened(creates ? "CREATE A GAME" : "PASSWORD FOR " + form.gameName, x, panel.y + 20, contentWidth,
                  1.8F, prompt);
    if (state.links.isExposed()) pen.text(exposed, x, panel.y + 40, 1.6F, redTone);
    if (creates) {
        const bool selected = form.nameIsSelected && pen.hasFocus(Field::GameName);
        pen.ui.field(x, top + 14, contentWidth, "GAME NAME", form.gameName, static_cast<int>(Field::GameName),
                     window.takesTyping(), selected ? FieldText::Selected : FieldText::Plain);
        if (window.takesTyping()) pen.typesInto(Field::GameName, form.gameName, nameFilter);
    }
    drawPasswordRow(x, creates ? top + 62 : top, creates ? "PASSWORD (OPTIONAL)" : "");
    drawWindowStatus(x, top + (creates ? 110 : 48));

    const float y = panel.bottom() - 46;
    // Once the game is gone there is nothing left to join, so CANCEL stands alone. At 200 it is
    // centred: 200 + 120 + 200 = 520.
    const bool gone = !window.busy() && !window.gone().empty();
    if (!gone)
        pen.ui.button({panel.x + 120, y, 120, 30},
                      creates                    ? "CREATE"
                      : form.mode == Mode::Watch ? "WATCH"
                                                 : "JOIN",
                      window.ready(), [&window] { window.commit(); }, {.fill = goFill, .capsOnly = true});
    pen.ui.button({panel.x + (gone ? 200 : 280), y, 120, 30}, "CANCEL", true, [&window] { window.cancel(); },
                  {.capsOnly = true});
}

void BrowserScreen::drawPasswordRow(float x, float y, std::string_view caption) {
    BrowserWindow::Form& form = state.window.form;
    const bool enabled = state.window.takesTyping();
    // Field, gap and button fill the content width: 406 + 8 + 58 = 472.
    pen.ui.field(x, y, 406, caption, form.password.view(), static_cast<int>(Field::Password), enabled,
                 form.showPassword ? FieldText::Revealed : FieldText::Hidden);
    if (enabled) pen.typesInto(Field::Password, form.password, passwordFilter);
    pen.ui.button({x + 414, y + 14, 58, 22}, form.showPassword ? "HIDE" : "SHOW", enabled,
                  [&form] { form.showPassword = !form.showPassword; }, {.textScale = 1.5F});
}

// The first case that applies wins: the window's own work, a game that is gone, an entrance still
// busy, and last the form's message. Each line said moves y down by 16, so a message of two lines
// does not overlap itself.
void BrowserScreen::drawWindowStatus(float x, float y) {
    const BrowserWindow& window = state.window;
    const auto say = [&](std::string_view text, SDL_Color colour) {
        pen.shortened(text, x, y, contentWidth, 1.6F, colour);
        y += 16;
    };
    if (window.busy()) {
        const Mode mode = window.form.mode;
        const std::string loading = state.entrance.loadingLine();
        const char* const doing = mode == Mode::Create  ? "OPENING THE GAME..."
                                  : mode == Mode::Watch ? "OPENING..."
                                                        : "JOINING...";
        return say(loading.empty() ? doing : loading, progressColour);
    }
    if (!window.gone().empty()) return say(window.gone(), redTone);
    if (state.entrance.busy()) return say("WAITING FOR THE SERVER...", progressColour);
    for (const std::string& line : twoLines(window.form.message, 1.6F, contentWidth)) say(line, redTone);
}

bool BrowserScreen::windowInput(const SDL_Event& event, CanvasPoint at) {
    BrowserWindow& window = state.window;
    if (event.type == SDL_MOUSEBUTTONDOWN) {
        window.form.nameIsSelected = false;
        // Only the left button can click something, but every press counts as taken, so none gets
        // through to the list behind the window.
        if (event.button.button == SDL_BUTTON_LEFT) pen.ui.hots.clickThrough(at.x, at.y);
        return true;
    }
    // Other events have no key to read. SDLK_UNKNOWN matches none of the keys tested below.
    const SDL_Keycode key = event.type == SDL_KEYDOWN ? event.key.keysym.sym : SDLK_UNKNOWN;
    // Typing over a selected name replaces it. The event is still reported as not taken, so the
    // caller can pass the same character or Backspace on to the field.
    if (pen.hasFocus(Field::GameName) && (event.type == SDL_TEXTINPUT || key == SDLK_BACKSPACE))
        window.replaceSelectedName();
    if (event.type != SDL_KEYDOWN) return false;
    const bool enter = key == SDLK_RETURN || key == SDLK_KP_ENTER;
    if (!enter && key != SDLK_ESCAPE && key != SDLK_TAB) return false;
    // Repeats are taken but do nothing, so a held Enter does not commit again and a held Tab does
    // not flicker between the fields.
    if (event.key.repeat) return true;

    if (key == SDLK_ESCAPE) window.cancel();
    else if (enter && window.ready()) window.commit();
    else if (key == SDLK_TAB && window.form.mode == Mode::Create && window.takesTyping())
        pen.focus(pen.hasFocus(Field::GameName) ? Field::Password : Field::GameName);
    return true;
}

}  // namespace vh::client
