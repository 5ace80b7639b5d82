/*
 * Draws selection outlines, health bars, self-destruct countdowns and squad numbers around units.
 * Outlines follow the selection directly, while bars and labels go through forEachNearView, which
 * narrows the live units by a query and then hands over each wanted unit with its place on screen.
 * Outlines and bars are gathered in vertex lists that are cleared and refilled on each call;
 * labels are drawn at once as text.
 */
#include "client/overlays/unit_badges.h"

#include "client/art/game_art.h"
#include "client/art/unit_boxes.h"
#include "client/scene/unit_place.h"
#include "client/view/control.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::client {
namespace {

// Compared with the player's preference; a value other than these two shows the bars of undamaged
// units too.
enum HealthBars : int { Never, WhenDamaged };

constexpr SDL_Color outlineGreen{83, 223, 79, 255};
constexpr float leastZoomOfSquads = 0.55F;

// Expects health from 0 to 1. The colour runs from red to green, so at 0.5 red is 135 and green
// 120. The dark quad goes first and sticks out by a pixel on each side, and also shows where
// health is lost.
void pushHealthBar(Vertices& list, ViewPoint foot, float zoom, float health) {
    const float x = foot.x - 13 * zoom, y = foot.y - 30 * zoom, width = 26 * zoom,
                height = std::max(2.0F, 3 * zoom);
    const SDL_Color colour{Uint8(std::lerp(230.0F, 40.0F, health)), Uint8(std::lerp(40.0F, 200.0F, health)),
                           40, 255};
    pushQuad(list, x - 1, y - 1, width + 2, height + 2, {10, 10, 10, 220});
    pushQuad(list, x, y, width * health, height, colour);
}

void drawCentred(Gpu& gpu, std::string_view text, float x, float top, float size, SDL_Color colour) {
    uiText(gpu, text, x - uiTextWidth(text, size) / 2, top, size, colour);
}

}  // namespace

// The margin has room for the largest footprint's squad number above and a countdown below the view.
void UnitBadges::forEachNearView(const Moment& m, const auto& wanted, const auto& visit) {
    const Rect band = viewRect(m).inset(-40 - 72 * m.camera.zoom);
    // A flyer is drawn higher on the screen than the ground below it, so the query reaches further
    // down by the greatest flight height. The foot itself is then tested against the band without
    // that addition.
    const float flight = visuals.flyerPeak() * heightRise * m.camera.zoom;
    for (const std::uint32_t index :
         candidates.unitCandidates(m, {band.x, band.y, band.right(), band.bottom() + flight})) {
        const UnitR& unit = *m.frame.liveUnits[index];
        if (!unit.present() || !m.viewer.sees(unit) || !wanted(unit)) continue;
        if (const ViewPoint foot = unitFoot(m, visuals, unit); band.touches(foot)) visit(unit, foot);
    }
}

void UnitBadges::drawOutlines(const Moment& m) {
    outlines.clear();
    // The selection holds ids, which may belong to units that are gone or dead by now.
    for (const std::int32_t id : control.selection)
        if (const UnitR* unit = m.frame.unit(id); unit && unit->alive()) pushOutline(m, *unit);
    drawTriangles(gpu, outlines);
}

void UnitBadges::pushOutline(const Moment& m, const UnitR& unit) {
    const SelectionRingBox& box = art.unitRingBox(*unit.type);
    const ViewPoint foot = unitFoot(m, visuals, unit);
    // A corner of a square box is about 1.41 half sides from its middle, so 1.5 times the longer
    // half side leaves room for any turn. The 4 pixels are spare.
    if (!viewRect(m).inset(-1.5F * std::max(box.halfX, box.halfZ) * m.camera.zoom - 4).touches(foot)) return;
    const Attitude tilt = bodyAttitude(m, visuals, unit);
    const Xform body =
        turnedBy(modelBodyTransform(tilt.pitch, tilt.roll), -interpPose(m, visuals, unit).heading);
    const ScreenPlace place{{foot.x, foot.y}, m.camera.zoom};
    // Takes -1 or 1 on each axis and gives that corner of the box's base on screen, after tilt and
    // heading have been applied in model space.
    const auto corner = [&](float x, float z) {
        return place(onScreen(body({box.centerX + x * box.halfX, box.bottom, box.centerZ + z * box.halfZ})));
    };
    // The corners go round the box in order. Starting from the last one makes the loop below close
    // the outline.
    const std::array corners{corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)};
    SDL_FPoint last = corners.back();
    for (const SDL_FPoint next : corners) {
        pushSeg(outlines, last.x, last.y, next.x, next.y, std::max(1.0F, m.camera.zoom), outlineGreen);
        last = next;
    }
}

void UnitBadges::drawHealthBars(const Moment& m) {
    bars.clear();
    // The list is already cleared here, so no old bars stay in it when they are switched off.
    if (m.prefs.healthBars == Never) return;
    // The minimum of 1 avoids a division by zero for a type without hit points.
    const auto healthOf = [](const UnitR& unit) {
        return std::clamp(unit.health / float(std::max(1, unit.type->maxDamage)), 0.0F, 1.0F);
    };
    // The units of a map's scenario begin one hit point short of whole, and nobody has damaged them.
    const auto isDamaged = [](const UnitR& unit) { return unit.health + 1 < float(unit.type->maxDamage); };
    forEachNearView(
        m, [&](const UnitR& unit) { return m.prefs.healthBars != WhenDamaged || isDamaged(unit); },
        [&](const UnitR& unit, ViewPoint foot) { pushHealthBar(bars, foot, m.camera.zoom, healthOf(unit)); });
    drawTriangles(gpu, bars);
}

void UnitBadges::drawLabels(const Moment& m) {
    const float zoom = m.camera.zoom;
    const int player = hudPlayer(control, m.frame, m.viewer);
    const auto countsDown = [](const UnitR& unit) { return unit.selfDestructSeconds >= 0; };
    // Squad numbers are shown for the HUD's player alone, and vanish at a zoom of 0.55 or less.
    // Zero means no squad.
    const auto showsSquad = [&](const UnitR& unit) {
        return unit.squad != 0 && unit.owner == player && zoom > leastZoomOfSquads;
    };
    // A unit may have a countdown, a squad number or both, so the visitor tests each condition
    // again.
    forEachNearView(
        m, [&](const UnitR& unit) { return countsDown(unit) || showsSquad(unit); },
        [&](const UnitR& unit, ViewPoint foot) {
            // Seconds are rounded up and the colour changes every half second: 4.7 shows a
            // yellowish 5 and 4.3 a red 5.
            if (const float seconds = unit.selfDestructSeconds; countsDown(unit))
                drawCentred(gpu, std::to_string(int(std::ceil(seconds))), foot.x, foot.y - 44 * zoom, 2.2F,
                            {255, Uint8(seconds - std::floor(seconds) > 0.5F ? 200 : 60), 40, 255});
            // Only the last digit is shown, with an F for a negative squad: -13 becomes 3F. The
            // text starts 7 units below the footprint's lower edge, which is 8 units a cell from
            // the middle.
            if (showsSquad(unit))
                drawCentred(gpu, std::to_string(std::abs(unit.squad) % 10) + (unit.squad < 0 ? "F" : ""),
                            foot.x, foot.y + float(8 * unit.type->footprintZ + 7) * zoom,
                            std::clamp(1.6F * zoom, 1.4F, 2.6F), {70, 240, 90, 255});
        });
}

}  // namespace vh::client
