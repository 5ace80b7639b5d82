#include "server/ai/stocktaking.h"

#include "server/ai/coarse_grid.h"
#include "server/ai/order_reading.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

constexpr Tick lookPause = 30;

const Unit* findCommander(Turn& turn) {
    CommanderWatch& watch = turn.brain.commander;
    const auto counts = [&](const Unit* unit) {
        return unit && unit->owner == turn.brain.player && unit->type->commander;
    };
    if (const Unit* const known = turn.living(watch.id); counts(known)) return known;
    if (watch.id == 0 && turn.now < watch.searchAt) return nullptr;
    watch.searchAt = turn.now + lookPause;
    const auto found = std::ranges::find_if(turn.own(), counts);
    watch.id = found == turn.own().end() ? 0 : (*found)->id;
    return turn.living(watch.id);
}

// Negative for what makes energy. A plain `energymake` is left out here and valued by itself.
double netEnergyUse(const UnitType& type, double wind) {
    if (type.energyUse != 0) return type.energyUse;
    return type.windGenerator > 0 ? -type.windGenerator * wind : -0.5 * std::max(type.tidalGenerator, 0.0f);
}

std::int32_t percent(double value) { return std::clamp(toInt32(value), 0, 100); }

std::int32_t combatValue(const UnitType& type, bool makesEnergy) {
    const int uses = 1 + 10 * ((type.extractsMetal != 0) + (type.makesMetal != 0) + makesEnergy);
    const double cost =
        std::trunc(std::trunc(type.buildCostMetal * 0.01 + uses) + type.buildCostEnergy * 0.002);
    double arms = type.weapons.empty() ? 1 : 11;
    for (const sim::Weapon& weapon : type.weapons)
        if (weapon.id > 0) arms += weapon.range / 100 + weapon.defaultDamage / 40 + 5;
    return std::clamp(toInt32(std::clamp(arms, -100.0, 100.0) + cost), -100, 100);
}

std::int32_t baseWorth(const Turn& turn, const KnownType& known, bool makesEnergy) {
    constexpr std::int32_t largeArmy = 125;
    const UnitType& type = *known.type;
    if (type.canLoad || type.isFeature || (type.windGenerator != 0 && !isWindy(turn.world))) return 0;
    const std::pair<bool, std::int32_t> merits[] = {{!type.weapons.empty(), 20},
                                                    {type.builder && known.finished <= 2, 30},
                                                    {makesEnergy, 50},
                                                    {type.extractsMetal != 0, 50},
                                                    {type.makesMetal != 0, 25},
                                                    {type.canFly, 40},
                                                    {type.sonarDistance != 0, 15},
                                                    {type.radarDistance != 0, 5}};
    std::int32_t worth = 1 + std::clamp(toInt32(type.energyMake), 0, 30);
    for (const auto& [applies, points] : merits) worth += applies ? points : 0;
    if (known.finished < 2) worth *= known.finished == 0 ? 4 : 2;
    if (type.minWaterDepth >= 0) worth *= 3;
    if (turn.player().stats.unitCount > largeArmy) worth += combatValue(type, makesEnergy) / 2;
    return std::min(worth, 100);
}

void countOwn(Turn& turn, const Unit& unit, Census& census) {
    // He needs another in its place.
    if (isFactory(turn.typeOf(unit)) && !unit.underConstruction && !canBuild(turn, unit)) return;
    const auto countKind = [&](const KnownType& known) {
        ++census.kinds[static_cast<std::size_t>(kindOf(known, turn.wind()))];
    };
    const auto countBuilder = [&](const TypeFacts& facts) {
        census.levelTwoBuilders += facts.level2Builder;
        census.haveSeaplaneYardMaker |= facts.makesSeaplaneYard;
    };
    const KnownType& own = turn.typeOf(unit);
    countKind(own);
    countBuilder(own.facts);
    census.flyerHunters += own.facts.firesOnlyAtFlyers && isMobile(*unit.type);
    ++census.armaments[static_cast<std::size_t>(own.facts.armament)];
    census.haveSeaplaneYard |= own.facts.seaplaneYard;
    census.haveShipyard |= isFactory(own) && isWaterBound(*unit.type) && !own.facts.buildsFlyers;
    census.haveYardForMaker |= own.facts.yardMakesSeaplaneMaker;

    for (const UnitType* const queued : unit.factory.productionQueue)
        countBuilder(turn.brain.types.of(*queued).facts);
    for (const sim::Order& order : unit.orders) {
        const bool hasBegun = unit.work.buildTarget != 0 && &order == currentOrder(unit);
        if (!order.buildType || hasBegun) continue;
        const KnownType& planned = turn.brain.types.of(*order.buildType);
        countKind(planned);
        census.notePlanned(planned.facts.armament);
    }
}

}  // namespace

void watchCommander(Turn& turn) {
    const Unit* const commander = findCommander(turn);
    if (!commander) return;
    CommanderWatch& watch = turn.brain.commander;
    const std::int32_t health = commander->health.floorInt();
    if (health < std::exchange(watch.lastHealth, health))
        watch.alarmUntil = turn.now + lookPause + static_cast<Tick>(turn.brain.dice.below(300));
}

bool hasGroundFor(const Turn& turn, const Unit& factory, const UnitType& product) {
    // Where that is, its script tells when it first tries.
    const sim::UnitFactory& yard = factory.factory;
    if (!yard.doorDirSet) return true;
    const Point place =
        positionOf(factory) + Point{static_cast<float>(yard.doorDirX), static_cast<float>(yard.doorDirZ)};
    const sim::CellRect body = cellsAround(place, product.footprintX, product.footprintZ);
    if (!fitsYard(factory, body)) return false;
    const sim::Terrain& terrain = turn.world.terrain;
    return product.canFly ? !isOffLimits(terrain, body) : isPassable(navFor(terrain, &product), body);
}

bool canBuild(Turn& turn, const Unit& unit) {
    const KnownType& known = turn.typeOf(unit);
    if (unit.underConstruction || !known.facts.builds) return false;
    return isMobile(*unit.type) || std::ranges::any_of(known.menu, [&](const KnownType* product) {
               return hasGroundFor(turn, unit, *product->type);
           });
}

void countBase(Turn& turn) {
    constexpr double factoryWeight = 60, buildingWeight = 40, constructorWeight = 20;
    for (KnownType& known : turn.brain.types) known.finished = 0;
    Mean centre;
    std::int32_t builders = 0;
    for (const Unit* const unit : turn.own()) {
        if (unit->underConstruction) continue;
        KnownType& known = turn.typeOf(*unit);
        ++known.finished;
        builders += canBuild(turn, *unit);
        if (!isMobile(*unit->type))
            centre.add(positionOf(*unit), known.facts.builds ? factoryWeight : buildingWeight);
        else if (known.facts.builds) centre.add(positionOf(*unit), constructorWeight);
    }
    turn.brain.base = {centre.point(), builders, turn.now};
}

void appraiseTypes(Turn& turn) {
    for (KnownType& known : turn.brain.types) {
        const UnitType& type = *known.type;
        const double use = netEnergyUse(type, turn.wind());
        known.worth = {.base = baseWorth(turn, known, use < 0),
                       .metal = percent((type.extractsMetal != 0 ? 100 : 0) +
                                        (type.makesMetal != 0 ? 25 : 0) - 0.02 * type.buildCostMetal),
                       .energy = percent(-0.0025 * type.buildCostEnergy - 5 * use)};
    }
}

void blockDryTypes(Turn& turn) {
    const MapSurvey& survey = *turn.brain.survey;
    for (KnownType& known : turn.brain.types) {
        const UnitType& type = *known.type;
        const bool touchesGround =
            type.yardMap.empty() || type.yardMap.find_first_not_of('.') != std::string::npos;
        const bool tooShallow = !isMobile(type) && isWaterBound(type) && touchesGround &&
                                survey.deepestWater && type.minWaterDepth > *survey.deepestWater;
        if (tooShallow || (needsVent(type) && survey.ventCells.empty()))
            known.sites.noSiteUntil = SiteMemory::never;
    }
}

Census& censusOf(Turn& turn) {
    if (turn.census) return *turn.census;
    Census& census = turn.census.emplace();
    for (const Unit* const unit : turn.own()) countOwn(turn, *unit, census);
    for (const Unit* const unit : turn.enemies()) {
        census.enemyHasLauncher |= turn.typeOf(*unit).facts.armament == Armament::Launcher;
        census.enemyFlyers += unit->type->canFly;
    }
    return census;
}

bool isWindy(const sim::World& world) {
    constexpr std::int32_t leastWind = 2500;
    return std::max(world.weather.wind.minSpeed, world.weather.wind.maxSpeed) >= leastWind;
}

}  // namespace vh::ai
