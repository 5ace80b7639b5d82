/*
 * Draws the seat table of a room, one SeatRow per slot, and then notes for seats that have no
 * start position of their own. A SeatRow lives only for its own drawing: it reads the room through
 * the lobby's links, paints from the ground upwards and registers click actions for the controls
 * it shows. Those actions go to RoomSeats or to the session's lobby, and the rows themselves
 * change no seat. Single-player rooms use the same columns, shifted by `extra`, without the
 * readiness text.
 */
#include "client/lobby/seat_rows.h"

#include "client/room/lobby_state.h"
#include "client/room/rule_values.h"
#include "client/view/viewer.h"
#include "data/archives/sides.h"

namespace vh::client {

namespace {

using net::SeatKind;

struct Label {
    std::string_view text;
    SDL_Color colour;
};

// In the order of net::SeatKind.
constexpr std::array<Label, 4> kindLabels{
    {{"OPEN", dim}, {"HUMAN", {200, 230, 200, 255}}, {"AI", {230, 220, 150, 255}}, {"CLOSED", dim}}};

// In the order of net::AiLevel.
constexpr std::array<Label, 10> levelLabels{{{"DEFENSIVE", {150, 180, 210, 255}},
                                             {"EASY", {150, 200, 150, 255}},
                                             {"NORMAL", {210, 200, 150, 255}},
                                             {"HARD", {225, 150, 140, 255}},
                                             {"ABSURD", {230, 120, 220, 255}},
                                             {"ABSURDLY DEFENSIVE", {165, 140, 245, 255}},
                                             {"RETAIL MEDIUM", {205, 165, 105, 255}},
                                             {"PASSIVE", {170, 195, 175, 255}},
                                             {"RETAIL EASY", {215, 190, 140, 255}},
                                             {"RETAIL HARD", {190, 130, 80, 255}}}};

// One row while it is being drawn. Places are measured from its left edge.
class SeatRow {
  public:
    SeatRow(Pen& lobbyPen, LobbyState& lobby, int seatIndex, const Rect& rowArea)
        : pen(lobbyPen), state(lobby), index(seatIndex), area(rowArea) {}

    // The ground comes first because it fills the whole row and would cover anything drawn before
    // it. A seat beyond the capacity gets only its ground, number and CLOSED.
    void draw() {
        drawGround();
        // The map has no start position for it, and the server keeps it closed.
        if (index >= room.capacity) return;
        drawKind();
        if (seat.kind == SeatKind::Human) put(seat.name, 92, 136 + extra, 1.8F, bright);
        if (seat.kind == SeatKind::Ai) drawComputer();
        // The shift binds tighter than the `&`, so this tests bit `index` of the mask: seat 3 is
        // missing when the bit of value 8 is set.
        if (state.scenario.missingSeats() >> index & 1)
            put("NEEDED BY SCENARIO", 92, 136 + extra, 1.4F, amber);
        drawDress();
        if (seat.kind == SeatKind::Human && !links.singlePlayer()) drawReadiness();
        drawButton();
    }

  private:
    using Step = void (RoomSeats::*)(int seat, int step);

    // Centres the text in the height of the row. A positive `lift` moves it up from there, a
    // negative one down.
    void put(std::string_view text, float x, float width, float size, SDL_Color colour, float lift = 0) {
        pen.fitted(text, area.x + x, area.y + (area.h - capitalHeight * size) / 2 - lift, width, size,
                   0.7F * size, colour);
    }

    std::function<void(int)> action(Step step) const {
        // The action captures the seats and a copy of the index, not `this`: the row is a
        // temporary that is gone as soon as it is drawn, while the action has been handed on to
        // the UI.
        return [&seats = state.seats, step, at = index](int direction) { (seats.*step)(at, direction); };
    }

    // Lays a plate under the text that follows, so that one sees what can be clicked.
    void control(float x, float width, Step step) {
        const Rect plate(area.x + x, area.y + 2, width, area.h - 4);
        // The plate is nearly transparent at rest and stronger under the pointer, so the text
        // stays readable on it.
        fill(pen.gpu, plate, withAlpha({140, 165, 220, 255}, pen.ui.hot(plate) ? 90 : 22));
        pen.ui.hots.addStep(plate, action(step));
    }

    void drawGround() {
        const bool exists = index < room.capacity;
        // One unit less than the row height leaves a thin gap between neighbouring rows.
        fill(pen.gpu, {area.x, area.y, area.w, area.h - 1},
             mine ? SDL_Color{40, 48, 66, 255} : withAlpha({26, 30, 40, 255}, exists ? 255 : 110));
        // It reaches from 368 to 54 short of the right edge, which is where the KICK button begins
        // on other rows. In one's own row among several players only this part flashes; otherwise
        // the whole row does.
        const Rect readiness(area.x + 368, area.y + 1, area.w - 422, 22);
        pen.pulse(mine && !links.singlePlayer() ? readiness : area, state.news.seatFlash(index));
        constexpr SDL_Color absent{70, 75, 90, 255};
        pen.centred(std::to_string(index + 1), area.x + 13, area.y + 6, 1.7F, exists ? faint : absent);
        if (!exists) put("CLOSED", 30, 56, 1.6F, absent);
    }

    void drawKind() {
        // A human's kind cannot be stepped, so a seat that somebody holds does not change by a
        // click on this column.
        if (links.editable() && seat.kind != SeatKind::Human) control(27, 61, &RoomSeats::stepKind);
        // The remainder keeps an unknown value inside the table: a kind of 4 would show as OPEN
        // instead of reading past the end. The levels and the palette are guarded in the same way.
        const Label& label = kindLabels[static_cast<std::size_t>(seat.kind) % kindLabels.size()];
        put(label.text, 30, 56, 1.6F, label.colour);
    }

    // Among humans, the level stands where they say whether they are ready.
    void drawComputer() {
        const bool beside = links.singlePlayer();
        put(seat.name.empty() ? "Computer" : seat.name, 92, beside ? 58 + extra : 136, 1.6F,
            {210, 200, 150, 255});
        // In single player the level has a narrow column from 155 to 226, just before the side's
        // plate at 230, both moved by `extra`. Otherwise it takes the place of the readiness text
        // and may run to 6 units before the right edge.
        const float x = beside ? 155 + extra : 372, width = beside ? 71 : area.w - 378;
        if (links.editable()) control(x - 3, width + 5, &RoomSeats::stepLevel);
        const Label& level = levelLabels[static_cast<std::size_t>(seat.aiLevel) % levelLabels.size()];
        const std::size_t space = level.text.find(' ');
        // The narrow column splits a level of two words at its first space. ABSURDLY DEFENSIVE
        // becomes ABSURDLY 4.75 above the middle and DEFENSIVE 4.75 below it, while HARD stays on
        // one line.
        if (!beside || space == std::string_view::npos) return put(level.text, x, width, 1.4F, level.colour);
        put(level.text.substr(0, space), x, width, 1.1F, level.colour, 4.75F);
        put(level.text.substr(space + 1), x, width, 1.1F, level.colour, -4.75F);
    }

    void drawDress() {
        const bool changeable = state.seats.mayDress(index), taken = isOccupied(seat);
        if (changeable) {
            control(230 + extra, 69, &RoomSeats::stepSide);
            // This plate ends at 364 + extra. In single player that is 98 short of the right edge,
            // so it stays 4 clear of the wide button.
            control(326 + extra, 38, &RoomSeats::stepTeam);
        }
        const SDL_Color ink = taken ? SDL_Color{200, 205, 215, 255} : SDL_Color{95, 100, 115, 255};
        // The texts follow the plates, which would otherwise tint them. They are drawn for seats
        // without an occupant as well, only darker.
        put(sides::at(seat.side).name, 233 + extra, 64, 1.6F, ink);
        put("T" + std::to_string(seat.team + 1), 329 + extra, 34, 1.8F, ink);

        const auto& palette = links.viewer.seats.colorPalette;
        const SDL_Color colour = palette[seat.colour % palette.size()];
        const Rect swatch(area.x + 302 + extra, area.y + 2, 20, 20);
        if (changeable)
            pen.ui.colorSwatch(swatch.x, swatch.y, swatch.w, colour, action(&RoomSeats::stepColour));
        else fill(pen.gpu, swatch.inset(1), withAlpha(colour, taken ? 255 : 60));
    }

    void drawReadiness() {
        // While the time given by seatFlash still lies ahead, one's own NOT READY is drawn
        // brighter than the usual grey.
        const bool justLost = mine && pen.nowMs() < state.news.seatFlash(index);
        const SDL_Color waiting = justLost ? SDL_Color{250, 245, 230, 255} : SDL_Color{120, 125, 135, 255};
        put(seat.ready ? "READY" : "NOT READY", 372, area.w - 430, 1.6F,
            seat.ready ? SDL_Color{130, 230, 140, 255} : waiting);
    }

    Rect button(const char* label, bool enabled, std::function<void()> onClick) {
        const Rect place(area.right() - 94, area.y + 1, 90, 21);
        // Each label is scaled as MOVE HERE would be, so that WATCH and SIT HERE come out with the
        // same size of letters.
        pen.ui.button(place, label, enabled, std::move(onClick),
                      {.textScale = uiTextFitPx("MOVE HERE", 2, 78, 1)});
        return place;
    }

    void drawButton() {
        RoomSeats& seats = state.seats;
        // At most one button appears, and the order of the cases decides which. An open seat
        // offers MOVE HERE to a client who is seated outside a mission, and comes to SIT HERE only
        // when that case does not apply.
        if (seat.kind == SeatKind::Human && !mine && links.isHost())
            pen.ui.button({area.right() - 54, area.y + 1, 50, 21}, "KICK", links.editable(),
                          [&lobby = links.session.lobby, at = index] { lobby.kick(at); });
        else if (seat.kind == SeatKind::Open && links.seated() && !links.playsMission()) drawMoveHere();
        else if (mine && links.singlePlayer() && links.isHost() && links.isFreePlay())
            button("WATCH", links.editable(), [&seats] { seats.watch(); });
        else if (links.watchesAis() && (seat.kind == SeatKind::Open || seat.kind == SeatKind::Ai))
            button("SIT HERE", links.editable(), [&seats, at = index] { seats.sitHere(at); });
    }

    // Which seat one has matters only where it decides the start position, or the part in a scenario.
    void drawMoveHere() {
        const bool matters = room.options.startMode == net::startsBySeat || state.scenario.neededSeats() != 0;
        // A guest may move whenever the seat matters, but the host only while the room is
        // editable.
        const Rect place = button("MOVE HERE", matters && (!links.isHost() || links.editable()),
                                  [&lobby = links.session.lobby, at = index] { lobby.moveSeat(at); });
        // The reason is shown only for a button that is off because the seat does not matter, and
        // only under the pointer.
        if (matters || !pen.ui.hot(place)) return;
        constexpr std::string_view why = "ONLY WITH START LOCATIONS: BY SLOT";
        const float width = uiTextWidth(why, 1.3F) + 12;
        // The tip lies to the left of the button with a gap of 4. Its width leaves 6 on either
        // side of the text.
        const Rect tip(place.x - 4 - width, place.y, width, place.h);
        pen.box(tip, {12, 14, 20, 240}, controlEdge);
        uiTextCentred(pen.gpu, why, tip, 1.3F, prompt);
    }

    Pen& pen;
    LobbyState& state;
    const int index;
    const Rect area;
    // Members are initialised in the order of their declaration, and those from here on use
    // earlier ones: `links` needs `state`, `room` needs `links`, and `seat` needs both `room` and
    // `index`. Moving one of them up would read a member that is not set yet.
    const LobbyLinks& links = state.links;
    const net::RoomView& room = links.room();
    const net::SlotInfo& seat = room.slots[index];
    const bool mine = index == room.mySeat;
    // A single player is always ready, and the name gets the room that saying so would take.
    const float extra = links.singlePlayer() ? area.w - 462 : 0;
};

// By slot, a seat beyond the map's start positions begins somewhere else.
void drawStartNotes(Pen& pen, const LobbyState& state, const Rect& area) {
    const net::RoomView& room = state.links.room();
    const std::optional<int> starts = state.roomMap.roomStarts();
    // The notes make sense only when the number of starts is known and seats decide the starts in
    // free play. A scenario that places the units itself makes them pointless too.
    if (!starts || room.options.startMode != net::startsBySeat || !state.links.isFreePlay()) return;
    if (state.scenario.placesUnits()) return;
    const std::vector<int> spots = startsOfSeats(room, *starts);
    // Only the seats past the last start are visited. With 4 starts, seat index 5 gives NO START
    // 6; a spot of 1 adds USES START 2, a spot of 4 or more adds NEAR MAP CENTRE, and a negative
    // spot gives no note.
    for (int seat = *starts; seat < std::ssize(spots); ++seat) {
        if (spots[seat] < 0) continue;
        const std::string where =
            spots[seat] < *starts ? "USES START " + std::to_string(spots[seat] + 1) : "NEAR MAP CENTRE";
        pen.text("NO START " + std::to_string(seat + 1) + ": " + where, area.x + 92,
                 area.y + seatRowHeight * seat + 17, 1, amber);
    }
}

}  // namespace

void drawSeatRows(Pen& pen, LobbyState& state, const Rect& area) {
    for (int seat = 0; seat < std::ssize(state.links.room().slots); ++seat)
        SeatRow(pen, state, seat, {area.x, area.y + seatRowHeight * seat, area.w, seatRowHeight}).draw();
    // The notes lie inside the rows, so they must come after all of them, or the grounds would
    // paint over them.
    drawStartNotes(pen, state, area);
}

}  // namespace vh::client
