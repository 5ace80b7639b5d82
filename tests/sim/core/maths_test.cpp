/*
 * Pins down the numeric base of the simulation: fixed-point conversion, trigonometry, headings,
 * integer roots and random draws. Results that must be identical on every machine are compared
 * exactly, often against literal values or bit patterns, while the standard library serves as a
 * reference within a tolerance or after rounding. The random tests also check the state that the
 * caller holds, since each draw works on it by reference.
 */
#include "base/detmath.h"
#include "platform/float_state.h"
#include "sim/core/random.h"
#include "sim/core/trig.h"

#include <bit>
#include <cfenv>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>

namespace vh::sim {
namespace {

constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

TEST(Fixed, RoundsHalvesAwayFromZeroAndSaturates) {
    // `scaled` is already in raw units, so 0.5 means half of the smallest step. 2147483646.6
    // rounds up to exactly INT32_MAX, and NaN gives 0.
    const struct {
        double scaled;
        std::int32_t raw;
    } cases[] = {{0.5, 1},
                 {-0.5, -1},
                 {1.5, 2},
                 {2.5, 3},
                 {-2.5, -3},
                 {0.49999999, 0},
                 {3e9, INT32_MAX},
                 {-3e9, INT32_MIN},
                 {2147483646.6, INT32_MAX},
                 {-2147483647.6, INT32_MIN},
                 {notANumber, 0}};
    for (const auto& c : cases) EXPECT_EQ(Fixed::fromDouble(c.scaled).raw(), c.raw) << c.scaled;
    EXPECT_EQ((Fixed::fromInt(32767) + Fixed::fromInt(2)).raw(), INT32_MAX);
    // Raw -1 lies just below zero, so the floor is -1, where truncation would give 0.
    EXPECT_EQ(Fixed::fromRaw(-1).floorInt(), -1);
}

TEST(DetMath, GivesTheSameBitsEverywhere) {
    const auto bits = [](double value) { return std::bit_cast<std::uint64_t>(value); };
    EXPECT_EQ(bits(detmath::sinExact(1.0)), 0x3FEAED548F090CEEu);
    EXPECT_EQ(bits(detmath::cosExact(1.0)), 0x3FE14A280FB5068Cu);
    EXPECT_EQ(bits(detmath::sinExact(100.0)), 0xBFE03425B78C4DB8u);
    EXPECT_EQ(bits(detmath::atan(0.25)), 0x3FCF5B75F92C80DDu);
    EXPECT_EQ(bits(detmath::atan(3.0)), 0x3FF3FC176B7A8560u);
    EXPECT_EQ(bits(detmath::atan(-0.7)), 0xBFE38B112D7BD4ADu);
    EXPECT_EQ(detmath::sin(std::numeric_limits<float>::infinity()), 0.0f);

    for (float x = -40.0f; x < 40.0f; x += 0.37f) {
        EXPECT_NEAR(detmath::sin(x), std::sin(x), 1e-6) << x;
        EXPECT_NEAR(detmath::cos(x), std::cos(x), 1e-6) << x;
        EXPECT_NEAR(detmath::atan(x), std::atan(static_cast<double>(x)), 1e-15) << x;
    }
}

TEST(FloatState, HoldsWhateverTheCallerHadSet) {
    std::fesetround(FE_UPWARD);
    // volatile forces both divisions to happen at run time, under the rounding mode then in force,
    // instead of being folded by the compiler.
    volatile double third = 1.0, three = 3.0;
    const double upward = third / three;
    {
        // Rounding to nearest puts 1/3 just below its true value and rounding upward just above,
        // hence the strict comparison. The caller's mode must be back once this object is gone.
        const platform::FloatState floats;
        EXPECT_LT(third / three, upward);
    }
    EXPECT_EQ(third / three, upward);
    // Later tests on this thread would otherwise inherit upward rounding.
    std::fesetround(FE_TONEAREST);
}

TEST(Trig, TableSine) {
    // Sines are scaled by 8192, and a table step is 32768 / 256 = 128 angle units. The switch to
    // the next entry comes at 96, not at 64: 95 gives 0 and 96 gives 101.
    const struct {
        Bam angle;
        std::int32_t sine;
    } cases[] = {{0, 0},          {0x2000, 5793}, {0x4000, 8192}, {0x8000, 0}, {0xA000, -5793},
                 {0xC000, -8192}, {95, 0},        {96, 101},      {0xFFFF, 0}, {0xFFDF, -101}};
    for (const auto& c : cases) {
        EXPECT_EQ(sinTable(c.angle), c.sine) << c.angle;
        EXPECT_EQ(cosTable(static_cast<Bam>(c.angle - 0x4000)), c.sine) << c.angle;
    }
    for (std::size_t i = 0; i < detail::quarterSine.size(); ++i) {
        EXPECT_EQ(detail::quarterSine[i], std::lround(8192 * std::sin(static_cast<double>(i) * M_PI / 256)));
    }
}

TEST(Trig, Direction) {
    // Heading 0 points along +z and 0x4000 along +x; a zero vector gives 0. The diagonal gives
    // 8194 instead of 8192, so these values fix the approximation itself, not the exact angle.
    const struct {
        std::int64_t x, z;
        Bam heading;
    } cases[] = {{0, 0, 0},
                 {0, 5, 0},
                 {0, -5, 0x8000},
                 {5, 0, 0x4000},
                 {-5, 0, 0xC000},
                 {1, 1, 8194},
                 {1, 2, 4834},
                 {3 << 16, 4 << 16, 6712},
                 {-5 * 65536, 12 << 16, 61418},
                 {7 << 16, -24 * 65536, 29808},
                 {-100, -1, 49048}};
    for (const auto& c : cases) EXPECT_EQ(retailDirection(c.x, c.z), c.heading) << c.x << ", " << c.z;

    for (int turn = 0; turn < 65536; turn += 13) {
        const double angle = turn * M_PI / 32768;
        for (const double length : {300.0, 2e9, 3e12}) {
            const auto x = std::llround(length * std::sin(angle)), z = std::llround(length * std::cos(angle));
            const double exact = std::atan2(static_cast<double>(x), static_cast<double>(z)) * 32768 / M_PI;
            // Narrowing to 16 bits removes whole turns: heading 49152 against an exact -16384
            // differs by 65536, which becomes 0.
            const auto error = static_cast<std::int16_t>(retailDirection(x, z) - std::lround(exact));
            ASSERT_LE(std::abs(error), 4) << x << ", " << z;
        }
    }
}

TEST(Trig, IntegerRoot) {
    for (const std::uint64_t root : {1ull, 2ull, 3ull, 65535ull, 65536ull, 3037000499ull, 4294967295ull}) {
        EXPECT_EQ(isqrt64(root * root), root);
        // One less than a square must round down; for 4294967295 the square is the largest that
        // fits into 64 bits.
        EXPECT_EQ(isqrt64(root * root - 1), root - 1);
    }
    EXPECT_EQ(isqrt64(UINT64_MAX), 4294967295u);
}

TEST(Random, DrawsTheKnownNumbers) {
    std::int32_t game = 0x66E29573;
    for (const int expected : {266, 483, 498, 828, 585}) EXPECT_EQ(gameRand(game, 1000), expected);
    EXPECT_EQ(game, 364408585);
    EXPECT_EQ(gameRand(game, 1), 0);
    EXPECT_EQ(game, 364408585) << "nothing to draw, so the state stays";

    std::uint32_t crt = 0;
    for (const int expected : {38, 7719, 21238, 2437, 8855}) EXPECT_EQ(crtRand(crt), expected);

    // For each of these seeds the state must still move between two draws; a seed that left the
    // generator stuck would show equal states.
    for (const std::int32_t seed : {INT32_MAX, -INT32_MAX, INT32_MIN, -5}) {
        std::int32_t state = gameRandSeed(seed);
        gameRand(state, 2);
        const std::int32_t second = state;
        gameRand(state, 2);
        EXPECT_NE(state, second) << seed;
    }
}

}  // namespace
}  // namespace vh::sim
