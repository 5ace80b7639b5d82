#include "sim/combat/hits.h"
#include "sim/planes/features.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

// A unit that keeps hitting the hill before its target has to look for another place. So it counts the shots
// that ended on something that they cannot destroy.
namespace vh::sim::combat {
namespace {

bool ignites(const Weapon& weapon, const FeatType& type) {
    return weapon.fireStarter != 0 && type.flamable && type.burns;
}

// Trodden down, some plants come up again as another kind, and that one as the first.
bool growsAgain(const std::vector<FeatType>& types, const Weapon& weapon, std::int32_t number) {
    const auto remains = [&](std::int32_t of) {
        const FeatType& type = types[static_cast<std::size_t>(of)];
        return ignites(weapon, type) ? type.burntType : type.deadType;
    };
    std::int32_t behind = number;  // goes half as fast, and is met again only on a circle
    for (bool both = false;; both = !both) {
        number = remains(number);
        if (number < 0) return false;
        if (both) behind = remains(behind);
        if (number == behind) return true;
    }
}

// It stands in the way for good: later shots will end there, too.
bool stands(const World& world, const Weapon& weapon, Cell cell) {
    const Terrain& terrain = world.terrain;
    const std::optional<Cell> anchor = features::anchorAt(terrain, cell);
    if (weapon.has(WeaponFlag::UnitsOnly) || !anchor) return true;
    const auto id = static_cast<std::int32_t>(terrain.landNav.indexOf(*anchor));

    const auto corpse = world.combat.corpseByCell.find(id);
    const bool isCorpse = corpse != world.combat.corpseByCell.end();
    const Feature* const feature = isCorpse ? nullptr : features::feature(world, id);
    if (!isCorpse && (!feature || !feature->alive || feature->type < 0)) return true;
    const std::int32_t number =
        isCorpse ? world.combat.corpses.at(corpse->second).featureType : feature->type;
    const FeatType& type = terrain.featTypes[static_cast<std::size_t>(number)];
    if (type.indestructible || growsAgain(terrain.featTypes, weapon, number)) return true;
    const bool burning = feature && feature->burning;
    return type.damage <= 0 && (!ignites(weapon, type) || burning);
}

void forget(UnitBlocked& memory, std::int32_t targetId) {
    memory.noArcCount = memory.repositionFailed = 0;
    if (memory.noArcTargetId == targetId) memory.repositionCount = 0;
}

void count(Unit& shooter, const Unit& target) {
    const auto whole = [](Fixed at) { return static_cast<std::int16_t>(at.floorInt()); };
    const std::int16_t shooterX = whole(shooter.x), shooterZ = whole(shooter.z), targetX = whole(target.x),
                       targetZ = whole(target.z);
    UnitBlocked& memory = shooter.blocked;
    if (memory.noArcTargetId != target.id) memory = {.noArcTargetId = target.id};

    const auto stayed = [](std::int16_t now, std::int16_t before) { return std::abs(now - before) < 17; };
    const bool samePlaces = stayed(shooterX, memory.noArcShooterX) &&
                            stayed(shooterZ, memory.noArcShooterZ) && stayed(targetX, memory.noArcTargetX) &&
                            stayed(targetZ, memory.noArcTargetZ);
    if (memory.noArcCount != 0 && !samePlaces) memory.noArcCount = memory.repositionFailed = 0;
    if (memory.noArcCount < 255) ++memory.noArcCount;
    memory.noArcShooterX = shooterX;
    memory.noArcShooterZ = shooterZ;
    memory.noArcTargetX = targetX;
    memory.noArcTargetZ = targetZ;
}

}  // namespace

void noteShotImpact(World& world, std::int32_t shooterId, std::int32_t targetId, const Weapon& weapon,
                    const Point3& point, std::int32_t hitUnitId, Fixed targetHealthBefore) {
    Unit* const shooter = world.unit(shooterId);
    const Unit* const target = world.unit(targetId);
    if (!shooter || !target || shooter == target || !shooter->alive() || !shooter->type || !target->alive() ||
        !target->type || (hitUnitId != 0 && hitUnitId != targetId))
        return;

    const bool harmed = target->health < targetHealthBefore;
    const bool escapes = target->type->maxVelocity > Fixed() && target->speed != Fixed();
    if (hitUnitId != 0 || harmed || escapes || !stands(world, weapon, cellAt(point[0], point[2])))
        return forget(shooter->blocked, targetId);
    count(*shooter, *target);
}

}  // namespace vh::sim::combat
