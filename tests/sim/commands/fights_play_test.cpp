// Fights and what comes after them, played by commands.

#include "sim/build/production.h"
#include "sim/combat/hits.h"
#include "sim/combat/ranges.h"
#include "sim/core/cells.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/surface_height.h"
#include "sim/world/order_facts.h"
#include "tests/support/play.h"

namespace vh::sim {
namespace {

using net::Cmd;
using test::Play;

// Sets up fights and checks that the units involved end them, go on to what is queued behind, or
// keep to their ward. A test starts a match on a map, adds units for player 0 and enemies for
// player 1, gives orders and watches health, positions and order queues while time runs. Units
// that should only be targets are told to hold fire, and hit stands in for their shots. A typical
// proof is a Move queued behind an attack: when the unit arrives with an empty queue, the attack
// must have ended.
constexpr PathfindingMode bothModes[] = {PathfindingMode::Retail, PathfindingMode::Rirozo};

// Adds to Play a start with two hostile sides and helpers for damage, distances and places at sea.
// Tests that never call begin run on the match that Play sets up by itself.
struct Fights : Play {
    void begin(const std::string& map, PathfindingMode mode) {
        match.pathfinding = mode;
        match.begin(map, 2);
        // Units added with owner 1 belong to this player. The team is set after match.begin,
        // because it is part of the match just begun.
        world.roster.players[1].team = 1;
        for (Feature& rock : world.terrain.features) features::swapFeature(world, rock, -1);
        // Relies on the new match having given the two commanders the ids 1 and 2, so it has to
        // come before the test adds anything. Holding fire keeps them from hitting what somebody
        // else is meant to hit.
        for (const std::int32_t commander : {1, 2}) tell(commander, Cmd::Stance, stance::holdsFire);
    }
    // Appends the order, so what the unit is doing now has to end before this one gets its turn.
    void then(std::int32_t id, Cmd type, float x, float z) {
        give(id, {.type = type, .x = x, .z = z, .flags = net::queueAppend, .order = {}});
    }
    // Books 25 points of weapon damage directly, in the attacker's name. The victim can thus be
    // attacked by somebody who holds fire, is out of range or could not aim at it.
    void hit(std::int32_t victim, std::int32_t attacker) {
        combat::vhDamageRecord(world, &unit(attacker), unit(victim), 25, combat::damage_kind::weapon);
    }
    // The result is squared, so callers compare it with a square such as 200 * 200.
    std::int64_t awaySq(std::int32_t id, float x, float z) {
        return distanceSq(unit(id).x, unit(id).z, Fixed::fromFloat(x), Fixed::fromFloat(z));
    }
    std::int64_t awayFrom(std::int32_t id, std::int32_t other) {
        return distanceSq(unit(id).x, unit(id).z, unit(other).x, unit(other).z);
    }
    // Being near is not enough, since a unit may only be passing; its queue has to be empty too.
    // An offset of 40 and 40 gives 3200 and counts as there, while 50 and 50 gives 5000 and
    // exceeds 4096.
    bool isAt(std::int32_t id, float x, float z) {
        return awaySq(id, x, z) < 64 * 64 && unit(id).orders.empty();
    }

    // The wall is first added as a unit of player 1 and then made a feature, so that it serves as
    // an obstacle.
    void addWall(float x, float z) { build::finishAsFeature(world, add("scrwal", x, z, 1)); }

    // The place nearest to a point where the type can stand, and no ground for a tank lies so near.
    std::int32_t addOffshore(const std::string& name, float x, float z, int away, int owner) {
        const UnitType& type = *match.types.find(name);
        const Cell middle = cellAt(Fixed::fromFloat(x), Fixed::fromFloat(z));
        // Searches square rings round the middle, from the inside out. The top and bottom rows of
        // a ring are walked cell by cell, the rows between them only at both ends: for out = 2
        // that is 5 + 5 + 3 * 2 = 16 cells. At out = 0 the step is 1, so the loop over dx ends
        // there too.
        for (std::int32_t out = 0; out < 120; ++out)
            for (std::int32_t dz = -out; dz <= out; ++dz)
                for (std::int32_t dx = -out; dx <= out; dx += std::abs(dz) == out ? 1 : 2 * out) {
                    const Cell cell{middle.x + dx, middle.z + dz};
                    // The cell is a corner of the footprint, while add takes the centre, hence the
                    // half footprint of 8 for each cell of its size. Cell 10 with a footprint of 3
                    // gives 160 + 24 = 184.
                    if (mobilePlacement(world, type, 0, cell) && !hasGroundNear(cell, away))
                        return add(name, static_cast<float>(cell.x * 16 + 8 * type.footprintX),
                                   static_cast<float>(cell.z * 16 + 8 * type.footprintZ), owner);
                }
        // Stops the test here, where an id of no unit would only make a later step fail in a
        // confusing way.
        throw std::logic_error("no such place for " + name);
    }
    // Looks through a disc of cells for one that a tank could pass. The reach is rounded down to
    // whole cells: 280 gives 17, and 40 gives 2. It is measured from the given cell, not from the
    // centre of a unit standing there.
    bool hasGroundNear(Cell cell, int away) {
        const UnitType& tank = *match.types.find("tartnk");
        const int reach = away / 16;
        for (int dz = -reach; dz <= reach; ++dz)
            for (int dx = -reach; dx <= reach; ++dx) {
                const Cell at{cell.x + dx, cell.z + dz};
                // The map bounds are tested before passable, because near the edge the disc
                // reaches cells that do not exist.
                if (dx * dx + dz * dz <= reach * reach && world.terrain.landNav.contains(at) &&
                    passable(world.terrain, &tank, at))
                    return true;
            }
        return false;
    }
};

// Or whoever wades fires at everybody, and nobody at him. When only the hat looks out, his own gun is under
// water.
TEST_F(Fights, WhoStandsInAFordWithADryTopCanBeAimedAt) {
    const Weapon& cannon = match.types.find("tartnk")->weapons[0];
    for (const char* const map : {"sevenweirs", "alderbrook", "fernmeres"}) {
        begin(map, PathfindingMode::Retail);
        for (const auto& [name, type] : match.types.types()) {
            // Flyers and types with a waterline are left out, since the test is about those that
            // stand on the bottom.
            if (type.canFly || type.waterline > 0) continue;
            // One unit of each type is spawned and then moved from place to place by setting its
            // coordinates.
            Unit& wader = unit(units::spawn(world, &type, 640, 640, {}, 0, true));
            // The part that must stay dry is at most 8 high, and for low models half their height:
            // a top of 30 gives 8, a top of 10 gives 5.
            const int hat = std::min(8, type.modelTopUnits() / 2);
            int wet = 0, hidden = 0;
            // Takes every third cell in both directions, which is about one in nine, and stays
            // clear of the map's edges.
            for (std::int32_t z = 2; z < world.terrain.mapHeight - 8; z += 3)
                for (std::int32_t x = 2; x < world.terrain.mapWidth - 8; x += 3) {
                    wader.x = Fixed::fromInt(x * 16 + 8 * type.footprintX);
                    wader.z = Fixed::fromInt(z * 16 + 8 * type.footprintZ);
                    // Buildings and mobile units have different rules for where they may stand.
                    // Places the type could not take are passed over, or they would be counted as
                    // hidden though nobody can ever be there.
                    if (isStructure(type)
                            ? !yardTerrainFits(world.terrain, &type, wader.x.toFloat(), wader.z.toFloat())
                            : !mobilePlacement(world, type, wader.id, {x, z}, true))
                        continue;
                    // The coordinates were changed by hand, so the height has to be brought up to
                    // date before it is read below.
                    settleOnSurface(world, wader);
                    // Leaves out places where no more than the hat is above water. With the sea at
                    // 75, a top of 30 and a hat of 8, ground at 60 gives 82 and is tested, while
                    // ground at 50 gives 72 and is not.
                    if (wader.groundHeight.floorInt() + type.modelTopUnits() - hat <= world.terrain.seaLevel)
                        continue;
                    // This count does not decide anything. It goes into the failure message, to
                    // show how large the share of hidden places is.
                    wet += wader.groundHeight.floorInt() < world.terrain.seaLevel;
                    hidden += combat::aimPointSubmerged(world, cannon, wader);
                }
            EXPECT_EQ(hidden, 0) << "of " << wet << " wet places for " << name << " on " << map;
        }
    }
}

// Where it was when the order was given, or no place at all, must lead nobody away.
TEST_F(Fights, WhatComesAfterAFightLeadsToWhereItsUnitIsNow) {
    struct Case {
        const char* what;
        Cmd type;
        bool isFriend;
    };
    for (const PathfindingMode mode : bothModes)
        for (const Case& c : {Case{"another target", Cmd::Attack, false}, {"a ward", Cmd::Guard, true}}) {
            SCOPED_TRACE(testing::Message() << c.what << ", mode " << static_cast<int>(mode));
            begin("plainfield", mode);
            const std::int32_t tank = add("tartnk", 500, 200), first = add("scrsct", 640, 200, 1),
                               next = add(c.isFriend ? "tarsct" : "scrsct", 200, 800, c.isFriend ? 0 : 1);
            for (const std::int32_t id : {first, next}) tell(id, Cmd::Stance, stance::holdsFire);
            tell(tank, Cmd::Attack, first);
            tellNext(tank, c.type, next);
            // The next unit leaves for the east while the tank is still busy, so its place at the
            // time of the order, x = 200, becomes out of date.
            send(next, Cmd::Move, 900, 800);
            // So much health keeps the first fight going for the whole run, and the 1 set
            // afterwards ends it with the next hit.
            unit(first).health = Fixed::fromInt(10000);
            run(600);
            unit(first).health = Fixed::fromInt(1);
            // Follows the smallest x the tank reaches, checked anew at each call of the condition.
            // It starts at 500, and both the old place at 200 and the map's origin lie to the
            // west, so going below 440 would betray a wrong goal.
            std::int32_t west = 500;
            EXPECT_TRUE(runUntil(1200, [&] {
                west = std::min(west, unit(tank).x.floorInt());
                return c.isFriend ? awaySq(tank, 900, 800) < 200 * 200 : isGone(next);
            }));
            EXPECT_GT(west, 440);
        }
}

// Whoever is sent after a plane on patrol drives to and fro below it, and shall do so not for ever.
TEST_F(Fights, AChaseEndsThatBringsNobodyNearer) {
    struct Case {
        const char* who;
        Cmd type;
        bool isFriend;
    };
    for (const PathfindingMode mode : bothModes)
        for (const Case& c : {Case{"tartnk", Cmd::Attack, false},
                              {"tareng", Cmd::Repair, true},
                              {"tartrn", Cmd::Repair, true}}) {
            SCOPED_TRACE(testing::Message() << c.who << ", mode " << static_cast<int>(mode));
            begin("broadlevels", mode);
            change("tartrn").builder = true;  // one that flies itself
            const std::int32_t chaser = add(c.who, 1400, 1504),
                               plane = add(c.isFriend ? "tarbmr" : "scrbmr", 1900, 1504, c.isFriend ? 0 : 1);
            // Gives the two repairers something to mend, so that their order makes sense.
            unit(plane).health = Fixed::fromInt(100);
            send(plane, Cmd::Patrol, 3500, 2600);
            run(60);
            tell(chaser, c.type, plane);
            // The Move behind the chase is what tells its end: once it is the current order, the
            // chase has been given up.
            sendNext(chaser, Cmd::Move, 1400, 1904);
            run(900);
            EXPECT_EQ(unit(chaser).orders.back().x.floorInt(), 1400);
            // Giving up too soon would be wrong as well. After 900 the chase must still be on, and
            // it then has another 5400 to end.
            EXPECT_NE(kindOf(*currentOrder(unit(chaser))), OrderKind::Move) << "it has hardly tried";
            EXPECT_TRUE(
                runUntil(5400, [&] { return kindOf(*currentOrder(unit(chaser))) == OrderKind::Move; }));
        }
}

// For a minute the way round the wall leads away from the target, which never stands still.
TEST_F(Fights, ALongWayRoundIsNoChaseInVain) {
    for (const PathfindingMode mode : bothModes) {
        SCOPED_TRACE(testing::Message() << "mode " << static_cast<int>(mode));
        begin("plainfield", mode);
        // The tank is slowed down so that the way round takes long enough to look like a chase
        // without progress.
        change("tartnk").maxVelocity = Fixed::fromFloat(0.6f);
        // The two rows meet near (520, 104). The long one runs from z = 104 to 1016 between the
        // tank at x = 440 and its prey at 920, and the short one closes the north side from x =
        // 104 to 504.
        for (float z = 104; z < 1024; z += 16) addWall(520, z);
        for (float x = 104; x < 520; x += 16) addWall(x, 104);
        run(90);
        const std::int32_t tank = add("tartnk", 440, 600), prey = add("scrsct", 920, 600, 1);
        tell(prey, Cmd::Stance, stance::holdsFire);
        send(prey, Cmd::Patrol, 920, 700);
        tell(tank, Cmd::Attack, prey);
        // Also stops when the tank gives up, so that a failure shows at once and not after the
        // whole 9000. The next check tells the two endings apart.
        EXPECT_TRUE(runUntil(9000, [&] { return isGone(prey) || unit(tank).orders.empty(); }));
        EXPECT_TRUE(isGone(prey)) << unit(tank).x.floorInt() << ", " << unit(tank).z.floorInt();
    }
}

// A ship out of its reach has hit the tank on the way.
TEST_F(Fights, AnAttackMoveGoesOnWhenNobodyCanGetAtTheAttacker) {
    for (const PathfindingMode mode : bothModes)
        for (const char* const attacker : {"scrshp", "scrbmr"}) {
            SCOPED_TRACE(testing::Message() << attacker << ", mode " << static_cast<int>(mode));
            begin("sevenweirs", mode);
            const std::int32_t tank = add("tartnk", 640, 640), foe = addOffshore(attacker, 1400, 640, 280, 1);
            tell(foe, Cmd::Stance, stance::holdsFire);
            if (unit(foe).type->canFly) send(foe, Cmd::Patrol, 1400, 900);
            // The tank is hit once before it sets out and once more on its way, so the attacker is
            // known to it at both moments.
            hit(tank, foe);
            send(tank, Cmd::AttackMove, 1000, 1000);
            run(60);
            hit(tank, foe);
            EXPECT_TRUE(runUntil(1200, [&] { return isAt(tank, 1000, 1000); }))
                << unit(tank).x.floorInt() << ", " << unit(tank).z.floorInt();
        }
}

// Not before the unit is as near as it can get: the player sees that he is obeyed.
TEST_F(Fights, AnAttackEndsWhenItsTargetCannotBeReached) {
    // With fromShip the sides change places: the attacker is the one at sea and the target stands
    // on land. The attacker belongs to player 0 in either case.
    struct Case {
        const char* who;
        const char* whom;
        bool fromShip;
    };
    for (const PathfindingMode mode : bothModes)
        for (const Case& c :
             {Case{"tartnk", "scrbar", false}, {"tarwlk", "scrbar", false}, {"tarshp", "scrsto", true}}) {
            SCOPED_TRACE(testing::Message()
                         << c.who << " against " << c.whom << ", mode " << static_cast<int>(mode));
            begin("sevenweirs", mode);
            const std::int32_t onLand = add(c.fromShip ? c.whom : c.who, 640, 640, c.fromShip ? 1 : 0);
            const std::int32_t afloat = addOffshore(c.fromShip ? c.who : c.whom, 1600, 1200,
                                                    c.fromShip ? 100 : 330, c.fromShip ? 0 : 1);
            const std::int32_t unitId = c.fromShip ? afloat : onLand, target = c.fromShip ? onLand : afloat;
            // The place to return to is taken before the unit moves, 48 beside where it started.
            const float x = unit(unitId).x.toFloat() + 48, z = unit(unitId).z.toFloat();
            tell(unitId, Cmd::Attack, target);
            then(unitId, Cmd::Move, x, z);
            const std::int64_t before = awayFrom(unitId, target);
            // One order left means that the attack is over and the Move behind it remains.
            ASSERT_TRUE(runUntil(6000, [&] { return unit(unitId).orders.size() == 1; }));
            // These are squares, so a quarter means less than half the distance: from 1000 apart,
            // 1000000 squared, the unit has to come nearer than 500.
            EXPECT_LT(awayFrom(unitId, target), before / 4);
            EXPECT_TRUE(runUntil(6000, [&] { return isAt(unitId, x, z); }))
                << unit(unitId).x.floorInt() << ", " << unit(unitId).z.floorInt();
        }
}

// It has begun the fight by itself, and the player only calls it aside.
TEST_F(Fights, AnOrderInFrontOfAFightKeepsTheOneBehindIt) {
    for (const PathfindingMode mode : bothModes)
        for (const auto& [name, prey] : {std::pair("tartnk", "scrsct"), {"tarftr", "scrbmr"}})
            for (const Cmd type : {Cmd::Guard, Cmd::AttackMove}) {
                SCOPED_TRACE(testing::Message() << name << ", order " << static_cast<int>(type) << ", mode "
                                                << static_cast<int>(mode));
                begin("plainfield", mode);
                const std::int32_t ward = add("tarsto", 504, 304), fighter = add(name, 400, 304),
                                   foe = add(prey, 760, 304, 1);
                tell(foe, Cmd::Stance, stance::holdsFire);
                if (unit(foe).type->canFly) send(foe, Cmd::Patrol, 760, 500);
                if (type == Cmd::Guard) tell(fighter, type, ward);
                else send(fighter, type, 900, 304);
                run(30);
                // A guard needs a reason to fight, so its ward is hit. On an attack move the
                // fighter finds the foe by itself.
                if (type == Cmd::Guard) hit(ward, foe);
                // The attack at the front was never ordered by the test. The unit put it before
                // its Guard or AttackMove.
                ASSERT_TRUE(runUntil(900, [&] { return isAttack(unit(fighter).orders.front()); }));
                give(fighter, {.type = Cmd::Move, .x = 300, .z = 700, .flags = net::queueFront, .order = {}});
                // The Move and the player's earlier order make two. A third would mean that the
                // attack the unit began by itself had been kept.
                ASSERT_EQ(unit(fighter).orders.size(), 2U);
                EXPECT_EQ(kindOf(unit(fighter).orders.back()),
                          type == Cmd::Guard ? OrderKind::Guard : OrderKind::AttackMove);
            }
}

// The case's at serves as both x and z. A foe at 420 is about 424 from the ward and can be fought
// within the 650 allowed, while one at 900 is about 1103 away and has to be left alone.
TEST_F(Fights, GuardsDefendTheirWardWithoutLeavingIt) {
    struct Case {
        const char *guard, *attacker;
        float at;
        int stance;
        bool attacks;
    };
    for (const PathfindingMode mode : bothModes)
        for (const Case& c : {Case{"tartnk", "scrart", 900, stance::aggressive, false},
                              {"tartnk", "scrsct", 420, stance::aggressive, true},
                              {"tartnk", "scrsct", 420, stance::holdsFire, false},
                              {"taraac", "scrbmr", 420, stance::aggressive, true}}) {
            SCOPED_TRACE(testing::Message() << c.attacker << " at " << c.at << ", stance " << c.stance
                                            << ", mode " << static_cast<int>(mode));
            begin("plainfield", mode);
            const std::int32_t ward = add("tareng", 120, 120), guard = add(c.guard, 180, 120),
                               foe = add(c.attacker, c.at, c.at, 1);
            for (const std::int32_t id : {foe, guard}) tell(id, Cmd::Stance, stance::holdsFire);
            // Comes after the loop that makes both hold fire, so the guard ends up with the stance
            // of its case.
            tell(guard, Cmd::Stance, c.stance);
            tell(guard, Cmd::Guard, ward);
            run(300);
            if (unit(foe).type->canFly) send(foe, Cmd::Patrol, 900, 900);
            // Repeats the hit for up to 20 rounds, at most 500 points in all, and stops once the
            // foe is gone, because hit needs a living attacker.
            for (int second = 0; second < 20 && !isGone(foe); ++second) {
                hit(ward, foe);
                run(30);
                ASSERT_LT(awaySq(guard, 120, 120), 650 * 650);
            }
            EXPECT_EQ(isHurt(foe), c.attacks);
            EXPECT_TRUE(runUntil(900, [&] { return awaySq(guard, 120, 120) < 200 * 200; }));
        }
}

// Planes circle over the place of a fight, and bombers over a point, until there is something else to do.
TEST_F(Fights, PlanesGoOnToWhatIsQueued) {
    const std::int32_t fighter = add("tarftr", 200, 200), prey = add("scrtrn", 500, 500, 1),
                       bomber = add("tarbmr", 200, 300), store = add("scrsto", 704, 704, 1);
    unit(prey).health = Fixed::fromInt(50);
    send(prey, Cmd::Patrol, 900, 300);
    run(60);
    tell(fighter, Cmd::Attack, prey);
    ASSERT_TRUE(runUntil(1800, [&] { return isGone(prey); }));
    // Gives the fighter time to circle with nothing left to attack before the Move is appended.
    run(90);
    then(fighter, Cmd::Move, 150, 150);
    EXPECT_TRUE(runUntil(900, [&] { return isAt(fighter, 150, 150); }));

    send(bomber, Cmd::Suppress, 704, 704);
    then(bomber, Cmd::Move, 150, 900);
    EXPECT_TRUE(runUntil(1800, [&] { return isAt(bomber, 150, 900); }));
    // The store stands on the very point, so damage to it shows that the bomber did its work
    // before it flew on.
    EXPECT_TRUE(isHurt(store));
}

TEST_F(Fights, ABomberOnPatrolBombsWhatItMeets) {
    const std::int32_t bomber = add("tarbmr", 200, 200), store = add("scrsto", 704, 504, 1);
    // The straight line to (900, 500) passes x = 704 at about z = 416, so the store lies some 88
    // beside it. It is met on the way and was never named as a target.
    send(bomber, Cmd::Patrol, 900, 500);
    EXPECT_TRUE(runUntil(3000, [&] { return isHurt(store); }));
}

TEST_F(Fights, ACloakSavesWhoIsAlreadyATarget) {
    struct Case {
        const char* hunter;
        bool isTold;
    };
    for (const Case& c : {Case{"tarart", true}, {"tarhvy", false}}) {
        SCOPED_TRACE(testing::Message() << c.hunter << c.isTold);
        begin("plainfield", PathfindingMode::Retail);
        const std::int32_t hunter = add(c.hunter, 208, 208), prey = add("scrcmd", 608, 208, 1);
        if (c.isTold) tell(hunter, Cmd::Attack, prey);
        // The cloak may come only after the first damage, when the hunter is certain to have its
        // target.
        ASSERT_TRUE(runUntil(3000, [&] { return isHurt(prey); }));
        tell(prey, Cmd::Cloak, 1);
        ASSERT_TRUE(runUntil(900, [&] { return unit(prey).cloaked; }));
        run(240);  // what has been fired still comes down
        const Fixed health = unit(prey).health;
        run(600);
        // Health may rise in the meantime, so only a loss counts as a hit.
        EXPECT_GE(unit(prey).health, health);
        EXPECT_TRUE(unit(prey).cloaked);
    }
}

TEST_F(Fights, NobodyHuntsWhatATransportHasPickedUp) {
    for (const char* const hunter : {"tarbmr", "tartnk"}) {
        SCOPED_TRACE(hunter);
        begin("plainfield", PathfindingMode::Retail);
        const std::int32_t prey = add("scrtnk", 700, 700, 1), transport = add("scrtrn", 720, 720, 1),
                           plane = add(hunter, 100, 100);
        tell(prey, Cmd::Stance, stance::holdsFire);
        tell(prey, Cmd::Load, transport);
        // The attack is ordered only once the prey is aboard, so the hunter gets a target that is
        // already being carried.
        ASSERT_TRUE(runUntil(900, [&] { return unit(prey).carrierId != 0; }));
        tell(plane, Cmd::Attack, prey);
        then(plane, Cmd::Move, 150, 900);
        EXPECT_TRUE(runUntil(1500, [&] { return isAt(plane, 150, 900); }));
    }
}

TEST_F(Fights, ArtilleryBacksOffFromAPointThatIsTooNear) {
    for (const PathfindingMode mode : bothModes)
        for (const float away : {60.0f, 150.0f, 240.0f}) {
            SCOPED_TRACE(testing::Message() << away << ", mode " << static_cast<int>(mode));
            begin("plainfield", mode);
            const std::int32_t gun = add("tarart", 600, 504), store = add("scrsto", 600 + away, 504, 1);
            // Keeps the gun from choosing the store by itself, so that the damage comes from the
            // order to fire at the point.
            give(gun, {.type = Cmd::StandingOrder, .param = fire_order::holds, .flags = 1, .order = {}});
            send(gun, Cmd::Suppress, 600 + away, 504);
            EXPECT_TRUE(runUntil(1500, [&] { return isHurt(store); }));
        }
}

// The point lies on another shore. A tower cannot go nearer at all.
TEST_F(Fights, FireAtAPointOutOfReachIsGivenUp) {
    for (const PathfindingMode mode : bothModes)
        for (const char* const gun : {"tartnk", "tarart", "tarlit"}) {
            SCOPED_TRACE(testing::Message() << gun << ", mode " << static_cast<int>(mode));
            begin("sevenweirs", mode);
            const std::int32_t id = add(gun, 620, 1900);
            send(id, Cmd::Suppress, 1600, 1700);
            // Shows that the order was taken at first; if it were refused, the wait below would be
            // over at once.
            EXPECT_FALSE(unit(id).orders.empty());
            EXPECT_TRUE(runUntil(1800, [&] { return unit(id).orders.empty(); }));
        }
}

// The plane stands behind rocks. Whoever gave it up took it on again at once, and never got away from there.
TEST_F(Fights, AnAttackMoveGoesOnFromATargetBehindRocks) {
    for (const PathfindingMode mode : bothModes) {
        SCOPED_TRACE(testing::Message() << "mode " << static_cast<int>(mode));
        match.pathfinding = mode;
        // Starts the match directly and not through begin, which would swap the map's features,
        // and the rocks are what this test is about.
        match.begin("kilnfloor", 2);
        world.roster.players[1].team = 1;
        const std::int32_t scout = add("tarsct", 2592, 461), plane = add("scrbmr", 2760, 696, 1);
        tell(plane, Cmd::Stance, stance::holdsFire);
        send(scout, Cmd::AttackMove, 3056, 672);
        EXPECT_TRUE(runUntil(4000, [&] { return unit(scout).orders.empty(); }))
            << unit(scout).x.floorInt() << ", " << unit(scout).z.floorInt();
    }
}

// A ship fires at the tank from below a cliff, where no shot of its own gets down to.
TEST_F(Fights, AnAttackMoveGoesOnFromAShipThatItCannotHit) {
    struct Case {
        float x, z, shipX, shipZ, toX, toZ;
    };
    for (const PathfindingMode mode : bothModes)
        for (const Case& c : {Case{368, 2832, 120, 3176, 288, 3568}, {1648, 3232, 1496, 2824, 1088, 2880}}) {
            SCOPED_TRACE(testing::Message() << c.shipX << ", mode " << static_cast<int>(mode));
            begin("sevenweirs", mode);
            const std::int32_t tank = add("tartnk", c.x, c.z);
            add("scrshp", c.shipX, c.shipZ, 1);
            // The ship is free to fire here, and the tank has to outlive that for the whole drive.
            unit(tank).health = Fixed::fromInt(30000);
            send(tank, Cmd::AttackMove, c.toX, c.toZ);
            EXPECT_TRUE(runUntil(3600, [&] { return unit(tank).orders.empty(); }))
                << unit(tank).x.floorInt() << ", " << unit(tank).z.floorInt();
        }
}

// A tower cannot look for another place, and would never shoot at anybody else.
TEST_F(Fights, ATowerGivesUpWhoStaysWhereItCannotHitHim) {
    struct Case {
        const char* map;
        const char* tower;
        float x, z;
        const char* target;
        float targetX, targetZ;
    };
    for (const Case& c : {Case{"plainfield", "tarlit", 400, 500, "scrwnd", 560, 500},
                          Case{"plainfield", "tarlit", 400, 500, "scrtnk", 560, 500},
                          Case{"broadlevels", "tarhvy", 2792, 3446, "scrtnk", 2458, 3786}}) {
        SCOPED_TRACE(testing::Message() << c.tower << " against " << c.target);
        begin(c.map, PathfindingMode::Retail);
        const std::int32_t tower = add(c.tower, c.x, c.z), target = add(c.target, c.targetX, c.targetZ, 1);
        add("tarsol", (c.x + c.targetX) / 2, (c.z + c.targetZ) / 2);  // a low gun cannot shoot over it
        tell(target, Cmd::Stance, stance::holdsFire);
        tell(tower, Cmd::Attack, target);
        EXPECT_TRUE(runUntil(2000, [&] { return unit(tower).orders.empty(); }));
        // Placed only after the attack has ended, so damage to it proves that the tower chooses
        // targets again.
        const std::int32_t other = add("scrmex", c.x - 100, c.z, 1);
        EXPECT_TRUE(runUntil(600, [&] { return isHurt(other); }));
    }
}

// One with a gun beside its ray stops for the first of them and goes on when that is gone.
TEST_F(Fights, AJammerPassesWhatItCanOnlyParalyse) {
    // A copy, because the type's own list is changed in the rounds below.
    const std::vector<Weapon> ray = change("tarjam").weapons;
    for (const PathfindingMode mode : bothModes)
        for (const bool hasGun : {false, true}) {
            SCOPED_TRACE(testing::Message() << "mode " << static_cast<int>(mode) << ", gun " << hasGun);
            begin("plainfield", mode);
            // Goes back to the ray alone, so that a gun added in one round is not carried into the
            // next.
            change("tarjam").weapons = ray;
            if (hasGun) {
                change("tarjam").script = nullptr;  // it knows of no second weapon
                change("tarjam").weapons.push_back(match.types.find("tartnk")->weapons[0]);
            }
            const std::int32_t jammer = add("tarjam", 200, 500), store = add("scrsto", 400, 600, 1);
            add("scrsto", 600, 600, 1);
            send(jammer, Cmd::AttackMove, 900, 500);
            EXPECT_TRUE(runUntil(6000, [&] { return isAt(jammer, 900, 500); }));
            // With a gun the store has to be destroyed, without one it has to be left standing. In
            // both cases the jammer must arrive.
            EXPECT_EQ(isGone(store), hasGun);
        }
}

// A straight shot flies farther in a tick than a small unit is long.
TEST_F(Fights, ABeamHitsASmallUnitAtEveryDistance) {
    // Tries 33 distances from 60 to 284, in steps small enough that the target falls at different
    // points of a shot's path. Each starts a new match, so nothing of the last one lies in the
    // way.
    for (float away = 60; away < 290; away += 7) {
        begin("plainfield", PathfindingMode::Retail);
        add("tarlit", 208, 208);
        const std::int32_t mouse = add("scrkam", 200, 208 + away, 1);
        EXPECT_TRUE(runUntil(300, [&] { return isGone(mouse); })) << away;
    }
}

// Its unit aims it with the whole body, and the body never leans towards the target.
TEST_F(Fights, AFixedGunFiresWithoutAToleranceInItsFile) {
    // The type is altered before the scout is added. The store stands 200 and 104 away from it, so
    // the body has to turn to a bearing that is not along an axis.
    Weapon& gun = change("tarsct").weapons[0];
    gun.launchKind = launch_kind::straight;
    gun.tolerance = 0;
    const std::int32_t scout = add("tarsct", 200, 200), store = add("scrsto", 400, 304, 1);
    tell(scout, Cmd::Attack, store);
    EXPECT_TRUE(runUntil(900, [&] { return isHurt(store); }));
}

TEST_F(Fights, AnAttackThatMakesNoSenseCostsNoOrders) {
    begin("sevenweirs", PathfindingMode::Retail);
    const std::int32_t tank = add("tartnk", 640, 640), store = add("scrsto", 704, 800, 1),
                       plane = add("scrftr", 800, 640, 1), boat = addOffshore("tarsub", 1400, 640, 40, 0);
    send(tank, Cmd::Move, 900, 900);
    // Neither no unit at all nor the tank itself can be attacked. The Move given before has to
    // remain, neither cleared nor joined by a second order.
    for (const std::int32_t target : {0, tank}) {
        tell(tank, Cmd::Attack, target);
        ASSERT_EQ(unit(tank).orders.size(), 1U);
        EXPECT_EQ(kindOf(unit(tank).orders.front()), OrderKind::Move);
    }

    const float x = unit(boat).x.toFloat() + 100, z = unit(boat).z.toFloat();
    // The boat can attack neither a store on land nor a plane. It gets a new Move in each round,
    // so the second one does not depend on how far the first was carried out.
    for (const std::int32_t target : {store, plane}) {
        send(boat, Cmd::Move, x, z);
        tell(boat, Cmd::Attack, target);
        ASSERT_EQ(unit(boat).orders.size(), 1U);
        EXPECT_EQ(kindOf(unit(boat).orders.front()), OrderKind::Move);
    }
}

}  // namespace
}  // namespace vh::sim
