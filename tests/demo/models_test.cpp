/*
 * Builds the demo's models for every unit and side and tests their shape. The face check walks
 * down the tree of pieces and covers wrecks and shots as well, while the tests of drawing order
 * and height take the intact units only. Drawing is judged by comparing two pictures of the same
 * model, one in layers and one with depth.
 */
#include "demo/art/model_picture.h"
#include "demo/models/remains.h"

#include <cmath>
#include <gtest/gtest.h>
#include <set>

namespace vh::demo {
namespace {

struct Named {
    std::string name;
    Piece model;
};
// Two models for each unit and side, then one for each shot: 10 units and 2 sides give 40 before
// the shots.
std::vector<Named> allModels() {
    std::vector<Named> models;
    for (const Unit& unit : units())
        for (std::size_t side = 0; side < sides.size(); ++side) {
            const Machine machine = makeUnit(unit, side);
            models.push_back({unitName(sides[side], unit), machine.model});
            models.push_back({unitName(sides[side], unit) + "_dead", makeWreck(machine)});
        }
    for (const std::string_view name : shotNames) models.push_back({std::string(name), makeShot(name)});
    return models;
}

Point minus(Point a, Point b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
// Swapping the arguments turns the result round, so the order of a face's corners decides where
// its normal points. The length is twice the area of the triangle between a and b.
Point cross(Point a, Point b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
double dot(Point a, Point b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// The game cuts a face into a fan of triangles, drops those that are turned away and puts textures on four
// corners only. A bent or hollow face, or one wound the wrong way, would have holes.
void checkFaces(const Piece& piece) {
    // Edges with a direction. Neighbours wound alike walk their common edge in opposite ways, as
    // (3, 7) and (7, 3), so the same pair twice means that one is turned over. The numbers refer
    // to this piece's points, hence a new set for each piece.
    std::set<std::pair<int, int>> edges;
    for (const Face& face : piece.faces) {
        if (&face - piece.faces.data() == piece.selection) continue;  // never drawn
        const std::size_t n = face.corners.size();
        // A failed ASSERT leaves only this call, so the piece's children are skipped but its
        // siblings are still checked.
        ASSERT_GE(n, 3u);
        EXPECT_TRUE(n == 4 || face.paint.texture.empty()) << piece.name << ": " << face.paint.texture;
        // Wraps round: in a face of four, corners 3, 4 and 5 are 3, 0 and 1.
        const auto point = [&](std::size_t i) { return piece.points.at(face.corners[i % n]); };
        const Point normal = cross(minus(point(1), point(0)), minus(point(2), point(0)));
        const double size = std::sqrt(dot(normal, normal));
        // Close to zero when the first three corners lie in a line or coincide. Such a face has no
        // usable normal, and size is a divisor below.
        ASSERT_GT(size, 0.001) << piece.name;
        for (std::size_t i = 0; i < n; ++i) {
            const bool fresh = edges.insert({face.corners[i], face.corners[(i + 1) % n]}).second;
            EXPECT_TRUE(fresh) << piece.name << ": two neighbours are wound differently";
            // Divided by the normal's length, the product is the corner's distance from the plane
            // of the first three.
            EXPECT_LT(std::abs(dot(normal, minus(point(i), point(0)))) / size, 0.01)
                << piece.name << " is bent";
            // In a convex face each corner turns the same way as the normal. The small tolerance
            // lets corners on a straight line pass.
            const Point turn = cross(minus(point(i + 1), point(i)), minus(point(i + 2), point(i + 1)));
            EXPECT_GT(dot(turn, normal), -0.001 * size) << piece.name << " is hollow";
        }
    }
    for (const Piece& child : piece.children) checkFaces(child);
}

TEST(DemoModels, FacesAreFlatAndConvex) {
    for (const Named& named : allModels()) {
        SCOPED_TRACE(named.name);
        checkFaces(named.model);
    }
}

// Without a depth buffer a large face can come to lie over a nearer one.
TEST(DemoModels, LookTheSameInLayersAsWithDepth) {
    for (const Unit& unit : units())
        for (std::size_t side = 0; side < sides.size(); ++side) {
            const Piece model = makeUnit(unit, side).model;
            // Buildings never turn.
            for (double heading = 0; heading < (unit.speed > 0 ? 360 : 1); heading += 45) {
                Look look{.heading = heading};
                const Picture layered = drawModel(model, look);
                look.layered = false;
                const Picture deep = drawModel(model, look);
                int covered = 0, wrong = 0;
                for (std::size_t i = 0; i < deep.pixels.size(); ++i) {
                    const Pixel a = layered.pixels[i], b = deep.pixels[i];
                    covered += b.a > 0;
                    // The differences of the three channels are added up: 30 in each makes 90 and
                    // still passes.
                    wrong += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) > 90;
                }
                // Up to 8 percent may differ: 80 pixels of 1000 covered ones pass, 81 don't.
                EXPECT_LE(wrong * 100, covered * 8) << unitName(sides[side], unit) << " from " << heading
                                                    << ": " << wrong * 100 / covered << "%";
            }
        }
}

// Never below 0, even if all points are lower. A child's points count from its offset: offset 5
// and top 3 give 8.
double topOf(const Piece& piece) {
    double top = 0;
    for (const Point& point : piece.points) top = std::max(top, point.y);
    for (const Piece& child : piece.children) top = std::max(top, child.offset.y + topOf(child));
    return top;
}

// A mast above the water would make a submarine a ship to everything that looks for one.
TEST(DemoModels, SubmarinesSwimUnderWater) {
    // The condition on the waterline stands in the inner loop's head, so units without one are
    // passed over.
    for (const Unit& unit : units())
        for (std::size_t side = 0; has(unit, "waterline") && side < sides.size(); ++side)
            EXPECT_LT(topOf(makeUnit(unit, side).model), std::stod(std::string(valueOf(unit, "waterline"))))
                << unitName(sides[side], unit);
}

}  // namespace
}  // namespace vh::demo
