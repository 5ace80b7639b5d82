/*
 * Draws squares and logos in place of units. Both kinds of dots share one vertex list and one
 * sorted copy of the selection, which beginDots must prepare before appendDot runs. Radar blips
 * have a list of their own, since they are drawn with the texture of the logos, and blink while
 * their unit carries a recent hit mark.
 */
#include "client/overlays/unit_markers.h"

#include "client/art/game_art.h"
#include "client/picking/markers.h"
#include "client/scene/unit_place.h"
#include "client/view/control.h"
#include "client/visuals/effects.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr SDL_Color dotBorder{12, 12, 16, 220};
constexpr std::uint8_t unfinishedAlpha = 150;

// Whole pixels keep the little picture sharp.
void pushLogo(Vertices& list, ViewPoint centre, float side, const MiniLogos::Cell& logo) {
    // The quad comes with texture coordinates from 0 to 1. Its six vertices, the last in the list,
    // are then mapped onto the logo's part of the shared texture.
    pushQuad(list, std::floor(centre.x - side / 2), std::floor(centre.y - side / 2), side, side, pureWhite);
    const SDL_FRect& part = logo.coordinates;
    for (SDL_Vertex& vertex : std::span(list).last(6))
        vertex.tex_coord = {part.x + vertex.tex_coord.x * part.w, part.y + vertex.tex_coord.y * part.h};
}

}  // namespace

std::size_t UnitMarkers::drawTacticalDots(const Moment& m) {
    beginDots();
    std::size_t count = 0;
    // Two passes put units on the ground into the list first, so aircraft are painted over them.
    for (const bool inTheAir : {false, true})
        for (const UnitR* unit : m.frame.liveUnits)
            if (unit->present() && m.viewer.sees(*unit) && isAirborne(visuals, *unit) == inTheAir)
                count += appendDot(m, *unit) ? 1 : 0;
    drawTriangles(gpu, dots);
    return count;
}

// Each id must belong to a unit of this frame, as the result of the lookup is used without a test.
void UnitMarkers::drawHiddenDots(const Moment& m, std::span<const std::int32_t> ids) {
    if (ids.empty()) return;
    beginDots();
    for (const std::int32_t id : ids) appendDot(m, *m.frame.unit(id));
    drawTriangles(gpu, dots);
}

void UnitMarkers::drawRadarBlips(const Moment& m, const UnitR* hovered) {
    // With everything revealed there are no units known by radar alone to mark.
    if (m.viewer.revealAll) return;
    const MiniLogos& logos = art.loadMiniLogos(m.viewer.seats.colorPalette);
    const float side = blipSide(m);
    // The view is widened by a whole side, so a blip that is partly visible at the edge is kept.
    const Rect view = viewRect(m).inset(-side);
    blips.clear();
    for (const UnitR* unit : m.frame.liveUnits) {
        if (!isBlip(m, *unit) || blinkedOff(m, *unit)) continue;
        const ViewPoint at = unitFoot(m, visuals, *unit);
        if (!view.touches(at)) continue;
        pushLogo(blips, at, side, logos.logos[m.viewer.seats.colorIndex(unit->owner)]);
        // The hover frame uses the same texture and follows its logo, so it lies on top of it
        // within the same draw call.
        if (unit == hovered) pushLogo(blips, at, 1.5F * side, logos.hover);
    }
    // Without a texture nothing is drawn, rather than plain white squares.
    if (logos.texture) drawTriangles(gpu, blips, logos.texture.get());
}

void UnitMarkers::trim(render::RetainedLists& retained) {
    retained.trim(dots, blips);
    dots.clear();
}

// Sorting once here lets appendDot look up each unit by binary search.
void UnitMarkers::beginDots() {
    dots.clear();
    selected = control.selection;
    std::ranges::sort(selected);
}

bool UnitMarkers::appendDot(const Moment& m, const UnitR& unit) {
    const ViewPoint at = unitFoot(m, visuals, unit);
    const float side = dotSide(m, *unit.type);
    // The margin covers half the square and its border, so a dot is skipped only when none of it
    // would show. The result tells drawTacticalDots whether to count it.
    if (!viewRect(m).inset(-side / 2 - 4).touches(at)) return false;
    const Rect dot(at.x - side / 2, at.y - side / 2, side, side);
    const bool isSelected = std::ranges::binary_search(selected, unit.id);
    const Rect border = dot.inset(isSelected ? -2 : -1);
    const SDL_Color colour = m.viewer.playerColor(unit.owner);
    // The border is a larger square laid under the dot: two pixels wide and white when selected,
    // otherwise one pixel and dark. It shows through the dot of an unfinished unit, which is
    // translucent.
    pushQuad(dots, border.x, border.y, border.w, border.h, isSelected ? pureWhite : dotBorder);
    pushQuad(dots, dot.x, dot.y, side, side,
             unit.underConstruction ? withAlpha(colour, unfinishedAlpha) : colour);
    return true;
}

// The blip of a unit that was hit is off for eight ticks of every sixteen.
bool UnitMarkers::blinkedOff(const Moment& m, const UnitR& unit) const {
    // Even blocks of eight ticks are the dark ones. For a mark that ends at tick 100, the blip is
    // off at 83 (block 10), shown at 90 (block 11) and shown from 100 on.
    if (m.frame.tick / 8 % 2 != 0) return false;
    const auto mark = effects.hitMarks.find(unit.id);
    return mark != effects.hitMarks.end() && mark->second > m.frame.tick;
}

}  // namespace vh::client
