/*
 * Draws a box at the destination of single units, either steadily for the units in a given list or
 * as a flash after a new order. Flashes are shared with the code that notes them: draw starts each
 * one's clock when the unit's order takes effect, ages it and removes it when it is over. Drawing
 * relies on spotLeg to accept plain moves and refuse orders with a target or another job.
 */
#include "client/overlays/unit_spots.h"

#include "client/orders/order_issuer.h"
#include "client/scene/unit_place.h"
#include "client/view/control.h"

#include <algorithm>

namespace vh::client {
namespace {

// The fade is part of the time shown: a flash has full strength for 1200 ms and fades over the
// last 800.
constexpr std::uint64_t fadeMs = 800, shownMs = 2000;
// An order that has not reached its unit after this time never will.
constexpr std::uint64_t longestWaitMs = 8000;
constexpr int mostBoxes = 400;

}  // namespace

bool ralliesItsProducts(const UnitR& unit) {
    return (unit.type->builder && !isMobile(*unit.type)) || unit.producing;
}

// Judges the first order that is shown, not the whole queue. A sinceTick of 0 accepts an order of
// any age.
bool spotLeg(const UnitR& unit, std::uint32_t sinceTick) {
    if (!unit.hasDestination || ralliesItsProducts(unit)) return false;
    const auto order = std::ranges::find_if(unit.orders, &RenderOrder::shown);
    return order != unit.orders.end() && order->issueTick >= sinceTick && order->targetId == 0 &&
           !order->buildType && order->reclaimTarget == 0 && order->repairTarget == 0 && !order->load &&
           !order->unload && !order->guard && !order->hasSpot;
}

void UnitSpots::draw(const Moment& m, std::span<const std::int32_t> lit) {
    vertices.clear();
    boxes = 0;
    const int player = hudPlayer(control, m.frame, m.viewer);
    // Gives null for a unit that is missing, dead or owned by someone else.
    const auto ownUnit = [&](std::int32_t id) {
        const UnitR* const unit = m.frame.unit(id);
        return unit && unit->alive() && unit->owner == player ? unit : nullptr;
    };

    for (SpotFlash& flash : flashes) {
        const UnitR* const unit = ownUnit(flash.unit);
        if (!unit || !spotLeg(*unit, flash.tick)) {
            // Unit id 0 marks a flash for removal. That happens when the unit is lost, when a leg
            // already shown has ended, or when the order has not arrived in time; otherwise the
            // flash goes on waiting.
            if (!unit || flash.firstShownMs != 0 || m.nowMs - flash.notedMs >= longestWaitMs) flash.unit = 0;
            continue;
        }
        // Zero means not shown yet, so the age counts from the first frame with the new leg and
        // not from the click.
        if (flash.firstShownMs == 0) flash.firstShownMs = m.nowMs;
        const std::uint64_t age = m.nowMs - flash.firstShownMs;
        // A flash goes on ageing while its unit is lit, but its box is left to the loop below, so
        // it is not drawn twice. At an age of 1600 ms the strength is 400 / 800 = 0.5.
        if (age >= shownMs) flash.unit = 0;
        else if (std::ranges::find(lit, flash.unit) == lit.end())
            pushSpot(m, *unit, std::min(1.0F, float(shownMs - age) / fadeMs));
    }
    // Removal waits until the loop over the flashes is done, as erasing inside it would invalidate
    // its iterators.
    std::erase_if(flashes, [](const SpotFlash& flash) { return flash.unit == 0; });

    for (const std::int32_t id : lit)
        if (const UnitR* unit = ownUnit(id); unit && spotLeg(*unit, 0)) pushSpot(m, *unit, 1);
    drawTriangles(gpu, vertices);
}

void UnitSpots::pushSpot(const Moment& m, const UnitR& unit, float strength) {
    // Half a side is 2 units short of the footprint's, and at least 4: 2 cells give 14, and 0
    // cells give 4.
    const auto half = [&](int cells) { return float(std::max(4, 8 * cells - 2)) * m.camera.zoom; };
    const ViewPoint centre = m.projectGround({unit.destX, unit.destZ});
    const float left = centre.x - half(unit.type->footprintX), right = 2 * centre.x - left;
    const float top = centre.y - half(unit.type->footprintZ), bottom = 2 * centre.y - top;
    // Boxes outside the view do not count towards the limit.
    if (boxes == mostBoxes || right < 0 || left > viewRect(m).w || bottom < 0 || top > viewRect(m).h) return;
    ++boxes;
    const float width = std::max(1.0F, m.camera.zoom);
    const SDL_Color colour = withAlpha(m.viewer.playerColor(unit.owner), Uint8(230 * strength));
    pushSeg(vertices, left, top, right, top, width, colour);
    pushSeg(vertices, right, top, right, bottom, width, colour);
    pushSeg(vertices, right, bottom, left, bottom, width, colour);
    pushSeg(vertices, left, bottom, left, top, width, colour);
}

}  // namespace vh::client
