#include "client/flow/replay_player.h"

#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

using Indexes = std::vector<std::size_t>;

TEST(ThinPlan, DropsFarKeyframesFirstAndFailsWithoutDroppingAny) {
    const struct {
        std::vector<std::uint32_t> ticks;
        std::uint64_t budget;
        std::uint32_t now;
        std::optional<Indexes> dropped;
    } cases[] = {
        {{0, 900, 1800, 2700, 3600, 4500, 5400, 6300, 7200, 8100}, 600, 9000, Indexes{1, 3, 5, 7, 2}},
        {{0, 900, 1800, 2700}, 1000, 3600, Indexes{}},
        {{0, 900, 1800, 9000}, 1000, 9000, Indexes{1}},
        {{0, 900}, 150, 1800, std::nullopt},
    };
    for (const auto& c : cases)
        EXPECT_EQ(
            thinPlan(c.ticks, std::vector<std::uint64_t>(c.ticks.size(), 100), c.budget, 100, c.now, c.now),
            c.dropped);
}

// A commander who is sent somewhere else every five seconds.
struct Played : test::CapturedMatch {
    static constexpr std::uint32_t length = 2800;

    Played() {
        test::CapturedMatch original;
        net::Recording recording;
        std::vector<std::uint32_t> offsets;
        for (std::uint32_t tick = 0; tick < length; ++tick) {
            net::Bundle bundle;
            if (tick % 150 == 0) {
                net::Command& move = bundle.commands.emplace_back();
                move.unit = 1, move.x = static_cast<float>(100 + tick % 400),
                move.z = static_cast<float>(100 + tick % 350);
            }
            net::Writer writer;
            net::putBundle(writer, tick, bundle.commands, bundle.events);
            offsets.push_back(static_cast<std::uint32_t>(recording.records.size()));
            recording.add(writer.payload);
            original.driver.skipTick(bundle);
            if (tick % 100 == 99) checks.push_back({tick, original.world().stateHash()});
        }
        bundles = {recording.records, offsets};
        viewer.replaying = viewer.revealAll = true;
    }

    ReplayPlayer& start() {
        return player.emplace(ReplayPlayer::Parts{driver, snapshots, viewer, messages}, bundles, checks);
    }

    // The simulation gets all done that has been asked for, and leaves the World to the test.
    void settle() { driver.stopSimThread(SimDriver::Stop::Drain); }
    Due frameOf(float dt) {
        settle();
        clock.advance(std::chrono::duration_cast<std::chrono::nanoseconds>(std::chrono::duration<float>(dt)));
        snapshots.presentByClock(clock.ns(), viewer.animSpeed());
        return player->step(dt, control);
    }
    // The frames until the jump is seen; the last one is returned.
    Due jump() {
        const std::uint32_t before = frame().tick;
        for (int frames = 0; frames < 100; ++frames) {
            const Due due = frameOf(0.02f);
            if (due.resetDisplay) return due;
            EXPECT_FALSE(due.cosmetic);
            EXPECT_EQ(frame().tick, before) << "the picture is held";
        }
        throw std::runtime_error("the jump never ended");
    }

    net::StoredBundles bundles;
    std::vector<net::ReplayCheck> checks;
    std::optional<ReplayPlayer> player;
};

TEST(ReplayPlayer, AJumpBackWhilePausedEndsInTheWorldOfStraightPlay) {
    Played played;
    ReplayPlayer& player = played.start();
    player.changeSpeed(20);
    while (player.tick() < Played::length) EXPECT_TRUE(played.frameOf(0.1f).silenced);
    player.togglePause();
    while (played.frame().tick < Played::length) played.frameOf(0.1f);
    EXPECT_FALSE(player.diverged());
    played.settle();
    EXPECT_EQ(player.keyframes().ticks(), (std::vector<std::uint32_t>{0, 900, 1800, 2700}));

    player.jumpTo(1000);
    played.jump();
    played.settle();
    EXPECT_EQ(played.frame().tick, 1000U);
    EXPECT_EQ(played.world().stateHash(), played.checks[9].stateHash);

    player.nudge(1100);
    player.nudge(-500);
    EXPECT_EQ(player.seekTarget(), 1800U) << "a keyframe is near, and takes no time to reach";
}

TEST(ReplayPlayer, ADigestThatDiffersIsToldOnceAndPlayGoesOn) {
    Played played;
    played.checks[1].stateHash ^= 1, played.checks[3].stateHash ^= 1;
    ReplayPlayer& player = played.start();
    while (player.tick() < 199) played.frameOf(tickSeconds);
    EXPECT_FALSE(player.diverged());
    while (player.tick() < 200) played.frameOf(tickSeconds);
    played.frameOf(tickSeconds);
    EXPECT_EQ(std::exchange(played.messages.notice, ""), "REPLAY DIVERGED FROM THE RECORDING");
    while (player.tick() < 500) played.frameOf(tickSeconds);
    EXPECT_EQ(played.messages.notice, "");
    EXPECT_NEAR(player.measuredSpeed(), 1, 0.1);
}

}  // namespace
}  // namespace vh::client
