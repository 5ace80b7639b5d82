/*
 * Checks whether triangles cover a point or a box, and how things that cover units fade out and
 * back in.
 */
#include "client/scene/cover.h"

#include <gtest/gtest.h>

namespace vh::hiddenunits {
namespace {

TEST(Cover, ATriangleCoversWhatItOverlapsAndNotAllOfItsBox) {
    const std::vector<SDL_Vertex> triangle{{{0, 0}, {}, {}}, {{10, 0}, {}, {}}, {{0, 10}, {}, {}}};
    // The slanted edge is x + y = 10, so 5, 5 lies on it and counts for a point. For a box,
    // touching an edge or having no width is not enough.
    EXPECT_TRUE(trianglesCover(triangle, 5, 5));
    EXPECT_FALSE(trianglesCover(triangle, 6, 6));
    const std::pair<Box, bool> cases[] = {{{4, 4, 9, 9}, true},
                                          {{5, 5, 9, 9}, false},
                                          {{-5, -5, 20, 20}, true},
                                          {{-5, 2, 0, 4}, false},
                                          {{2, 2, 2, 3}, false}};
    for (const auto& [box, covered] : cases)
        EXPECT_EQ(trianglesCoverRect(triangle, box), covered) << box.left;
}

TEST(Cover, AnOccluderFadesOutComesBackAndIsForgottenOutOfSight) {
    CoverFades fades;
    const auto key = CoverFades::unitKey(7);
    const auto after = [&](void (CoverFades::*report)(CoverFades::Key), float ms) {
        if (report) (fades.*report)(key);
        fades.advance(ms);
        return int(fades.alpha(key, 128));
    };
    // Fading out is halfway between 255 and 128 after 100 ms, but coming back takes 175 ms for the
    // same half. A report counts for the next advance only, so a single step without one restores
    // 255 at once.
    EXPECT_EQ(after(&CoverFades::noteCovering, 100), 192);
    EXPECT_EQ(fades.alpha(CoverFades::featureKey(7), 128), 255);
    EXPECT_EQ(after(&CoverFades::noteCovering, 500), 128);
    EXPECT_EQ(after(&CoverFades::noteSeen, 175), 192);
    EXPECT_EQ(after(nullptr, 1), 255);
}

}  // namespace
}  // namespace vh::hiddenunits
