/*
 * Raises wrecks and features as new units. A command is checked by reviveKind() and queued by
 * resurrect(); once the builder's work state names the target, tickAbilities() counts its time
 * down. The tick has two passes: the first settles every builder and collects what is due,
 * removing the remains at once, and the second spawns the units and turns each builder's order
 * into a repair of the unit it raised. The list between the passes also tells how many units each
 * player has already been granted in this tick.
 */
#include "sim/build/reclaim.h"
#include "sim/build/reclaim_targets.h"
#include "sim/build/workers.h"
#include "sim/combat/corpses.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/planes/features.h"
#include "sim/planes/placement.h"
#include "sim/sight/visibility.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/units/work_animation.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

namespace vh::sim::build {
namespace {

constexpr std::uint8_t finished = 5;  // stage of an order whose work is over

// Commands name what is to be raised the other way round than orders do: a wreck by its unit's id, a feature
// by minus its own.
constexpr std::int32_t reclaimTargetOf(std::int32_t raised) { return -raised; }

// Holds everything the second pass needs, since the remains are gone by then. The target is kept
// in the numbering of orders, so that rise() can recognise the builder's order.
struct Raised {
    const UnitType* type;
    Fixed x, z;
    std::int32_t owner, builder, target;
};

bool isReady(const World& world, std::int32_t target) {
    if (target >= 0) return reclaimableFeature(world, target) != nullptr;
    const Unit* const unit = wreckedUnit(world, target);
    // A wreck can be raised from the end of its death script until its corpse runs out. With a
    // script end of 30 and a corpseTick of 100, that means ages 30 to 99.
    return unit && unit->type && !unit->alive() && !unit->death.corpseGone &&
           unit->death.deathScriptEnd <= unit->deathAge && unit->deathAge < unit->death.corpseTick;
}

// The job belongs to the order in front; when that has gone, it has too.
bool isAtWork(Unit& builder) {
    if (builder.work.abilityTarget == 0) return false;
    const bool goesOn = builder.alive() && builder.type && !builder.underConstruction &&
                        !builder.orders.empty() && builder.orders.front().resurrect &&
                        builder.orders.front().reclaimTarget == builder.work.abilityTarget;
    if (!goesOn) builder.work.abilityTarget = 0;
    return goesOn && builder.paralysisTicks <= 0;
}

void tickRaising(World& world, Unit& builder, std::vector<Raised>& raised) {
    constexpr std::int32_t untilThereIsRoom = 299;
    Order& order = builder.orders.front();
    // Leaves the order in the queue and its target untouched, because rise() still compares that
    // target before it replaces the order.
    const auto end = [&] {
        builder.work.abilityTarget = 0;
        order.missionA.stage = finished;
    };
    if (!builder.work.abilityFlag || !isReady(world, order.reclaimTarget)) return end();
    // The count is lowered even on the turn that finds it at 0, so each path below has to end the
    // job or set a new time.
    if (builder.work.abilityTime-- != 0) return breakCloak(world, builder, reclaimReveals);

    const UnitType* const type = raisedType(world, order.reclaimTarget);
    // Units granted earlier in this loop are not spawned yet, so the world cannot count them.
    // Without this number, two builders of one player could both take the last free place.
    const auto granted = std::ranges::count(raised, builder.owner, &Raised::owner);
    if (!type || !units::mayMakeAnother(world, builder.owner, static_cast<int>(granted))) {
        // The next try comes on the 300th tick from now: the counts 299 to 1 pass as waiting, and
        // 0 lets it through.
        builder.work.abilityTime = untilThereIsRoom;
        // The retry counter serves as a mark here, so the player is told once per order and not at
        // every new try.
        if (std::exchange(order.siteRetries, std::uint8_t{1}) == 0)
            say(world, builder, WorkNotice::UnitLimit);
        return;
    }
    end();
    if (order.reclaimTarget < 0) {
        Unit& wrecked = *world.unit(-order.reclaimTarget);
        // The position is copied before the corpse is retired. The lookup needs no test, as
        // isReady() has just found the unit.
        raised.push_back({type, wrecked.x, wrecked.z, builder.owner, builder.id, order.reclaimTarget});
        corpses::retireCorpse(world, wrecked);
    } else {
        Feature& feature = *features::feature(world, order.reclaimTarget);
        raised.push_back({type, feature.x, feature.z, builder.owner, builder.id, order.reclaimTarget});
        features::swapFeature(world, feature, -1);
    }
}

// It rises with one hit point, and who has raised it mends it.
void rise(World& world, const Raised& one) {
    constexpr float backwards = 3.14159f;
    const std::int32_t id =
        units::spawn(world, one.type, one.x.toFloat(), one.z.toFloat(), backwards, one.owner, true);
    Unit* const unit = world.unit(id);
    // Without a new unit the builder's order stays as it is, already marked as finished.
    if (!unit) return;
    unit->health = Fixed::fromInt(1);

    Unit* const builder = world.unit(one.builder);
    if (!builder || !builder->alive() || builder->orders.empty()) return;
    Order& order = builder->orders.front();
    // The builder may have been given something else to do, so only the very order that raised
    // this unit is turned into a repair.
    if (order.reclaimTarget != one.target || !order.resurrect) return;
    cancelPath(world, *builder);
    stopWorkAnimation(world, *builder);
    builder->work.reclaimTarget = 0;
    // Overwrites the front order in place, so whatever is queued behind it still follows after the
    // repair.
    order = orderAt(world, unit->x, unit->z);
    order.repairTarget = id;
}

}  // namespace

bool reviveKind(const World& world, std::int32_t builderId, std::int32_t target) {
    const Unit* const builder = world.unit(builderId);
    if (!builder || !builder->alive() || !builder->type || !builder->type->mobile ||
        builder->type->maxVelocity <= Fixed() || builder->type->canResurrect == 0)
        return false;
    if (target < 0) {
        // Keeps the negation in reclaimTargetOf() from overflowing.
        const bool named = target != std::numeric_limits<std::int32_t>::min();
        const Feature* const feature = named ? reclaimableFeature(world, reclaimTargetOf(target)) : nullptr;
        if (!feature || feature->burning || feature->type < 0) return false;
        // The index needs no test of its own: negative numbers are turned away above, and
        // reclaimableFeature() returns null for those past the table.
        const FeatType& type = world.terrain.featTypes[static_cast<std::size_t>(feature->type)];
        return type.resurrectable || type.raisedUnit;
    }
    const Unit* const wrecked = world.unit(target);
    // Living units are let through at this point, and wreckType() below sorts out those that are
    // not about to die.
    if (!wrecked || wrecked == builder ||
        (!wrecked->alive() && wrecked->deathAge >= wrecked->death.corpseTick))
        return false;
    const FeatType* const type = wreckType(world, *wrecked);
    // Features have been tested for being reclaimable by now, wrecks have not, hence the extra
    // condition beside raisedUnit.
    return type && (type->resurrectable || (type->reclaimable && type->raisedUnit));
}

void resurrect(World& world, std::int32_t builderId, std::int32_t target, bool append) {
    // This check is what allows the lookups below to be used without testing for null.
    if (!reviveKind(world, builderId, target)) return;
    Fixed x, z;
    if (target < 0) {
        const Feature& feature = *features::feature(world, reclaimTargetOf(target));
        x = feature.x;
        z = feature.z;
    } else {
        x = world.unit(target)->x;
        z = world.unit(target)->z;
    }
    Order order = orderAt(world, x, z);
    order.reclaimTarget = reclaimTargetOf(target);
    order.resurrect = true;
    orders::addOrder(world, *world.unit(builderId), std::move(order), append);
}

// Expects the numbering of orders, not that of commands.
const UnitType* raisedType(const World& world, std::int32_t reclaimTarget) {
    const auto& types = world.terrain.featTypes;
    const auto raisedBy = [&](std::int32_t type) {
        const bool known = type >= 0 && static_cast<std::size_t>(type) < types.size();
        return known ? types[static_cast<std::size_t>(type)].raisedUnit : nullptr;
    };
    if (reclaimTarget >= 0) {
        const Feature* const feature = features::feature(world, reclaimTarget);
        return feature ? raisedBy(feature->type) : nullptr;
    }
    const Unit* const unit = wreckedUnit(world, reclaimTarget);
    if (!unit) return nullptr;
    const auto wreck = world.combat.corpses.find(unit->id);
    const UnitType* const raised =
        wreck == world.combat.corpses.end() ? nullptr : raisedBy(wreck->second.featureType);
    // A wreck whose type names no unit gives back the unit it came from. A feature has no such
    // fallback and yields null.
    return raised ? raised : unit->type;
}

void tickAbilities(World& world) {
    // Spawning waits until the walk over the roster is done, so no unit is added while the loop
    // holds references into it.
    std::vector<Raised> raised;
    for (Unit& unit : world.roster.units)
        if (isAtWork(unit)) tickRaising(world, unit, raised);
    for (const Raised& one : raised) rise(world, one);
}

}  // namespace vh::sim::build
