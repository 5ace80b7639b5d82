/*
 * Tests how targets are chosen, from a single search over a crowd, through the sweep that hands
 * targets to the slots over several ticks, to the scan for missiles to intercept. The crowd test
 * holds the real search against a slow one written here; both draw from the world's one random
 * seed, so it is put back between them and must end up the same. The other tests place a few units
 * by hand and compare the id or index that comes out.
 */
#include "sim/combat/targets.h"

#include "sim/combat/ranges.h"
#include "sim/core/trig.h"
#include "sim/planes/spatial.h"
#include "tests/sim/combat/arms.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace vh::sim::combat {
namespace {

using test::armed;
using test::FlatWorld;

// Walks all that the player sees and judges one after another: slow, and easy to believe.
std::int32_t plainSearch(World& world, const Unit& unit, int slot, std::int64_t radius) {
    const UnitType& type = *unit.type;
    const Weapon& weapon = type.weapons[static_cast<std::size_t>(slot)];
    const auto distance = [&](const Unit& other) { return distanceSq(unit.x, unit.z, other.x, other.z); };
    std::vector<std::int32_t> ids;
    // The order of this list matters: the draws below are positions in it, so another order would
    // give other targets from the same seed.
    for (const std::uint32_t id : world.roster.players[static_cast<std::size_t>(unit.owner)].visibleEnemies) {
        const Unit* other = world.unit(static_cast<std::int32_t>(id));
        if (other && other->alive() && other->health > Fixed() && other->carrierId == 0 &&
            !world.allied(other->owner, unit.owner) && distance(*other) <= radius * radius)
            ids.push_back(other->id);
    }
    std::int32_t good = 0, bad = 0;
    std::int64_t goodScore = 2147483647, badScore = 2147483647;
    // At most 50 candidates are judged, each only once; whoever is drawn makes room for the last
    // in the list.
    for (int draw = 0; draw < 50 && !ids.empty(); ++draw) {
        const int at = world.gameRand(static_cast<int>(ids.size()));
        const Unit& target = *world.unit(ids[static_cast<std::size_t>(at)]);
        std::swap(ids[static_cast<std::size_t>(at)], ids.back());
        ids.pop_back();
        // Whoever fails the checks below has cost one draw and no more. The one for damage also
        // keeps the later divisions by it from dividing by zero.
        const int damage = static_cast<int>(weapon.damageVs(*target.type));
        if (damage <= 0 || !vhWeaponReach(world, unit, target, slot) ||
            !slotInRange(world, unit, target, slot) || categoryMatch(type.noTargetCategory, *target.type) ||
            (weapon.has(WeaponFlag::Paralyzer) && target.paralysisTicks > 0))
            continue;
        // Squared distance over damage: 100 away with a damage of 10 gives 1000, so the score
        // falls between 0 and 499 + 999. Lower is better.
        const int spread = static_cast<int>(distance(target) / damage);
        std::int64_t score = world.gameRand(spread) / 2;
        score += world.gameRand(spread);
        const int rate = type.turnRate;
        if (type.maxVelocity > Fixed() && rate <= 999) {
            const Bam to = retailDirection((target.x - unit.x).raw(), (target.z - unit.z).raw());
            // The cast to 16 bits picks the shorter way round. A quarter turn at rate 500 and
            // damage 10 gives 16384 * 250 / 500 / 10 = 819 as the bound of two more draws.
            const int turn = std::abs(static_cast<std::int16_t>(to - unit.heading)) * 250 / rate / damage;
            score += world.gameRand(turn);
            score += world.gameRand(turn);
        }
        if (target.underConstruction) score *= 10;
        const bool isBad =
            categoryMatch(type.badTargetCategory[static_cast<std::size_t>(slot)], *target.type);
        // Good and bad targets compete apart, and on equal scores the earlier draw stays.
        if (score < (isBad ? badScore : goodScore)) {
            (isBad ? badScore : goodScore) = score;
            (isBad ? bad : good) = target.id;
        }
    }
    return good != 0 ? good : bad;
}

TEST(TargetSearch, FindsInACrowdWhatAPlainSearchFinds) {
    FlatWorld flat(3);
    World& world = flat.world;
    world.roster.players[2].team = 0;
    UnitType& tank = armed(flat, "tank", 200);
    // The second slot differs from the first by the paralyzer flag and by having no bad category.
    tank.weapons.push_back(tank.weapons.front());
    tank.weapons.back().flags |= test::flag(WeaponFlag::Paralyzer);
    tank.badTargetCategory[0] = {"wall"};
    tank.noTargetCategory = {"mine"};
    UnitType& wall = flat.type("wall");
    wall.categories = {"wall"};
    UnitType& mine = flat.type("mine");
    mine.categories = {"mine"};

    std::minstd_rand random(5);
    const UnitType* const types[] = {&tank, &tank, &tank, &wall, &mine};
    for (int i = 0; i < 300; ++i) {
        const int owner = static_cast<int>(random() % 3);
        const auto x = static_cast<float>(random() % 1000), z = static_cast<float>(random() % 1000);
        Unit& unit = flat.add(*types[random() % 5], x, z, owner, random() % 8 != 0);
        unit.paralysisTicks = random() % 4 == 0 ? 100 : 0;
        if (random() % 10 == 0) unit.carrierId = 1;
        if (random() % 10 == 0) unit.deathAge = 3;
        if (!unit.alive() || random() % 5 == 0) continue;  // the others are seen
        // Teams are not looked at here, so leaving out allies is up to the searches.
        for (std::size_t player = 0; player < world.roster.players.size(); ++player) {
            if (static_cast<int>(player) == owner) continue;
            world.roster.players[player].visibleEnemies.push_back(static_cast<std::uint32_t>(unit.id));
            world.sight.enemiesInSight[player].insert(unit.id);
        }
    }
    spatial::rebuildUnitGrid(world);

    std::set<std::int32_t> chosen;
    for (const Unit& unit : world.roster.units) {
        if (unit.type != &tank) continue;
        for (int slot = 0; slot < 2; ++slot) {
            const std::int32_t seed = world.clock.gameSeed;
            const std::int32_t plain = plainSearch(world, unit, slot, 200);
            // Keeps the seed that the plain search ended with and winds the world back, so that
            // the other search starts from the same one.
            const std::int32_t after = std::exchange(world.clock.gameSeed, seed);
            ASSERT_EQ(retailSelectTarget(world, unit, slot, true), plain) << "unit " << unit.id;
            ASSERT_EQ(world.clock.gameSeed, after) << "as many draws";
            chosen.insert(plain);
        }
    }
    // Without this, two searches that find nobody would agree as well.
    EXPECT_GT(chosen.size(), 50U);
}

// Nobody else can hit, but also nobody but the worst of targets.
TEST(TargetSearch, TakesABadTargetOnlyWhenThereIsNoOther) {
    FlatWorld flat;
    UnitType& tank = armed(flat, "tank", 200);
    tank.badTargetCategory[0] = {"wall"};
    UnitType& wall = flat.type("wall");
    wall.categories = {"wall"};
    const std::int32_t id = flat.add(tank, 100, 100).id;
    // The wall is 20 away and the truck 190, both within 200, so distance alone would favour the
    // wall.
    const std::int32_t near = flat.add(wall, 120, 100, 1).id;
    const std::int32_t far = flat.add(flat.type("truck"), 290, 100, 1).id;
    // No list of visible enemies is filled by hand here, so the world has to run before the search
    // can see anyone.
    flat.run(8);
    World& world = flat.world;
    EXPECT_EQ(retailSelectTarget(world, *world.unit(id), 0, true), far);
    world.unit(far)->health = Fixed();
    EXPECT_EQ(retailSelectTarget(world, *world.unit(id), 0, true), near);
}

std::vector<std::int32_t> aimedAt(const FlatWorld& flat) {
    std::vector<std::int32_t> targets;
    for (const Unit& unit : flat.world.roster.units)
        if (unit.owner == 0) targets.push_back(unit.weapons.slotTarget[0]);
    return targets;
}

TEST(FireSweep, ReachesEveryUnitOfAnyArmy) {
    // Nine is what one sweep manages.
    for (const int size : {1, 8, 9, 10, 40}) {
        FlatWorld flat;
        UnitType& tower = armed(flat, "tower", 900);
        tower.maxVelocity = Fixed();
        flat.type("truck").maxDamage = 30000;
        // With 40 towers the last stands at x 800, about 707 from the enemy and still within 900.
        for (int i = 0; i < size; ++i) flat.add(tower, static_cast<float>(20 + 20 * i), 100);
        const std::int32_t enemy = flat.add(flat.type("truck"), 100, 200, 1).id;
        flat.run(15);
        EXPECT_EQ(aimedAt(flat), std::vector(static_cast<std::size_t>(size), enemy)) << size << " towers";

        // The unit at which the last sweep stopped is not forgotten either.
        const std::int32_t next = flat.add(flat.type("truck"), 150, 200, 1).id;
        flat.world.unit(enemy)->health = Fixed();
        flat.run(15);
        EXPECT_EQ(aimedAt(flat), std::vector(static_cast<std::size_t>(size), next)) << size << " towers";
    }
}

TEST(FireSweep, LeavesATargetThatHasGoneOutOfReach) {
    FlatWorld flat;
    UnitType& tower = armed(flat, "tower", 200);
    tower.maxVelocity = Fixed();
    const std::int32_t id = flat.add(tower, 100, 100).id;
    const std::int32_t first = flat.add(flat.type("truck"), 200, 100, 1).id;
    flat.run(10);
    // Looks the unit up by its id at each call, because units are added between the calls.
    const auto target = [&] { return flat.world.unit(id)->weapons.slotTarget[0]; };
    ASSERT_EQ(target(), first);
    flat.world.unit(first)->x = Fixed::fromInt(400);
    const std::int32_t second = flat.add(flat.type("truck"), 100, 200, 1).id;
    flat.run(10);
    EXPECT_EQ(target(), second);
}

TEST(FireSweep, AimsInterceptorsAtMissilesThatNobodyChases) {
    FlatWorld flat;
    UnitType& silo = armed(flat, "silo", 900);
    silo.weapons[0].flags |= test::flag(WeaponFlag::Interceptor);
    silo.weapons[0].coverage = 300;
    Weapon nuke;
    nuke.flags = test::flag(WeaponFlag::Targetable);
    const Unit& unit = flat.add(silo, 500, 500);

    Projectile shot;
    shot.weapon = &nuke;
    shot.ownerPlayer = 1;
    shot.life = 100;
    // The aim point lies 300 off on each axis, some 424 in a straight line, and is still covered:
    // the limit holds for x and z apart.
    shot.aimX = Fixed::fromInt(800);
    shot.aimZ = Fixed::fromInt(200);
    shot.serial = 7;
    auto& shots = flat.world.combat.projectiles;
    // The scan answers with an index into this list, so the missile stands second and the answer
    // for it is 1.
    shots = {Projectile{}, shot};
    EXPECT_EQ(interceptorScan(flat.world, unit, 0), -1) << "no missile in the silo";
    flat.world.roster.units[0].weapons.stockpile[0] = 1;
    EXPECT_EQ(interceptorScan(flat.world, unit, 0), 1);
    // Serial 7 is the missile's own, so the first projectile now counts as chasing it.
    shots[0].chaseSerial = 7;
    EXPECT_EQ(interceptorScan(flat.world, unit, 0), -1);
    shots[0].chaseSerial = 0;
    shots[1].aimX += Fixed::fromInt(1);
    EXPECT_EQ(interceptorScan(flat.world, unit, 0), -1) << "it falls elsewhere";
}

}  // namespace
}  // namespace vh::sim::combat
