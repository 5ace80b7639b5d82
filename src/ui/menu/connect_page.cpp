/*
 * Shows the connect page and turns keys, typed text and clicks into calls on ConnectForm, which
 * holds what the player has chosen. Each draw takes in the games heard on the network, fits two
 * scrolling lists to the window, then paints from top to bottom along a `line` that moves down
 * with the parts. Painting also enters the click areas, so they match the rows just drawn.
 * fitLists must run before a row is drawn, because row indices are reckoned from the counts it
 * sets. A submit that the form accepts fills `visit.choice`, which ends the menu's loop.
 */
#include "ui/menu/connect_page.h"

#include "base/ascii.h"
#include "platform/wall_clock.h"
#include "ui/gfx/panel_scale.h"
#include "ui/gfx/shapes.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

#include <algorithm>
#include <utility>

namespace vh::menu {

namespace {

using Kind = ServerRow::Kind;
using Field = ConnectForm::Field;
using Role = ConnectForm::Role;

// A row takes 40 units, but drawRow makes its box only 34 high, which leaves a gap of 6 to the
// next one.
constexpr int rowStep = 40, mostSavedInView = 6, gamesInView = 3;
constexpr float margin = 30, tagRoom = 140, addressStep = 56, errorRoom = 26, savedGap = 8;
constexpr float rowText = 2.4F, smallText = 1.8F, tagText = 1.6F, fieldText = 2.8F;
constexpr SDL_Color typed{230, 235, 245, 255}, chosenEdge{160, 185, 235, 255}, toMend{230, 200, 120, 255};

std::string titleOf(const ServerRow& row) {
    if (row.kind == Kind::Local) return "LOCAL SERVER";
    if (row.kind == Kind::New) return "NEW SERVER...";
    return row.kind == Kind::Lan ? row.game.name : row.address;
}

// The title and the map share the room left of the tag. In a room of 700, a map 100 wide leaves
// the title 584; a map 400 wide would leave only 284, so the title keeps its 55 percent, 385. The
// map then gets what the fitted title has not used, so a short title leaves it more.
void drawRowText(Gpu& gpu, const ServerRow& row, const Rect& box, SDL_Color first, SDL_Color second) {
    const float room = box.w - tagRoom, left = box.x + 14;
    const std::string& map = row.game.map;
    const float titleRoom =
        map.empty() ? room : std::max(room - 16 - uiTextWidth(map, smallText), 0.55F * room);
    const std::string title = uiTextFit(titleOf(row), rowText, titleRoom, true);
    uiText(gpu, title, left, box.y + 9, rowText, first);
    const float used = uiTextWidth(title, rowText) + 16;
    uiText(gpu, uiTextFit(map, smallText, room - used, true), left + used, box.y + 13, smallText, second);
}

void drawTag(Gpu& gpu, const ServerRow& row, const Rect& box) {
    const auto tag = [&](std::string_view text, SDL_Color colour) {
        uiText(gpu, text, box.right() - 110, box.y + 13, tagText, colour);
    };
    if (row.kind == Kind::Default) tag("DEFAULT", {150, 165, 145, 255});
    if (row.kind == Kind::Local) tag("HOST", {150, 165, 145, 255});
    const net::LanGame& game = row.game;
    // A game with a capacity of 0 gets no tag.
    if (row.kind != Kind::Lan || game.capacity == 0) return;
    // A started game reads LIVE even if it has a password; then only the colour still tells of the
    // password. With 3 of 8 players it reads "LIVE 3/8".
    const std::string state = game.started ? "LIVE " : game.hasPassword ? "LOCK " : "LAN ";
    tag(state + std::to_string(game.players) + '/' + std::to_string(game.capacity),
        game.hasPassword ? SDL_Color{230, 200, 120, 255} : SDL_Color{150, 175, 200, 255});
}

// Both return the width of what they drew.
float drawTyped(Gpu& gpu, const Rect& box, std::string_view text) {
    const std::string shown = uiTextFitStart(text, fieldText, box.w - 30);
    // Centres the text by the height of its capitals.
    const float top = box.y + (box.h - capitalHeight * fieldText) / 2;
    uiText(gpu, shown, box.x + 12, top, fieldText, typed);
    return uiTextWidth(shown, fieldText) + 2;
}

// Draws one square for each counted character. A box 400 wide holds (400 - 30) / 16.8 = 22 of
// them; a longer password shows no more, so the caret that drawField puts behind them stays in the
// box.
float drawMasked(Gpu& gpu, const Rect& box, std::size_t length) {
    constexpr float side = 8.4F, step = 2 * side;
    const int shown = std::min(static_cast<int>(length), static_cast<int>((box.w - 30) / step));
    for (int i = 0; i < shown; ++i)
        fill(gpu, {box.x + 13 + step * i, box.y + 17, side, side}, {215, 220, 235, 255});
    return step * shown;
}

void drawButton(Pen& pen, const Rect& box, std::string_view text, bool enabled, std::function<void()> click) {
    // Only an enabled button enters a click area. A press on a disabled one goes on to
    // ConnectPage::input, which ignores mouse buttons.
    if (enabled) {
        pen.box(box, {46, 66, 100, 255}, chosenEdge);
        pen.hots.addClick(box, std::move(click));
    } else {
        pen.box(box, {30, 34, 46, 255}, {110, 120, 150, 255});
    }
    pen.label(text, box, 2.2F, enabled ? SDL_Color{230, 238, 250, 255} : SDL_Color{185, 190, 205, 255});
}

// Draws the track of a list that scrolls, and returns the room that is left for its rows.
Rect besideTrack(Pen& pen, const RowList& list) {
    Rect rows = list.area;
    // The offset below is divided by the number of rows out of view, so a list that does not
    // scroll has to leave before that.
    if (!list.scrolls()) return rows;
    const Rect track(rows.right() - 10, rows.y, 10, rows.h - 6);
    // With 6 of 12 rows in view and a track of 234, the thumb is 117 high; at top row 3 it stands
    // 3 * 117 / 6 = 58.5 down. The minimum of 20 keeps it visible in a long list, and the offset
    // uses the height after that minimum, so the thumb still ends at the foot of the track.
    const float height = std::max(20.0F, track.h * list.rowsInView() / list.count);
    const float offset = list.top * (track.h - height) / (list.count - list.rowsInView());
    fill(pen.gpu, track, well);
    fill(pen.gpu, {track.x, track.y + offset, track.w, height}, {110, 125, 165, 255});
    rows.w -= 16;
    return rows;
}

// Sets only the height of the area. drawServers and drawSaved give it its place and width later in
// the frame and keep this height.
void setRows(RowList& list, int count, int inView) {
    list.rowHeight = rowStep;
    list.count = count;
    list.area.h = static_cast<float>(inView * rowStep);
    list.scrollBy(0);
}

}  // namespace

ConnectPage::ConnectPage(Visit& shared)
    : Page(shared), form(shared.settings.value.knownServers, shared.settings.value.accountName) {
    lan.open();
    // SDL sends SDL_TEXTINPUT events only while text input is on, so it lasts as long as the page
    // does.
    SDL_StartTextInput();
}

ConnectPage::~ConnectPage() { SDL_StopTextInput(); }

void ConnectPage::input(const SDL_Event& event) {
    if (event.type == SDL_TEXTINPUT) form.type(event.text.text);
    if (event.type == SDL_KEYDOWN) pressKey(event.key.keysym);
    if (event.type != SDL_MOUSEWHEEL) return;
    // The pointer is in pixels but the areas are in units, so it is divided by the scale of the
    // last draw: 900 pixels at a scale of 1.5 are 600 units. SDL counts a turn away from the user
    // as positive, hence the minus sign.
    for (RowList* list : {&games, &saved})
        if (list->area.touches(visit.pointer.x / scale, visit.pointer.y / scale))
            list->scrollBy(-event.wheel.y);
}

// ConnectForm::select settles on the nearest row that exists, so the arrows need no check at
// either end. Backspace is handled here because SDL reports it as a key and not as text.
void ConnectPage::pressKey(const SDL_Keysym& key) {
    if (key.sym == SDLK_RETURN || key.sym == SDLK_KP_ENTER) submit(Role::Player);
    if (key.sym == SDLK_UP) form.select(form.selected() - 1);
    if (key.sym == SDLK_DOWN) form.select(form.selected() + 1);
    if (key.sym == SDLK_TAB) form.stepFocus(key.mod & KMOD_SHIFT ? -1 : 1);
    if (key.sym == SDLK_BACKSPACE) form.erase();
    if (key.sym == SDLK_ESCAPE) visit.goBack();
}

void ConnectPage::submit(Role role) {
    // Checked before the sound, so that Enter on an unfinished form is silent. The form may still
    // refuse the name below; it then sets its error, `visit.choice` stays as it was and the page
    // remains open.
    if (!form.ready(role)) return;
    visit.sounds.play("BIGBUTTON");
    if (std::optional<Connection> connection = form.submit(role))
        visit.choice = {.kind = Choice::Kind::Connect, .connection = std::move(*connection)};
}

void ConnectPage::forget(int index) {
    visit.sounds.play("BIGBUTTON");
    // The comparison reads the address from the form's row, so removeSaved may come only after it.
    std::erase_if(visit.settings.value.knownServers,
                  [&](const std::string& server) { return sameName(server, form.rows()[index].address); });
    visit.settings.save();
    form.removeSaved(index);
}

// The rows are the default and local server, the games, NEW SERVER, then the saved ones. With 4
// games NEW SERVER is row 6 and the first saved one row 7. This relies on the `games.count` that
// fitLists has set in the same frame.
int ConnectPage::firstSaved() const { return firstLanRow + games.count + 1; }

// Adds up what does not scroll: 78 + 3 * 40 + 82 + 64 = 344, or 370 with an error and 400 with the
// address field. The three rows are the default, the local and the new server. A change to the
// steps in the drawing methods must be matched here, or the panel no longer fits its contents.
float ConnectPage::fixedHeight() const {
    constexpr float title = 78, credentials = 82, buttons = 64;
    return title + (form.error.empty() ? 0 : errorRoom) + 3 * rowStep +
           (form.row().kind == Kind::New ? addressStep : 0) + credentials + buttons;
}

float ConnectPage::fitLists(int windowHeight) {
    const int heard = form.count(Kind::Lan), kept = form.count(Kind::Saved);
    const float fixed = fixedHeight() + (kept > 0 ? savedGap : 0);
    const int room = static_cast<int>(windowHeight - fixed) / rowStep;
    // Saved servers get half the room, or all but three rows if that is more. At a height of 768
    // with 10 saved, fixed is 352 and room is 10, so 6 saved rows and 3 games are in view; at 600
    // room is 6 and each list gets 3. One row is the least for the games even when none is heard,
    // and the hint stands there.
    const int savedInView = std::min({kept, mostSavedInView, std::max({1, room / 2, room - gamesInView})});
    setRows(saved, kept, savedInView);
    // Games come and go by themselves. What stands below them must not move away under the pointer.
    setRows(games, heard, std::clamp(room - savedInView, 1, gamesInView));
    // Scrolls only when the selected index has changed; doing so in each frame would undo the
    // wheel. The games' count is set above because firstSaved needs it.
    if (std::exchange(revealed, form.selected()) != form.selected()) {
        if (form.row().kind == Kind::Lan) games.select(form.selected() - firstLanRow);
        if (form.row().kind == Kind::Saved) saved.select(form.selected() - firstSaved());
    }
    return fixed + games.area.h + saved.area.h;
}

// The panel grows with its widest row from 900 up to the width of a 4:3 picture as high as the
// window. In 1280 by 720 that is 960: content of 700 gives 900, content of 1000 gives 960. A
// narrow window caps it at its own width less 40.
float ConnectPage::panelWidth(PixelSize window) const {
    float content = form.row().kind == Kind::New ? uiTextWidth(form.address, fieldText) + 30 : 0;
    for (const ServerRow& row : form.rows())
        content = std::max(content, uiTextWidth(titleOf(row), rowText) + 16 +
                                        uiTextWidth(row.game.map, smallText) + tagRoom);
    const float backdrop = std::min<float>(window.w, window.h * 4 / 3.0F);
    return std::min(window.w - 40.0F, std::max(900.0F, std::min(backdrop, content + 2 * margin)));
}

void ConnectPage::draw(Pen& pen) {
    // The new games go into the form before anything is measured, so heights, indices and click
    // areas of this frame all rest on the same rows.
    lan.poll(visit.clock.ms());
    form.showGames(lan.games);
    scale = unitScale(pen.window);
    pen.scaled(scale, [this](Pen& larger) { drawPanel(larger); });
}

void ConnectPage::drawPanel(Pen& pen) {
    const Rect panel = pen.dimAround(panelWidth(pen.window), fitLists(pen.window.h), 160);
    pen.box(panel, {28, 30, 40, 245}, {150, 150, 175, 255});
    Rect line(panel.x + margin, panel.y + 50, panel.w - 2 * margin, 0);
    uiText(pen.gpu, "CONNECT TO SERVER", line.x, panel.y + 24, 3, {210, 205, 160, 255});
    drawError(pen, line);
    line.y += 16 + (form.error.empty() ? 0 : errorRoom);
    drawServers(pen, line);
    drawSaved(pen, line);
    drawCredentials(pen, line);
    drawButtons(pen, line);
}

void ConnectPage::drawError(Pen& pen, const Rect& line) const {
    std::vector<std::string> lines = uiTextWrap(form.error, smallText, line.w);
    // errorRoom is meant for two lines. Of a longer message the third line is joined to the second
    // and fitted to the width, and the rest is dropped.
    if (lines.size() > 2) {
        lines[1] = uiTextFit(lines[1] + ' ' + lines[2], smallText, line.w, true);
        lines.resize(2);
    }
    const float step = std::max(14.0F, capitalHeight * smallText + uiTextDescent(smallText) + 1);
    for (std::size_t i = 0; i < lines.size(); ++i)
        uiText(pen.gpu, lines[i], line.x, line.y + step * i, smallText, {235, 120, 110, 255});
}

void ConnectPage::drawServers(Pen& pen, Rect& line) {
    for (int index = 0; index < firstLanRow; ++index) drawRow(pen, line, index);
    games.area = {line.x, line.y, line.w, games.area.h};
    Rect rows = besideTrack(pen, games);
    for (int game = games.top; game < games.endInView(); ++game) drawRow(pen, rows, firstLanRow + game);
    if (games.count == 0)
        uiText(pen.gpu, "GAMES ON YOUR NETWORK APPEAR HERE", rows.x + 14, rows.y + 11, smallText, faint);
    // Goes on below the whole area and not below the last game, so the rows beneath keep their
    // place when fewer games are listed than fit.
    line.y = games.area.bottom();
    drawRow(pen, line, firstSaved() - 1);
    if (form.row().kind != Kind::New) return;
    drawField(pen, {line.x, line.y, line.w, 46}, Field::Address);
    line.y += addressStep;
}

void ConnectPage::drawSaved(Pen& pen, Rect& line) {
    if (saved.count == 0) return;
    saved.area = {line.x, line.y + savedGap, line.w, saved.area.h};
    line.y = saved.area.bottom();
    Rect rows = besideTrack(pen, saved);
    for (int server = saved.top; server < saved.endInView(); ++server)
        drawRow(pen, rows, firstSaved() + server);
}

void ConnectPage::drawRow(Pen& pen, Rect& line, int index) {
    const ServerRow& row = form.rows()[index];
    const Rect box(line.x, line.y, line.w, 34);
    if (index == form.selected()) {
        pen.box(box, {52, 66, 96, 255}, chosenEdge);
        drawRowText(pen.gpu, row, box, {235, 240, 250, 255}, {200, 210, 228, 255});
    } else {
        pen.box(box, well, edgeColour);
        drawRowText(pen.gpu, row, box, {175, 180, 195, 255}, {145, 152, 170, 255});
    }
    drawTag(pen.gpu, row, box);
    if (row.kind == Kind::Saved) {
        const Rect button(box.right() - 104, box.y + 5, 96, 24);
        pen.box(button, {70, 34, 38, 255}, {190, 120, 125, 255});
        pen.label("DELETE", button, tagText, {240, 215, 215, 255});
        // This area lies inside that of the row and is entered before it. Both keep the index,
        // which holds until the next draw brings other games or forget removes a row.
        pen.hots.addClick(button, [this, index] { forget(index); });
    }
    pen.hots.addClick(box, [this, index] { form.select(index); });
    line.y += rowStep;
}

void ConnectPage::drawCredentials(Pen& pen, Rect& line) {
    const bool signsIn = form.row().needsAccount();
    const float width = (line.w - 20) / 2, top = line.y + 10;
    const auto entry = [&](float left, std::string_view label, Field field) {
        uiText(pen.gpu, label, left, top, smallText, {170, 178, 195, 255});
        drawField(pen, {left, top + 18, width, 42}, field);
    };
    entry(line.x, signsIn ? "ACCOUNT NAME" : "PLAYER NAME", Field::Account);
    entry(line.right() - width, signsIn ? "PASSWORD" : "GAME PASSWORD (OPTIONAL)", Field::Password);
    const char* const hint = signsIn ? "A NEW NAME IS REGISTERED WHEN YOU SIGN IN"
                             : form.row().kind == Kind::Local
                                 ? "STARTS A SERVER HERE: PLAYERS ON YOUR NETWORK CAN JOIN"
                                 : "A GAME ON YOUR NETWORK: NO ACCOUNT NEEDED";
    if (form.leftOut.empty()) uiText(pen.gpu, hint, line.x, top + 68, tagText, {140, 152, 138, 255});
    else uiText(pen.gpu, form.leftOut, line.x, top + 68, tagText, toMend);
    line.y = top + 92;
}

void ConnectPage::drawField(Pen& pen, const Rect& box, Field field) {
    constexpr std::uint64_t blinkMs = 500;
    const bool focused = form.focus == field;
    pen.box(box, well, focused ? SDL_Color{150, 175, 225, 255} : edgeColour);
    const float width = field == Field::Password
                            ? drawMasked(pen.gpu, box, form.password.size())
                            : drawTyped(pen.gpu, box, field == Field::Address ? form.address : form.account);
    // The caret shows for the first 500 ms of each second and is hidden for the rest.
    if (focused && visit.clock.ms() / blinkMs % 2 == 0)
        fill(pen.gpu, {box.x + 12 + width, box.y + (box.h - 22) / 2, 3, 22}, typed);
    pen.hots.addClick(box, [this, field] { form.focus = field; });
}

void ConnectPage::drawButtons(Pen& pen, const Rect& line) {
    drawButton(pen, {line.x, line.y, 150, 36}, "BACK", true, [this] { visit.goBack(); });
    const std::string_view missing = form.obstacle();
    // The text ends 412 from the right edge, 16 before SPECTATE. Each of the two buttons asks the
    // form about its own role, so one may be enabled without the other.
    uiText(pen.gpu, missing, line.right() - 412 - uiTextWidth(missing, smallText), line.y + 12, smallText,
           toMend);
    drawButton(pen, {line.right() - 396, line.y, 170, 36}, "SPECTATE", form.ready(Role::Spectator),
               [this] { submit(Role::Spectator); });
    drawButton(pen, {line.right() - 210, line.y, 210, 36},
               form.row().kind == Kind::Local ? "START/CONNECT" : "CONNECT", form.ready(Role::Player),
               [this] { submit(Role::Player); });
}

}  // namespace vh::menu
