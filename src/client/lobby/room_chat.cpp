#include "client/lobby/room_chat.h"

#include "net/session/session_room.h"

#include <utility>

namespace vh::client {

namespace {

constexpr float textSize = 1.4F, linePitch = 16, inputHeight = 24;
constexpr std::size_t keptRows = 1000;

}  // namespace

void RoomChat::draw(const Rect& area) {
    if (std::exchange(roomId, lobby.room.gameId) != lobby.room.gameId) {
        rows.clear();
        typed.clear();
    }
    takeNewLines(area.w - 24);
    const float inputY = area.bottom() - inputHeight;
    drawLog({area.x, area.y, area.w, std::max(40.0F, inputY - 6 - area.y)});

    pen.lineBox({area.x, inputY, area.w - 64, inputHeight}, Field::Chat, typed, 1.6F, "CHAT");
    pen.typesInto(Field::Chat, typed, {}, [this](TextEdit edit) {
        if (edit == TextEdit::Submitted) send();
    });
    pen.ui.button({area.right() - 58, inputY, 58, inputHeight}, "SEND", !typed.empty(), [this] { send(); });
}

void RoomChat::takeNewLines(float width) {
    for (const net::ChatLine& said : lobby.chatLines)
        for (std::string& text :
             uiTextWrap(said.isOurs ? said.text : said.sender + ": " + said.text, textSize, width))
            rows.push_back({std::move(text), said.isOurs});
    lobby.chatLines.clear();
    while (rows.size() > keptRows) rows.pop_front();
}

void RoomChat::drawLog(const Rect& area) {
    fill(pen.gpu, area, {22, 24, 32, 255});
    pen.scrolls(area, [this](int notches) { scrolledBack += notches; });
    const ListWindow list{static_cast<int>(rows.size()),
                          std::max(1, static_cast<int>((area.h - 8) / linePitch))};
    scrolledBack = list.clamp(scrolledBack);
    // The newest line stands at the bottom, also while the box is not full.
    const int first = list.rows - list.visible - scrolledBack;
    for (int line = std::max(0, -first); line < list.visible; ++line) {
        const Row& row = rows[first + line];
        pen.text(row.text, area.x + 8, area.y + 6 + linePitch * line, textSize,
                 row.isOurs ? amber : SDL_Color{200, 205, 215, 255});
    }
    if (list.overflows())
        fill(pen.gpu, list.thumb({area.right() - 10, area.y, 8, area.h}, first, 16), controlEdge);
}

void RoomChat::send() {
    if (!typed.empty()) lobby.chat(std::exchange(typed, {}));
    scrolledBack = 0;
}

}  // namespace vh::client
