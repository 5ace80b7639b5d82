#include "server/ai/build_choice.h"

#include "base/ascii.h"
#include "server/ai/defence.h"
#include "server/ai/marching.h"
#include "server/ai/neighbours.h"
#include "server/ai/order_reading.h"
#include "server/ai/stocktaking.h"
#include "sim/world/player.h"

namespace vh::ai {
namespace {

using Types = std::vector<KnownType*>;

bool isPermitted(const Turn& turn, const KnownType& known) {
    const std::int32_t limit = known.taste.limit;
    return (limit == Taste::noLimit || known.finished < limit) &&
           !(turn.temper.campaign && known.type->downloadable);
}

bool sameSide(const KnownType& a, const KnownType& b) { return sameName(a.type->side, b.type->side); }

float buildCost(const KnownType& known) { return ai::buildCost(*known.type); }

KnownType* drawLots(Turn& turn, const Types& types, const auto& chancesOf) {
    KnownType* pick = nullptr;
    std::int32_t sum = 0;
    for (KnownType* const known : types) {
        const std::int32_t chances = chancesOf(*known);
        if (chances < 1) continue;
        sum += chances;
        if (turn.brain.dice.below(sum) < chances) pick = known;
    }
    return pick;
}

KnownType* drawByScore(Turn& turn, const Types& types) {
    return drawLots(turn, types, [&](const KnownType& known) { return score(turn, known); });
}

KnownType* firstOf(const Types& types, const auto& test) {
    const auto found = std::ranges::find_if(types, [&](const KnownType* known) { return test(*known); });
    return found == types.end() ? nullptr : *found;
}

// One choice of a smart brain. Each rung of a ladder gives a type, or null to go on to the next.
class Ladder {
  public:
    Ladder(Turn& t, const KnownType& b, Point itsPlace, const Unit* factory = nullptr)
        : turn(t), builder(b), at(itsPlace) {
        for (KnownType* const known : builder.menu) {
            const UnitType& type = *known->type;
            const Tick heldUntil =
                std::max(known->sites.noSiteUntil, builder.type->commander ? known->sites.tooFarUntil : 0);
            if (!sameSide(*known, builder) || turn.now < heldUntil || !isPermitted(turn, *known)) continue;
            if (factory && !hasGroundFor(turn, *factory, type)) continue;
            menu.push_back(known);
            const bool isUseful = !type.canLoad && !type.isFeature && !standsIdle(*known) &&
                                  (type.windGenerator == 0 || isWindy(turn.world));
            if (isUseful && isAffordable(*known)) candidates.push_back(known);
        }
    }

    KnownType* climb() {
        if (candidates.empty()) return nullptr;
        using L = Ladder;
        if (!isMobile(*builder.type))
            return firstAnswer({&L::seaplaneYardMaker, &L::levelTwoBuilder, &L::constructor, &L::soldier});
        return firstAnswer({&L::firstOfItsKind, &L::whatIsShort, &L::anotherFactory, &L::shipyard,
                            &L::seaplaneYard, &L::silo, &L::longGun, &L::anything});
    }

    // Against an army of its price a tower wins, but for artillery, and it stands sooner.
    KnownType* towerAgainstRaiders() const {
        constexpr std::size_t most = 6;
        const std::size_t raiders = raidersOf(turn).size(), towers = towerCount();
        if (raiders == 0 || towers >= std::min(raiders + 1, most)) return nullptr;
        Types choice = candidates;
        // Towers need energy to fire. The second one must not take it from the first.
        std::erase_if(choice, [&](const KnownType* known) {
            return !isTower(*known) || (towers > 0 && !canPay(*known, 0, 0));
        });
        return cheapest(choice);
    }

  private:
    KnownType* firstAnswer(std::initializer_list<KnownType* (Ladder::*)()> rungs) {
        for (const auto rung : rungs)
            if (KnownType* const answer = (this->*rung)()) return answer;
        return nullptr;
    }

    // The rungs of a factory.

    KnownType* seaplaneYardMaker() {
        if (census.haveSeaplaneYardMaker || census.haveSeaplaneYard || funds.metalIncome < 20) return nullptr;
        return firstOf(candidates, [](const KnownType& k) { return k.facts.makesSeaplaneYard; });
    }

    // Two master builders cost as much as sixteen tanks, and whoever buys them first loses to those.
    KnownType* levelTwoBuilder() {
        constexpr std::size_t escort = 16;
        const bool isNeeded =
            turn.temper.buildNukes || turn.temper.buildLongGuns || turn.temper.buildAntiNukes;
        const bool waitsForEscort = armySize() < escort && makesAttackers();
        if (!isNeeded || needsSoldiers() || waitsForEscort || funds.metalIncome < 15 ||
            census.levelTwoBuilders > 1)
            return nullptr;
        return firstOf(candidates, [](const KnownType& k) { return k.facts.level2Builder; });
    }

    KnownType* constructor() {
        const float most = needsSoldiers() ? 2 : 10;
        const float wanted =
            std::clamp(std::trunc(funds.metalIncome / 6) + (storesAreFull() ? 4 : 2), 2.0f, most);
        return static_cast<float>(census.of(Kind::Constructor)) < wanted ? best(Kind::Constructor, buildCost)
                                                                         : nullptr;
    }

    KnownType* soldier() {
        if (!isWaterBound(*builder.type) && crowdsOthers(turn)) return nullptr;
        Types others = candidatesOf(Kind::Other);
        if (hasEnoughDefenders())
            std::erase_if(others,
                          [&](const KnownType* known) { return !reachesEnemies(turn, *known->type, at); });
        if (hasEnoughFlyerHunters())
            std::erase_if(others, [](const KnownType* known) { return known->facts.firesOnlyAtFlyers; });
        if (!turn.temper.aggressive)
            std::erase_if(others, [&](const KnownType* known) {
                return reachesHomesFromBase(turn, static_cast<float>(groundRange(*known->type)));
            });
        if (KnownType* const drawn = drawByScore(turn, others)) return drawn;
        std::erase_if(others, [](const KnownType* known) { return known->type->weapons.empty(); });
        // Whoever is out of metal or energy scores nothing, and needs an army all the same.
        return drawLots(turn, others, [](const KnownType& known) { return known.taste.weight; });
    }

    // The rungs of a constructor.

    KnownType* firstOfItsKind() {
        constexpr std::int32_t firstExtractors = 2;
        KnownType* answer = census.of(Kind::Extractor) < firstExtractors ? bestExtractor() : nullptr;
        if (!answer && census.of(Kind::Energy) == 0) answer = bestPower();
        // Where there is ore for one extractor only, the factory does not wait for another.
        if (!answer && factories == 0) answer = bestFactory();
        return answer;
    }

    KnownType* whatIsShort() {
        // Without energy nothing is built, and the extractors stop.
        if (KnownType* const power = isStarved() ? bestPower() : nullptr) return power;
        if (KnownType* const extractor = isShortOfMetal() ? bestExtractor() : nullptr) return extractor;
        if (isShortOfEnergy()) return bestPower();
        KnownType* const maker =
            isShortOfMetal() && energyShare > 0.5f ? best(Kind::MetalMaker, buildCost) : nullptr;
        return maker && !canFeed(*maker) ? bestPower() : maker;
    }

    KnownType* anotherFactory() {
        const bool feedsMore = toInt32(funds.metalIncome / 12) >= factories ||
                               (storesAreFull() && toInt32(funds.metalIncome / 8) >= factories - 1);
        return feedsMore ? bestFactory() : nullptr;
    }

    KnownType* shipyard() {
        const UnitType& own = *builder.type;
        if (!census.haveShipyard) {
            const bool reachesWater =
                own.canFly || own.canHover || own.amphibious || own.floater || isWaterBound(own);
            if (!reachesWater || factories <= 1) return nullptr;
            return firstOf(menu, [&](const KnownType& k) {
                return isFactory(k) && isWaterBound(*k.type) && !k.facts.buildsFlyers && isAffordable(k);
            });
        }
        if (funds.metalIncome < 25 || census.haveYardForMaker) return nullptr;
        return firstOf(menu,
                       [&](const KnownType& k) { return k.facts.yardMakesSeaplaneMaker && isAffordable(k); });
    }

    KnownType* seaplaneYard() {
        if (census.haveSeaplaneYard || factories < 3 || funds.metalIncome < 20) return nullptr;
        return firstOf(menu, [&](const KnownType& k) { return k.facts.seaplaneYard && isAffordable(k); });
    }

    KnownType* silo() {
        if (factories < 2 || funds.metalIncome < 20 || funds.energyIncome < 800) return nullptr;
        KnownType* answer = nullptr;
        if (turn.temper.buildAntiNukes)
            answer = armedWith(Armament::Interceptor, census.enemyHasLauncher ? 2 : 1);
        if (!answer && turn.temper.buildNukes) answer = armedWith(Armament::Launcher, 1);
        return answer;
    }

    KnownType* longGun() {
        if (!turn.temper.buildLongGuns || factories < 2 || funds.metalIncome < 15 || funds.energyIncome < 400)
            return nullptr;
        if (KnownType* const gun =
                armedWith(Armament::LongGun, std::min(toInt32(funds.metalIncome / 25) + 1, 3)))
            return gun;
        return funds.metalIncome >= 60 && funds.energyIncome >= 1500 ? armedWith(Armament::CostlyLongGun, 1)
                                                                     : nullptr;
    }

    KnownType* anything() { return drawByScore(turn, candidates); }

    // What the rungs ask.

    static bool isTower(const KnownType& known) {
        return !isMobile(*known.type) && !known.type->weapons.empty() && !known.facts.firesOnlyAtFlyers &&
               known.facts.armament == Armament::Ordinary;
    }
    // With those that are being built or ordered.
    std::size_t towerCount() const {
        return static_cast<std::size_t>(std::ranges::count_if(turn.own(), [&](const Unit* unit) {
            return isTower(turn.typeOf(*unit)) || (unit->work.buildTarget == 0 && buildsTower(*unit));
        }));
    }
    static KnownType* cheapest(const Types& types) {
        return types.empty() ? nullptr
                             : std::ranges::min(types, {}, [](const KnownType* k) { return buildCost(*k); });
    }

    Types candidatesOf(Kind kind) const {
        Types found = candidates;
        std::erase_if(found, [&](const KnownType* known) { return kindOf(*known, turn.wind()) != kind; });
        return found;
    }

    // The lowest rank wins, and the earlier of equals.
    KnownType* best(Kind kind, const auto& rank) const {
        const Types found = candidatesOf(kind);
        return found.empty()
                   ? nullptr
                   : std::ranges::min(found, {}, [&](const KnownType* known) { return rank(*known); });
    }
    KnownType* bestExtractor() const {
        return best(Kind::Extractor, [](const KnownType& k) {
            return std::pair(-k.type->extractsMetal, k.type->buildCostMetal);
        });
    }
    KnownType* bestPower() const {
        return best(Kind::Energy, [&](const KnownType& k) {
            return -energyOutput(*k.type, turn.wind()) / std::max(1.0f, buildCost(k));
        });
    }
    // The first one should make something that can walk, and the others what gets at the enemy.
    KnownType* bestFactory() const {
        return best(Kind::Factory, [&](const KnownType& k) {
            return std::pair(factories == 0 ? !k.facts.buildsForLand : !makesStrikers(k), buildCost(k));
        });
    }
    bool makesStrikers(const KnownType& factory) const {
        return std::ranges::any_of(factory.menu, [&](const KnownType* known) {
            return !known->type->weapons.empty() && reachesEnemies(turn, *known->type, at);
        });
    }
    // Where nobody gets at the enemy, the army stays small, and only great weapons can win.
    bool makesAttackers() const {
        return std::ranges::any_of(candidates, [&](const KnownType* known) {
            return isMobile(*known->type) && !known->type->weapons.empty() &&
                   reachesEnemies(turn, *known->type, at);
        });
    }
    std::size_t armySize() const {
        const Squads& squads = turn.brain.squads;
        std::size_t army = squads.flyers.size();
        for (const Force* const force : {&squads.land, &squads.sea})
            army += force->strikers.size() + force->recruits.size();
        return army;
    }
    // Builders die without the few tanks that would have kept them alive.
    bool needsSoldiers() const {
        constexpr std::size_t fewest = 4;
        return turn.temper.wary && (!raidersOf(turn).empty() || armySize() < fewest);
    }
    // Whoever never strikes has use for them all.
    bool hasEnoughDefenders() const {
        constexpr std::size_t enough = 4;
        const Force& land = turn.brain.squads.land;
        return turn.temper.aggressive && land.strikers.size() + land.recruits.size() >= enough;
    }

    // A battle on the ground leaves them alive, and in the end they would be all that an army has.
    bool hasEnoughFlyerHunters() const {
        constexpr std::int32_t always = 4;
        return census.flyerHunters >= always + census.enemyFlyers;
    }

    // The great weapons are worth saving longer for.
    KnownType* armedWith(Armament armament, std::int32_t wanted) const {
        constexpr float seconds = 90;
        if (census.of(armament) >= wanted) return nullptr;
        return firstOf(menu, [&](const KnownType& k) {
            return k.facts.armament == armament &&
                   canPay(k, seconds * funds.metalIncome, seconds * funds.energyIncome);
        });
    }

    bool canPay(const KnownType& known, float metalToCome, float energyToCome) const {
        return known.type->buildCostMetal - funds.metal <= metalToCome &&
               known.type->buildCostEnergy - funds.energy <= energyToCome;
    }
    bool isAffordable(const KnownType& known) const {
        constexpr float seconds = 40;
        return canPay(known, seconds * std::max(funds.metalIncome, 0.3f),
                      seconds * std::max(funds.energyIncome, 5.0f));
    }

    // Also while all that the player has already are running.
    bool canFeed(const KnownType& maker) const {
        return maker.type->energyUse * static_cast<float>(census.of(Kind::MetalMaker) + 1) <=
               funds.energyIncome;
    }
    bool isShortOfMetal() const {
        return (metalShare < 0.25f && funds.metalIncome <= funds.metalExpense + 0.5f) ||
               funds.metalIncome < 3;
    }
    bool isShortOfEnergy() const {
        return (energyShare < 0.25f && funds.energyIncome <= funds.energyExpense + 5) ||
               funds.energyIncome < 30 ||
               (funds.metalIncome >= 40 && funds.energyIncome < 10 * funds.metalIncome);
    }
    bool isStarved() const { return energyShare < 0.1f && funds.energyIncome < funds.energyExpense; }
    bool storesAreFull() const { return metalShare > 0.8f && energyShare > 0.8f; }

    Turn& turn;
    const KnownType& builder;
    const Point at;
    const Census& census = censusOf(turn);
    const std::int32_t factories = census.of(Kind::Factory);
    const sim::PlayerEconomy& funds = turn.player().economy;
    const float metalShare = funds.metal / std::max(funds.metalStorage, 1.0f);
    const float energyShare = funds.energy / std::max(funds.energyStorage, 1.0f);
    Types menu;        // what the builder may build
    Types candidates;  // those of them that are of use and can be paid for soon
};

}  // namespace

KnownType* choose(Turn& turn, const KnownType& builder, Point at, const Unit* factory) {
    if (turn.temper.smart) return Ladder(turn, builder, at, factory).climb();
    KnownType* const pick = drawByScore(turn, builder.menu);
    const bool isPossible =
        pick && sameSide(*pick, builder) && (!factory || hasGroundFor(turn, *factory, *pick->type));
    return isPossible ? pick : nullptr;
}

KnownType* chooseTower(Turn& turn, const KnownType& builder, Point at) {
    return Ladder(turn, builder, at).towerAgainstRaiders();
}

std::int32_t score(const Turn& turn, const KnownType& known) {
    const sim::PlayerEconomy& funds = turn.player().economy;
    if (funds.energy < 50 || funds.metal < 25 || !isPermitted(turn, known)) return 0;
    const auto lack = [](float stored, float storage, float enough) {
        return std::max(0.0f, std::min(storage, enough) - stored);
    };
    const std::int32_t energyPressure = toInt32(lack(funds.energy, funds.energyStorage, 1000) / 8) +
                                        (funds.energyIncome - funds.energyExpense < 1 ? 20 : 0) +
                                        (funds.energyIncome < 50    ? 100
                                         : funds.energyIncome < 200 ? 10
                                                                    : 0);
    const std::int32_t metalPressure = toInt32(lack(funds.metal, funds.metalStorage, 500) / 4) +
                                       (funds.metalIncome - funds.metalExpense < 1 ? 20 : 0) +
                                       (funds.metalIncome < 3   ? 100
                                        : funds.metalIncome < 5 ? 20
                                                                : 0);

    // Metal comes first, then energy, and what is left of a hundred goes to the type's own worth.
    const std::int32_t forMetal = std::min(metalPressure, 100),
                       forEnergy = std::clamp(energyPressure - forMetal, 0, 100);
    const std::int32_t forItself = std::max(100 - forMetal - forEnergy, 0);
    return (forItself * known.worth.base + forMetal * known.worth.metal + forEnergy * known.worth.energy) *
           known.taste.weight / 10000;
}

}  // namespace vh::ai
