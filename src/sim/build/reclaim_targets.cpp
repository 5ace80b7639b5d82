/*
 * Answers what a target number stands for and whether anything is left to take there, without
 * changing the world. A feature is looked up directly, while a wreck takes two steps, from the
 * unit to its entry in the corpse table and from there to a feature type. That type then supplies
 * size, metal and energy for wrecks just as it does for features. Null or an empty result means
 * that nothing usable lies there.
 */
#include "sim/build/reclaim_targets.h"

#include "sim/combat/corpses.h"
#include "sim/planes/features.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <limits>

namespace vh::sim::build {
namespace {

// Numbers below zero or past the end of the table give null, so a feature without a type can be
// passed in as it is.
const FeatType* typeOf(const World& world, std::int32_t number) {
    const auto& types = world.terrain.featTypes;
    const bool known = number >= 0 && static_cast<std::size_t>(number) < types.size();
    return known ? &types[static_cast<std::size_t>(number)] : nullptr;
}

const CorpseFootprint* wreckOf(const World& world, const Unit& unit) {
    const auto found = world.combat.corpses.find(unit.id);
    return found == world.combat.corpses.end() ? nullptr : &found->second;
}

}  // namespace

bool isReclaimer(const Unit& unit) {
    return unit.alive() && unit.type && unit.type->builder && unit.type->mobile &&
           unit.type->canReclamate != 0;
}

const Unit* wreckedUnit(const World& world, std::int32_t target) {
    // The lowest 32-bit number has no positive counterpart, so negating it would overflow. Zero
    // belongs to the features.
    const bool named = target < 0 && target != std::numeric_limits<std::int32_t>::min();
    return named ? world.unit(-target) : nullptr;
}

std::optional<Remains> remainsOf(const World& world, std::int32_t target) {
    const auto worthOf = [](const FeatType& type) { return type.metal + type.energy; };
    if (target >= 0) {
        const Feature* const feature = features::feature(world, target);
        if (!feature || !feature->alive) return std::nullopt;
        const CellRect cells = footprintAt(feature->x, feature->z, feature->footprintX, feature->footprintZ);
        const FeatType* const type = typeOf(world, feature->type);
        // Without a type the feature's own energy serves as worth, while energy and metal stay 0.
        if (!type) return Remains{.cells = cells, .worth = feature->energy};
        return Remains{cells, worthOf(*type), type->energy, type->metal};
    }
    const Unit* const unit = wreckedUnit(world, target);
    const CorpseFootprint* const wreck = unit ? wreckOf(world, *unit) : nullptr;
    const FeatType* const type = wreck ? typeOf(world, wreck->featureType) : nullptr;
    // Covers every break in the chain above: no such unit, no corpse entry, or a type number
    // outside the table.
    if (!type) return std::nullopt;
    return Remains{{wreck->cellX, wreck->cellZ, type->footprintX, type->footprintZ},
                   worthOf(*type),
                   type->energy,
                   type->metal};
}

const Feature* reclaimableFeature(const World& world, std::int32_t id) {
    const Feature* const feature = features::feature(world, id);
    if (!feature || !feature->alive || feature->fadeTicks != 0 || feature->dieTicks != 0) return nullptr;
    const FeatType* const type = typeOf(world, feature->type);
    // A feature with a negative type number passes, but one whose number lies past the table does
    // not.
    return feature->type < 0 || (type && type->reclaimable) ? feature : nullptr;
}

const FeatType* wreckType(const World& world, const Unit& unit) {
    // A living unit with no health left counts as about to die, so its future wreck is looked up
    // from its unit type below.
    if (!unit.type || unit.death.corpseGone || (unit.alive() && unit.health > Fixed())) return nullptr;
    return typeOf(world, unit.alive() ? corpses::corpseTypeOf(world, *unit.type) : unit.death.corpseFeature);
}

bool reclaimTargetValid(const World& world, std::int32_t target, bool anyType) {
    if (target >= 0) {
        const Feature* const feature = reclaimableFeature(world, target);
        return feature && !feature->burning;
    }
    const Unit* const unit = wreckedUnit(world, target);
    if (!unit || !unit->type || unit->alive() || unit->death.corpseGone ||
        unit->deathAge >= unit->death.corpseTick)
        return false;
    const CorpseFootprint* const wreck = wreckOf(world, *unit);
    const FeatType* const type = wreck ? typeOf(world, wreck->featureType) : nullptr;
    return type && (anyType || type->reclaimable);
}

}  // namespace vh::sim::build
