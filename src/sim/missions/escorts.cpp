#include "sim/missions/escorts.h"

#include "sim/core/trig.h"
#include "sim/ground/steering.h"
#include "sim/missions/front_slots.h"
#include "sim/navigator/navigator.h"
#include "sim/types/unit_type.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

namespace vh::sim::missions {
namespace {

constexpr std::int64_t one = 1 << 16;
constexpr std::size_t mostColumns = 4;     // of one squad that are escorted
constexpr std::int64_t nearSlot = 192;     // Map units within which a flyer minds the column's speed.
constexpr std::int64_t stationLead = 160;  // A flyer aims this far beyond its slot, or it would brake for it.
constexpr nav::Tick stoppedTicks = 450, stuckTicks = 900;

WideVector positionOf(const Unit& unit) { return {unit.x.raw(), unit.z.raw()}; }
WideVector pointOf(const Order& order) { return {order.x.raw(), order.z.raw()}; }
Fixed narrow(std::int64_t raw) { return Fixed::fromRaw(saturate32(raw)); }

std::uint64_t lengthSq(WideVector v) {
    const std::int64_t x = saturate32(v.x), z = saturate32(v.z);
    return static_cast<std::uint64_t>(x * x) + static_cast<std::uint64_t>(z * z);
}
bool isWithin(WideVector a, WideVector b, std::int64_t mapUnits) {
    return lengthSq(a - b) <= lengthSq({mapUnits * one, 0});
}
// Returns a vector of one map unit, or none for one that is not longer than `least`.
WideVector directionOf(WideVector v, std::int64_t least = 0) {
    const auto length = static_cast<std::int64_t>(isqrt64(lengthSq(v)));
    return length > least ? v * one / length : WideVector{};
}

// Ground units and what they add up to.
struct Body {
    std::vector<WideVector> positions, goals;
    WideVector positionSum;
    std::int32_t area = 0;

    void add(const Unit& unit, WideVector goal) {
        positions.push_back(positionOf(unit));
        goals.push_back(goal);
        positionSum += positions.back();
        area += unit.type->footprintX * unit.type->footprintZ;
    }
    WideVector centre() const { return positionSum / std::ssize(positions); }
    std::int64_t radius() const {
        return std::max<std::int64_t>(
            256, 32 * static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(area))));
    }
};

// The units of a squad that follow one command.
struct Column {
    ConvoyClass kind = ConvoyClass::Move;
    std::int32_t convoyId = -1;
    Body ground;
    WideVector goalSum, directionSum;
    std::int64_t speedSum = 0;
    bool moves = false, fights = false;
    std::vector<Unit*> escorts;
};

struct Squad {
    std::vector<Unit*> flyers;
    Body ground;
    std::int32_t flyerSize = 1, groundSize = 1;  // The longest sides, in cells.
    std::vector<Column> columns;
    bool hasTooManyColumns = false;

    Column* columnOf(const Order& last) {
        const auto found = std::ranges::find_if(columns, [&](const Column& column) {
            return column.kind == kindOf(last) && column.convoyId == last.convoyId;
        });
        return found == columns.end() ? nullptr : &*found;
    }
    static ConvoyClass kindOf(const Order& order) {
        return order.patrol ? ConvoyClass::Patrol : order.fight ? ConvoyClass::AttackMove : ConvoyClass::Move;
    }
};

bool isInSquad(const Unit& unit) {
    return unit.squad < 0 && unit.alive() && unit.owner < specialPlayer && unit.type->maxVelocity > Fixed() &&
           !unit.underConstruction && unit.carrierId == 0;
}

// The flyer is on its way to a point, with nothing else to do, and has not been let go.
bool escorts(const Unit& flyer) {
    if (flyer.orders.empty()) return false;
    const std::uint8_t state = flyer.orders.back().stationState;
    return isFlight(flyer.orders.front()) && (state == station_state::none || state == station_state::atGoal);
}

// A unit that has just been ordered has had no time to start.
bool getsOn(const World& world, const Unit& unit) {
    constexpr std::uint32_t startTicks = 30;
    if (world.clock.tick - currentOf(unit).issueTick < startTicks) return true;
    return nav::isUnderWay(world, unit.id) ? nav::advancing(world, unit.id, stoppedTicks)
                                           : unit.speed > Fixed();
}

void addToColumn(const World& world, Column& column, const Unit& unit, WideVector goal) {
    column.ground.add(unit, goal);
    column.goalSum += goal;
    column.speedSum += unit.speed.raw();
    const bool fights =
        std::ranges::any_of(unit.weapons.reloadLeft, [](std::int32_t ticks) { return ticks > 0; });
    column.fights |= fights;
    column.moves |= fights || getsOn(world, unit);
    if (unit.speed > Fixed()) {
        const GroundStep step = retailGroundStep(nav::course(world, unit), Fixed::fromInt(1));
        column.directionSum += {step.dx.raw(), step.dz.raw()};
    } else {
        column.directionSum += directionOf(pointOf(currentOf(unit)) - positionOf(unit), one);
    }
}

void addToSquad(const World& world, Squad& squad, const Unit& unit) {
    squad.groundSize = std::max({squad.groundSize, unit.type->footprintX, unit.type->footprintZ});
    WideVector goal = positionOf(unit);
    if (!unit.orders.empty() && unit.orders.back().convoyId != -1) {
        const Order& last = unit.orders.back();
        Column* column = squad.columnOf(last);
        if (!column && squad.columns.size() < mostColumns) {
            column = &squad.columns.emplace_back();
            column->kind = Squad::kindOf(last);
            column->convoyId = last.convoyId;
        }
        if (column) {
            const auto place = nav::goalPoint(world, unit.id);
            goal = place ? WideVector{place->x.raw(), place->z.raw()} : pointOf(last);
            addToColumn(world, *column, unit, goal);
        }
        squad.hasTooManyColumns |= !column;
    }
    squad.ground.add(unit, goal);
}

// Returns the n-th point of a square spiral round the origin, in steps.
WideVector spiralPoint(std::int64_t n) {
    if (n-- == 0) return {};
    std::int64_t ring = 1;
    for (; n >= 8 * ring; ++ring) n -= 8 * ring;
    const std::int64_t along = n % (2 * ring) - ring + 1;
    const WideVector sides[] = {{ring, along}, {-along, ring}, {-ring, -along}, {along, -ring}};
    return sides[n / (2 * ring)];
}

// Places the escorts of one column.
class Stations {
  public:
    Stations(World& w, const Squad& s, const Column& c) : world(w), squad(s), column(c) {}

    void plan() {
        if (hasArrived) sendAhead();
        const std::vector<WideVector> slots = slotsOverColumn();
        for (std::size_t i = 0; i < slots.size(); ++i) {
            Unit& flyer = *column.escorts[i];
            if (flyer.orders.back().stationState == station_state::atGoal) {
                recordOf(flyer) = holding(flyer, slots[i]);
            } else if (!isLetGo(flyer.orders.back())) {
                recordOf(flyer) = travelling(flyer, slots[i]);
            }
        }
    }

  private:
    RirozoFlightStation& recordOf(const Unit& flyer) {
        Movement& movement = world.movement;
        if (!std::exchange(movement.rirozoStationsReady, true))
            movement.rirozoFlightStations.assign(world.roster.units.size(), {});
        return movement.rirozoFlightStations[static_cast<std::size_t>(&flyer - world.roster.units.data())];
    }

    // Each flyer's order gets, once, a point in the rows before the places at which the column will stand.
    void sendAhead() {
        const auto isNew = [](const Unit* flyer) {
            return flyer->orders.back().stationState != station_state::atGoal;
        };
        const auto first = std::ranges::find_if(column.escorts, isNew);
        if (first == column.escorts.end()) return;
        const std::vector<WideVector> slots = slotsBeforeGoal(
            direction != WideVector{} ? direction : directionOf(pointOf((*first)->orders.back()) - centre));
        for (std::size_t i = 0; i < column.escorts.size(); ++i) {
            Order& last = column.escorts[i]->orders.back();
            if (std::exchange(last.stationState, station_state::atGoal) == station_state::atGoal ||
                slots.empty())
                continue;
            last.x = Fixed::fromInt(narrow(slots[i].x).floorInt());
            last.z = Fixed::fromInt(narrow(slots[i].z).floorInt());
        }
    }

    // Returns none when the rows have no direction, or do not fit on the map.
    std::vector<WideVector> slotsBeforeGoal(WideVector facing) const {
        if (facing == WideVector{}) return {};
        std::vector<WideVector> from;
        for (const Unit* flyer : column.escorts) {
            const Order& last = flyer->orders.back();
            from.push_back(last.stationState == station_state::atGoal ? pointOf(last) : positionOf(*flyer));
        }
        std::vector<WideVector> slots = rirozoFrontSlots(
            {body.goals, facing, spacing, (squad.flyerSize + squad.groundSize + 2) * 8}, from);
        const std::int64_t margin = spacing + 8 * squad.flyerSize;
        const auto isOffMap = [&](WideVector slot) {
            return std::min(slot.x, slot.z) >> 16 < margin ||
                   slot.x >> 16 > cellSize * world.terrain.mapWidth - margin ||
                   slot.z >> 16 > cellSize * world.terrain.mapHeight - margin;
        };
        if (std::ranges::any_of(slots, isOffMap)) slots.clear();
        return slots;
    }

    std::vector<WideVector> slotsOverColumn() const {
        std::vector<WideVector> points;
        for (const Unit* flyer : column.escorts)
            points.push_back(direction == WideVector{}
                                 ? centre + spiralPoint(std::ssize(points)) * (spacing * one)
                                 : positionOf(*flyer));
        return direction == WideVector{}
                   ? points
                   : rirozoFrontSlots({column.ground.positions, direction, spacing}, points);
    }

    // Flyers do not wait for ever over a column that has stopped, or that gets nowhere without a fight.
    bool isLetGo(Order& last) {
        const std::uint32_t now = world.clock.tick;
        if (!column.moves) {
            last.stationState = station_state::groupStopped;
            nav::noteFlyerEvent(world, nav::FlyerEvent::EscortOfStoppedGroup);
        } else if (last.stationWatchTick == 0 || column.fights ||
                   !isWithin(centre, {last.stationWatchX, last.stationWatchZ}, 16)) {
            last.stationWatchX = saturate32(centre.x);
            last.stationWatchZ = saturate32(centre.z);
            last.stationWatchTick = now;
        } else if (now - last.stationWatchTick >= stuckTicks) {
            last.stationState = station_state::groupStuck;
            nav::noteFlyerEvent(world, nav::FlyerEvent::EscortOfStuckGroup);
        }
        return last.stationState != station_state::none;
    }

    // The column's speed on the slot, more behind it, and none far before it.
    std::int64_t speedFor(const Unit& flyer, WideVector slot) const {
        constexpr std::int64_t tooFarAhead = 128 * one, farBehind = nearSlot * one;
        const std::int64_t top = flyer.maxSpeed.raw();
        if (!isWithin(positionOf(flyer), slot, nearSlot)) return top;
        const WideVector way = slot - positionOf(flyer);
        const std::int64_t behind = (way.x * direction.x + way.z * direction.z) >> 16;
        const std::int64_t speed =
            behind < 0 ? columnSpeed * std::max<std::int64_t>(0, behind + tooFarAhead) / tooFarAhead
                       : columnSpeed + std::max<std::int64_t>(0, top - columnSpeed) *
                                           std::min(behind, farBehind) / farBehind;
        return std::min(speed, top);
    }

    RirozoFlightStation holding(const Unit& flyer, WideVector slot) const {
        RirozoFlightStation station;
        station.valid = true;
        station.capSpeed = !isWithin(positionOf(flyer), pointOf(flyer.orders.back()), stationLead);
        station.speedCap = narrow(std::max<std::int64_t>(flyer.maxSpeed.raw() / 4, speedFor(flyer, slot)));
        return station;
    }

    RirozoFlightStation travelling(const Unit& flyer, WideVector slot) const {
        const std::int64_t top = flyer.maxSpeed.raw();
        const bool circles = !isNearGoal(2 * body.radius()) && isWithin(positionOf(flyer), slot, nearSlot);
        const WideVector point =
            circles ? pointOnCircle(flyer, slot + direction * 48) : slot + direction * stationLead;
        const std::int64_t speed =
            circles ? std::min(top, std::max(columnSpeed * 3 / 2, top / 2)) : speedFor(flyer, slot);
        return {true, true, true, true, narrow(point.x), narrow(point.z), narrow(speed)};
    }

    // A flyer is faster than the column, so it circles: it aims 30 degrees on, the way it is going round.
    WideVector pointOnCircle(const Unit& flyer, WideVector middle) const {
        constexpr std::int64_t radius = 64, cos30 = 56756, sin30 = one / 2;
        WideVector out = directionOf(positionOf(flyer) - middle, one);
        if (out == WideVector{}) out = direction != WideVector{} ? direction * -1 : WideVector{-one, 0};
        const RetailFlightVector& velocity = flyer.flight.velocity;
        const std::int64_t sine = out.x * velocity.z.raw() >= out.z * velocity.x.raw() ? sin30 : -sin30;
        return middle +
               WideVector{(out.x * cos30 - out.z * sine) >> 16, (out.z * cos30 + out.x * sine) >> 16} *
                   radius;
    }

    bool isNearGoal(std::int64_t mapUnits) const {
        return column.kind != ConvoyClass::Patrol && isWithin(centre, column.goalSum / count, mapUnits);
    }

    World& world;
    const Squad& squad;
    const Column& column;
    // Units that have already arrived have no order, and so no column. They still count for the only one.
    const Body& body = squad.columns.size() == 1 ? squad.ground : column.ground;
    const std::int64_t count = std::ssize(column.ground.positions), columnSpeed = column.speedSum / count;
    const WideVector centre = body.centre(), direction = directionOf(column.directionSum);
    const std::int32_t spacing = (squad.flyerSize + 1) * cellSize;
    const bool hasArrived = isNearGoal(body.radius());
};

}  // namespace

void planRirozoFlightStations(World& world) {
    world.movement.rirozoStationsReady = false;
    std::map<std::pair<std::int32_t, std::int8_t>, Squad> squads;
    syncUnitLists(world);
    for (const std::int32_t id : world.roster.flyerIds) {
        Unit& flyer = *world.unit(id);
        if (!isInSquad(flyer)) continue;
        Squad& squad = squads[{flyer.owner, flyer.squad}];
        squad.flyerSize = std::max({squad.flyerSize, flyer.type->footprintX, flyer.type->footprintZ});
        if (escorts(flyer)) squad.flyers.push_back(&flyer);
    }
    std::erase_if(squads, [](const auto& entry) { return entry.second.flyers.empty(); });
    if (squads.empty()) return;

    for (const Unit& unit : world.roster.units) {
        if (!isInSquad(unit) || unit.type->canFly) continue;
        if (const auto found = squads.find({unit.owner, unit.squad}); found != squads.end())
            addToSquad(world, found->second, unit);
    }
    for (auto& [key, squad] : squads) {
        if (squad.hasTooManyColumns) nav::noteFlyerEvent(world, nav::FlyerEvent::TooManyOrderGroups);
        for (Unit* const flyer : squad.flyers)
            if (Column* const column = squad.columnOf(flyer->orders.back())) column->escorts.push_back(flyer);
        for (const Column& column : squad.columns)
            if (!column.escorts.empty()) Stations(world, squad, column).plan();
    }
}

}  // namespace vh::sim::missions
