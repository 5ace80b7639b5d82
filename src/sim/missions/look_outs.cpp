#include "sim/missions/look_outs.h"

#include "sim/build/build_orders.h"
#include "sim/build/reclaim.h"
#include "sim/build/repair.h"
#include "sim/core/cells.h"
#include "sim/missions/guard.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/orders/wards.h"
#include "sim/planes/features.h"
#include "sim/planes/spatial.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

namespace vh::sim::missions {
namespace {

// Below a fifth of its stores a player needs wrecks more than repairs.
struct Needs {
    bool energy, metal;
};
Needs needsOf(const World& world, const Unit& unit) {
    const PlayerEconomy& stores = world.roster.players[static_cast<std::size_t>(unit.owner)].economy;
    return {stores.energy < 0.2 * stores.energyStorage, stores.metal < 0.2 * stores.metalStorage};
}

// ---------------------------------------------------------------------------------------------------------
// Units

// One of those in sight that are unfinished or damaged.
const Unit* pickPatient(World& world, const Unit& unit) {
    const std::int32_t range = std::max(0, unit.type->sightDistance * (world.rules.doubleSight ? 2 : 1));
    std::vector<const Unit*> patients;
    spatial::forUnitsNear(world, unit.x, unit.z, range, [&](std::size_t i) {
        const Unit& other = world.roster.units[i];
        if (&other != &unit && other.alive() && other.type && other.health > Fixed() &&
            other.carrierId == 0 && world.allied(unit.owner, other.owner) &&
            (other.underConstruction || other.health < Fixed::fromInt(other.type->maxDamage)) &&
            distanceSq(unit.x, unit.z, other.x, other.z) <= std::int64_t{range} * range)
            patients.push_back(&other);
        return true;
    });
    if (patients.empty()) return nullptr;
    std::ranges::sort(patients, {},
                      [](const Unit* u) { return std::tuple(u->z.raw() >> 23, u->x.raw() >> 23, u->id); });
    return patients[static_cast<std::size_t>(world.gameRand(static_cast<std::int32_t>(patients.size())))];
}

void patrolLater(World& world, Unit& unit) {
    Order point = currentOf(unit);
    if (point.goalSnapped) {
        point.x = point.snappedGoalX;
        point.z = point.snappedGoalZ;
    }
    point.reached = point.halted = point.segmentStarted = false;
    point.pathSerial = 0;
    point.shutInTick = 0;
    point.missionA = {};
    point.flightGoal.reset();
    cancelPath(world, unit);
    unit.lastSearchTick = 0;
    unit.orders.erase(unit.orders.begin(),
                      unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit)) + 1);
    unit.orders.push_back(std::move(point));
}

void lastComesFirst(Unit& unit) {
    std::rotate(unit.orders.begin(), unit.orders.end() - 1, unit.orders.end());
}

// A unit that is not to roam takes up its patrol where it has left it.
void putWayBackFirst(World& world, Unit& unit) {
    const std::size_t before = unit.orders.size();
    orders::order(world, unit.id, unit.x.toFloat(), unit.z.toFloat(), true);
    if (unit.orders.size() == before) return;
    Order& back = unit.orders.back();
    back.leashMode = leash_mode::nearPost;
    back.postX = static_cast<std::int16_t>(unit.x.floorInt());
    back.postZ = static_cast<std::int16_t>(unit.z.floorInt());
    lastComesFirst(unit);
}

void repairFirst(World& world, Unit& unit, std::int32_t patient) {
    patrolLater(world, unit);
    if (unit.standing.moveOrder < move_order::roams) putWayBackFirst(world, unit);
    const std::size_t before = unit.orders.size();
    build::repair(world, unit.id, patient, true);
    if (unit.orders.size() == before) return;
    Order& job = unit.orders.back();
    job.lookLeg = true;
    job.moveGoalX = Fixed::fromInt(unit.x.floorInt());
    job.moveGoalZ = Fixed::fromInt(unit.z.floorInt());
    lastComesFirst(unit);
}

PatrolFind lookForUnits(World& world, Unit& unit) {
    const Unit* const patient = pickPatient(world, unit);
    if (!patient) return NothingToDo;
    if (patient->underConstruction) {
        // A flyer cannot reach what lies under water.
        const std::int32_t top = heightOf(*patient).floorInt() + patient->type->modelTopUnits();
        if ((unit.type->canFly && world.terrain.seaLevel > top) || !build::canHelpBuild(unit, *patient))
            return NothingToDo;
        guardInsertJob(world, unit, {.helpTarget = patient->id});
        return HelpJob;
    }
    if (!build::canRepairUnit(world, unit, *patient)) return NothingToDo;
    repairFirst(world, unit, patient->id);
    return RepairJob;
}

// ---------------------------------------------------------------------------------------------------------
// Trees, rocks and wrecks

struct Find {
    Fixed x, z;               // where the look-out met it
    std::int32_t target = 0;  // a feature, or minus the unit that the wreck was
    const FeatType* type = nullptr;
};

std::optional<Find> wreckAt(const World& world, Cell cell) {
    const Terrain& terrain = world.terrain;
    const Cell anchor = features::anchorAt(terrain, cell).value_or(cell);
    const auto index = anchor.z * terrain.mapWidth + anchor.x;
    const auto typeOf = [&](std::int32_t number) {
        return static_cast<std::size_t>(number) < terrain.featTypes.size()
                   ? &terrain.featTypes[static_cast<std::size_t>(number)]
                   : nullptr;
    };
    if (const Feature* const feature = features::feature(world, index);
        feature && feature->alive && !feature->burning) {
        if (const FeatType* const type = typeOf(feature->type)) return Find{{}, {}, feature->id, type};
    }
    const auto corpse = world.combat.corpseByCell.find(index);
    if (corpse == world.combat.corpseByCell.end()) return std::nullopt;
    const Unit* const dead = world.unit(corpse->second);
    if (!dead || dead->alive() || dead->deathAge >= dead->death.corpseTick || dead->death.corpseGone)
        return std::nullopt;
    const FeatType* const type = typeOf(world.combat.corpses.at(corpse->second).featureType);
    return type ? std::optional(Find{{}, {}, -dead->id, type}) : std::nullopt;
}

// Six by six points about the unit. A large wreck is met at several, and is the more likely to be picked.
std::vector<Find> findWrecks(const World& world, const Unit& unit) {
    constexpr std::int32_t reach = 120, step = 48;
    std::vector<Find> finds;
    for (std::int32_t dz = -reach; dz <= reach; dz += step)
        for (std::int32_t dx = -reach; dx <= reach; dx += step) {
            const Fixed x = unit.x + Fixed::fromInt(dx), z = unit.z + Fixed::fromInt(dz);
            const Cell cell = cellAt(x, z);
            if (cell.x < 0 || cell.z < 0 || cell.x >= world.terrain.mapWidth ||
                cell.z >= world.terrain.mapHeight)
                continue;
            std::optional<Find> find = wreckAt(world, cell);
            if (!find || !find->type->reclaimable || !find->type->autoReclaimable ||
                !build::reclaimTargetValid(world, find->target, false))
                continue;
            find->x = x;
            find->z = z;
            finds.push_back(*find);
        }
    return finds;
}

// The best of three draws among those that have any of it.
std::optional<Find> pickBest(World& world, const std::vector<Find>& finds, float FeatType::*yield) {
    std::vector<const Find*> worthy;
    for (const Find& find : finds)
        if (find.type->*yield != 0) worthy.push_back(&find);
    if (worthy.empty()) return std::nullopt;
    const Find* best = worthy.front();
    float most = 0;
    for (int draw = 0; draw < 3; ++draw) {
        const auto pick = world.gameRand(static_cast<std::int32_t>(worthy.size()));
        const Find* const find = worthy[static_cast<std::size_t>(pick)];
        if (find->type->*yield <= most) continue;
        best = find;
        most = find->type->*yield;
    }
    return *best;
}

PatrolFind lookForWrecks(World& world, Unit& unit, Needs needs) {
    const std::vector<Find> finds = findWrecks(world, unit);
    const std::optional<Find> energy = pickBest(world, finds, &FeatType::energy);
    const std::optional<Find> metal = pickBest(world, finds, &FeatType::metal);
    const PlayerEconomy& stores = world.roster.players[static_cast<std::size_t>(unit.owner)].economy;
    std::optional<Find> chosen;
    if (metal && needs.metal) chosen = metal;
    else if (energy && needs.energy) chosen = energy;
    else if (metal && stores.metal + metal->type->metal <= stores.metalStorage) chosen = metal;
    else if (energy && stores.energy + energy->type->energy <= stores.energyStorage) chosen = energy;
    if (!chosen) return NothingToDo;

    orders::guardStandAside(unit);
    const std::size_t before = unit.orders.size();
    build::reclaim(world, unit.id, chosen->target, true);
    if (unit.orders.size() > before) {
        if (unit.type->canFly) {
            unit.orders.back().x = chosen->x;
            unit.orders.back().z = chosen->z;
        }
        lastComesFirst(unit);
    }
    return ReclaimJob;
}

}  // namespace

PatrolFind groundPatrolLook(World& world, Unit& unit) {
    const Needs needs = needsOf(world, unit);
    if (!needs.energy) {
        if (const PatrolFind found = lookForUnits(world, unit); found != NothingToDo) return found;
    }
    return needs.energy || needs.metal ? lookForWrecks(world, unit, needs) : NothingToDo;
}

// Flyers see at once what would fit into the stores, too.
PatrolFind flyingPatrolLook(World& world, Unit& unit) {
    const Needs needs = needsOf(world, unit);
    if (!needs.energy) {
        if (const PatrolFind found = lookForUnits(world, unit); found != NothingToDo) return found;
    }
    return lookForWrecks(world, unit, needs);
}

}  // namespace vh::sim::missions
