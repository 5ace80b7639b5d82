/*
 * Plays one crowded battle between two sides and demands the same state hashes however it is run.
 * War sets up the armies and gives them ordinary commands, and digests advances a World and hashes
 * it at regular ticks. The first run, with no workers wanted, is the reference. It is replayed
 * from a copy and a keyframe taken half way, from the starting state with other numbers of
 * workers, and in the same World after a restart. The starting state must be copied before the
 * first tick.
 */
#include "sim/combat/corpses.h"
#include "sim/commands/commands.h"
#include "sim/tick/consistency.h"
#include "tests/support/demo_match.h"
#include "tests/support/expected_digests.h"
#include "tests/support/new_state.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using net::Cmd;
using Ids = std::vector<std::int32_t>;

// All that units can do to each other and to the land, at once: two armies meet in a burning wood, planes
// strike, transports bring scouts, and behind them bases are built, mended, taken apart and blown up.
struct War : test::DemoMatch {
    explicit War(PathfindingMode mode) : DemoMatch("alderbrook", 2, mode) { deploy(); }

    // The World that has just fought is used again, so anything left over from the last match
    // shows up as a different digest.
    void restart() {
        begin("alderbrook", 2);
        deploy();
    }

  private:
    struct Point {
        float x = 0, z = 0;
    };

    // The ids must belong to units that exist, because the owner of each is looked up to fill in
    // the player.
    void give(Cmd type, const Ids& ids, Point to, std::int32_t param = 0, const std::string& product = "",
              std::uint8_t flags = net::queueReplace) {
        for (const std::int32_t id : ids) {
            net::Command command;
            command.type = type;
            command.player = static_cast<std::uint8_t>(world.unit(id)->owner);
            command.unit = id;
            command.param = param;
            command.x = to.x;
            command.z = to.z;
            // The second corner lies 600 beyond the first on both axes: an area given at 200, 1080
            // reaches to 800, 1680.
            command.x2 = to.x + 600;
            command.z2 = to.z + 600;
            command.flags = flags;
            command.setTypeName(product);
            applyCommand(world, types, command);
        }
    }

    void deploy() {
        deploySide(0, "tar", 560, 200, 1280);
        deploySide(1, "scr", 1130, 1560, 710);
        // Chosen by id and not at random, so that a restart lights the same fires.
        for (Feature& feature : world.terrain.features)
            if (feature.id % 7 == 0) corpses::igniteFeature(world, feature);
    }

    void deploySide(int seat, const std::string& side, float front, float base, float enemy) {
        constexpr float top = 380;
        Player& player = world.roster.players[static_cast<std::size_t>(seat)];
        player.team = seat;
        // A million of each, with storage to hold it, so that want of resources does not stall the
        // builders and the factory.
        player.economy.storageOverride = player.economy.metal = player.economy.energy = 1e6f;
        const auto add = [&](const char* kind, int count, int columns, float x, float z, float gap) {
            return addRows(side + kind, count, columns, x, top + z, gap, seat);
        };

        give(Cmd::AttackMove, add("tnk", 100, 10, front, 0, 40), {enemy, top});
        give(Cmd::AttackMove, add("wlk", 80, 10, front, 410, 40), {enemy, top + 400});
        give(Cmd::AttackMove, add("art", 20, 7, front, 740, 56), {enemy, top + 600});
        give(Cmd::AttackMove, add("aac", 20, 10, front, 900, 40), {enemy, top + 700});
        give(Cmd::AttackMove, add("kam", 10, 10, front, 1000, 40), {enemy, top + 800});
        give(Cmd::Patrol, add("ftr", 20, 5, base, 0, 40), {enemy, top + 300});
        give(Cmd::AttackMove, add("bmr", 12, 4, base, 200, 56), {enemy, top + 200});

        const Ids transports = add("trn", 6, 3, base, 400, 60), scouts = add("sct", 6, 3, base, 540, 40);
        // The scout and the transport with the same index belong together. The scout is told to
        // board, and the unloading is appended so that it does not replace what the transport has
        // queued. The drop points lie 100 apart, from z 380 for the first pair to 880 for the
        // sixth.
        for (std::size_t i = 0; i < scouts.size(); ++i) {
            give(Cmd::Load, {scouts[i]}, {}, transports[i]);
            give(Cmd::Unload, {transports[i]}, {enemy, top + 100.0f * static_cast<float>(i)}, 0, "",
                 net::queueAppend);
        }

        give(Cmd::Train, add("fac", 1, 1, base + 50, 720, 100), {}, 10, side + "sct");
        // Builders 0 to 5 build, 6 to 9 reclaim an area, 10 takes a panel apart and 11 to 13
        // repair another. The iterator pairs below are half open, so builder 10 is not among the
        // reclaimers of the area.
        const Ids builders = add("eng", 14, 7, base, 860, 40), panels = add("sol", 4, 4, base, 1100, 90);
        for (std::size_t i = 0; i < 6; ++i)
            give(Cmd::Build, {builders[i]}, {base + 80 * static_cast<float>(i), top + 980}, 0, side + "wnd");
        give(Cmd::ReclaimArea, {builders.begin() + 6, builders.begin() + 10}, {base, top + 700});
        give(Cmd::ReclaimArea, add("rez", 3, 3, front, 1050, 40), {front, top + 600});
        give(Cmd::SelfDestruct, {panels[0]}, {});
        give(Cmd::ReclaimUnit, {builders[10]}, {}, panels[1]);
        // Damaged by hand, so that the repair has something to mend.
        world.unit(panels[2])->health = Fixed::fromInt(100);
        give(Cmd::Repair, {builders.begin() + 11, builders.end()}, {}, panels[2]);
    }
};

// In ticks. 300 ticks in a row hold ten multiples of 30, so each half gives ten digests. A new
// value moves the last digest and with it both pinned ones, and below 30 a half could end without
// any digest to compare.
constexpr int halfTime = 300;

std::vector<std::uint64_t> digests(World& world, int ticks) {
    std::vector<std::uint64_t> found;
    for (int i = 0; i < ticks; ++i) {
        world.tick();
        // The clock of the World decides and not the loop counter, so a run resumed half way is
        // hashed at the same ticks as one that was never interrupted.
        if (world.clock.tick % 30 != 0) continue;
        found.push_back(world.stateHash());
        EXPECT_EQ(firstInconsistency(world), "") << world.clock.tick;
    }
    return found;
}

// Keeps the comparison from passing on a battle in which little happens. It looks at one moment
// only, so what it asks for must still be going on at half time.
void expectEverythingToHappen(const World& world) {
    const auto anyUnit = [&](auto holds) { return std::ranges::any_of(world.roster.units, holds); };
    EXPECT_TRUE(anyUnit([](const Unit& unit) { return unit.carrierId != 0; }));
    EXPECT_TRUE(anyUnit([](const Unit& unit) { return unit.underConstruction; }));
    EXPECT_TRUE(anyUnit([](const Unit& unit) { return unit.factory.lastProducedId != 0; }));
    EXPECT_TRUE(anyUnit([](const Unit& unit) { return unit.work.reclaimTarget != 0; }));
    EXPECT_TRUE(std::ranges::any_of(world.terrain.features, &Feature::burning));
    EXPECT_GT(world.combat.corpses.size(), 10U);
    EXPECT_GT(world.combat.projectiles.size(), 10U);
}

void expectTheSameWarAlways(PathfindingMode mode, std::uint64_t lastDigest) {
    War war(mode);
    const World start(war.world);
    war.world.runtime.wantedWorkers = 0;
    std::vector<std::uint64_t> expected = digests(war.world, halfTime);
    expectEverythingToHappen(war.world);
    // Both are taken before the original fights on, so a copy that still shared changing state
    // with it would give other digests below.
    const World copy(war.world);
    const std::unique_ptr<const World> kept = war.world.keyframe();
    const std::vector<std::uint64_t> rest = digests(war.world, halfTime);
    // The replays only compare runs of the same build. This pinned value also notices when the
    // outcome changes between builds.
    EXPECT_EQ(rest.back(), lastDigest) << test::afterNewDataOrRule();

    World fromCopy(copy);
    EXPECT_EQ(digests(fromCopy, halfTime), rest) << "from a copy";
    war.world.restoreFrom(*kept);
    EXPECT_EQ(digests(war.world, halfTime), rest) << "from a keyframe";

    expected.insert(expected.end(), rest.begin(), rest.end());
    for (const int workers : {1, 3, 7}) {
        World world(start);
        world.runtime.wantedWorkers = workers;
        EXPECT_EQ(digests(world, 2 * halfTime), expected) << workers << " workers";
    }
    war.restart();
    EXPECT_EQ(digests(war.world, 2 * halfTime), expected) << "the next match in the same World";
}

TEST(War, IsTheSameForEveryNumberOfWorkersFromEveryCopyAndAfterAnother) {
    expectTheSameWarAlways(PathfindingMode::Retail, test::expected::war);
}

TEST(War, IsAlwaysTheSameWithTheGroupNavigatorToo) {
    expectTheSameWarAlways(PathfindingMode::Rirozo, test::expected::navigatedWar);
}

}  // namespace
}  // namespace vh::sim
