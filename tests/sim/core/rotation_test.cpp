/*
 * Compares integer rotation of coordinate pairs with exact reference results, since a difference
 * of one unit already counts as a failure.
 */
#include "sim/core/rotation.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

TEST(Rotation, AgreesWithTheReferenceToTheLastBit) {
    struct Case {
        std::int32_t x, z;
        Bam angle;
        std::int32_t turnedX, turnedZ;
    };
    constexpr std::int32_t largest = 2147483647;
    // At 0x2000, an eighth of a turn, x cancels to 0 while z would be about 1.41 times `largest`;
    // the expected result is the smallest int32.
    for (const Case& c :
         {Case{1000003, -250007, 0x2000, 883891, 530327}, Case{-7654321, 1234567, 0xABCD, 4727118, 6145498},
          Case{largest, largest, 0x2000, 0, -largest - 1},  // what does not fit
          Case{12345, -678, 0, 12345, -678}}) {
        std::int32_t x = c.x, z = c.z;
        retailRotatePair(x, z, c.angle);
        EXPECT_EQ(x, c.turnedX) << c.angle;
        EXPECT_EQ(z, c.turnedZ) << c.angle;
    }
    EXPECT_EQ(retailRotationCoefficients(1).sine, 110534964706106);
    EXPECT_EQ(retailRotationCoefficients(1).cosine, 1152921499308143465);
}

}  // namespace
}  // namespace vh::sim
