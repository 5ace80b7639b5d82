#include "sim/sight/views.h"
#include "sim/world/fields.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// Walks the fields of a record, through everything it owns, and changes the one whose turn it is.
class ChangeOne {
  public:
    explicit ChangeOne(int which) : left(which) {}
    bool done() const { return left < 0; }

    template <class... T>
    void operator()(T&... values) {
        (visit(values), ...);
    }

  private:
    template <class T>
    void visit(T& value) {
        if constexpr (requires { fields(*this, value); }) {
            fields(*this, value);
        } else if (left-- == 0) {
            change(value);
        }
    }
    template <class T>
    void visit(Owned<T>& record) {
        if (record) {
            visit(*record);
        } else if (left-- == 0) {
            record.emplace();
        }
    }
    template <class T, std::size_t N>
    void visit(std::array<T, N>& items) {
        visit(items[N - 1]);
    }
    void visit(std::vector<Order>& orders) {
        if (!orders.empty()) visit(orders.back());
    }

    template <class T>
    void change(std::vector<T>& items) {
        items.emplace_back();
    }
    template <class T>
    void change(const T*& pointer) {
        static const T other = [] {
            T made;
            made.index = 77;
            return made;
        }();
        pointer = &other;
    }
    void change(Fixed& value) { value = Fixed::fromRaw(value.raw() ^ 1); }
    void change(bool& value) { value = !value; }
    void change(std::floating_point auto& value) { value += 1; }
    template <class T>
    requires std::is_integral_v<T>
    void change(T& value) { value = static_cast<T>(static_cast<std::int64_t>(value) ^ 1); }

    int left;
};

struct Scene : test::FlatWorld {
    Scene() {
        Unit& unit = add(type("tank"), 100, 100);
        Order& order = unit.orders.emplace_back();
        order.rectGoal.emplace();
        order.ringGoal.emplace();
        order.goalArea.emplace();
        order.flightGoal.emplace();
        order.airRecord.emplace();
        order.reclaimArea.emplace();
        world.combat.projectiles.emplace_back();
        world.combat.weaponBursts.emplace_back();
        world.combat.deathBlasts.emplace_back();
        world.combat.corpses[1];
        world.combat.corpseSinks[1];
        world.terrain.features.emplace_back();
        world.sight.lingeringSight.emplace_back();
    }
};

// Changes field after field of a record of the World; each must change the digest.
template <class Record>
int countSilentFields(test::FlatWorld& scene, Record& record, int& fieldCount) {
    const std::uint64_t before = scene.world.stateHash();
    int silent = 0;
    for (int field = 0;; ++field) {
        Record saved = record;
        ChangeOne change(field);
        fields(change, record);
        const bool differs = scene.world.stateHash() != before;
        record = std::move(saved);
        if (!change.done()) {
            fieldCount = field;
            return silent;
        }
        if (!differs) {
            ADD_FAILURE() << "field " << field << " of " << typeid(Record).name()
                          << " does not reach the digest";
            ++silent;
        }
    }
}

TEST(StateDigest, SeesEveryFieldThatALaterTickCanDependOn) {
    Scene scene;
    int unit = 0, player = 0, shot = 0, burst = 0, blast = 0, rest = 0;
    EXPECT_EQ(countSilentFields(scene, scene.world.roster.units[0], unit), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.roster.players[1], player), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.combat.projectiles[0], shot), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.combat.weaponBursts[0], burst), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.combat.deathBlasts[0], blast), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.combat.corpses[1], rest), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.combat.corpseSinks[1], rest), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.terrain.features[0], rest), 0);
    EXPECT_EQ(countSilentFields(scene, scene.world.sight.lingeringSight[0], rest), 0);
    EXPECT_GT(unit, 350);  // the walk went through the order and what it owns
}

TEST(StateDigest, SeesRulesGeneratorsAndSight) {
    Scene scene;
    World& world = scene.world;
    sight::updateNavigationExploration(world);
    const std::uint64_t before = world.stateHash();
    const auto expectSeen = [&](const char* what, auto& value, auto other) {
        const auto saved = std::exchange(value, other);
        EXPECT_NE(world.stateHash(), before) << what;
        value = saved;
        EXPECT_EQ(world.stateHash(), before) << what;
    };
    expectSeen("tick", world.clock.tick, 7U);
    expectSeen("generator", world.clock.gameSeed, 1234);
    expectSeen("orders issued", world.clock.orderSerial, std::uint64_t{9});
    expectSeen("double damage", world.rules.doubleDamage, true);
    expectSeen("sight rule", world.rules.trueLineOfSight, true);
    expectSeen("restrictions", world.rules.buildRestrictions, std::vector<std::string>{"tank"});
    expectSeen("wind", world.weather.wind.speed, 55);
    expectSeen("meteors", world.weather.meteor.radius, 80);
    expectSeen("metal", world.economy.metalPlane, SharedArray<std::uint8_t>(4, 3));
    expectSeen("explored ground", world.sight.exploredPlane[900], std::uint16_t{8});
    expectSeen("ground in view", world.sight.viewCounts[900], 77);
    expectSeen("winner", world.roster.winningTeam, 1);

    // The second generator counts only once a scenario has drawn from it.
    world.crtRand();
    EXPECT_EQ(world.stateHash(), before);
    expectSeen("second generator", world.clock.crtUsed, true);
}

}  // namespace
}  // namespace vh::sim
