#include "sim/navigator/steering/remedies/yields.h"

#include "sim/ground/steering.h"
#include "sim/membership/marks.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/remedies/clear_cells.h"
#include "sim/navigator/steering/remedies/part_counts.h"
#include "sim/planes/footprint.h"
#include "sim/planes/surface_height.h"
#include "sim/world/unit_facts.h"

#include <array>

namespace vh::sim::nav {
namespace {

constexpr Tick asideTicks = 90, passageAsideTicks = 600;

void startYield(World& world, std::int32_t id, Cell spot) {
    world.navigator->steering.yields[id] = {.cell = indexOf(spot, world.terrain.mapWidth)};
    markWatch(*world.navigator, id);
}

void waitAside(World& world, std::int32_t id, const Unit& asker, Via openingRef) {
    Navigator& nav = *world.navigator;
    const Tick now = world.clock.tick;
    nav.steering.asides[id] = {.forUnit = asker.id,
                               .forCell = indexOf(cellOf(asker), world.terrain.mapWidth),
                               .openingRef = openingRef,
                               .expires = now + (openingRef != noVia ? passageAsideTicks : asideTicks)};
    if (Member* const helped = nav.core.members.find(asker.id)) helped->asideTick = now;
}

// Moves the unit on, and returns false when its yield is over.
bool advance(World& world, std::int32_t id, Yield& yield) {
    Navigator& nav = *world.navigator;
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || unit->carrierId != 0) return false;
    // An order without a route has the key of an idle unit, and ends the yield like any other new one.
    if (!unit->orders.empty() && (orderKeyOf(*unit) == 0 || !heldPart(nav, *unit))) return false;

    const Position spot = exactly(bodyOf(*unit->type).centreAt(cellOf(yield.cell, world.terrain.mapWidth)));
    const bool inTime = static_cast<Tick>(++yield.ticks) <= longestYield;
    const bool moved = inTime && moveBody(world, *unit, strideAlong(wayTo(*unit, spot), yieldSpeed(*unit)));
    stop(*unit);
    if (!moved) return inTime && yield.inFile && exactly(*unit) != spot;

    settleOnSurface(world, *unit);
    if (Member* const member = nav.core.members.find(id)) {
        member->why = Why::Yield;
        member->offCell = noCell;
        markPass(world, *unit, member->goalCell);
    }
    return true;
}

// Sends the unit home when it can go, and returns false when there is nothing more to wait for.
bool awaitsReturn(World& world, std::int32_t id, const Return& back) {
    Navigator& nav = *world.navigator;
    const Unit* const unit = living(world, id);
    if (!unit || !unit->orders.empty() || !nav.core.anchors.contains(id) || back.expires < world.clock.tick)
        return false;
    if (nav.steering.yields.contains(id)) return true;

    const Cell home = cellOf(back.homeCell, world.terrain.mapWidth);
    if (cellOf(*unit) == home) return false;
    const Unit* const asker = living(world, back.asker);
    const bool inUse = asker && overlap(footprintOf(*asker), grownBy(bodyOf(*unit->type).at(home), 1));
    if (inUse || !yieldFree(world, *unit, home)) return true;
    nav.steering.yields[id] = {.cell = back.homeCell};
    return false;
}

bool mayAskToYield(const World& world, const Unit& asker, std::int32_t id) {
    const Navigator& nav = *world.navigator;
    const Anchor* const anchor = nav.core.anchors.find(id);
    const Unit* const unit = anchor ? living(world, id) : nullptr;
    return unit && world.allied(unit->owner, asker.owner) && unit->orders.empty() && unit->speed == Fixed() &&
           anchor->yieldsTaken < maxAnchorYields && !nav.steering.yields.contains(id);
}

// An arrived unit never gets more than a cell from its anchor, so a crowd keeps its shape whoever drives
// through.
std::optional<Cell> spotNearHome(const World& world, const Unit& unit, const KeepClear& ground) {
    const Core& core = world.navigator->core;
    const Anchor& anchor = core.anchors[unit.id];
    const Point* const point = core.points.find(anchor.commandKey);
    const Cell from = cellOf(unit), home = cellOf(anchor.homeCell, world.terrain.mapWidth);

    std::optional<Cell> best;
    for (const Cell direction : neighbourSteps) {
        const Cell spot = from + direction;
        if (cellsBetween(spot, home) > 1 || (best && cellsApartSq(spot, home) >= cellsApartSq(*best, home)))
            continue;
        if (!ground.meets(bodyOf(*unit.type).at(spot)) && suitsArrived(world, unit, point, spot) &&
            yieldStepFree(world, unit, from, spot))
            best = spot;
    }
    return best;
}

}  // namespace

void serviceYields(World& world) {
    Steering& steering = world.navigator->steering;
    for (auto entry = steering.yields.begin(); entry != steering.yields.end();)
        entry = advance(world, entry->first, entry->second) ? std::next(entry) : steering.yields.erase(entry);
    std::erase_if(steering.returns,
                  [&](const auto& entry) { return !awaitsReturn(world, entry.first, entry.second); });
}

bool requestYield(World& world, const Unit& unit, Cell cell) {
    Bodies blockers = bodiesOn(world, unit, cell);
    if (blockers.empty() || blockers.overflowed() ||
        !std::ranges::all_of(blockers, [&](std::int32_t id) { return mayAskToYield(world, unit, id); }))
        return false;
    blockers.sort();

    KeepClear ground;
    ground.add(footprintOf(unit));
    ground.add(bodyOf(*unit.type).at(cell));
    std::array<Cell, Bodies::capacity> spots;
    for (std::size_t i = 0; i < blockers.size(); ++i) {
        const Unit& other = *world.unit(blockers[i]);
        const std::optional<Cell> spot = spotNearHome(world, other, ground);
        if (!spot) return false;
        spots[i] = *spot;
        ground.add(bodyOf(*other.type).at(*spot));
    }
    for (std::size_t i = 0; i < blockers.size(); ++i) yieldAnchored(world, blockers[i], spots[i]);
    return true;
}

std::int64_t yieldSpeed(const Unit& unit) {
    return std::max<std::int64_t>(1, speedHere(unit, unit.type->maxVelocity));
}

void yieldAnchored(World& world, std::int32_t id, Cell spot) {
    ++world.navigator->core.anchors[id].yieldsTaken;
    ++world.navigator->stats.yields;
    startYield(world, id, spot);
}

void part(World& world, const Unit& unit, std::uint64_t orderKey, Cell spot) {
    Part& record = partUnder(*world.navigator, unit.id, orderKey);
    const Cell way = signsOf(spot - cellOf(unit));
    ++record.count;
    record.dirX = static_cast<std::int8_t>(way.x);
    record.dirZ = static_cast<std::int8_t>(way.z);
    ++world.navigator->stats.partings;
    startYield(world, unit.id, spot);
}

void stepAside(World& world, const Unit& unit, const Member& member, Cell spot, const Unit& asker,
               std::uint16_t openingRef) {
    part(world, unit, member.orderKey, spot);
    waitAside(world, unit.id, asker, openingRef);
}

void shove(World& world, const Unit& unit, const Member& member, Cell spot, const Unit& asker) {
    ++partUnder(*world.navigator, unit.id, member.orderKey).shoves;
    startYield(world, unit.id, spot);
    world.navigator->steering.yields[unit.id].inFile = true;
    waitAside(world, unit.id, asker, noVia);
}

}  // namespace vh::sim::nav
