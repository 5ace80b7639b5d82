/*
 * Checks what is worked out from a model's tree of pieces: its height, its links to the script's
 * pieces and the rectangle it rests on. Two tests build trees by hand and pass them to factsOf,
 * with numbers small enough to add up on paper or large enough to overflow. The third goes through
 * a registry, to see what a unit gets when its model has no plate.
 */
#include "sim/types/model_facts.h"

#include "data/models/tdo.h"
#include "data/scripts/cob.h"
#include "tests/sim/types/type_data.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// One unit of length in 16.16 fixed point.
constexpr std::int32_t one = 65536;

TEST(ModelFacts, FollowFromTheTreeOfPieces) {
    tdo::Object plate;
    plate.name = "ground";
    plate.rawOffset = {one, 0, 0};
    plate.rawVertices = {
        {-4 * one, 0, -6 * one}, {4 * one, 0, -6 * one}, {4 * one, 0, 5 * one}, {-4 * one, 0, 5 * one}};
    // Index 77 names no vertex and must do no harm.
    plate.primitives = {{0, "", {0, 1, 2}}, {0, "", {3, 2, 1, 0, 77}}};
    plate.selectionPrimitive = 1;

    tdo::Object gun;
    gun.name = "GUN";
    gun.rawOffset = {0, 3 * one, 0};
    gun.rawVertices = {{0, one, 0}, {0, 2 * one, 0}, {0, -9 * one, 0}};

    tdo::Model model;
    model.root.name = "base";
    model.root.rawOffset = {0, 2 * one, 0};
    model.root.selectionPrimitive = 4;  // no such polygon
    model.root.children = {plate, gun};
    cob::File script;
    script.pieces = {"Gun", "other"};

    const ModelFacts facts = factsOf(model, &script);
    // Offsets add up along the tree: 2 for the base, 3 for the gun and 2 for its highest vertex
    // make 7.
    EXPECT_EQ(facts.modelTop, 7 * one);
    EXPECT_EQ(facts.eyeHeight(), 7);
    ASSERT_EQ(facts.modelPieces.size(), 3u);
    EXPECT_EQ(facts.modelPieces[2].parent, 0);
    // GUN in the model is matched with Gun in the script, whatever the case. The plate has no
    // partner there and gets -1.
    EXPECT_EQ(facts.modelPieces[2].script, 0);
    EXPECT_EQ(facts.modelPieces[1].script, -1);
    EXPECT_EQ(facts.modelPieces[2].vertexCount, 3);
    EXPECT_EQ(facts.modelPieces[2].firstVertices[1][1], 2 * one);
    ASSERT_TRUE(facts.hasGroundSupport);
    // The plate spans x -3 to 5 once its offset of 1 is added, and z -6 to 5. Both axes are then
    // mirrored, which gives -5 to 3 and -5 to 6.
    const std::array<std::array<std::int32_t, 2>, 4> corners{
        {{-5 * one, -5 * one}, {3 * one, -5 * one}, {3 * one, 6 * one}, {-5 * one, 6 * one}}};
    EXPECT_EQ(facts.groundSupport, corners);
}

TEST(ModelFacts, SaturateWhatAFileMakesTooBig) {
    tdo::Model model;
    model.root.rawOffset = {0, INT32_MAX, 0};
    model.root.rawVertices = {{0, INT32_MAX, 0}};
    const ModelFacts facts = factsOf(model, nullptr);
    // The offset and the vertex together are twice the largest integer. The sum stays at the limit
    // instead of wrapping to a negative height.
    EXPECT_EQ(facts.modelTop, INT32_MAX);
    EXPECT_EQ(facts.eyeHeight(), 255);
    EXPECT_FALSE(facts.hasGroundSupport);
}

// Without a plate in its model a unit that drives rests on its footprint; others need no support.
TEST(ModelFacts, OfAUnitWithoutAPlate) {
    test::TypeData data;
    data.unit("truck", "maxvelocity=1; footprintx=2; footprintz=3;")
        .unit("plane", "maxvelocity=1; canfly=1;")
        .unit("hut", "footprintx=4;");
    TypeRegistry registry;
    data.load(registry);
    // A cell is 16 wide, so 2 by 3 cells reach 16 and 24 from the centre. Corner 1 is the one with
    // positive x and negative z.
    EXPECT_EQ(registry.find("truck")->groundSupport[1], (std::array{16 * one, -24 * one}));
    EXPECT_FALSE(registry.find("plane")->hasGroundSupport);
    EXPECT_FALSE(registry.find("hut")->hasGroundSupport);
}

}  // namespace
}  // namespace vh::sim
