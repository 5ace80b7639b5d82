#include "client/hud/diplomacy_panel.h"

#include "client/hud/paint.h"
#include "client/orders/selection.h"
#include "client/view/printed.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::client {
namespace {

using namespace hud_colour;
using Action = DiplomacyPanel::Action;

constexpr float width = 600, rowStep = 28, firstRowY = 68, checkBox = 18, textSize = hud_text::chat;

std::uint8_t shareBit(Action action) { return action == Action::ShareMetal ? 1 : 2; }

bool isSet(std::uint16_t seats, bool toSpectators, int seat) {
    return seat == DiplomacyPanel::spectators ? toSpectators : (seats >> seat & 1) != 0;
}

void flip(std::uint16_t& seats, bool& toSpectators, int seat) {
    if (seat == DiplomacyPanel::spectators) toSpectators = !toSpectators;
    else seats ^= static_cast<std::uint16_t>(1u << seat);
}

void setVoiceVolumeAt(const DiplomacyPanel::Item& slider, int x, Diplomacy& diplomacy) {
    const float share = std::clamp((static_cast<float>(x) - slider.rect.x) / slider.rect.w, 0.0f, 1.0f);
    diplomacy.voiceVolumes[static_cast<std::size_t>(slider.seat)] =
        static_cast<std::uint8_t>(std::lround(share * 100));
}

}  // namespace

void DiplomacyPanel::open() {
    Control& control = links.control;
    control.diplomacyOpen = true;
    control.dropDrags();

    drawnItems.clear();
    volumeSlider.reset();
}

void DiplomacyPanel::draw(const Moment& m) {
    std::vector<int> rows;
    const std::optional<std::uint16_t>& occupied = m.viewer.seats.occupiedSeats;
    for (int seat = 0; seat < std::min(m.frame.playerCount, seatCount); ++seat)
        if (seat != m.viewer.localPlayer && (!occupied || isSet(*occupied, false, seat)))
            rows.push_back(seat);
    rows.push_back(spectators);

    const Rect window{0, 0, static_cast<float>(m.layout.window.w), static_cast<float>(m.layout.window.h)};
    const float height = 132 + rowStep * static_cast<float>(rows.size());
    const float k = std::min({m.layout.s, window.w / width, window.h / height});
    const Paint paint(links,
                      {{std::round((window.w - width * k) / 2), std::round((window.h - height * k) / 2),
                        std::round(width * k), std::round(height * k)},
                       k});
    paint.fill(window, {0, 0, 0, 110});
    paint.fill(paint.rect, withAlpha(panel, 255));
    paint.outline(paint.rect, edge);
    paint.text("DIPLOMACY", (width - uiTextWidth("DIPLOMACY", 2.5f)) / 2, 16, 2.5f, gold);
    constexpr std::pair<const char*, float> headings[] = {{"PLAYER", 16}, {"TEAM", 200},  {"UNITS", 250},
                                                          {"CHAT", 336},  {"VOICE", 386}, {"VOLUME", 444}};
    for (const auto& [heading, x] : headings) paint.text(heading, x, 52, hud_text::small, dim);

    drawnItems.clear();
    const std::array<bool, seatCount> mayReceive = links.orders.placement.eligibleGiftRecipients(m);
    float y = firstRowY - rowStep;
    for (const int seat : rows)
        drawRow(m, paint, seat, y += rowStep, isSeat(seat) && mayReceive[static_cast<std::size_t>(seat)]);

    drawShareBox(m, paint, 16, height - 36, Action::ShareMetal, "SHARE METAL");
    drawShareBox(m, paint, 166, height - 36, Action::ShareEnergy, "SHARE ENERGY");
    drawnItems.push_back({paint.box(484, height - 40, 100, 26), Action::Close});
    paint.button(drawnItems.back().rect, "CLOSE", textSize);
}

void DiplomacyPanel::drawRow(const Moment& m, const Paint& paint, int seat, float y, bool mayReceive) {
    const Diplomacy& diplomacy = m.viewer.diplomacy;
    if (isSet(diplomacy.humanSeats, true, seat)) {
        drawCheckBox(paint, 342, y + 3, isSet(diplomacy.chatTargets, diplomacy.chatToSpectators, seat),
                     Action::Chat, seat);
        drawCheckBox(paint, 394, y + 3, isSet(diplomacy.voiceTargets, diplomacy.voiceToSpectators, seat),
                     Action::Voice, seat);
    }
    if (seat == spectators) return paint.text("SPECTATORS", 32, y + 7, textSize, dim);

    const FramePlayer& player = m.frame.player(seat);
    paint.fill(paint.box(16, y + 7, 10, 10), m.viewer.playerColor(seat));
    const char* const fate = m.viewer.seats.fateOf(seat, m.frame);
    paint.textFitted(m.viewer.seats.nameOf(seat) + fate, 32, y + 7, textSize, 160, *fate ? dim : text);
    paint.text(printed("%d", player.team + 1), 200, y + 7, textSize);
    const Rect give = paint.box(250, y + 1, 70, 22);
    if (mayReceive) {
        paint.button(give, "GIVE", textSize);
        drawnItems.push_back({give, Action::Give, seat});
    } else {
        paint.button(give, ButtonLook::Off);
        paint.textCentred("GIVE", give, textSize, offText);
    }
    if (m.viewer.voiceVolumeSlider(seat))
        drawVolume(paint, seat, y, diplomacy.voiceVolumes[static_cast<std::size_t>(seat)]);
}

void DiplomacyPanel::drawVolume(const Paint& paint, int seat, float y, int percent) {
    constexpr float trackX = 444, trackWidth = 100;
    drawnItems.push_back({paint.box(trackX, y + 4, trackWidth, 16), Action::Volume, seat});
    paint.fill(paint.box(trackX, y + 10, trackWidth, 4), edge);
    paint.fill(paint.box(trackX + trackWidth * static_cast<float>(percent) / 100 - 3, y + 4, 6, 16), text);
    paint.textEndingAt(printed("%d%%", percent), 584, y + 8, hud_text::plain);
}

void DiplomacyPanel::drawCheckBox(const Paint& paint, float x, float y, bool on, Action action, int seat) {
    const Rect box = paint.box(x, y, checkBox, checkBox);
    paint.fill(box, well);
    paint.outline(box, links.pointsAt(box) ? text : edge);
    if (on) paint.fill(paint.box(x + 4, y + 4, 10, 10), good);
    drawnItems.push_back({box, action, seat});
}

void DiplomacyPanel::drawShareBox(const Moment& m, const Paint& paint, float x, float y, Action action,
                                  const char* label) {
    drawCheckBox(paint, x, y, (sharing(m) & shareBit(action)) != 0, action);
    paint.text(label, x + checkBox + 8, y + 4, textSize);
    drawnItems.back().rect.w += (8 + uiTextWidth(label, textSize)) * paint.k;  // Its label takes clicks too.
}

std::uint8_t DiplomacyPanel::sharing(const Moment& m) const {
    return links.control.pendingShare.value_or(m.frame.player(m.viewer.localPlayer).shareFlags);
}

const DiplomacyPanel::Item* DiplomacyPanel::itemAt(int x, int y) const {
    const auto found = std::ranges::find_if(drawnItems, [&](const Item& item) {
        return item.rect.holds(static_cast<float>(x), static_cast<float>(y));
    });
    return found == drawnItems.end() ? nullptr : &*found;
}

void DiplomacyPanel::input(const Moment& m, const SDL_Event& event, const Held& held, Diplomacy& diplomacy) {
    const bool leftButton = event.button.button == SDL_BUTTON_LEFT;
    if (event.type == SDL_KEYDOWN && !event.key.repeat) {
        const SDL_Keysym& key = event.key.keysym;
        if (key.sym == SDLK_ESCAPE || m.prefs.hotkeys.match(key.sym, key.mod) == Act::Diplomacy)
            links.control.diplomacyOpen = false;
    } else if (event.type == SDL_MOUSEMOTION) {
        if (!held.left) volumeSlider.reset();
        if (volumeSlider) setVoiceVolumeAt(*volumeSlider, event.motion.x, diplomacy);
    } else if (event.type == SDL_MOUSEBUTTONDOWN && leftButton) {
        const Item* const item = itemAt(event.button.x, event.button.y);
        if (item && item->action == Action::Volume)
            setVoiceVolumeAt(volumeSlider.emplace(*item), event.button.x, diplomacy);
    } else if (event.type == SDL_MOUSEBUTTONUP && leftButton && !std::exchange(volumeSlider, std::nullopt)) {
        if (const Item* const item = itemAt(event.button.x, event.button.y)) act(m, *item, diplomacy);
    }
}

void DiplomacyPanel::act(const Moment& m, const Item& item, Diplomacy& diplomacy) {
    constexpr int energyOnTheWire = 0, metalOnTheWire = 1;
    switch (item.action) {
        case Action::Give:
            links.camera.cameraFollow = false;
            return giveSelectedUnits(links.control, links.orders, m, item.seat);
        case Action::ShareMetal:
        case Action::ShareEnergy:
            links.control.pendingShare = sharing(m) ^ shareBit(item.action);
            return links.orders.issue(
                m, {.type = net::Cmd::ResourceSharing,
                    .param = item.action == Action::ShareMetal ? metalOnTheWire : energyOnTheWire,
                    .flags = (sharing(m) & shareBit(item.action)) != 0});
        case Action::Chat:
            return flip(diplomacy.chatTargets, diplomacy.chatToSpectators, item.seat);
        case Action::Voice:
            return flip(diplomacy.voiceTargets, diplomacy.voiceToSpectators, item.seat);
        case Action::Volume:
            return;
        case Action::Close:
            links.control.diplomacyOpen = false;
    }
}

}  // namespace vh::client
