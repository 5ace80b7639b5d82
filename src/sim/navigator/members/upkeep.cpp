#include "sim/navigator/members/upkeep.h"

#include "sim/core/prefetch.h"
#include "sim/flight/lift_requests.h"
#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/membership/stamps.h"
#include "sim/navigator/navigator.h"
#include "sim/planes/footprint.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <cstddef>
#include <utility>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t scanPeriod = 30;

bool hasLeftAnchor(const World& world, const Unit& unit, const Anchor& anchor) {
    constexpr std::int32_t slack = 2;  // cells
    const Steering& steering = world.navigator->steering;
    return anchor.owner != unit.owner ||
           (cellsBetween(cellOf(unit), cellOf(anchor.homeCell, world.terrain.mapWidth)) > slack &&
            !steering.yields.contains(unit.id) && !steering.returns.contains(unit.id));
}

void validate(World& world, std::int32_t id) {
    Navigator& nav = *world.navigator;
    const Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || unit->carrierId != 0) return dropRecords(nav, id);
    if (const Anchor* const anchor = nav.core.anchors.find(id);
        anchor && hasLeftAnchor(world, *unit, *anchor))
        dropAnchor(nav, id);
    if (!heldPart(nav, *unit)) nav.steering.parts.erase(id);
    if (const auto aside = nav.steering.asides.find(id);
        aside != nav.steering.asides.end() && aside->second.expires < world.clock.tick)
        nav.steering.asides.erase(aside);
    if (const Standstill* const standstill = nav.steering.standstills.find(id);
        standstill && world.clock.tick - standstill->blockedTick > Standstill::lapse)
        nav.steering.standstills.erase(id);
}

bool mayRest(const Navigator& nav, const Unit& unit) {
    const Member* const member = nav.core.members.find(unit.id);
    return unit.alive() && !unit.underConstruction && unit.carrierId == 0 &&
           unit.type->maxVelocity > Fixed() && !(member && member->state == MemberState::Moving) &&
           (!unit.type->canFly || std::ranges::binary_search(nav.soft.groundedFlyers, unit.id));
}

// Returns the command in whose way the unit is not: the one that it follows, or that brought it here. A large
// crowd that has arrived is in the way of its last members too, who have to go round it to the free side.
std::uint64_t restingKey(const Core& core, std::int32_t id) {
    if (const Member* const member = core.members.find(id)) {
        const Group& group = core.groups[member->groupId];
        return group.hasSoftKey ? group.softKey : noSoftKey;
    }
    const Anchor* const anchor = core.anchors.find(id);
    if (!anchor || isLargeCrowd(core, anchor->commandKey)) return noSoftKey;
    return softKeyOf(anchor->commandKey.issuer, anchor->commandKey.commandId);
}

SoftShape shapeOf(const World& world, const Unit& unit) {
    if (unit.type->canFly && flight::rirozoLiftable(world, unit, unit.owner))
        return {footprintOf(unit), SoftKind::Liftable, unit.owner};
    const std::uint64_t key = restingKey(world.navigator->core, unit.id);
    return {footprintOf(unit), key == noSoftKey ? SoftKind::Solid : SoftKind::Keyed, unit.owner, key};
}

// A unit stands still when two scans in a row find it at the same place.
void scan(World& world, const Unit& unit) {
    Soft& soft = world.navigator->soft;
    SoftStamp& record = softStampOf(soft, unit.id);
    if (unit.x != record.lastX || unit.z != record.lastZ || !mayRest(*world.navigator, unit)) {
        unstamp(soft, unit.id);
        record.lastX = unit.x;
        record.lastZ = unit.z;
        record.stillScans = 0;
        return;
    }
    if (record.stillScans < 255) ++record.stillScans;
    const SoftShape shape = shapeOf(world, unit);
    if (!record.stamped)
        eachCell(shape.cells, soft.width, soft.height, [&](std::size_t cell) {
            if (soft.softOwner[cell] == 0) soft.stillCells.push_back(static_cast<CellIndex>(cell));
        });
    const bool restamps = !record.stamped || record.shape != shape;
    if (restamps) {
        unstamp(soft, unit.id);
        stamp(soft, unit.id, shape);
    }
    // It stays listed for as long as it keeps its stamp.
    if (record.stillScans == 2 || (record.stillScans > 2 && restamps)) soft.restingUnits.insert(unit.id);
}

Cell directionOf(const World& world, const Unit& unit, const Member& member) {
    constexpr Cell octants[] = {{0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};
    if (member.admitMark == noCell) return octants[static_cast<Bam>(course(world, unit) + 0x1000) >> 13];
    const Cell here = cellOf(unit), next = cellOf(member.admitMark, world.terrain.mapWidth);
    return {std::clamp(next.x - here.x, -1, 1), std::clamp(next.z - here.z, -1, 1)};
}

bool hasFlyers(const Layers& layers, const Box& cells) {
    constexpr int shift = Layers::blockShift;
    for (std::int32_t z = cells.minZ >> shift; z <= cells.maxZ >> shift; ++z)
        for (std::int32_t x = cells.minX >> shift; x <= cells.maxX >> shift; ++x)
            if (layers.flyerBlockCounts[at(z * layers.flyerBlockCols + x)] != 0) return true;
    return false;
}

// Whether the unit is on its way to mend that one, or to take it apart: then it wants to find it there.
bool hasBusinessWith(const Unit& unit, std::int32_t id) {
    const Order* const order = currentOrder(unit);
    return order && (order->repairTarget == id || order->reclaimTarget == -id);
}

void askToLift(World& world, const Unit& asker, std::int32_t id) {
    Unit* const flyer = id == 0 ? nullptr : world.unit(id);
    if (!flyer || !flight::rirozoLiftable(world, *flyer, asker.owner) || hasBusinessWith(asker, id)) return;
    const UnitFlight& lift = flyer->flight;
    const bool underneath =
        lift.liftRequested &&
        overlap(footprintOf(asker), footprintOf(*flyer->type, lift.liftSpotX, lift.liftSpotZ));
    flight::requestRirozoLift(world, *flyer,
                              underneath ? flight::LiftNeed::Underneath : flight::LiftNeed::Ahead);
}

void liftAhead(World& world, const Unit& unit, const Member& member) {
    constexpr std::int32_t lookAhead = 6;  // cells
    const Soft& soft = world.navigator->soft;
    CellRect body = footprintOf(unit);
    // There is none near most members, whatever their direction.
    const Box around = boxOf(body).grown(lookAhead + 1).clipped(soft.width, soft.height);
    if (around.empty() || !hasFlyers(soft.layers, around)) return;
    const Cell direction = directionOf(world, unit, member);
    for (std::int32_t step = 0; step <= lookAhead; ++step, body.x += direction.x, body.z += direction.z) {
        const Box cells = boxOf(body).grown(1).clipped(soft.width, soft.height);
        if (cells.empty() || !hasFlyers(soft.layers, cells)) continue;
        eachCell({cells.minX, cells.minZ, cells.width(), cells.height()}, soft.width, soft.height,
                 [&](std::size_t cell) {
                     askToLift(world, unit, soft.layers.groundedCells[static_cast<CellIndex>(cell)]);
                     askToLift(world, unit, soft.layers.liftCells[static_cast<CellIndex>(cell)]);
                 });
    }
}

}  // namespace

bool isLargeCrowd(const Core& core, const CommandKey& key) {
    constexpr std::int32_t largeCrowd = 128;
    const auto arrived = core.anchorCounts.find(destinationOf(key));
    const Point* const point = core.points.find(key);
    return (arrived != core.anchorCounts.end() ? arrived->second : 0) + (point ? point->refs : 0) >=
           largeCrowd;
}

void scanStill(World& world) {
    constexpr std::int32_t lookAhead = 8;
    Navigator& nav = *world.navigator;
    for (auto id = static_cast<std::int32_t>(world.clock.tick % scanPeriod); id < world.roster.nextUnitId;
         id += scanPeriod) {
        if (const Unit* const later = world.unit(id + lookAhead * scanPeriod)) {
            prefetch<offsetof(Unit, motion)>(later);
            if (at(id + lookAhead * scanPeriod) < nav.soft.softStamps.size())
                prefetch(&nav.soft.softStamps[at(id + lookAhead * scanPeriod)]);
        }
        // Those that are gone were forgotten when they went.
        const Unit* const unit = world.unit(id);
        if (!unit) continue;
        validate(world, id);
        scan(world, *unit);
    }
    for (const std::int32_t id : std::exchange(nav.steering.watchMarks, {})) validate(world, id);
}

void liftFlyers(World& world) {
    constexpr std::uint32_t period = 4;
    Navigator& nav = *world.navigator;
    if (nav.soft.layers.flyerBlockCounts.empty()) return;
    nav.core.members.each([&](std::int32_t id, const Member& member) {
        if ((static_cast<std::uint32_t>(id) + world.clock.tick) % period == 0 && isOnItsWay(member))
            liftAhead(world, *world.unit(id), member);
    });
}

}  // namespace vh::sim::nav
