/*
 * Lets two crowds of one owner meet at different angles, or a crowd meet an enemy in a gate, and
 * checks who takes notice of whom and whether all still arrive. Encounter sends both crowds off in
 * its constructor and adds a hook that gathers what the navigator noted in each tick. The tests
 * read these sums at the end, because the notes themselves may be gone by then.
 */
#include "sim/navigator/arrival/places.h"
#include "tests/support/navigator/scene.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

namespace vh::sim::nav {
namespace {

using test::Army;
using testing::IsEmpty;

// Two crowds of 36 tanks of one owner. The first drives east through the middle of the map.
struct Encounter : test::NavScene {
    // The scene and both armies must exist before the orders go out. The hook is added last and
    // looks only at ticks that run after construction.
    Encounter(Cell corner, Cell goal, const Tuning& tuning = {})
        : NavScene(tuning), first(addArmy(tank(), 36, 6, {60, 120})), second(addArmy(tank(), 36, 6, corner)) {
        send(first, {220, 128});
        send(second, goal);
        afterTick.push_back([this] {
            const Navigator& nav = *world.navigator;
            // Ids of the second crowd are the higher ones, so the first member of a group tells
            // which crowd it belongs to. The set keeps each kind of notice once, however many
            // ticks it lasts.
            for (const Group& group : nav.core.groups)
                for (const AwareEntry& entry : group.aware)
                    minded.emplace(group.members.front() >= second.front(), entry.kind);
            for (const CommandKey& key : nav.arrival.meetings)
                hasMet = hasMet || nav.core.points.find(key)->meetOpen;
            // Counts one for each held member in each tick, so 10 members held for 5 ticks make
            // 50. The fixed window keeps runs of different length comparable.
            if (now() > 300 && now() < 1400)
                for (const Member& member : nav.core.members) heldTicks += member.state == MemberState::Held;
        });
    }

    // A meeting that outlives both crowds would be left behind in the navigator, so none may
    // remain at the end.
    void play() {
        runUntilIdle(5000);
        expectArrived(first);
        expectArrived(second);
        atMost("meetings left", std::ssize(world.navigator->arrival.meetings), 0);
    }

    // Members are initialised in this order, which gives the first crowd the lower ids that the
    // hook relies on.
    const Army first, second;
    std::set<std::pair<bool, AwareEntry::Kind>> minded;  // Whether the second crowd saw it, and what it saw.
    bool hasMet = false;
    int heldTicks = 0;
};

// The set must hold exactly one pair. A notice by the first crowd, or of any other kind, would
// fail here even if it lasted for one tick.
TEST(LookAhead, LetsOnlyTheLaterOfTwoCrossingCrowdsMakeWay) {
    Encounter crossing({120, 60}, {128, 220});
    crossing.play();
    EXPECT_THAT(crossing.minded, testing::ElementsAre(std::pair(true, AwareEntry::Kind::Crossing)));
    EXPECT_FALSE(crossing.hasMet);
    EXPECT_THAT(crossing.faults(), IsEmpty());
}

TEST(LookAhead, IgnoresACrowdThatGoesAlongside) {
    Encounter alongside({60, 140}, {220, 135});
    alongside.runUntil(900);
    EXPECT_THAT(alongside.minded, IsEmpty());
}

// The blind run has the same crowds and ways but awareOff set. It only provides the number of held
// ticks to beat, so it stops when the counting window ends and need not arrive.
TEST(LookAhead, MakesCrowdsThatComeHeadOnMoveOverForEachOther) {
    Encounter aware({180, 120}, {36, 128}), blind({180, 120}, {36, 128}, {.awareOff = true});
    aware.play();
    blind.runUntil(1400);
    EXPECT_THAT(aware.minded, testing::ElementsAre(std::pair(false, AwareEntry::Kind::HeadOn),
                                                   std::pair(true, AwareEntry::Kind::HeadOn)));
    EXPECT_TRUE(aware.hasMet);
    EXPECT_LT(aware.heldTicks, blind.heldTicks);
    EXPECT_THAT(aware.faults(), IsEmpty());
}

TEST(LookAhead, GoesOnInACopyThatIsMadeInTheMiddleOfASweep) {
    Encounter slow({180, 120}, {36, 128}, {.budgetDiv = 4096});
    // A cursor above 0 between two ticks means that the sweep is under way. The copy has to be
    // made right then, so the test stops if that moment does not come.
    ASSERT_LT(slow.runUntil(1500, [&] { return slow.world.navigator->arrival.aware.cursor > 0; }), 1500);
    slow.addTwin(0);
    slow.runUntil(slow.now() + 900);
    EXPECT_THAT(slow.minded, testing::Not(IsEmpty()));
    EXPECT_THAT(slow.faults(), IsEmpty());
}

// The enemy blocks a gate of 2 rows, and the open one lies some 30 rows away. Coming to rest
// before tick 3000 shows that the crowd did not keep pushing at the blocked gate.
TEST(LookAhead, GoesRoundAnEnemyWhoStandsInAGateForAsLongAsHeDoes) {
    test::NavScene scene;
    scene.wall(110, 113, {{128, 129}, {158, 161}});
    scene.tank().maxDamage = 30'000;
    const std::int32_t enemy = scene.place(scene.tank(), {111, 128}, 1);
    const Army army = scene.addArmy(scene.tank(), 8, 4, {85, 126});
    scene.send(army, {140, 128});
    EXPECT_LT(scene.runUntilIdle(3000), 3000) << scene.reasonsNow();
    scene.expectArrived(army);

    scene.kill(enemy);
    scene.send(army, {90, 128});
    EXPECT_LT(scene.runUntilIdle(scene.now() + 1500), 5000);
    scene.expectArrived(army);
    EXPECT_THAT(scene.faults(), IsEmpty());
}

}  // namespace
}  // namespace vh::sim::nav
