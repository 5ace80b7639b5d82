#include "client/frame/snapshots.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

constexpr std::uint64_t second = 1'000'000'000;

struct Ring : Snapshots {
    void capture(std::uint32_t tick, std::uint64_t nowNs) {
        Frame& written = beginCapture().frame;
        written.tick = tick;
        written.capturedNs = nowNs;
        publish();
    }
    double shownTick() const { return frame().tick - 1.0 + alpha(); }
};

// Draws at 144 Hz for ten seconds. Every tenth tick comes `late`.
void play(Ring& ring, std::uint64_t late) {
    std::uint32_t tick = 1;
    double before = 0;
    const auto arrival = [&] { return second + tick * second / 30 + (tick % 10 == 0 ? late : 0); };
    for (std::uint64_t now = second; now < 11 * second; now += second / 144) {
        for (; arrival() <= now; ++tick) ring.capture(tick, arrival());
        ring.presentByClock(now, 1);
        if (now > 6 * second) {
            // Neither a stop nor a leap: one frame's worth, a quarter more or less.
            ASSERT_NEAR(ring.shownTick() - before, 30.0 / 144, 0.06) << "at tick " << tick;
        }
        before = ring.shownTick();
    }
}

TEST(Snapshots, EvenTicksAreShownEvenlyAndJustOverATickLate) {
    Ring ring;
    play(ring, 0);
    EXPECT_NEAR(ring.clock().delay(), 1.25, 0.1);
}

TEST(Snapshots, UnevenTicksAreShownEvenlyAndLater) {
    Ring ring;
    play(ring, second / 40);
    EXPECT_GT(ring.clock().delay(), 1.8);
}

TEST(Snapshots, ThePresentedFrameOutlastsAnyNumberOfCapturesAndThenTheClockCatchesUp) {
    Ring ring;
    for (std::uint32_t tick = 1; tick <= 8; ++tick) {
        ring.capture(tick, tick * second / 30);
        ring.presentByClock(tick * second / 30, 1);
    }
    const std::uint32_t shown = ring.frame().tick;
    for (std::uint32_t tick = 9; tick <= 100; ++tick) ring.capture(tick, second + tick);
    EXPECT_EQ(ring.frame().tick, shown);

    ring.presentByClock(2 * second, 1);
    EXPECT_GE(ring.frame().tick, 96U);

    ++ring.epoch;  // A replay jumps, to where it is.
    ring.capture(100, 3 * second);
    ring.presentByClock(3 * second, 1);
    EXPECT_EQ(ring.frame().epoch, ring.epoch);
    EXPECT_FALSE(ring.clock().started());
}

TEST(EventQueue, HoldsEventsUntilTheirTickIsShownAndDropsWhatItMust) {
    EventQueue queue;
    for (std::uint32_t tick = 1; tick <= 300; ++tick) {
        TickEvents fresh;
        fresh.sounds.push_back({.name = "beep", .tick = tick});
        fresh.attacked.push_back({tick, 5});
        queue.add(fresh);
    }
    const TickEvents& due = queue.takeDue(100);
    ASSERT_EQ(due.sounds.size(), 56U);
    EXPECT_EQ(due.sounds.front().tick, 45U) << "of sounds the newest 256 stay";
    EXPECT_EQ(due.attacked.size(), 100U) << "of warnings the oldest";
    EXPECT_TRUE(queue.takeDue(100).sounds.empty());
    EXPECT_EQ(queue.takeDue(300).sounds.size(), 200U);
}

}  // namespace
}  // namespace vh::client
