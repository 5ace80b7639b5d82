/*
 * Draws three HUD panels: one player's metal and energy, the selected units, and a score table.
 * Each works out its place, records it in `hudRects` for others to use, and paints through a Paint
 * made for that place. The order of calls matters: the resource bar hangs below the replay bar's
 * rectangle, and the score table starts at `statusTop`, which both it and the resource bar push
 * down. Details that depend on what the viewer may know are left out or shown as a dash.
 */
#include "client/hud/bars.h"

#include "base/numbers.h"
#include "client/hud/census.h"
#include "client/hud/classic_page.h"
#include "client/hud/paint.h"
#include "client/hud/unit_words.h"
#include "client/orders/unit_roles.h"
#include "client/view/printed.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::client {
namespace {

using namespace hud_colour;
using hud_text::plain;

void drawGround(const HudLinks& links, const Moment& m, const Paint& paint, const FrameArt& frame,
                FrameArt::Part part) {
    // The art is drawn while the argument is evaluated, so the fill goes over it: translucent when
    // there was art, and the plain panel colour otherwise.
    paint.fill(paint.rect,
               frame.draw(links.gpu, part, paint.rect, m.layout.s) ? withAlpha(well, 150) : panel);
    paint.outline(paint.rect, edge);
}

struct Resource {
    const char* name;
    SDL_Color colour;
    std::string (*rate)(char, float);
    float stored, capacity, income, expense;
};

std::string amountText(float amount) {
    const int whole = toInt32(amount);
    // 99999 is printed in full, while 123456 becomes 123K, the rest being cut and not rounded.
    return whole < 100'000 ? printed("%d", whole) : printed("%dK", whole / 1000);
}

void drawResource(const Moment& m, const Paint& paint, float x, const Resource& resource) {
    // Below a twentieth of the capacity and still shrinking: 40 of 1000 with 10 coming in and 12
    // going out makes the name blink, changing colour every half second.
    const bool runsOut = resource.stored < 0.05f * resource.capacity && resource.expense > resource.income;
    paint.text(resource.name, x, 6, plain, runsOut && m.nowMs / 500 % 2 == 1 ? bad : resource.colour);
    const std::string amounts = amountText(resource.stored) + " / " + amountText(resource.capacity);
    // The name and the amounts share the 150 units above the gauge, less a gap of 4, so the
    // amounts are fitted to what the name leaves.
    const float room = 146 - uiTextWidth(resource.name, plain);
    paint.textEndingAt(amounts, x + 150, 6, uiTextFitPx(amounts, plain, room, hud_text::tiny));
    // The floor of 1 keeps a capacity of 0 from dividing by zero.
    paint.gauge(paint.box(x, 19, 150, 8), resource.stored / std::max(resource.capacity, 1.0f),
                resource.colour);
    paint.textEndingAt(resource.rate('+', resource.income), x + 198, 5, plain, good);
    paint.textEndingAt(resource.rate('-', resource.expense), x + 198, 18, plain, bad);
}

// The columns start at 236 because in drawOneUnit() the name may reach 228 and the health text
// 232.
void drawEconomy(const Paint& paint, const Economy& economy) {
    paint.text("M", 236, 8, plain, metal);
    paint.textEndingAt(metalRate('+', economy.metalMade), 290, 8, plain, good);
    paint.textEndingAt(metalRate('-', economy.metalUsed), 334, 8, plain, bad);
    paint.text("E", 236, 24, plain, energy);
    paint.textEndingAt(energyRate('+', economy.energyMade), 290, 24, plain, good);
    paint.textEndingAt(energyRate('-', economy.energyUsed), 334, 24, plain, bad);
}

void drawOneUnit(const Moment& m, const Paint& paint, const UnitR& unit) {
    constexpr float activityX = 352, killsEnd = 632;
    paint.picture(m, paint.box(4, 4, 32, 32), *unit.type, unit.owner);
    paint.textFitted(nameOf(unit), 44, 7, hud_text::title, 184);
    paint.healthGauge(paint.box(44, 25, 100, 8), unit.health, static_cast<float>(unit.type->maxDamage));
    paint.textFitted(healthText(unit), 150, 25, hud_text::small, 82, dim);
    const std::string kills = killsText(unit);
    paint.textEndingAt(kills, killsEnd, 8, plain, dim);
    if (!isKnown(m, unit)) return;

    const Activity activity = activityOf(m.frame, unit);
    // Takes what the kills leave, up to 170: kills that are 130 wide leave 632 - 352 - 130 - 6 =
    // 144.
    paint.textFitted(activity.text, activityX, 8, plain,
                     std::min(170.0f, killsEnd - activityX - uiTextWidth(kills, plain) - 6));
    if (!activity.progress) return;
    paint.gauge(paint.box(activityX, 25, 150, 8), *activity.progress, gold);
    paint.text(printed("%d%%", toInt32(*activity.progress * 100)), 508, 25, hud_text::small, dim);
}

// Right edges of the columns, in the order shared by `headings` in drawUnitCounts() and `numbers`
// in drawScoreRow(); all three must stay in step.
constexpr std::array<float, 5> scoreColumnEnds{168, 210, 250, 288, 334};

void drawScoreRow(const Moment& m, const Paint& paint, int seat, float y, SDL_Color nameColour) {
    const FramePlayer& player = m.frame.player(seat);
    const char* const fate = m.viewer.seats.fateOf(seat, m.frame);
    const SDL_Color colour = *fate ? dim : text;
    paint.fill(paint.box(6, y, 9, 9), m.viewer.playerColor(seat));
    paint.textFitted(m.viewer.seats.nameOf(seat) + fate, 20, y, plain, 115, *fate ? dim : nameColour);
    // Column 1 is the unit count, which turns into a dash unless the viewer watches or is allied
    // with the seat.
    const bool unitsKnown = m.viewer.watches() || m.frame.allied(seat, m.viewer.localPlayer);
    const int numbers[] = {player.team + 1, player.unitCount, player.kills, player.losses, player.score};
    for (std::size_t i = 0; i < scoreColumnEnds.size(); ++i)
        paint.textEndingAt(i == 1 && !unitsKnown ? "-" : std::to_string(numbers[i]), scoreColumnEnds[i], y,
                           plain, colour);
}

}  // namespace

void drawResourceBar(const HudLinks& links, const Moment& m, const FrameArt& frame) {
    HudRects& rects = links.control.hudRects;
    PanelPlace place = m.layout.resourceBar;
    place.rect.y = rects.replayBar.bottom();
    // Done before the seat is known, so the space is kept even when no bar is drawn.
    rects.statusTop = std::max(rects.statusTop, place.rect.bottom() + 4);
    const int seat =
        m.viewer.viewPlayer >= 0 ? m.viewer.viewPlayer : hudPlayer(links.control, m.frame, m.viewer);
    rects.resourceBar = seat >= 0 ? place.rect : Rect{};
    if (seat < 0) return;

    const Paint paint(links, place);
    drawGround(links, m, paint, frame, FrameArt::Part::TopBar);
    // Goes over the plain edge from drawGround() and tells a spectator, or someone viewing another
    // seat, whose resources these are.
    if (m.viewer.watches() || seat != m.viewer.localPlayer)
        paint.outline(paint.rect, m.viewer.playerColor(seat));
    const FramePlayer& p = m.frame.player(seat);
    drawResource(m, paint, 8,
                 {"METAL", metal, metalRate, p.metal, p.metalMax, p.metalIncome, p.metalExpense});
    drawResource(m, paint, 220,
                 {"ENERGY", energy, energyRate, p.energy, p.energyMax, p.energyIncome, p.energyExpense});
}

void drawSelectionBar(const HudLinks& links, const Moment& m, const FrameArt& frame, const Census& census) {
    // The first unit may be absent from the frame; then the bar's rectangle is emptied and nothing
    // is drawn.
    const UnitR* const first = census.all.count > 0 ? m.frame.unit(census.firstId) : nullptr;
    const Paint paint(links, m.layout.selectionBar(census.all.count > 1));
    links.control.hudRects.selectionBar = first ? paint.rect : Rect{};
    if (!first) return;
    drawGround(links, m, paint, frame, FrameArt::Part::BottomBar);
    if (isKnown(m, *first)) drawEconomy(paint, census.economy);
    if (census.all.count == 1) return drawOneUnit(m, paint, *first);
    paint.text(printed("%d UNITS", census.all.count), 8, 7, hud_text::title);
    paint.healthGauge(paint.box(8, 25, 136, 8), census.all.health, census.all.mostHealth);
}

void drawUnitCounts(const HudLinks& links, const Moment& m) {
    constexpr float width = 340, rowStep = 16;
    std::array<int, seatCount> seats{};
    std::size_t rows = 0;
    // A player who has lost everything stays listed, because units once spawned count too.
    for (int seat = 0; seat < seatCount; ++seat)
        if (m.frame.player(seat).unitsSpawned > 0 || m.frame.player(seat).unitCount > 0) seats[rows++] = seat;
    const std::span<int> playing(seats.data(), rows);
    std::ranges::sort(playing, {}, [&](int seat) { return std::pair{m.frame.player(seat).team, seat}; });

    float& statusTop = links.control.hudRects.statusTop;
    const float k = m.layout.s * m.prefs.scorecardScale;
    // Three rows make 26 + 16 * 3 = 74 units, which is 111 pixels when `k` is 1.5.
    const Paint paint(links,
                      {{static_cast<float>(m.layout.viewX0) + m.layout.pad, statusTop, std::round(width * k),
                        std::round((26 + rowStep * static_cast<float>(rows)) * k)},
                       k});
    statusTop = paint.rect.bottom() + 4;
    paint.fill(paint.rect, withAlpha(well, 215));
    constexpr const char* headings[] = {"TEAM", "UNITS", "KILLS", "LOST", "SCORE"};
    for (std::size_t i = 0; i < scoreColumnEnds.size(); ++i)
        paint.textEndingAt(headings[i], scoreColumnEnds[i], 7, hud_text::tiny, dim);
    const int followed = hudPlayer(links.control, m.frame, m.viewer);
    // Starts one step early because the loop adds `rowStep` before drawing, which puts the first
    // row at 22.
    float y = 22 - rowStep;
    for (const int seat : playing) drawScoreRow(m, paint, seat, y += rowStep, seat == followed ? gold : text);
}

}  // namespace vh::client
