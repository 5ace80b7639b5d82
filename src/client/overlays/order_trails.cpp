/*
 * Draws what the given units are going to do: boxes for area orders, icons at order points and
 * footprints moving along the legs. draw() filters the units and picks their order lists. The
 * first three with orders pass through expanded(), which turns areas into a way through their
 * targets and caches it by signatures and age; later units use the plain list. drawTrail() then
 * walks a list leg by leg, and drawFootprints() clips each leg to the view before it places steps.
 */
#include "client/overlays/order_trails.h"

#include "client/overlays/build_sites.h"
#include "client/overlays/reclaimables.h"
#include "client/overlays/unit_spots.h"
#include "client/scene/unit_place.h"
#include "ui/text/cursor_set.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

constexpr float footprintGap = 48;  // world units; they march so far in a second
// Below this spacing draw() shows nothing at all, not even icons or area boxes: 48 * zoom drops
// under 10 pixels at a zoom of about 0.21.
constexpr float leastGapPixels = 10;
constexpr int mostFootprintsOfALeg = 96;

int iconScale(const Moment& m) { return std::clamp(int(m.camera.zoom + 0.5F), 1, 3); }

bool isShownArea(const RenderOrder& order) { return order.shown && order.hasSpot; }

// A building has its ghost and needs no icon.
std::optional<CursorId> iconOf(const RenderOrder& order) {
    if (order.buildType) return std::nullopt;
    // The first match wins. Load and guard must be tested before targetId, or such an order with a
    // target would show as an attack.
    if (order.resurrect) return CursorId::Revive;
    if (order.reclaimTarget != 0) return CursorId::Reclaim;
    if (order.repairTarget != 0) return CursorId::Repair;
    if (order.load) return CursorId::Load;
    if (order.unload) return CursorId::Unload;
    if (order.guard) return CursorId::Defend;
    if (order.targetId != 0) return CursorId::Attack;
    if (order.patrol) return CursorId::Patrol;
    return order.fight ? CursorId::Attack : CursorId::Move;
}

// An attack follows its target while that is seen. It has no point when the target was lost before it got
// one.
std::optional<WorldPoint> pointOf(const Moment& m, const RenderOrder& order) {
    const WorldPoint own = toWorld(order.x, order.z);
    if (order.targetId == 0 || order.guard || order.load) return own;
    const UnitR* const target = m.frame.unit(order.targetId);
    if (target && target->present() && m.viewer.sees(*target)) return target->point();
    // A spot of zero on both axes counts as no spot, and drawTrail() then leaves the order out.
    return own == WorldPoint{} ? std::nullopt : std::optional(own);
}

// The part of a leg, as distances from its start, that lies between two limits on each axis.
struct Stretch {
    float first, last;

    // Narrows the stretch to where start + way * direction lies within the limits. From 100 with
    // direction 0.5, limits of 200 and 400 give the distances 200 to 600. Calls add up, one for
    // each axis.
    void clip(float start, float direction, float low, float high) {
        if (std::abs(direction) < 1e-6F) {
            // The leg runs along the limits and outside them. As first starts at 0 and only grows,
            // a last of -1 makes the stretch empty.
            if (start < low || start > high) last = -1;
            return;
        }
        // The braces make minmax return values; its two-argument form would return references to
        // temporaries that are already gone.
        const auto [enter, leave] = std::minmax({(low - start) / direction, (high - start) / direction});
        first = std::max(first, enter);
        last = std::min(last, leave);
    }
};

}  // namespace

void OrderTrails::draw(const Moment& m, std::span<const std::int32_t> unitIds) {
    if (!cursors.loaded() || footprintGap * m.camera.zoom < leastGapPixels) return;
    const int player = hudPlayer(control, m.frame, m.viewer);
    // Counts the units that have a trail, not places in unitIds, so skipped units use up no
    // expansion slot.
    std::size_t trails = 0;
    for (const std::int32_t id : unitIds) {
        const UnitR* const unit = m.frame.unit(id);
        if (!unit || !unit->alive() || unit->owner != player) continue;
        const std::vector<RenderOrder>& orders = ralliesItsProducts(*unit) ? unit->rallyOrders : unit->orders;
        if (orders.empty()) continue;
        for (const RenderOrder& order : orders)
            if (isShownArea(order)) drawArea(m, order);
        if (trails < expansions.size())
            drawTrail(m, *unit, expanded(m, *unit, orders, expansions[trails]), Detail::IconsAndFootprints);
        else drawTrail(m, *unit, orders, Detail::Icons);
        ++trails;
    }
}

void OrderTrails::refreshTargets(const Moment& m) {
    // The list is made once per frame stamp, however many trails ask for it. The stamp starts
    // empty, so the first call does the work.
    if (std::exchange(targetsStamp, m.frame.stamp) == m.frame.stamp) return;
    listReclaimables(m, features, targets);
    targetSignature = 0;
    // A hash that depends on the order of the targets. It lets expanded() notice a change without
    // keeping a copy of the list for each slot.
    for (const OrderTrailTarget& target : targets)
        for (const std::int32_t word : {target.id, target.x, target.z})
            targetSignature = (targetSignature ^ std::uint32_t(word)) * 1099511628211U;
}

// The way depends on where the unit stands, too, so it is found anew after a second.
std::span<const RenderOrder> OrderTrails::expanded(const Moment& m, const UnitR& unit,
                                                   std::span<const RenderOrder> orders, Expansion& kept) {
    // Without an area the unit's own list is returned and the slot stays as it was.
    if (std::ranges::none_of(orders, isShownArea)) return orders;
    refreshTargets(m);
    const std::uint64_t signature = orderTrailSignature(orders);
    if (kept.unit != unit.id || kept.orders != signature || kept.targets != targetSignature ||
        m.frame.tick - kept.tick >= ticksPerSecond) {
        // The old trail is moved through the new value so that its memory is kept for the next
        // expansion.
        kept = {unit.id, signature, targetSignature, m.frame.tick, std::move(kept.trail)};
        expandOrderTrail(orders, sim::Fixed::fromFloat(unit.x), sim::Fixed::fromFloat(unit.z), targets,
                         kept.trail);
    }
    return kept.trail;
}

void OrderTrails::drawArea(const Moment& m, const RenderOrder& order) {
    const auto corner = [&](std::int32_t x, std::int32_t z) {
        const ViewPoint at = m.projectGround(toWorld(x, z));
        return SDL_FPoint{at.x, at.y};
    };
    // The first corner is repeated at the end to close the outline.
    const std::array corners{corner(order.x, order.z), corner(order.x2, order.z), corner(order.x2, order.z2),
                             corner(order.x, order.z2), corner(order.x, order.z)};
    SDL_SetRenderDrawColor(gpu.renderer(), 255, 255, 0, 255);
    SDL_RenderDrawLinesF(gpu.renderer(), corners.data(), int(corners.size()));
}

void OrderTrails::drawTrail(const Moment& m, const UnitR& unit, std::span<const RenderOrder> trail,
                            Detail detail) {
    WorldPoint last = unit.point();
    // When this holds, the first leg drawn ends at the unit's own destination instead of the
    // order's point; the exchange below uses it up.
    bool toOwnSpot = spotLeg(unit, 0);
    for (const RenderOrder& order : trail) {
        // Hidden orders and areas are passed over without moving `last`, so the next leg starts at
        // the last point that was drawn.
        const std::optional<WorldPoint> point =
            order.shown && !order.hasSpot ? pointOf(m, order) : std::nullopt;
        if (!point) continue;
        const WorldPoint next = std::exchange(toOwnSpot, false) ? WorldPoint{unit.destX, unit.destZ} : *point;
        if (detail == Detail::IconsAndFootprints && order.targetId == 0)
            drawFootprints(m, last, next, order.issueTick);
        last = next;

        // The icon stands where the order was asked for. A zero on one axis falls back to the
        // leg's end on that axis alone: asked (0, 500) and next (300, 480) give (300, 500).
        const WorldPoint asked = toWorld(order.requestX, order.requestZ);
        const ViewPoint at =
            m.projectGround({asked.x != 0 ? asked.x : next.x, asked.z != 0 ? asked.z : next.z});
        if (const auto icon = iconOf(order); icon && viewRect(m).inset(-40).holds(at))
            cursors.drawFrame(gpu, *icon, cursors.frameAtTick(*icon, m.frame.tick), at.x, at.y, iconScale(m));
    }
}

void OrderTrails::drawFootprints(const Moment& m, WorldPoint from, WorldPoint to, std::uint32_t issueTick) {
    const float length = std::hypot(to.x - from.x, to.z - from.z);
    // Also keeps the division below away from zero.
    if (length < 1) return;
    const WorldPoint direction{(to.x - from.x) / length, (to.z - from.z) / length};
    const Rect view = viewRect(m).inset(-16);
    const WorldPoint low = m.camera.flat({view.x, view.y}),
                     high = m.camera.flat({view.right(), view.bottom()});
    Stretch seen{0, length};
    seen.clip(from.x, direction.x, low.x, high.x);
    // Raised ground is drawn higher up, so a point below the lower edge may still be lifted into
    // the view.
    seen.clip(from.z, direction.z, low.z, high.z + m.ground.mostLift());
    if (seen.first > seen.last) return;

    // The steps advance by one gap in a second and then start over. Half a second after the order
    // the phase is 24; if the view begins at 100, the first step is ceil(76 / 48) = 2, at 120.
    const float phase = float((m.frame.tick - issueTick) % ticksPerSecond) * footprintGap / ticksPerSecond;
    const int first = std::max(0, int(std::ceil((seen.first - phase) / footprintGap)));
    for (int step = first; step < first + mostFootprintsOfALeg; ++step) {
        const float way = footprintGap * float(step) + phase;
        if (way >= length || way > seen.last) return;
        const ViewPoint at = m.projectGround({from.x + way * direction.x, from.z + way * direction.z});
        // Steps are numbered from the start of the leg, so scrolling does not change which picture
        // a footprint gets.
        if (view.touches(at)) cursors.drawFrame(gpu, CursorId::PathIcon, step, at.x, at.y, iconScale(m));
    }
}

}  // namespace vh::client
