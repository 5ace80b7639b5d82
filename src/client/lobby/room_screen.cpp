#include "client/lobby/room_screen.h"

#include "client/lobby/room_column.h"
#include "client/lobby/seat_rows.h"
#include "client/room/lobby_state.h"
#include "client/room/rule_values.h"
#include "client/view/viewer.h"
#include "sim/setup/findings.h"

#include <algorithm>

namespace vh::client {

namespace {

constexpr float left = 40, width = RoomColumn::columnLeft - 20 - left;
constexpr float buttonPitch = 142, rulePitch = 19;
constexpr float tagSize = 1.4F, pipsWidth = 67.2F, showButtonRoom = 60;

void drawPassword(Pen& pen, Entrance& entrance, float x) {
    const bool shown = entrance.passwordShown();
    float taken = pipsWidth;
    if (shown) {
        // The block font has no small letters.
        const UiFontStyle style = uiFontStyle();
        setUiFontStyle(UiFontStyle::TrueType);
        const float room = left + width - showButtonRoom - x;
        taken =
            std::max(taken, pen.fitted(entrance.roomPassword().view(), x, 58, room, tagSize, 1.1F, bright));
        setUiFontStyle(style);
    } else {
        drawPips(pen.gpu, x, 58, 8, tagSize, bright);
    }
    pen.ui.button({x + taken + 8, 54, 46, 18}, shown ? "HIDE" : "SHOW", true,
                  [&entrance, shown] { entrance.showPassword(!shown); }, {.textScale = 1.3F});
}

void drawTitleRow(Pen& pen, LobbyState& state) {
    const net::RoomView& room = state.links.room();
    const bool knowsPassword = room.hasPassword && !state.entrance.roomPassword().empty();
    const std::string_view tag = knowsPassword ? "PASSWORD" : room.hasPassword ? "LOCKED" : "";
    const float tagRoom = tag.empty() ? 0 : 18 + uiTextWidth(tag, tagSize);
    const float nameRoom = width - tagRoom - (knowsPassword ? pipsWidth + showButtonRoom : 0);
    const float x = left + pen.fitted(room.name, left, 55, nameRoom, 2.2F, 1.6F, {210, 210, 220, 255});
    pen.text(tag, x + 12, 58, tagSize, amber);
    if (knowsPassword) drawPassword(pen, state.entrance, x + tagRoom);
}

void drawStatusNotice(Pen& pen, const std::string& text, float x, float y) {
    const float room = std::max(40.0F, RoomColumn::columnLeft - 12 - x);
    const float size = uiTextFitPx(text, 1.3F, room, 1.1F);
    if (uiTextWidth(text, size) <= room) return pen.text(text, x, y + 10, size, amber);
    for (const std::string& line : twoLines(text, 1.1F, room)) {
        pen.text(line, x, y + 5, 1.1F, amber);
        y += 13;
    }
}

void drawButtons(Pen& pen, LobbyState& state, float y) {
    const LobbyLinks& links = state.links;
    float x = left;
    if (!links.singlePlayer()) {
        const bool ready = links.seated() && links.room().slots[links.room().mySeat].ready;
        pen.ui.button({x, y, 130, 30}, ready ? "UNREADY" : "READY", links.seated(),
                      [&state, ready] { state.seats.setReady(!ready); });
        x += buttonPitch;
    }
    if (state.seats.isStarting()) pen.ui.button({x, y, 130, 30}, "STARTING...", true, {}, {.fill = goFill});
    else
        pen.ui.button({x, y, 130, 30}, "START", state.seats.canStart(),
                      [&lobby = links.session.lobby] { lobby.startGame(); }, {.fill = goFill});
    x += buttonPitch;
    pen.ui.button({x, y, 120, 30}, links.singlePlayer() && !links.viewer.hasMainMenu ? "QUIT" : "LEAVE", true,
                  [&state] { state.askToLeave(); });
    drawStatusNotice(pen, statusNotice(state), x + 130, y);
}

// Returns by how much a long note reaches into the rules. The end of a refusal says what to do about it, so
// none is cut off.
float drawNote(Pen& pen, const LobbyState& state, float y) {
    constexpr float size = 1.2F, lineStep = 13;
    const auto say = [&](const std::string& text, SDL_Color colour) {
        pen.fitted(text, left, y, width, size, 0.8F, colour);
    };
    const std::string& refusal = state.links.session.lobby.startRefusal;
    if (!refusal.empty()) {
        constexpr std::size_t mostLines = 4;  // A server writes what it likes.
        std::vector<std::string> lines = uiTextWrap("CANNOT START: " + refusal, size, width);
        lines.resize(std::min(lines.size(), mostLines));
        for (std::size_t i = 0; i < lines.size(); ++i)
            pen.text(lines[i], left, y + lineStep * static_cast<float>(i), size, redTone);
        return lineStep * static_cast<float>(lines.size() - 1);
    }
    if (state.news.error.shows(pen.nowMs())) say(state.news.error.text, redTone);
    else if (const std::string question = state.scenario.question(); !question.empty()) say(question, amber);
    else if (state.news.change.shows(pen.nowMs())) say(state.news.change.text, amber);
    return 0;
}

// One size for all rows, whatever their values are, so that the list holds still.
float ruleTextSize(float room) {
    static const std::vector<std::string> labels = allRuleLabels();
    float size = 1.6F;
    for (const std::string& label : labels) size = uiTextFitPx(label, size, room, 1);
    return std::floor(size * 20) / 20;
}

void drawRule(Pen& pen, LobbyState& state, const RoomRule& rule, const Rect& cell, float size) {
    const bool asHost = state.links.isHost() && state.links.isFreePlay();
    if (asHost)
        pen.ui.cycle(cell, "", rule.editable,
                     [&state, field = rule.field](int step) { state.rules.stepRule(field, step); });
    pen.pulse(cell, state.news.fieldFlash(rule.field));
    const SDL_Color hostInk = rule.editable ? bright
                              : rule.locked ? SDL_Color{110, 115, 125, 255}
                                            : SDL_Color{160, 165, 178, 255};
    pen.shortened(rule.text, cell.x + 6, cell.y + (cell.h - capitalHeight * size) / 2, cell.w - 12, size,
                  asHost        ? hostInk
                  : rule.locked ? dim
                                : plain);
}

void drawRules(Pen& pen, LobbyState& state, float y) {
    constexpr float column = (width + 4) / 2;
    const float size = ruleTextSize(column - 16);
    const std::vector<RoomRule> rules = state.rules.rows();
    for (std::size_t i = 0; i < rules.size(); ++i) {
        const Rect cell(left + column * (i % 2), y + rulePitch * (i / 2), column - 4, rulePitch - 2);
        if (!rules[i].text.empty()) drawRule(pen, state, rules[i], cell, size);
    }
    y += rulePitch * ((rules.size() + 1) / 2) + 2;
    const std::vector<sim::ScenarioLine> lines = state.scenario.lines();
    for (std::size_t i = 0; i < lines.size(); ++i)
        pen.fitted(lines[i].text, left + 6 + column * (i % 2), y + 12.5F * (i / 2), column - 14, 1.2F, 1,
                   lines[i].warning ? amber : plain);
    y += 12.5F * ((lines.size() + 1) / 2);
    // Whoever reads this still has time to look into the files before a match is lost to them.
    for (const std::string& doubt : sim::findingsIn(state.links.data.registry).doubts()) {
        pen.fitted("GAME DATA: " + doubt, left + 6, y, width - 12, 1.2F, 0.8F, redTone);
        y += 12.5F;
    }
}

// A single player can have closed all other seats of the map.
std::string wayToAnOpponent(const LobbyLinks& links) {
    if (links.seatsOfKind(net::SeatKind::Open) > 0) return "CLICK \"OPEN\" TO ADD AN AI PLAYER";
    const auto& seats = links.room().slots;
    const auto closed = std::ranges::find(seats, net::SeatKind::Closed, &net::SlotInfo::kind);
    return "OPEN SEAT " + std::to_string(closed - seats.begin() + 1) + " TO ADD AN AI PLAYER";
}

}  // namespace

std::string statusNotice(const LobbyState& state) {
    const LobbyLinks& links = state.links;
    const net::MpClient& session = links.session;
    if (links.isHost() && session.map.mapError) return "THIS MAP IS NOT INSTALLED HERE: CHANGE MAP";

    const bool modsTravel =
        session.mods.isOfferScheduled() || session.mods.isDownloading() || session.mods.isUploading();
    const std::string& map = session.map.status;
    if (!links.room().mapReady && !modsTravel && map != "MAP READY" && map != "MAP VERIFIED")
        return map.empty() ? "WAITING FOR MAP VERIFICATION" : map;

    // Replays need the map. The room's chat says this too, but a skirmish has none.
    if (map.find("SAVE FAILED") != map.npos) return map;
    if (state.seats.coloursClash()) return "TWO PLAYERS HAVE THE SAME COLOUR";
    if (!links.isHost() || state.seats.isStarting()) return {};
    const bool enough = state.seats.hasEnough();
    if (links.watchesAis()) return enough ? "WATCHING THE AIS" : "ADD AI PLAYERS TO WATCH";
    if (state.seats.alone()) return "NEEDS 2+ HUMAN PLAYERS";
    // On a slow line this takes minutes, in which all seats say READY. What the host himself lacks, he reads
    // elsewhere.
    const net::RoomView& room = links.room();
    if (!links.singlePlayer() && !room.mapReady && !modsTravel && session.map.isReadyFor(room) &&
        session.mods.isReadyFor(room))
        return "WAITING FOR A PLAYER'S DOWNLOAD";
    return enough ? "" : wayToAnOpponent(links);
}

void drawRoom(Pen& pen, LobbyState& state) {
    const bool titled = !state.links.singlePlayer();
    if (titled) drawTitleRow(pen, state);
    const Rect seats(left, titled ? 88 : 54, width, seatRowHeight * net::seatCount);
    drawSeatRows(pen, state, seats);
    const float y = seats.bottom() + 10;
    drawButtons(pen, state, y);
    const float reach = drawNote(pen, state, y + 35);
    drawRules(pen, state, y + 48 + reach);
}

}  // namespace vh::client
