#include "server/ai/squads.h"

#include "sim/world/world.h"

namespace vh::ai {
namespace {

Squad* squadFor(Squads& squads, const KnownType& known) {
    const UnitType& type = *known.type;
    if (standsIdle(known)) return nullptr;
    if (!isMobile(type)) return type.weapons.empty() ? &squads.buildings : &squads.towers;
    if (known.facts.builds) return &squads.builders;
    if (type.canFly) return &squads.flyers;
    return isWaterBound(type) ? &squads.sea.recruits : &squads.land.recruits;
}

void forget(Brain& brain, UnitId id) {
    brain.army.strikeTargetOf.erase(id);
    brain.army.marchTick.erase(id);
    brain.army.spotFails.erase(id);
    brain.builders.restUntil.erase(id);
}

}  // namespace

void assignSquads(Turn& turn) {
    Squads& squads = turn.brain.squads;
    squads.enlisted.resize(static_cast<std::size_t>(turn.world.roster.nextUnitId));
    for (const Unit* const unit : turn.own()) {
        auto enlisted = squads.enlisted[static_cast<std::size_t>(unit->id)];
        if (enlisted || unit->underConstruction || !unit->selectable) continue;
        if (Squad* const squad = squadFor(squads, turn.typeOf(*unit))) {
            squad->push_back(unit->id);
            enlisted = true;
        }
    }
    for (Squad* const squad :
         {&squads.buildings, &squads.towers, &squads.builders, &squads.flyers, &squads.land.strikers,
          &squads.land.recruits, &squads.sea.strikers, &squads.sea.recruits})
        std::erase_if(*squad, [&](UnitId id) {
            const Unit* const unit = turn.living(id);
            const bool isLost = !unit || unit->owner != turn.brain.player;
            if (isLost) forget(turn.brain, id);
            return isLost;
        });
}

std::optional<Point> centroid(const Turn& turn, const Squad& squad) {
    Mean mean;
    for (const UnitId id : squad)
        if (const Unit* const unit = turn.world.unit(id)) mean.add(positionOf(*unit));
    return mean.point();
}

}  // namespace vh::ai
