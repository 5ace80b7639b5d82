#include "sim/build/production.h"

#include "sim/build/build_orders.h"
#include "sim/build/construction.h"
#include "sim/build/site_clearing.h"
#include "sim/build/workers.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/core/require.h"
#include "sim/core/trig.h"
#include "sim/economy/payments.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/orders/stances.h"
#include "sim/orders/wards.h"
#include "sim/planes/footing.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/units/piece_points.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace vh::sim::build {
namespace {

bool mayProduce(const World& world, const Unit& unit) {
    if (unit.factory.productionQueue.empty() || unit.health <= Fixed()) return false;
    if (!unit.orders.empty() && unit.orders.front().load) return false;
    if (!isStructure(*unit.type) && unit.work.buildTarget != 0) return false;
    return buildAllowed(world, unit.factory.productionQueue.front());
}

// Ticks of the whole work while money is there. The client shows progress in them.
std::int32_t productionTotal(const UnitType& factory, const UnitType& type) {
    const double speed = std::max(0.01f, factory.workerTime);
    return std::max(1, toInt32(static_cast<double>(type.buildTime) / speed * ticksPerSecond + 0.5));
}

struct BuildPlace {
    Point3 point{};
    std::int32_t piece = -1;
    bool free = false;
};

// A factory makes units on the piece that its script names. Whoever has none to name sets them down nearby.
BuildPlace productionPosition(World& world, Unit& factory, const UnitType& type) {
    BuildPlace place;
    place.piece = queryUnitScript(world, factory, "QueryBuildInfo");
    if (place.piece < 0) {
        const auto door = static_cast<float>(8 * factory.type->footprintZ + 20);
        const auto spot = exitSpot(world, type, factory.x.toFloat(), factory.z.toFloat() + door);
        place.free = spot.has_value();
        if (spot) place.point = {Fixed::fromFloat(spot->x), factory.groundHeight, Fixed::fromFloat(spot->z)};
        return place;
    }
    place.point = unitPiecePoint(world, factory, place.piece);
    const auto [x, y, z] = place.point;
    factory.factory.doorDirX = (x - factory.x).floorInt();
    factory.factory.doorDirZ = (z - factory.z).floorInt();
    factory.factory.doorDirSet = true;
    place.free = !isStructure(type) && canPlaceProduction(world, factory.id, type, x.toFloat(), z.toFloat());
    return place;
}

// Says what keeps a yard from ever making the unit. Whatever else is wrong may change.
std::optional<WorkNotice> lastingFault(const Terrain& terrain, const Unit& factory, const UnitType& type,
                                       const Point3& point) {
    const CellRect body = footprintOf(type, point[0], point[2]);
    if (isOffLimits(terrain, body) || !fitsYard(factory, body)) return WorkNotice::NeverRoom;
    const NavLimits limits = footingOf(type);
    std::optional<WorkNotice> fault;
    eachCell(body, terrain.mapWidth, terrain.mapHeight, [&](std::size_t cell) {
        const bool shallow = terrain.cellHeights[cell].highest > terrain.seaLevel - limits.minWaterDepth;
        if (shallow) fault = WorkNotice::TooShallow;
        else if (!fault && !heightsBear(terrain, limits, cell)) fault = WorkNotice::NeverRoom;
    });
    return fault;
}

// What is made again and again comes after all that was ordered.
void repeatOnceEmpty(UnitFactory& factory) {
    if (factory.productionQueue.empty() && factory.repeatType)
        factory.productionQueue.push_back(factory.repeatType);
}

void giveUpOn(World& world, Unit& factory, const UnitType& type, WorkNotice why) {
    std::erase(factory.factory.productionQueue, &type);
    if (factory.factory.repeatType == &type) factory.factory.repeatType = nullptr;
    repeatOnceEmpty(factory.factory);
    say(world, factory, why);
}

// Somebody stands where the unit shall appear. An open door asks them to leave.
void waitForRoom(World& world, Unit& unit, const BuildPlace& place) {
    UnitFactory& factory = unit.factory;
    const UnitType& type = *factory.productionQueue.front();
    const auto [x, y, z] = place.point;
    if (place.piece >= 0) {
        factory.doorUntil = world.clock.tick + 7 + static_cast<std::uint32_t>(world.gameRand(15));
        factory.doorX = x.floorInt();
        factory.doorZ = z.floorInt();
    }
    if (isStructure(*unit.type)) {
        if (place.piece >= 0) factory.doorCycle |= 1;
    } else if (!unit.standing.rallyOrders.empty()) {
        if (place.piece >= 0) clearBuildSite(world, unit, &type, x, z);
        else clearProductionRoom(world, unit, type);
    }
}

// A factory's script opens the yard first. A builder on the move has none.
bool isReady(const World& world, const Unit& unit) {
    const UnitScript& script = scriptOf(world, unit);
    return (!isStructure(*unit.type) || !script || script.inBuildStance) &&
           world.clock.tick >= unit.factory.doorUntil;
}

// At the unit limit the factory waits, and says so once.
bool mayBegin(World& world, Unit& unit) {
    const bool mayOwn = units::mayMakeAnother(world, unit.owner);
    if (!std::exchange(unit.factory.limitSaid, !mayOwn) && !mayOwn) say(world, unit, WorkNotice::UnitLimit);
    return mayOwn;
}

bool beginChild(World& world, std::int32_t factoryId) {
    Unit& builder = *world.unit(factoryId);
    if (!isReady(world, builder) || !mayBegin(world, builder)) return false;
    const UnitType& type = *builder.factory.productionQueue.front();
    const BuildPlace place = productionPosition(world, builder, type);
    if (!place.free) {
        const bool inYard = place.piece >= 0 && isStructure(*builder.type);
        const auto fault = inYard ? lastingFault(world.terrain, builder, type, place.point) : std::nullopt;
        if (fault) giveUpOn(world, builder, type, *fault);
        else waitForRoom(world, builder, place);
        return false;
    }
    const std::int32_t childId = units::spawn(world, &type, place.point[0].toFloat(),
                                              place.point[2].toFloat(), {}, builder.owner, false);
    if (childId < 0) return false;

    Unit& factory = *world.unit(factoryId);
    Unit& child = *world.unit(childId);
    factory.factory.doorUntil = 0;
    factory.factory.childId = childId;
    child.site.helped = true;  // no builder that helps may call it off
    child.site.yardHostId = factoryId;
    child.site.buildPiece = static_cast<std::int8_t>(std::min(place.piece, 127));
    followBuildPiece(world, child);
    notifyUnitScript(world, factory, "StartBuilding");
    return true;
}

void faceChild(World& world, Unit& builder, const Unit& child) {
    if (builder.type->canFly) return tickBuildHover(world, builder, child, false);
    const Bam wish = retailDirection((child.x - builder.x).raw(), (child.z - builder.z).raw());
    const auto turn = static_cast<std::int16_t>(wish - builder.heading);
    builder.motion.turnDelta =
        std::clamp<std::int32_t>(turn, -builder.type->turnRate, builder.type->turnRate);
    builder.heading = static_cast<Bam>(builder.heading + builder.motion.turnDelta);
}

void tickProduction(World& world, std::int32_t factoryId) {
    if (!mayProduce(world, *world.unit(factoryId))) return;
    if (world.unit(factoryId)->factory.childId == 0 && !beginChild(world, factoryId)) return;

    Unit& unit = *world.unit(factoryId);
    Unit* const child = world.unit(unit.factory.childId);
    if (!child || !child->alive() || child->health <= Fixed() || child->owner != unit.owner) {
        unit.factory.forgetChild();
        unit.factory.doorCycle += unit.factory.doorCycle & 1;
        return;
    }
    if (!isStructure(*unit.type) && unit.orders.empty()) faceChild(world, unit, *child);
    if (vhProductionWork(world, unit, unit, *child) == ProductionStep::Done)
        finishProduction(world, unit, *child);
}

// What a player set for all that the factory makes.
void handOnStance(World& world, const Unit& factory, Unit& child) {
    const UnitStanding& wish = factory.standing;
    if (!isStructure(*factory.type) && !factory.factory.repeatType) return;
    if (wish.outputStance >= 0 && child.type->hasStandingOrders)
        orders::setStance(world, child.id, wish.outputStance);
    if (wish.outputMoveOrder >= 0 && (child.type->orderMask & order_mask::move))
        orders::takeStandingOrder(child.standing, false, wish.outputMoveOrder);
    if (wish.outputFireOrder >= 0 && (child.type->orderMask & order_mask::fire))
        orders::takeStandingOrder(child.standing, true, wish.outputFireOrder);
}

void handOnOrder(World& world, const Order& rally, Unit& child) {
    const float x = rally.x.toFloat(), z = rally.z.toFloat();
    const std::size_t before = child.orders.size();
    if (rally.targetId != 0) {
        const Unit* const target = world.unit(rally.targetId);
        if (!target || !target->alive()) return;
        if (rally.guard) {
            orders::guard(world, child.id, target->id, true);
        } else if (isStructure(*child.type) || combat::canAttackTarget(world, child, *target)) {
            combat::attack(world, child.id, target->id, true);
        }
    } else if (rally.patrol) {
        orders::patrolTo(world, child.id, x, z, true);
        if (!child.type->canFly)
            for (std::size_t i = before; i < child.orders.size(); ++i)
                child.orders[i].queuedPatrolPoint = rally.queuedPatrolPoint;
    } else if (rally.fight) {
        orders::attackMove(world, child.id, x, z, true);
    } else {
        orders::order(world, child.id, x, z, true);
    }
}

// Nobody said where it should go, but it must not stay in the way of the next one.
void sendAway(World& world, const Unit& factory, Unit& child) {
    const bool repeats = factory.factory.repeatType && !isStructure(*child.type);
    if (isStructure(*factory.type) || repeats) return parkProductionOutput(world, child, factory);
    if (!factory.standing.rallyOrders.empty()) return;
    const auto away = static_cast<float>(clearOfDoor(*child.type));
    const auto spot = exitSpot(world, *child.type, child.x.toFloat(), child.z.toFloat() + away, child.id);
    if (!spot) return;
    orders::order(world, child.id, spot->x, spot->z, false);
    if (world.navigator) markAsExit(child);
}

}  // namespace

void tickFactory(World& world, std::int32_t factoryId) {
    Unit& factory = *world.unit(factoryId);
    if (!factory.alive() || factory.underConstruction || factory.paralysisTicks > 0 || factory.carrierId != 0)
        return;
    const UnitType& type = *factory.type;
    const bool stands = isStructure(type);
    // Only its script opens the yard and lowers the cranes, and it has to be told that there is work. Types
    // that players switch, or that are always on, are none of ours.
    if (stands && !type.buildOptions.empty() && !type.activateWhenBuilt && !type.onOffable)
        switchScriptEdge(world, factory, !factory.factory.productionQueue.empty());
    tickProduction(world, factoryId);
    if (stands) clearYardDoor(world, *world.unit(factoryId));
}

ProductionStep vhProductionWork(World& world, Unit& worker, Unit& factory, Unit& child) {
    if (economy::econBuildFraction(world, worker, child) < 0) return ProductionStep::Stalled;
    UnitFactory& progress = factory.factory;
    const std::int32_t total = productionTotal(*factory.type, *child.type);
    if (child.site.buildLeft > 0) {
        const double done = (1.0 - child.site.buildLeft) * total, whole = std::floor(done);
        progress.productionTicks = std::min(total, toInt32(whole));
        progress.yardCounter = static_cast<std::uint16_t>((done - whole) * 65536);
        return ProductionStep::Worked;
    }
    progress.productionTicks = total;
    progress.yardCounter = 0;
    child.health = Fixed::fromInt(child.type->maxDamage);
    return ProductionStep::Done;
}

void finishProduction(World& world, Unit& factory, Unit& child) {
    const bool stands = isStructure(*factory.type), hasOrders = !child.orders.empty();
    child.underConstruction = false;
    child.site.yardHostId = 0;
    child.site.buildPiece = -1;
    units::activateBuilt(world, child.id, true);

    UnitFactory& production = factory.factory;
    require(!production.productionQueue.empty(), "a factory finishes what nobody has ordered");
    if (stands) {
        child.factory.producedBy = factory.id;
        production.doorCycle = (production.doorCycle | 1) + 1;
    }
    countTrained(world, factory, *child.type);
    production.forgetChild();
    production.productionQueue.erase(production.productionQueue.begin());
    production.lastProducedId = child.id;
    notifyUnitScript(world, factory, "StopBuilding");

    handOnStance(world, factory, child);
    if (!hasOrders)
        for (const Order& rally : factory.standing.rallyOrders) handOnOrder(world, rally, child);
    // Shut in, it keeps the next one from being made. It leaves when there is a way, see clearYardDoor.
    if (stands && !canLeaveYard(world, child, factory)) say(world, factory, WorkNotice::NoWayOut);
    else if (child.orders.empty()) sendAway(world, factory, child);
    if (stands) leaveByTheDoor(world, child, factory);
    stands ? joinFactoryGroup(world, factory, child) : joinBuilderGroup(world, factory, child);
    repeatOnceEmpty(production);
}

}  // namespace vh::sim::build
