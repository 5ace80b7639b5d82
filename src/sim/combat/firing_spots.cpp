/*
 * Finds places from which a unit's weapon can hit when its present place will not do, and sends
 * the unit there. Against a unit, SpotSearch gathers the cells around the shooter that are cheap
 * to judge, sorts them by distance and runs the costly tests on them in that order;
 * repositionForShot then puts a move in front of the unit's orders. Tries and failures are
 * remembered in unit.blocked, which backOff clears for a new target or when it gives up. Against a
 * point on the ground, standOffFrom tries rings of places around that point and changes nothing
 * itself.
 */
#include "sim/combat/firing_spots.h"

#include "sim/combat/aiming.h"
#include "sim/combat/firing.h"
#include "sim/combat/ranges.h"
#include "sim/combat/shots.h"
#include "sim/combat/targets.h"
#include "sim/core/trig.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::combat {
namespace {

std::int32_t widest(const UnitType& type) { return std::max(type.footprintX, type.footprintZ); }

// A shell on its way, step by step as it will fly: whether it comes down on the target.
bool vhShellLands(const World& world, const Point3& from, const Point3& to, const Weapon& weapon) {
    // Bounds the loop for a shell whose level speed is tiny compared with the distance.
    constexpr int longestFlight = 4096;
    constexpr std::int64_t slack = 24 << 16;
    const auto pitch = vhBallisticPitch(world, from, to, weapon);
    if (!pitch) return false;
    const std::int64_t dx = (from[0] - to[0]).raw(), dz = (from[2] - to[2]).raw();
    // The squares are added as unsigned numbers, because two large signed ones could overflow in
    // the sum. The root is again in raw fixed-point units, like the speeds below.
    const auto away = static_cast<std::int64_t>(
        isqrt64(static_cast<std::uint64_t>(dx * dx) + static_cast<std::uint64_t>(dz * dz)));
    const Point3 start = vhShotVelocity(0, static_cast<Bam>(*pitch), weapon.weaponVelocity);
    // Heading 0 flies towards negative z, hence the sign. The real heading does not matter here,
    // since the flight is followed as way and height in one upright plane.
    const std::int64_t level = -std::int64_t{start[2].raw()};
    std::int64_t climb = start[1].raw(), way = 0, height = (from[1] - to[1]).raw();
    if (level <= 0) return false;
    for (int tick = 0; tick < longestFlight; ++tick) {
        // Moves first and lets gravity act afterwards, in the same order as tickVhBallistic.
        // Swapping the two would judge a different arc from the one flown.
        way += level;
        height += climb;
        climb -= world.rules.gravityPerTick;
        // On the tick that passes the target the shell may be off by about one tick of climb or
        // fall, so that much is allowed on top of the slack.
        if (way >= away) return std::abs(height) <= std::abs(climb) + slack;
    }
    return false;
}

constexpr int mostMoves = 3;  // to other places, for one target

// A barrel that cannot be lowered to the horizontal overshoots what is close by. Such weapons look
// for places farther out and can be too near.
bool hasLeastRange(const Weapon& weapon) { return fliesInArc(weapon) && weapon.minBarrelAngle > 0; }

// The search of one unit for one target.
class SpotSearch {
  public:
    // Keeps references to the world and both units, so a search must not outlive them. The slot
    // has to be a valid index into the type's weapons.
    SpotSearch(const World& w, const Unit& u, const Unit& t, int s)
        : world(w), unit(u), target(t), slot(s), weapon(u.type->weapons[static_cast<std::size_t>(s)]) {}

    // Returns the first spot that passes, which is the nearest one because gather sorts them.
    // Spots that fail the arc or sight test cost no try; those that get as far as the chord and
    // path tests do, and 256 such failures end the search.
    std::optional<GroundPoint> nearest() const {
        constexpr int mostTries = 256;
        int tries = 0;
        for (const Spot& spot : gather()) {
            const GroundPoint at = middleOf(spot.cell);
            if (!arcLands(at) || (needsClearLine(*unit.type, weapon, *target.type) &&
                                  !combatLineOfSight(world, *unit.type, at.x, at.z, target)))
                continue;
            if (isClearFrom(at) && pathExists(world.terrain, unit.type, at.x.toFloat(), at.z.toFloat(),
                                              unit.x.toFloat(), unit.z.toFloat()))
                return at;
            if (++tries == mostTries) break;
        }
        return {};
    }

  private:
    struct Spot {
        std::int64_t away;  // from the unit, squared
        Cell cell;
    };

    GroundPoint middleOf(Cell cell) const {
        // A body of odd size is centred within a cell, one of even size on the line between two
        // cells: size 3 adds 8 map units, size 2 adds none.
        const std::int32_t half = size % 2 != 0 ? 8 : 0;
        return {Fixed::fromInt(cell.x * cellSize + half), Fixed::fromInt(cell.z * cellSize + half)};
    }

    // All spots that are cheap to judge, the nearest first.
    std::vector<Spot> gather() const {
        std::vector<Spot> spots;
        const std::int64_t reach = weapon.range - 16;  // a little less, since the target moves
        // Half of both widths and half a cell more, so that the bodies do not overlap: a size of 2
        // against a target 3 wide gives (2 + 3 + 1) * 8 = 48.
        const std::int64_t standOff = (size + widest(*target.type) + 1) * 8;
        if (standOff >= reach) return spots;
        const std::int64_t distance = distanceBetween(unit.x, unit.z, target.x, target.z);
        // A gun with a least range should get out to about half its reach, so the box searched has
        // to stretch that far.
        const std::int64_t wanted = hasLeastRange(weapon) ? std::max(standOff, reach / 2) : standOff;
        // Half the width of the box in cells. If the unit has to back off by 20 cells, it is 24;
        // if it is already farther away than wanted, the sum falls below 12 and is raised to that.
        const auto half =
            static_cast<std::int32_t>(std::clamp<std::int64_t>((wanted - distance) / cellSize + 4, 12, 64));

        const Cell here{firstCell(unit.x, size) + size / 2, firstCell(unit.z, size) + size / 2};
        const NavGrid& grid = navFor(world.terrain, unit.type);
        for (std::int32_t z = here.z - half; z <= here.z + half; ++z)
            for (std::int32_t x = here.x - half; x <= here.x + half; ++x) {
                const Cell cell{x, z};
                const GroundPoint at = middleOf(cell);
                const std::int64_t toTarget = distanceSq(at.x, at.z, target.x, target.z);
                // The grid must contain the cell before fits may look at it, so contains stays in
                // front.
                if (!grid.contains(cell) || toTarget < standOff * standOff || toTarget > reach * reach ||
                    isBlockedPlace(at) || !grid.fits(cell, size) || !passable(world.terrain, unit.type, cell))
                    continue;
                spots.push_back({distanceSq(at.x, at.z, unit.x, unit.z), cell});
            }
        // Cell z and x break ties between spots equally far away. Without them the order of equals
        // would be left to the sort, and the choice could differ from one machine to another.
        std::ranges::sort(spots, {}, [](const Spot& s) { return std::tuple(s.away, s.cell.z, s.cell.x); });
        return spots;
    }

    // Where the shots have been stopped.
    bool isBlockedPlace(GroundPoint at) const {
        // In map units on either axis, so the place ruled out is a square and not a circle.
        constexpr int apart = 32;
        return std::abs(at.x.floorInt() - unit.blocked.noArcShooterX) <= apart &&
               std::abs(at.z.floorInt() - unit.blocked.noArcShooterZ) <= apart;
    }

    // Who backs off does not stop exactly on its spot: some more height makes up for that.
    bool arcLands(GroundPoint at) const {
        if (!fliesInArc(weapon)) return true;
        constexpr Fixed spare = Fixed::fromInt(6);
        const Point3 from{at.x, heightAt(at), at.z};
        const Point3 above{from[0], from[1] + (hasLeastRange(weapon) ? spare : Fixed()), from[2]};
        // The raised point serves the range and least range tests, where more height is the harder
        // case. The flight itself is followed from the true height.
        return ballisticInRange(world, above, target, weapon) &&
               (!hasLeastRange(weapon) || isFarEnough(above)) &&
               (weapon.launchKind == launch_kind::none || vhShellLands(world, from, placeOf(target), weapon));
    }

    // The gun sits above the body, and so has to be lowered further.
    bool isFarEnough(Point3 from) const {
        // Changes its own copy of the point, adding the present height of the gun over the body.
        from[1] += aimFromPoint(world, unit.id, slot)[1] - unit.groundHeight;
        return vhArcReaches(world, from, vhTargetPoint(world, unit, {.unit = &target}, weapon), weapon);
    }

    // Of the unit, were it there.
    Fixed heightAt(GroundPoint at) const {
        if (unit.type->moveKind == MoveKind::Naval) return unit.groundHeight;
        const auto ground = [&](Fixed x, Fixed z) {
            return Fixed::fromInt(groundHeightAt(world.terrain, x, z));
        };
        // Keeps the unit's present offset from the terrain: a unit at height 105 over ground at
        // 100 would be at 145 where the ground is 140.
        return ground(at.x, at.z) + (unit.groundHeight - ground(unit.x, unit.z));
    }

    bool isClearFrom(GroundPoint at) const {
        const Point3 muzzle = muzzlePoint(world, unit.id, slot);
        // A muzzle below the body counts as level with it, so that the line does not start
        // underground.
        const Fixed above = std::max(Fixed(), muzzle[1] - unit.groundHeight);
        return chordClear(world, {at.x, heightAt(at) + above, at.z}, sweetSpot(world, target.id), weapon,
                          widest(*unit.type) * 8, widest(*target.type) * 8 + 8, target);
    }

    const World& world;
    const Unit& unit;
    const Unit& target;
    const int slot;
    const Weapon& weapon;
    // Reads the unit, so it has to be declared after it: members are initialised in the order of
    // their declaration.
    const std::int32_t size = std::clamp(widest(*unit.type), 1, 15);
};

}  // namespace

bool chasesOnOrderSlot(const Unit& unit) {
    return unit.type->mobile && !unit.type->canFly && unit.type->maxVelocity > Fixed();
}

// A chasing unit goes by slot 0, or by its dgun slot while a dgun order is in front. Others go by
// their longest range, and the lower slot wins a tie.
int approachSlot(const Unit& unit) {
    const std::vector<Weapon>& weapons = unit.type->weapons;
    if (weapons.empty()) return -1;
    if (chasesOnOrderSlot(unit))
        return !unit.orders.empty() && unit.orders.front().dgun ? std::max(dgunSlot(*unit.type), 0) : 0;
    return static_cast<int>(std::ranges::max_element(weapons, {}, &Weapon::range) - weapons.begin());
}

bool approachNeedsClearLine(const Unit& unit, const Unit& target) {
    const int slot = approachSlot(unit);
    return slot >= 0 &&
           needsClearLine(*unit.type, unit.type->weapons[static_cast<std::size_t>(slot)], *target.type);
}

bool canGetAt(const World& world, const Unit& unit, const Unit& target, int slot) {
    return slot >= 0 && pathLeadsNear(world.terrain, *unit.type, unit.x, unit.z, target.x, target.z,
                                      unit.type->weapons[static_cast<std::size_t>(slot)].range);
}

bool slotNeedsFacing(const UnitType& type) {
    // Aircraft count when they hover to attack, other units when they can move and turn on the
    // spot.
    const bool turns =
        type.canFly ? type.hoverAttack : type.maxVelocity > Fixed() && type.turnInPlaceRate != 0;
    return turns &&
           std::ranges::find(type.weapons, launch_kind::straight, &Weapon::launchKind) != type.weapons.end();
}

bool knowsNoBetterPlace(const UnitBlocked& memory) {
    return memory.repositionFailed != 0 || memory.repositionCount >= mostMoves;
}

// Gives up after mostMoves moves. After a failed search it waits until noArcCount has reached
// shotsAfterFailure; as a failure sets the count to 3, it has to rise by three more before the
// next search.
bool repositionForShot(World& world, Unit& unit, const Unit& target, int slot) {
    constexpr int shotsAfterFailure = 6;
    UnitBlocked& memory = unit.blocked;
    if (memory.repositionCount >= mostMoves ||
        (memory.repositionFailed != 0 && memory.noArcCount < shotsAfterFailure))
        return false;

    const auto spot = SpotSearch(world, unit, target, slot).nearest();
    memory.repositionFailed = !spot;
    if (!spot) {
        memory.noArcCount = 3;  // still blocked, until somebody moves
        return false;
    }
    ++memory.repositionCount;
    memory.noArcCount = 0;
    if (unit.weapons.scriptTarget != 0) clearScriptWeaponTarget(world, unit);
    cancelPath(world, unit);
    // The move goes in front of the interrupted order, which stays in the queue behind it. The
    // calls below take front() to be this move, so they must follow the insert.
    unit.orders.insert(unit.orders.begin(), moveOrder(world, *unit.type, spot->x, spot->z));
    orders::identify(world, unit, unit.orders.front(), ConvoyClass::Move);
    resetGroundSegment(unit, unit.orders.front());
    allowSearch(world, unit);
    requestPath(world, unit, spot->x, spot->z);
    return true;
}

bool isTooNear(const World& world, const Unit& unit, const Unit& target, int slot) {
    const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(slot)];
    // In the far half of its range a gun that finds no arc is rather too far away.
    const std::int64_t half = weapon.range / 2;
    if (!hasLeastRange(weapon) || distanceSq(unit.x, unit.z, target.x, target.z) > half * half) return false;
    return !slotInRange(world, unit, target, slot) ||
           !vhArcReaches(world, aimFromPoint(world, unit.id, slot),
                         vhTargetPoint(world, unit, {.unit = &target}, weapon), weapon);
}

bool backOff(World& world, Unit& unit, const Unit& target, int slot) {
    // Moves and failures counted against another target must not use up the tries for this one.
    if (unit.blocked.noArcTargetId != target.id) unit.blocked = {.noArcTargetId = target.id};
    if (repositionForShot(world, unit, target, slot)) return true;
    unit.blocked = {};  // the attack ends, and a new one may try again
    return false;
}

std::optional<GroundPoint> standOffFrom(const World& world, const Unit& unit, const Point3& point, int slot) {
    const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(slot)];
    // The limit of isTooNear: with a range of 600, a unit more than 300 away is not too near and
    // gets no place.
    const std::int64_t half = weapon.range / 2;
    // The gun sits above the body, and so has to be lowered further.
    const Fixed above = aimFromPoint(world, unit.id, slot)[1] - unit.groundHeight;
    const auto reachesFrom = [&](GroundPoint at) {
        const Fixed ground = Fixed::fromInt(groundHeightAt(world.terrain, at.x, at.z));
        return vhArcReaches(world, {at.x, ground + above, at.z}, point, weapon);
    };
    if (!hasLeastRange(weapon) || distanceSq(unit.x, unit.z, point[0], point[2]) > half * half ||
        (slotReachesPoint(world, unit, point, slot) && reachesFrom({unit.x, unit.z})))
        return {};

    // Straight away from the point if it can be, else more and more to either side.
    constexpr int directions = 16;
    const Bam away = retailDirection((unit.x - point[0]).raw(), (unit.z - point[2]).raw());
    // Tenths of the range. A whole ring is tried before the next: 60 percent, which lies beyond
    // the too-near half, then 80, and half the range last.
    for (const std::int32_t tenths : {6, 8, 5})
        for (int turn = 0; turn < directions; ++turn) {
            // Turns 0, 1, 2, 3, 4 give sides 0, 1, -1, 2, -2, up to 8 at turn 15, so the 16
            // directions come up once per ring.
            const int side = turn % 2 != 0 ? (turn + 1) / 2 : -turn / 2;
            const auto heading = static_cast<Bam>(away + side * (0x10000 / directions));
            const auto along = [&](std::int32_t part) {
                // A table value of 8192 stands for the full length: with a range of 500 and 6
                // tenths it gives 300 map units in fixed point. The product is made in 64 bits and
                // saturated.
                return Fixed::fromRaw(
                    saturate32((std::int64_t{part} * weapon.range * tenths / 10 << 16) >> 13));
            };
            const GroundPoint at{point[0] + along(sinTable(heading)), point[2] + along(cosTable(heading))};
            const CellRect body = footprintOf(*unit.type, at.x, at.z);
            if (mobilePlacement(world, *unit.type, unit.id, {body.x, body.z}, true) &&
                pathLeadsNear(world.terrain, *unit.type, unit.x, unit.z, at.x, at.z, 0) && reachesFrom(at))
                return at;
        }
    return {};
}

}  // namespace vh::sim::combat
