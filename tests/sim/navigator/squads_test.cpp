/*
 * Plays orders for units that act together or fly: formations that keep one pace, escorts over a
 * column, flyers that rise and land, and a body too large for the navigator. Most tests build a
 * NavScene, place units, send them and run the scene until it is idle or a tick is reached, then
 * compare positions and flight states. Two tests call a single function directly instead, one for
 * the slots before a front and one for the signs of standing still.
 */
#include "sim/missions/front_slots.h"
#include "sim/missions/headway.h"
#include "sim/orders/entry.h"
#include "sim/planes/nav_classes.h"
#include "sim/units/units.h"
#include "tests/sim/combat/arms.h"
#include "tests/support/navigator/scene.h"

#include <cmath>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::Army;
using test::NavScene;

// The distance is in world units, of which a cell has 16, and not in cells as with cellsBetween().
double apart(const Unit& a, const Unit& b) {
    return std::sqrt(static_cast<double>(distanceSq(a.x, a.z, b.x, b.z)));
}

// Tests change the type through repeated calls, so a name must stand for the same type throughout
// a scene. Each call sets the flight values again but leaves the weapons alone.
UnitType& plane(NavScene& scene) {
    UnitType& type = scene.mover("plane", 2, 6);
    type.canFly = true;
    type.cruiseAlt = 80;
    type.turnRate = 900;
    return type;
}

void makeFormation(NavScene& scene, const Army& army) {
    for (const std::int32_t id : army) units::setSquad(scene.world, id, -1);
}

TEST(Formation, KeepsThePaceOfItsSlowestUnitAndAPlainSquadDoesNot) {
    for (const bool formation : {true, false}) {
        NavScene scene;
        const Army army{scene.place(scene.mover("slow", 2, 1), {40, 120}),
                        scene.place(scene.mover("fast", 2, 3), {40, 124})};
        if (formation) makeFormation(scene, army);
        scene.send(army, {220, 122});
        scene.runUntil(600);
        // The fast unit could drive three times as far in 600 ticks. One comparison serves both
        // runs: the two stay within 150 units, which is less than ten cells, if and only if they
        // are a formation.
        EXPECT_EQ(apart(scene.unit(army[0]), scene.unit(army[1])) < 150, formation);
    }
}

TEST(Formation, AUnitThatWasCalledAwayAloneGoesBackToItsPlace) {
    for (const bool armed : {true, false}) {
        SCOPED_TRACE(armed ? "armed" : "unarmed");
        NavScene scene;
        if (armed) scene.tank().weapons = {test::beam(100)};
        const Army army = scene.addArmy(scene.tank(), 4, 2, {40, 120});
        makeFormation(scene, army);
        scene.send(army, {70, 122});
        // The place is read only after 30 further ticks of rest, so that it is the unit's final
        // one in the formation.
        scene.runUntil(scene.runUntilIdle(2000) + 30);
        const Cell place = scene.cellOf(army[0]);

        scene.send({army[0]}, {70, 160});
        scene.runUntilIdle(4000);
        // The unit must really have gone away first, or its return would prove nothing. No order
        // brings it back; it has 900 ticks to do so by itself.
        EXPECT_GT(nav::cellsBetween(scene.cellOf(army[0]), place), 30);
        scene.runUntil(scene.now() + 900);
        EXPECT_LE(nav::cellsBetween(scene.cellOf(army[0]), place), 2) << "within its own length";
        scene.expectRest();
        EXPECT_EQ(scene.faults(), std::vector<std::string>());
    }
}

TEST(Escorts, StayOverTheColumnAndEndUpBeforeIt) {
    NavScene scene;
    const Army tanks = scene.addArmy(scene.tank(), 9, 3, {30, 124}),
               planes = scene.addArmy(plane(scene), 4, 2, {20, 124});
    Army squad = tanks;
    squad.insert(squad.end(), planes.begin(), planes.end());
    makeFormation(scene, squad);
    scene.send(squad, {190, 128});

    double farthest = 0;
    scene.runUntil(200);
    // The condition gives back false each time, so the run goes on to tick 1100 and the condition
    // serves only to measure in each tick. The first 200 ticks, in which the planes take up their
    // places, are left out. Tank 4 is the middle one of the three by three.
    scene.runUntil(1100, [&] {
        for (const std::int32_t id : planes)
            farthest = std::max(farthest, apart(scene.unit(id), scene.unit(tanks[4])));
        return false;
    });
    EXPECT_LT(farthest, 330);
    EXPECT_LT(scene.runUntilIdle(5000), 3000);
    for (const std::int32_t id : planes) {
        // The column drives towards higher x, so a plane beyond column 190 has ended up before it.
        EXPECT_GT(scene.cellOf(id).x, 190);
        EXPECT_LT(nav::cellsBetween(scene.cellOf(id), {190, 128}), 20);
    }
}

TEST(FrontSlots, StandInRowsBeforeTheFrontAndTheirWaysDoNotCross) {
    using missions::WideVector;
    // Coordinates are fixed-point numbers with 16 fractional bits.
    const auto at = [](std::int64_t x, std::int64_t z) { return WideVector{x << 16, z << 16}; };
    const WideVector front[] = {at(100, 0), at(100, 56), at(100, 112)};
    const WideVector flyers[] = {at(0, 90), at(0, 10), at(50, 50), at(0, 40)};
    // The first row stands 32 before the front, at 100 + 32 = 132, and the next one 48 further on,
    // at 180. The results follow the order of the flyers. The one at x = 50 is ahead and takes the
    // far slot; the others keep their order along z, so 10, 40 and 90 go to 0, 56 and 112.
    EXPECT_EQ(missions::rirozoFrontSlots({front, at(1, 0), 48, 32}, flyers),
              (std::vector{at(132, 112), at(132, 0), at(180, 56), at(132, 56)}));
    // Without the last distance the first row stands on the front itself and the second 48 behind
    // it, at 52. The flyers at z = 10, 40 and 50 take 0, 56 and 112.
    EXPECT_EQ(missions::rirozoFrontSlots({front, at(1, 0), 48}, flyers),
              (std::vector{at(52, 56), at(100, 0), at(100, 112), at(100, 56)}));
}

TEST(Lift, AnAlliedFlyerInAGateTakesOffForAColumnAndLandsAgain) {
    NavScene scene;
    scene.wall(100, 103, {{127, 129}});
    // The flyer covers two of the three rows of the gate and leaves one free, so the column
    // depends on its taking off.
    const std::int32_t flyer = scene.place(plane(scene), {101, 127});
    const Army tanks = scene.addArmy(scene.tank(), 6, 3, {70, 126});
    scene.runUntil(90);
    scene.send(tanks, {140, 128});
    EXPECT_LT(scene.runUntilIdle(6000), 1600);
    EXPECT_EQ(scene.arrived(tanks), 6);
    scene.expectRest();
    // A single takeoff shows that it stayed up until the column was through, and did not land and
    // rise again between the tanks.
    EXPECT_EQ(scene.unit(flyer).flight.takeoffCount, 1U);
    EXPECT_EQ(scene.unit(flyer).flightState, flight_state::onGround);
    EXPECT_EQ(scene.faults(), std::vector<std::string>());
}

TEST(Lift, AFlyerThatHoldsItsPostRisesToFaceATargetAndLandsWhenThatIsGone) {
    NavScene scene;
    Weapon gun = test::beam(300);
    gun.launchKind = launch_kind::straight;
    gun.flags = test::flag(WeaponFlag::LineOfSight);
    gun.weaponVelocity = Fixed::fromInt(10);
    plane(scene).weapons = {gun};
    plane(scene).hoverAttack = true;
    // The target has to survive the shots until the test removes it, since the flyer would land as
    // soon as it was gone.
    scene.structure(2, 2).maxDamage = 30'000;
    const std::int32_t flyer = scene.place(plane(scene), {100, 100}),
                       target = scene.place(scene.structure(2, 2), {100, 90}, 1);
    scene.world.unit(flyer)->standing.moveOrder = move_order::holds;
    EXPECT_LT(scene.runUntil(400, [&] { return scene.unit(flyer).weapons.firedThisTick; }), 400);
    // The limit is a tick of the scene and not a duration, so this goes on from the first shot to
    // tick 400.
    scene.runUntil(400);
    EXPECT_EQ(scene.unit(flyer).flightState, flight_state::airborne);
    EXPECT_LE(nav::cellsBetween(scene.cellOf(flyer), {100, 100}), 1);
    scene.kill(target);
    scene.runUntil(900);
    EXPECT_EQ(scene.unit(flyer).flightState, flight_state::onGround);
}

TEST(Headway, TellsDrivingFromStandingAndFromMillingAbout) {
    struct Case {
        const char* name;
        int stepX, turn;  // In each tick. Both change their sign every time when it shakes.
        bool shakes, still, loops;
    };
    for (const Case& c : {Case{"drives", 1, 0, false, false, false}, Case{"stands", 0, 0, false, true, false},
                          Case{"turns round", 0, 420, false, false, false},
                          Case{"rocks", 1, 0, true, true, true}, Case{"wags", 0, 420, true, true, true}}) {
        NavScene scene;
        Unit& tank = *scene.world.unit(scene.place(scene.tank(), {100, 100}));
        for (int tick = 0; tick < 20; ++tick) {
            // The start of the tick comes before the movement and the judgement after it, so that
            // the movement of this very tick lies between them. Turning one way counts as
            // progress, whereas rocking and wagging undo each step with the next and count as both
            // still and looping.
            units::startOfTick(scene.world);
            const int sign = c.shakes && tick % 2 == 1 ? -1 : 1;
            tank.x += Fixed::fromInt(sign * c.stepX);
            tank.heading = static_cast<Bam>(tank.heading + sign * c.turn);
            missions::updateRirozoStill(scene.world, tank, tank.maxSpeed);
        }
        EXPECT_EQ(tank.motion.rirozoStill, c.still) << c.name;
        EXPECT_EQ(tank.motion.headwayLoop, c.loops) << c.name;
    }
}

TEST(PathService, StillBringsABodyRoundAWallThatIsTooLargeForTheNavigator) {
    NavScene scene;
    const UnitType& giant = scene.mover("giant", 10, 1.5f);
    // The classes are built from the types of the scene, so the giant must have been added before.
    buildNavClasses(scene.world.terrain, scene.types);
    scene.world.terrain.navClassesReady = true;
    scene.close({100, 110, 103, 150});
    const std::int32_t id = scene.place(giant, {70, 124});
    scene.runUntil(90);
    orders::order(scene.world, id, 140 * 16, 129 * 16, false);
    EXPECT_LT(scene.runUntilIdle(5000), 2000);
    // The order names the centre of the body and cellOf() its corner. For a body of 10 cells that
    // is 140 - 5 = 135 and 129 - 5 = 124.
    EXPECT_LE(nav::cellsBetween(scene.cellOf(id), {135, 124}), 2);
    EXPECT_EQ(scene.faults(), std::vector<std::string>());
}

}  // namespace
}  // namespace vh::sim
