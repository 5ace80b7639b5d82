/*
 * Lays out, draws and presses the buttons that give orders to the selected units. What a place
 * offers comes from the census: buttonIn picks the button, isLit tells whether it can be pressed,
 * and valueOf gives its state. A press notes the value it sent, which is shown until update sees
 * the census agree, the wait run out or the selection change. draw stores the rectangles that
 * buttonAt tests, so clicks go by the last drawing.
 */
#include "client/hud/orders_panel.h"

#include "client/hud/classic_page.h"
#include "client/hud/paint.h"
#include "client/orders/order_issuer.h"
#include "client/sound/game_sound.h"
#include "ui/text/text.h"

namespace vh::client {
namespace {

constexpr float buttonHeight = 22, buttonStep = 24, gap = 2, stateGap = 4;

constexpr bool isState(OrderButton place) { return indexOf(place) >= orderPlaces; }

// Hands out the places of the built-in look from the top.
class Rows {
  public:
    explicit Rows(const Paint& panel) : paint(panel) {}

    // Orders fill two columns, so the third goes to the left of the second row, 24 down. States
    // follow below: after 11 orders the first is in row (11 + 1) / 2 = 6, at 6 * 24 + 4 = 148.
    // They must therefore be asked for after the orders.
    Rect next(OrderButton place) {
        const float half = (paint.width() - gap) / 2;
        if (!isState(place)) {
            const int at = orders++;
            return paint.box(static_cast<float>(at % 2) * (half + gap),
                             static_cast<float>(at / 2) * buttonStep, half, buttonHeight);
        }
        const int row = (orders + 1) / 2 + states++;
        return paint.box(0, static_cast<float>(row) * buttonStep + stateGap, paint.width(), buttonHeight);
    }

  private:
    const Paint& paint;
    int orders = 0, states = 0;
};

}  // namespace

// Falls back on the aircraft's button when the census has no value for the usual one. That may
// have none either, so isLit looks again.
OrderButton OrdersPanel::buttonIn(OrderButton place) const {
    if (census.buttonValues[indexOf(place)]) return place;
    if (place == OrderButton::OnOff) return OrderButton::AutoRepair;
    return place == OrderButton::Cloak ? OrderButton::PadRepair : place;
}

bool OrdersPanel::isLit(const Moment& m, OrderButton place) const {
    return !m.viewer.watches() && census.buttonValues[indexOf(buttonIn(place))];
}

// Without the first test, buttons that arm nothing would count as armed whenever no order is.
bool OrdersPanel::isArmed(OrderButton place) const {
    return links.control.armedOrder != ArmedOrder::None && kindOf(place).arms == links.control.armedOrder;
}

// Prefers the value just sent, so that a second quick press goes on from the first: 0, then 1,
// then 2.
int OrdersPanel::valueOf(OrderButton place) const {
    const std::size_t i = indexOf(buttonIn(place));
    return sent[i] ? sent[i]->value : census.buttonValues[i].value_or(0);
}

void OrdersPanel::update(const Moment& m) {
    constexpr std::uint64_t longestWaitMs = 1000;
    for (std::size_t i = 0; i < orderButtonCount; ++i)
        if (sent[i] &&
            (sent[i]->value == census.buttonValues[i] || m.nowMs - sent[i]->atMs >= longestWaitMs ||
             sent[i]->selectionGeneration != census.selectionGeneration))
            sent[i].reset();
    // A fighting move has no button of its own, and is for whoever can move.
    const bool fights = links.control.armedOrder == ArmedOrder::FightMove;
    // Only the order places hold buttons that arm. An armed order is dropped when its button is no
    // longer lit, say because the selection has changed.
    for (std::size_t i = 0; i < orderPlaces; ++i) {
        const OrderButton place{static_cast<std::uint8_t>(i)};
        if ((isArmed(place) || (fights && place == OrderButton::Move)) && !isLit(m, place))
            links.control.disarmOrder();
    }
}

void OrdersPanel::press(const Moment& m, OrderButton place) {
    if (!isLit(m, place)) return;
    const OrderButton button = buttonIn(place);
    const ButtonKind& kind = kindOf(button);
    links.sound.playGuiSound(kind.sound, "sidebar", kind.name);
    if (kind.arms != ArmedOrder::None) return links.control.toggleArmed(kind.arms);
    if (button == OrderButton::Stop) {
        links.orders.issuePerUnit(m, net::Cmd::Stop);
        return links.control.disarmOrder();
    }
    // Each unit is sent the same value, so a mixed selection is told to become alike. The last
    // value wraps: of three, 2 is followed by 0.
    const int next = kind.values > 0 ? (valueOf(place) + 1) % kind.values : 0;
    sent[indexOf(button)] = Sent{next, m.nowMs, census.selectionGeneration};
    for (const UnitR* const unit : ownClickUnits(m, links.control.selection))
        if (kind.isFor(*unit))
            links.orders.issue(m,
                               {.type = kind.command, .unit = unit->id, .param = next, .flags = kind.flags});
}

std::optional<OrderButton> OrdersPanel::buttonAt(const Moment& m, WindowPoint at) const {
    for (std::uint8_t i = 0; i < buttonPlaces; ++i)
        if (buttonRects[i].holds(at) && isLit(m, OrderButton{i})) return OrderButton{i};
    return std::nullopt;
}

void OrdersPanel::draw(const Moment& m, ClassicPage* page, std::optional<OrderButton> held) {
    PanelPlace rest = m.layout.orders;
    drawnRect = rest.rect;
    if (page) {  // It may be higher than the panel, but must not leave the window.
        rest.rect.h = static_cast<float>(m.layout.window.h) - m.layout.pad - rest.rect.y;
        rest.rect.y = page->place(rest).bottom() + m.layout.pad;
    }
    // Made after rest has moved, so that Rows places below the page whatever buttons the page
    // lacks.
    const Paint paint(links, rest);
    Rows rows(paint);
    for (std::uint8_t i = 0; i < buttonPlaces; ++i) {
        const OrderButton place{i}, button = buttonIn(place);
        const ButtonKind& kind = kindOf(button);
        // A state without a value stays hidden but still takes its row, so the rows below do not
        // jump.
        const bool visible = !isState(place) || census.buttonValues[indexOf(button)];
        Rect& area = buttonRects[i] = page ? page->rectOf(kind.name) : Rect{};
        if (area.empty()) {
            // area is the entry in buttonRects, which drawBuiltIn reads, so it must be set first.
            area = rows.next(place);
            if (visible) drawBuiltIn(m, place);
        } else {
            page->show(kind.name, {visible, isLit(m, place), isArmed(place) || held == place, valueOf(place),
                                   button != place ? kind.labels[0] : ""});
        }
        drawnRect.h = std::max(drawnRect.h, area.bottom() - drawnRect.y);
    }
    if (!page) return;
    drawnRect.h = std::max(drawnRect.h, rest.rect.y - m.layout.pad - drawnRect.y);
    page->draw();
}

void OrdersPanel::drawBuiltIn(const Moment& m, OrderButton place) const {
    using namespace hud_colour;
    constexpr float labelX = 6, margin = 4, lamp = 6, lampStep = 9;
    const Paint paint(links, {buttonRects[indexOf(place)], m.layout.orders.k});
    const ButtonKind& kind = kindOf(buttonIn(place));
    const bool lit = isLit(m, place);
    const int value = valueOf(place);
    paint.button(paint.rect, !lit                         ? ButtonLook::Off
                             : isArmed(place)             ? ButtonLook::Armed
                             : links.pointsAt(paint.rect) ? ButtonLook::Hot
                                                          : ButtonLook::Lit);

    // Keeps room for the lamps at the right end: at width 200, three values give 200 - 4 - 27 =
    // 169, and the label must end before that.
    const float right = paint.width() - margin - lampStep * static_cast<float>(kind.values);
    for (int i = 0; i < kind.values; ++i)
        paint.fill(paint.box(right + 2 + lampStep * static_cast<float>(i), 8, lamp, lamp), i != value ? well
                                                                                           : lit      ? good
                                                                                                 : offText);

    const std::string_view label = kind.labels[static_cast<std::size_t>(value)];
    paint.textFitted(label, labelX, 6.5f, hud_text::plain, right - labelX, lit ? text : offText);
    const KeyChord& chord = m.prefs.hotkeys.chord(kind.act);
    if (!lit || chord.key == 0) return;
    const std::string key = chordName(chord);
    // The hotkey is shown only where it fits beside the label; with lamps it keeps 2 more away
    // from them.
    const float keyEnd = kind.values > 0 ? right - 2 : right;
    if (labelX + uiTextWidth(label, hud_text::plain) + margin + uiTextWidth(key, hud_text::small) <= keyEnd)
        paint.textEndingAt(key, keyEnd, 7, hud_text::small, gold);
}

}  // namespace vh::client
