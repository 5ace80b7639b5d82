#include "client/view/ground.h"
#include "client/visuals/debris.h"
#include "client/visuals/feature_index.h"
#include "client/visuals/nano_spray.h"
#include "client/visuals/script_clock.h"
#include "client/visuals/wakes.h"

#include <gmock/gmock.h>

namespace vh::client {
namespace {

using sim::Fixed;

sim::Point3 point(float x, float y, float z) {
    return {Fixed::fromFloat(x), Fixed::fromFloat(y), Fixed::fromFloat(z)};
}

// Sea at height 10 over a bed at 0 in the west; land at 20 from x = 320 on.
Ground coast() {
    std::vector<std::uint8_t> heights;
    for (int cell = 0; cell < 40 * 40; ++cell) heights.push_back(cell % 40 < 20 ? 0 : 20);
    return {heights, 40, 40, 10};
}

TEST(Debris, BouncesLandsSinksOrExpires) {
    const struct {
        bool fragment;
        float x;
        std::int32_t fall, gravity;
        DebrisFate fate;
        int ticks;
    } cases[] = {
        {false, 400, -262142, 0, DebrisFate::Lands, 1},
        {false, 400, -262143, 0, DebrisFate::Expires, 901},  // It bounces, and nothing brings it back.
        {false, 100, -4 * 65536, 0, DebrisFate::Sinks, 4},
        {true, 400, -65536, 8192, DebrisFate::Lands, 1},
        {true, 100, -4 * 65536, 0, DebrisFate::Sinks, 3},
        {true, 400, 65536, 0, DebrisFate::Expires, 901}};
    for (const auto& c : cases) {
        DetachedPiece piece;
        piece.pos = point(c.x, 21, 100);
        piece.vel[1] = Fixed::fromRaw(c.fall);
        piece.fragment = piece.falls = c.fragment;
        const Ground ground = coast();
        DebrisFate fate = DebrisFate::Flies;
        int ticks = 0;
        for (; fate == DebrisFate::Flies; ++ticks) fate = stepPiece(piece, ground, Fixed::fromRaw(c.gravity));
        EXPECT_EQ(std::pair(fate, ticks), std::pair(c.fate, c.ticks)) << &c - cases;
    }
}

TEST(Wakes, StartAtTheSternRunAsternAndEndAtTheShore) {
    // Heading east; models have their stern towards +z.
    sim::ScriptEmission wake{.unit = 7,
                             .type = 2,
                             .pos = point(200, 10, 100),
                             .heading = 0x4000,
                             .chain = {{.offset = {0, 0, 30 << 16}}},
                             .to = point(0, 0, 10)};
    Effects effects;
    emitPoint(effects, wake);
    wake.type = 5;
    wake.pos = point(345, 10, 100);
    emitPoint(effects, wake);
    const std::vector<RetailPointParticle> specks = effects.pointParticles[7];
    EXPECT_NEAR(specks[0].pos[0].toFloat(), 170, 3.1);
    EXPECT_NEAR(specks[0].vel[0].toFloat(), -0.5, 0.01);
    EXPECT_NEAR(specks[1].vel[0].toFloat(), 0.5, 0.01);

    const auto after = [&](int ticks) {
        for (int tick = 0; tick < ticks; ++tick) stepWakes(effects, coast());
        return effects.pointParticles.empty() ? 0 : effects.pointParticles[7].size();
    };
    EXPECT_EQ(after(25), 1U);
    EXPECT_EQ(after(70), 1U);
    EXPECT_EQ(after(1), 0U);
    for (int i = 0; i < 150; ++i) emitPoint(effects, wake);
    EXPECT_EQ(effects.pointParticles[7].size(), 100U);
}

TEST(Sprayer, SendsTwoBurstsIntoTheMiddleOfTheTargetAndStaysBounded) {
    const nano::Box nozzle{{0, 0, 0}, {0, 0, 0}}, site{{100, 0, -55}, {210, 11, 55}};
    nano::Sprayer sprayer;
    std::vector<NanoDot> dots;
    const auto step = [&](std::uint32_t tick, int calls) {
        sprayer.beginStep(tick, dots);
        for (int i = 0; i < calls; ++i) sprayer.call(nozzle, site, dots);
        sprayer.endStep(dots);
        return dots.size();
    };
    EXPECT_EQ(step(10, 1), 5U);
    EXPECT_EQ(step(11, 0), 10U);
    EXPECT_EQ(step(12, 0), 10U);
    for (const NanoDot& dot : dots) {
        EXPECT_NEAR(dot.at(1000)[0], 155, 15.1);
        EXPECT_NEAR(dot.at(1000)[2], 0, 15.1);
    }
    EXPECT_EQ(step(60, 0), 0U);
    step(61, 300);
    EXPECT_EQ(step(62, 300), 101 * 10 + 300 * 5U);
}

TEST(ScriptClock, FollowsASlowSimulationAndStopsWithAStalledOne) {
    ScriptClock clock;
    ScriptClock::Seen seen{.tick = 1, .tickMs = 33.3F, .nowMs = 1000};
    const auto ticksInASecond = [&](int framesATick) {
        int ticks = 0;
        for (int frame = 1; frame <= 60; ++frame) {
            seen.nowMs += 17;
            if (frame % framesATick == 0) ++seen.tick;
            clock.advance(seen, 1.0F / 60);
            ticks += clock.takeTicks();
        }
        return ticks;
    };
    EXPECT_NEAR(ticksInASecond(2), 30, 1);
    EXPECT_NEAR(ticksInASecond(1), 30, 1) << "a burst does not speed it up";
    for (int second = 0; second < 3; ++second) ticksInASecond(4);
    EXPECT_NEAR(ticksInASecond(4), 15, 1);
    EXPECT_LT(ticksInASecond(100), 5);
    EXPECT_EQ(ticksInASecond(100), 0);
}

TEST(ScreenShake, AWeakerOneDoesNotCutAStrongerOneShort) {
    ScreenShake shake;
    shake.trigger(2, 1);
    shake.fade(0.4F);
    shake.trigger(1, 1);
    EXPECT_EQ(shake.magnitude, 2);
    shake.fade(0.2F);
    shake.trigger(1, 1);
    EXPECT_EQ(shake.amplitude(), 3);
}

TEST(FeatureIndex, FindsAllInARectangleAndFewOthers) {
    FxRandom random;
    std::vector<FeatureIndex::Key> keys(3000);
    for (auto& key : keys)
        key = {static_cast<float>(random.below(16000) - 100), static_cast<float>(random.below(16000) - 100)};
    FeatureIndex index;
    index.rebuild(keys);
    for (const FeatureIndex::Key corner : std::span(keys).first(50)) {
        const std::span<const std::uint32_t> found =
            index.query(corner.x - 1500, corner.z - 900, corner.x, corner.z);
        ASSERT_TRUE(std::ranges::is_sorted(found));
        EXPECT_LT(found.size(), keys.size() / 10);
        for (std::uint32_t item = 0; item < keys.size(); ++item) {
            const float left = corner.x - keys[item].x, up = corner.z - keys[item].z;
            if (left < 0 || left > 1500 || up < 0 || up > 900) continue;
            ASSERT_TRUE(std::ranges::binary_search(found, item));
        }
    }
    EXPECT_TRUE(index.query(0, 20000, 1e30F, 1e30F).empty());
}

}  // namespace
}  // namespace vh::client
