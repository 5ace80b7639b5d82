/*
 * Keeps the exit of a factory open by making units at rest and guards step aside. clearYardDoor
 * builds a YardDoor for a single look: it finds the factory's own units that are coming out or
 * stuck, chooses the area to clear, then collects movers and sends them. Those steps share the
 * leaver, the stuck rectangles and the claimed places, so their order matters. What has to outlast
 * a look is kept on the units and the factory, as exit marks and door cycles. clearProductionRoom
 * does a similar job for a builder on the move, with at most one unit a call.
 */
#include "sim/build/production.h"
#include "sim/build/site_clearing.h"
#include "sim/core/trig.h"
#include "sim/navigator/navigator.h"
#include "sim/orders/queue.h"
#include "sim/orders/wards.h"
#include "sim/planes/bodies.h"
#include "sim/planes/build_site.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/spatial.h"
#include "sim/units/units.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

namespace vh::sim::build {
namespace {

MapPoint pointOf(const Unit& unit) { return {unit.x.floorInt(), unit.z.floorInt()}; }
MapRect bodyOf(const Unit& unit) { return groundOf(footprintOf(unit)); }
MapRect grown(const MapRect& rect, std::int32_t by) {
    return {rect.x0 - by, rect.x1 + by, rect.z0 - by, rect.z1 + by};
}
MapRect joined(const MapRect& a, const MapRect& b) {
    return {std::min(a.x0, b.x0), std::max(a.x1, b.x1), std::min(a.z0, b.z0), std::max(a.z1, b.z1)};
}

std::int32_t lengthOf(const Unit& unit) { return std::max(unit.type->footprintX, unit.type->footprintZ); }

bool isNaval(const UnitType& type) { return type.moveKind == MoveKind::Naval; }

// The navigator holds its units before they run into anything, so their steps are never refused.
bool isStuck(const World& world, const Unit& unit) {
    constexpr nav::Tick patience = 90;
    // Stillness for 90 ticks takes the place of refused steps where there is a navigator; without
    // one, two refused steps are enough.
    return world.navigator ? nav::stillTicks(world, unit.id) >= patience : unit.motion.blockedSteps >= 2;
}

// The places to which units about a point are going.
std::vector<CellRect> claimedNear(const World& world, Fixed x, Fixed z, std::int32_t reach) {
    std::vector<CellRect> claimed;
    for (const ArrivingUnit& unit : arrivalsNear(world, x, z, reach))
        claimed.push_back(footprintOf(*unit.type, unit.x, unit.z));
    return claimed;
}

// Nobody stands right before the unit, on the side to which it has to go.
bool isFirstStepFree(const World& world, const Unit& unit, MapPoint to) {
    if (unit.type->canFly) return true;
    const MapPoint at = pointOf(unit);
    const std::int32_t dx = to.x - at.x, dz = to.z - at.z, longer = std::max(std::abs(dx), std::abs(dz));
    // The step is one footprint on the longer axis and in proportion on the other. For a footprint
    // of 2 by 2 and a way of 200 by -50, next lies two cells on in x and half a cell back in z.
    const MapPoint next{at.x + dx * unit.type->footprintX * cellSize / longer,
                        at.z + dz * unit.type->footprintZ * cellSize / longer};
    return nobodyOn(world, bodyAt(unit, next), unit.id);
}

// One look at the door of a factory: who comes out, who is stuck before it, and who has to make way for them.
class YardDoor {
  public:
    YardDoor(World& w, const Unit& f) : world(w), factory(f) {}

    void keepClear() {
        if (world.navigator) endIdleExits();
        findOutput();
        if (!chooseArea()) return letGoOn();
        findMovers();
        if (movers.empty()) return;
        claimed = claimedNear(world, factory.x, factory.z, 2 * reach);
        // Sorting by id keeps the outcome independent of the order in which the search met the
        // units, since earlier movers take places from later ones.
        std::ranges::sort(movers, {}, &Mover::id);
        for (const Mover& mover : movers) send(*world.unit(mover.id), mover);
    }

  private:
    struct Mover {
        enum class Place { InArea, OnWay, ByStuck };
        std::int32_t id = 0;
        Place place = Place::InArea;
        // Points into the vector stuck, which must not grow once findMovers has begun.
        const MapRect* stuck = nullptr;
    };

    // Calls visit(unit) for the player's finished units on the ground that can move.
    template <class Visit>
    void eachNear(Visit&& visit) {
        spatial::forUnitsNear(world, factory.x, factory.z, reach, [&](std::size_t place) {
            Unit& unit = world.roster.units[place];
            if (unit.owner == factory.owner && unit.type && !unit.type->canFly && !isStructure(*unit.type) &&
                !unit.underConstruction && isBody(unit))
                visit(unit);
            return true;
        });
    }

    bool isParked(const Unit& unit) const {
        const Order* const order = currentOrder(unit);
        return order && order->goalArea && order->goalArea->targetId == factory.id;
    }
    static bool isBusy(const Unit& unit) {
        const Order* const order = currentOrder(unit);
        return order && isTask(*order);
    }

    // A new unit that is out of the yard and cannot get out of anybody's way may as well stay.
    void endIdleExits() {
        eachNear([&](Unit& unit) {
            if (unit.factory.producedBy != factory.id || unit.orders.size() != 1) return;
            const Order& order = unit.orders.front();
            // The exit mark must be less than one footprint away on both axes, so a unit held up
            // farther off keeps its order.
            if (order.exitSet && !order.goalArea && !overlap(bodyOf(unit), yard) && isStuck(world, unit) &&
                std::abs(order.exitX.floorInt() - unit.x.floorInt()) < cellSize * unit.type->footprintX &&
                std::abs(order.exitZ.floorInt() - unit.z.floorInt()) < cellSize * unit.type->footprintZ)
                dropLeg(world, unit);
        });
    }

    // What the factory has made and what is not yet out of its way.
    void findOutput() {
        eachNear([&](const Unit& unit) {
            if (unit.factory.producedBy != factory.id) return;
            const MapRect body = bodyOf(unit);
            const bool parked = isParked(unit), stays = unit.orders.empty() || isBusy(unit);
            if (stays && !parked && !overlap(body, yard)) return;
            const bool atDoor = overlap(body, zone);
            if (atDoor && (!leaver || unit.id < leaver->id)) leaver = &unit;
            constexpr std::int32_t room = 32;
            // With a navigator a stuck unit counts while it touches the yard; without one,
            // anywhere at the door or while parked. The margin of 32 lets the rectangle overlap
            // neighbours that hem it in.
            const bool matters = world.navigator ? overlap(body, yard) : atDoor || parked;
            if (matters && isStuck(world, unit)) stuck.push_back(grown(body, room));
        });
    }

    // Where nobody may stand now. False: there is nobody to make way for.
    bool chooseArea() {
        const UnitFactory& production = factory.factory;
        const UnitType* const next =
            production.productionQueue.empty() ? nullptr : production.productionQueue.front();
        const bool waits =
            production.childId == 0 && next && !next->canFly && world.clock.tick < production.doorUntil;
        if (waits)
            door = joined(yard, groundOf(footprintOf(*next, Fixed::fromInt(production.doorX),
                                                     Fixed::fromInt(production.doorZ))));
        if (leaver) {
            naval = isNaval(*leaver->type);
            area = zone;
            // Without a current order both ends stay equal, and findMovers then does not use the
            // way.
            way = {pointOf(*leaver), pointOf(*leaver)};
            if (const Order* const order = currentOrder(*leaver))
                way.to = {order->x.floorInt(), order->z.floorInt()};
            if (!naval && !overlap(bodyOf(*leaver), yard)) keepHalf();
            return true;
        }
        if (!waits && stuck.empty()) return false;
        if (waits) area = door;
        // Without a leaver, the first unit met that the factory made and that has orders decides
        // whether ships or land units must move; failing that, the next type in the queue does.
        std::optional<bool> first;
        eachNear([&](const Unit& unit) {
            if (!first && unit.factory.producedBy == factory.id && !unit.orders.empty())
                first = isNaval(*unit.type);
        });
        naval = first.value_or(next && isNaval(*next));
        return true;
    }

    // Once it is out, only the side on which the unit left matters.
    void keepHalf() {
        const Heading out = headingOf(*leaver);
        const MapPoint middle = pointOf(factory);
        // A leaver 30 right of the middle and 80 towards greater z has left vertically, so area.z0
        // moves to the middle and the half with smaller z is no longer cleared.
        if (out.vertical) (out.z < 0 ? area.z1 : area.z0) = middle.z;
        else (out.x < 0 ? area.x1 : area.x0) = middle.x;
    }

    void findMovers() {
        eachNear([&](const Unit& unit) {
            const bool guards = !unit.orders.empty();
            const MapRect body = bodyOf(unit);
            const bool matters =
                isNaval(*unit.type) == naval || overlap(body, yard);  // or it is on the shore
            if (!matters || !unit.factory.productionQueue.empty() || unit.factory.childId != 0 ||
                !yieldsToSite(unit, factory.owner))
                return;
            // Units with orders are asked just if doorGuard accepts them and they have not yet
            // moved in this cycle; idle ones skip this test.
            if (guards && (hasMoved(unit) || !orders::doorGuard(world, unit))) return;

            const auto byStuck =
                std::ranges::find_if(stuck, [&](const MapRect& rect) { return overlap(body, rect); });
            Mover mover{.id = unit.id, .stuck = byStuck == stuck.end() ? nullptr : &*byStuck};
            const bool isOwnGuard = guards && currentOrder(unit)->targetId == factory.id;
            // A guard of this factory gives way to a leaver by its route rather than by the whole
            // area, so it can stay close while it does not block the way.
            if (isOwnGuard && leaver && way.from != way.to && !naval && !overlap(body, yard)) {
                mover.place = isOnWay(unit) ? Mover::Place::OnWay : Mover::Place::ByStuck;
            } else {
                const bool inArea = overlap(body, area) && (guards || !mayStay(unit, body));
                mover.place = inArea ? Mover::Place::InArea : Mover::Place::ByStuck;
            }
            // ByStuck also stands for units that are in nobody's way. Dropping those without a
            // rectangle here is what lets send dereference stuck.
            if (mover.place != Mover::Place::ByStuck || mover.stuck) movers.push_back(mover);
        });
    }

    // A guard is asked once while the door is open; it comes back after each move.
    bool hasMoved(const Unit& unit) const {
        // A new doorCycle on the factory makes the stored pair differ, and the guard can be asked
        // again.
        return unit.factory.doorMovedBy == factory.id &&
               unit.factory.doorMoveCycle == factory.factory.doorCycle;
    }

    // What the factory made may wait beside the door, but not in it, and not while the next one cannot get
    // out.
    bool mayStay(const Unit& unit, const MapRect& body) const {
        return unit.factory.producedBy == factory.id && !overlap(body, door) &&
               !(leaver && (leaver->orders.empty() || isHeldUpInYard(*leaver)));
    }

    bool isHeldUpInYard(const Unit& unit) const {
        constexpr std::uint32_t patience = 60;
        return overlap(bodyOf(unit), yard) &&
               (isStuck(world, unit) || world.clock.tick > unit.motion.bodyMovedTick + patience);
    }

    // Lengths of 2 and 3 give 8 * 6 = 48 map units. This needs a leaver, which findMovers makes
    // sure of before it tests or uses the way.
    std::int64_t clearance(const Unit& unit) const { return 8 * (lengthOf(*leaver) + lengthOf(unit) + 1); }

    MapPoint nearestOnWay(MapPoint at) const {
        const std::int64_t dx = way.to.x - way.from.x, dz = way.to.z - way.from.z;
        // Projects the point on the way without a root. From (0, 0) to (100, 0), the point (40,
        // 30) gives along 4000 and whole 10000, so (40, 0). A way of no length returns at the
        // first test, before the division.
        const std::int64_t along = (at.x - way.from.x) * dx + (at.z - way.from.z) * dz,
                           whole = dx * dx + dz * dz;
        if (along <= 0) return way.from;
        if (along >= whole) return way.to;
        return {way.from.x + static_cast<std::int32_t>(dx * along / whole),
                way.from.z + static_cast<std::int32_t>(dz * along / whole)};
    }
    bool isOnWay(const Unit& unit) const {
        const MapPoint at = pointOf(unit), near = nearestOnWay(at);
        const std::int64_t dx = at.x - near.x, dz = at.z - near.z;
        return dx * dx + dz * dz < clearance(unit) * clearance(unit);
    }

    void send(Unit& unit, const Mover& mover) {
        std::optional<MapPoint> spot;
        if (mover.place == Mover::Place::OnWay) spot = besideWay(unit);
        // A unit on the way that finds no place beside it falls back to leaving the area.
        if (!spot)
            spot = mover.place == Mover::Place::ByStuck ? awayFrom(unit, *mover.stuck) : outOfArea(unit);
        if (!spot) return;
        // Claimed at once, so that the movers after it look elsewhere.
        claimed.push_back(bodyAt(unit, *spot));
        // Idle units are not noted, since hasMoved is asked for units with orders. letGoOn reads
        // the mark too.
        if (!unit.orders.empty()) {
            unit.factory.doorMovedBy = factory.id;
            unit.factory.doorMoveCycle = factory.factory.doorCycle;
        }
        stepAside(world, unit, *spot);
    }

    std::optional<MapPoint> besideWay(const Unit& unit) const {
        const MapPoint at = pointOf(unit), near = nearestOnWay(at);
        std::int64_t dx = at.x - near.x, dz = at.z - near.z;
        // A unit right on the line has no side of its own, so the way turned by a quarter gives
        // one: (100, 0) becomes (0, 100). This also keeps length from being zero.
        if (dx == 0 && dz == 0) {
            dx = way.from.z - way.to.z;
            dz = way.to.x - way.from.x;
        }
        const auto length = static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(dx * dx + dz * dz)));
        // Its own side is tried first, then the far one. With a clearance of 48 the distances are
        // 56, 64 and so on to 120, past the bound that isOnWay tests.
        for (const int side : {1, -1})
            for (int step = 1; step <= 9; ++step) {
                const std::int64_t away = side * (clearance(unit) + 8 * step);
                const MapPoint spot{near.x + static_cast<std::int32_t>(dx * away / length),
                                    near.z + static_cast<std::int32_t>(dz * away / length)};
                if (!overlap(groundOf(bodyAt(unit, spot)), yard) && isFreeSpot(world, unit, spot, claimed))
                    return spot;
            }
        return std::nullopt;
    }

    // Across the way of whoever leaves, and on its own side of the factory.
    std::optional<MapPoint> outOfArea(const Unit& unit) const {
        constexpr std::int32_t far = 4096;
        const Heading out = headingOf(leaver ? *leaver : unit);
        const MapPoint middle = pointOf(factory), at = pointOf(unit);
        MapPoint near = at;
        // The distant point draws the search sideways. If the leaver went out vertically, a unit
        // at or right of the middle aims 4096 to the right, and the side the leaver heads for is
        // marked to be avoided.
        if (out.vertical) near.x += middle.x <= at.x ? far : -far;
        else near.z += middle.z <= at.z ? far : -far;
        return pointOutside(world, unit,
                            {.rect = area,
                             .near = near,
                             .avoid = {!out.vertical && out.x < 0, !out.vertical && out.x >= 0,
                                       out.vertical && out.z < 0, out.vertical && out.z >= 0},
                             .claimed = claimed});
    }

    std::optional<MapPoint> awayFrom(const Unit& unit, const MapRect& rect) const {
        const MapPoint at = pointOf(unit);
        // The middle of the rectangle mirrored through the unit: at 100 with the middle at 80, it
        // aims for 120, straight away from whoever is stuck.
        const MapPoint mirrored{2 * at.x - (rect.x0 + rect.x1) / 2, 2 * at.z - (rect.z0 + rect.z1) / 2};
        return pointOutside(world, unit, {.rect = rect, .near = mirrored, .claimed = claimed});
    }

    // Whoever is stuck on its way out of the way takes up its orders again.
    void letGoOn() {
        eachNear([&](Unit& unit) {
            // There must be a later order to go on with, and the leg dropped has to be an exit leg
            // of a unit that this factory moved.
            if (unit.orders.size() > 1 && unit.factory.doorMovedBy == factory.id && isStuck(world, unit) &&
                currentOrder(unit)->exitSet && currentIndex(unit) + 1 < unit.orders.size())
                dropLeg(world, unit);
        });
    }

    struct Heading {
        std::int32_t x = 0, z = 0;
        bool vertical = false;
    };
    Heading headingOf(const Unit& unit) const {
        const std::int32_t x = unit.x.floorInt() - factory.x.floorInt(),
                           z = unit.z.floorInt() - factory.z.floorInt();
        // This is the offset from the factory, not the way the unit faces; on a diagonal, vertical
        // wins.
        return {x, z, std::abs(z) >= std::abs(x)};
    }

    World& world;
    const Unit& factory;
    // Members are initialised in the order of declaration: zone needs yard, and door copies it, so
    // they must stay below factory and in this sequence.
    const std::int32_t reach = cellSize * lengthOf(factory) + 256;
    const MapRect yard = bodyOf(factory), zone = grown(yard, 128);

    const Unit* leaver = nullptr;  // the first of those that are coming out
    std::vector<MapRect> stuck;
    MapRect door = yard;  // with the place of the next one while it waits for room
    MapRect area;
    struct {
        MapPoint from, to;
    } way;  // of the leaver
    bool naval = false;
    std::vector<Mover> movers;
    std::vector<CellRect> claimed;
};

}  // namespace

void markAsExit(Unit& unit) {
    if (unit.type->canFly || unit.orders.empty()) return;
    Order& move = currentOf(unit);
    move.exitX = unit.x;
    move.exitZ = unit.z;
    move.exitSet = true;
}

void clearYardDoor(World& world, const Unit& factory) {
    constexpr std::uint32_t pause = 15;
    // Adding the id spreads the looks over the ticks: factory 7 looks at ticks 8, 23 and 38.
    if ((static_cast<std::uint32_t>(factory.id) + world.clock.tick) % pause == 0 && factory.type->script &&
        !factory.underConstruction)
        YardDoor(world, factory).keepClear();
}

// Makes room where a builder on the move sets down what it makes: one idle unit at a time leaves the place.
void clearProductionRoom(World& world, Unit& builder, const UnitType& type) {
    // Both are half widths of squares about middle. For a size of 3, inner is 226 and reach 514.
    const std::int32_t size = std::max(type.footprintX, type.footprintZ), inner = 8 * size + 202,
                       reach = inner + 96 * size;
    const MapPoint middle{builder.x.floorInt(), builder.z.floorInt() + 8 * builder.type->footprintZ + 20};
    const Fixed middleX = Fixed::fromInt(middle.x), middleZ = Fixed::fromInt(middle.z);
    const NavGrid& grid = navFor(world.terrain, &type);

    std::vector<std::pair<std::int32_t, std::int32_t>> idle;  // distance, id
    spatial::forUnitsNear(world, middleX, middleZ, reach, [&](std::size_t place) {
        const Unit& unit = world.roster.units[place];
        const MapPoint at = pointOf(unit);
        const std::int32_t away = std::max(std::abs(at.x - middle.x), std::abs(at.z - middle.z));
        if (away <= reach && unit.id != builder.id && unit.orders.empty() &&
            unit.factory.productionQueue.empty() && yieldsToSite(unit, builder.owner) &&
            &navFor(world.terrain, unit.type) == &grid)
            idle.emplace_back(away, unit.id);
        return true;
    });
    if (idle.empty()) return;
    std::ranges::sort(idle);
    // Extends the door time while idle units are about, whether or not one of them finds a place
    // below.
    builder.factory.doorUntil = world.clock.tick + 15;

    const std::vector<CellRect> claimed = claimedNear(world, middleX, middleZ, 2 * reach);
    const MapRect room{middle.x - inner, middle.x + inner, middle.z - inner, middle.z + inner};
    for (const auto& [away, id] : idle) {
        Unit& unit = *world.unit(id);
        const MapPoint at = pointOf(unit);
        const std::int32_t clear = clearOfDoor(*unit.type);
        // Joining in the unit's own surroundings makes it leave its present place too, not just
        // the room.
        const MapRect left = joined(room, {at.x - clear, at.x + clear, at.z - clear, at.z + clear});
        std::optional<MapPoint> spot;
        // The rectangle grows by up to five lengths of the unit until a place turns up.
        for (std::int32_t wider = 0; wider <= 5 && !spot; ++wider)
            spot = pointOutside(world, unit,
                                {.rect = grown(left, wider * cellSize * lengthOf(unit)),
                                 .near = {2 * at.x - middle.x, 2 * at.z - middle.z},
                                 .claimed = claimed});
        // A unit whose first step is blocked is skipped, so that the next nearest gets its turn;
        // the return ends the call after one move.
        if (spot && isFirstStepFree(world, unit, *spot)) return stepAside(world, unit, *spot);
    }
}

}  // namespace vh::sim::build
