#include "client/hud/chat_box.h"

#include "client/hud/paint.h"
#include "client/view/messages.h"
#include "client/view/printed.h"
#include "client/view/text_colour.h"
#include "ui/text/text.h"

#include <algorithm>
#include <bit>

namespace vh::client {
namespace {

constexpr float rowHeight = 18, margin = 6, textY = 3, indent = 12, size = hud_text::chat;
constexpr float secondsFading = 2;
constexpr int mostRows = 8;

float widthOf(std::string_view text) { return uiTextWidth(text, size); }

SDL_Color senderColour(const Moment& m, const std::string& sender) {
    const BySeat<std::string>& names = m.viewer.seats.playerNames;
    const auto seat = std::ranges::find(names, sender);
    return seat == names.end() ? hud_colour::dim
                               : textColour(m.viewer.playerColor(static_cast<int>(seat - names.begin())));
}

}  // namespace

PanelPlace typedLinePlace(const Moment& m) {
    const Layout& layout = m.layout;
    const float k = layout.s * m.prefs.chatScale, viewWidth = static_cast<float>(layout.view.w);
    const float width = std::round(std::max(64 * k, std::min(520 * k, viewWidth - 96 * layout.s)));
    const float left = std::round(m.prefs.chatAlign == 0 ? 48 * layout.s : (viewWidth - width) / 2);
    const float height = std::round(rowHeight * k);
    const float bottom =
        static_cast<float>(layout.view.h) - layout.overscrollBottom() - std::round(4 * layout.s);
    return {{static_cast<float>(layout.viewX0) + left, bottom - height, width, height}, k};
}

void ChatBox::draw(const Moment& m) {
    PanelPlace place = typedLinePlace(m);
    const float k = place.k, width = place.rect.w, height = place.rect.h;
    const bool open = links.messages.chatOpen;
    if (open) drawInput(m, place);
    int rowsLeft = open ? static_cast<int>(static_cast<float>(m.layout.view.h) / 2 / height) : mostRows;
    const auto& lines = links.messages.chatLines;
    for (auto line = lines.rbegin();
         line != lines.rend() && rowsLeft > 0 && (open || line->age < GameChat::secondsShown); ++line) {
        const std::vector<std::string>& rows = rowsOf(*line, width / k - 2 * margin);
        for (std::size_t i = rows.size(); i-- > 0 && rowsLeft-- > 0;) {
            place.rect.y -= height;
            drawRow(m, place, *line, rows[i], i == 0);
        }
    }
}

const std::vector<std::string>& ChatBox::rowsOf(const GameChat& line, float width) {
    if (const std::pair now{width, widthOf("i")}; std::exchange(wrappedFor, now) != now) wrapped.clear();
    for (const Wrapped& known : wrapped)
        if (known.text == line.text && known.sender == line.sender) return known.rows;
    if (wrapped.size() > 2 * Messages::chatLinesKept) wrapped.pop_front();
    const std::string whole = line.sender.empty() ? line.text : line.sender + ": " + line.text;
    return wrapped
        .emplace_back(Wrapped{line.sender, line.text, chatbox::wrap(whole, width, width - indent, widthOf)})
        .rows;
}

void ChatBox::drawRow(const Moment& m, const PanelPlace& place, const GameChat& line, const std::string& row,
                      bool isFirst) const {
    const float opacity =
        links.messages.chatOpen ? 1 : std::min(1.0f, (GameChat::secondsShown - line.age) / secondsFading);
    const auto faded = [&](SDL_Color colour) {
        return withAlpha(colour, static_cast<Uint8>(colour.a * opacity));
    };
    const Paint paint(links, place);
    float x = isFirst ? margin : margin + indent;
    paint.fill({place.rect.x, place.rect.y, std::round((x + widthOf(row) + margin) * place.k), place.rect.h},
               faded({0, 0, 0, 150}));

    std::string_view rest = row;
    if (isFirst && !line.system && !line.sender.empty()) {
        const std::string_view name = rest.substr(0, line.sender.size() + 1);
        paint.text(name, x, textY, size, faded(senderColour(m, line.sender)));
        x += widthOf(name);
        rest.remove_prefix(name.size());
    }
    paint.text(rest, x, textY, size, faded(line.system ? hud_colour::gold : hud_colour::text));
}

void ChatBox::drawInput(const Moment& m, const PanelPlace& place) const {
    const Paint paint(links, place);
    const float room = paint.width() - 2 * margin;
    const std::string prompt = uiTextFit(chatPrompt(m), size, room / 2, true);
    paint.plate();
    paint.text(prompt, margin, textY, size, hud_colour::gold);
    paint.text(uiTextFitStart(links.messages.chatText + "_", size, room - widthOf(prompt)),
               margin + widthOf(prompt), textY, size);
}

std::string chatPrompt(const Moment& m) {
    const Diplomacy& diplomacy = m.viewer.diplomacy;
    unsigned others = 0, allies = 0;
    for (int seat = 0; seat < seatCount; ++seat) {
        if (seat == m.viewer.localPlayer || (diplomacy.humanSeats >> seat & 1) == 0) continue;
        others |= 1u << seat;
        if (m.frame.allied(seat, m.viewer.localPlayer)) allies |= 1u << seat;
    }
    const unsigned readers = others & diplomacy.chatTargets;
    if (readers == others) return "TO ALL: ";
    if (readers == 0) return "TO NOBODY (" + chordName(m.prefs.hotkeys.chord(Act::Diplomacy)) + "): ";
    return readers == allies ? "TO ALLIES: " : printed("TO %d PLAYERS: ", std::popcount(readers));
}

}  // namespace vh::client
