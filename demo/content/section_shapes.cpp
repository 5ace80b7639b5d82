#include "demo/content/section_shapes.h"

#include "demo/art/noise.h"
#include "demo/land/relief.h"

#include <algorithm>
#include <array>

namespace vh::demo {

namespace {

constexpr double last = blockSide - 1;

// The ground rises from the sea floor to the land over so many cells. Coasts are gentle enough for
// hovercraft; islets have no room for that.
double shoreHeight(double inland, double width) {
    return mixed(pieceSeaFloor, pieceGround, eased(inland, -0.55 * width, 0.45 * width));
}

// The distance from the shore that a border asks for. Shores cross it in the middle and at a slant, so that
// they swing to and fro from block to block; upright ones would run along the blocks and turn at right
// angles.
double wishOf(bool first, bool second, double along, double beyond, double slant) {
    constexpr double far = 10;
    if (first == second) return first ? far : -far;
    const double past = along - last / 2 - slant * beyond;
    return clamped(first ? -past : past, -far, far);
}

// One variant takes a bay out of the land, the next puts a headland before it.
LandPiece coast(std::string name, int land, int variant) {
    constexpr std::array lobes{-9, 9, -3, 7, -11};
    const double lobe = lobes[static_cast<std::size_t>(variant)];
    const auto seed = static_cast<std::uint32_t>(100 + 20 * land + 2 * variant);
    LandPiece piece{std::move(name), blockSide, blockSide, {}};
    for (double z = 0; z <= last; ++z)
        for (double x = 0; x <= last; ++x) {
            const double wander = lobe + 12 * noise(x / 14, z / 14, seed) + 2 * noise(x / 7, z / 7, seed + 1);
            piece.heights.push_back(static_cast<std::uint8_t>(
                shoreHeight(inlandAt(land, x, z) + wander * freedomAt(x, z), 18) + 0.5));
        }
    return piece;
}

using Course = std::vector<Spot>;

// Land within `radius` of the course, with a hill on it where it is wide enough.
LandPiece isle(std::string name, int wide, int high, const Course& course, double radius, double hill) {
    LandPiece piece{std::move(name), wide, high, {}};
    const Relief sea(wide, high, 1, pieceSeaFloor);
    for (double z = 0; z < high; ++z)
        for (double x = 0; x < wide; ++x) {
            const double border = std::min({x, z, wide - 1 - x, high - 1 - z});
            const double inland = std::min(radius - distanceTo(course, sea.bent({x, z})), 1.5 * border - 6.1);
            piece.heights.push_back(
                static_cast<std::uint8_t>(shoreHeight(inland, 11) + hill * eased(inland, 4, 10) + 0.5));
        }
    return piece;
}

Relief level(int wide, int high) { return {wide, high, 1, pieceGround}; }

// Fades to level ground along the border.
LandPiece cut(std::string name, Relief land) {
    const int wide = land.width(), high = land.height();
    land.change([&](Spot p, double height) {
        const double border = std::min({p.x, p.z, wide - 1 - p.x, high - 1 - p.z});
        return std::max(mixed(pieceGround, height, eased(border, 1.5, 5)), pieceGround - 1.0);
    });
    land.crumble(12);
    return {std::move(name), wide, high, land.heights()};
}

LandPiece flat(std::string name, std::uint32_t seed) {
    Relief land = level(blockSide, blockSide);
    land.roll(1.8, 9, seed);
    return cut(std::move(name), std::move(land));
}

// A table with ways up. Wheels climb only those; legs manage every slope.
LandPiece table(std::string name, int wide, int high, const Course& course, double radius, double rise,
                const std::vector<std::pair<Spot, Spot>>& ramps) {
    Relief land = level(wide, high);
    land.ridge(course, radius, rise / 12, rise);
    for (const auto& [foot, top] : ramps) land.ramp(foot, top, 3.5);
    return cut(std::move(name), std::move(land));
}

// Walls that nobody on wheels can cross, but for the passes between them. Their tops are for whoever comes
// from behind.
LandPiece walls(std::string name, int wide, int high, const std::vector<Course>& courses, double rise) {
    Relief land = level(wide, high);
    for (const Course& course : courses) land.scarp(course, 3, rise);
    return cut(std::move(name), std::move(land));
}

// Long slopes, easy for everybody.
LandPiece swell(std::string name, int wide, int high, const Course& course, double rise) {
    Relief land = level(wide, high);
    land.ridge(course, 6, 14, rise);
    land.roll(2.5, 12, 5);
    return cut(std::move(name), std::move(land));
}

std::string numberedPiece(std::string_view word, int number) {
    return std::string(word) + (number < 10 ? "0" : "") + std::to_string(number);
}

std::vector<LandPiece> shapeAll() {
    std::vector<LandPiece> all;
    const auto add = [&](LandPiece piece) { all.push_back(std::move(piece)); };
    for (int i = 1; i <= 6; ++i) add(flat(numberedPiece("flat", i), static_cast<std::uint32_t>(i)));

    // clang-format off
    // Ranges with passes.
    add(walls("rise01", 128, 60, {{{10, 40}, {26, 32}, {40, 37}}, {{61, 40}, {75, 32}, {88, 38}},
                                  {{108, 36}, {118, 40}}}, 42));
    add(walls("rise02", 60, 128, {{{38, 12}, {33, 28}, {36, 44}}, {{37, 66}, {31, 82}, {38, 98}, {33, 116}}}, 42));
    add(walls("rise03", 100, 96, {{{90, 78}, {72, 74}, {62, 58}}, {{44, 42}, {34, 27}, {14, 22}}}, 44));
    // Tables with two ramps.
    add(table("rise04", 88, 70, {{32, 30}, {52, 36}}, 14, 54, {{{8, 48}, {29, 36}}, {{80, 20}, {56, 32}}}));
    add(table("rise05", 68, 88, {{26, 28}, {40, 38}, {35, 58}}, 9, 42, {{{20, 80}, {34, 55}}, {{44, 6}, {28, 27}}}));
    // A ring with two gates, a bay of rock, and a maze.
    add(walls("rise06", 100, 96, {{{24, 44}, {29, 28}, {48, 21}, {66, 28}}, {{76, 50}, {70, 66}, {48, 74}, {30, 68}}}, 34));
    add(walls("rise07", 84, 76, {{{66, 52}, {62, 30}, {44, 22}, {26, 26}, {20, 52}}}, 38));
    add(walls("rise08", 96, 84, {{{14, 24}, {28, 20}}, {{56, 16}, {60, 30}}, {{72, 26}, {86, 30}}, {{20, 50}, {34, 44}},
                                 {{58, 56}, {72, 62}}, {{18, 74}, {32, 72}}}, 28));
    // Long slopes.
    add(swell("rise09", 72, 56, {{24, 24}, {48, 32}}, 18));
    add(swell("rise10", 56, 68, {{24, 22}, {32, 46}}, 16));
    // Something to hide behind.
    add(walls("rise11", 54, 44, {{{12, 30}, {26, 25}, {42, 30}}}, 34));
    add(walls("rise12", 66, 64, {{{14, 18}, {24, 28}, {20, 44}}, {{40, 30}, {54, 26}}}, 32));
    add(walls("rise13", 62, 60, {{{46, 14}, {50, 28}, {44, 44}}, {{12, 46}, {28, 42}}}, 30));
    // clang-format on

    for (int land = 1; land < 15; ++land) {
        const bool isStraight = land == 3 || land == 5 || land == 10 || land == 12;
        for (int variant = 0; variant < (isStraight ? 5 : 3); ++variant)
            add(coast(numberedPiece("coast", land) + static_cast<char>('a' + variant), land, variant));
    }
    for (int i = 1; i <= 2; ++i)
        add({numberedPiece("deep", i), blockSide, blockSide,
             std::vector<std::uint8_t>(blockSide * blockSide, pieceSeaFloor)});

    add(isle("isle01", 16, 14, {{7, 7}, {8, 7}}, 3, 0));
    add(isle("isle02", 26, 20, {{9, 11}, {16, 8}}, 4, 10));
    add(isle("isle03", 34, 44, {{12, 12}, {21, 20}, {19, 32}}, 6, 24));
    add(isle("isle04", 48, 36, {{12, 24}, {15, 13}, {30, 11}, {38, 20}}, 5, 14));
    add(isle("isle05", 14, 20, {{7, 7}, {6, 13}}, 3, 0));
    add(isle("isle06", 52, 50, {{16, 32}, {17, 17}, {33, 15}, {38, 28}, {29, 37}}, 5, 0));
    return all;
}

}  // namespace

double inlandAt(int land, double x, double z) {
    const auto isDry = [land](int corner) { return (land & corner) != 0; };
    const std::array<double, 4> away{z, last - z, x, last - x};
    constexpr double slant = 0.45;
    const std::array<double, 4> wishes{
        wishOf(isDry(1), isDry(2), x, z, slant), wishOf(isDry(4), isDry(8), x, z - last, slant),
        wishOf(isDry(1), isDry(4), z, x, -slant), wishOf(isDry(2), isDry(8), z, x - last, -slant)};
    double sum = 0, weights = 0;
    for (std::size_t side = 0; side < wishes.size(); ++side) {
        const double weight = 1 / (away[side] * away[side] + 1e-6);
        sum += weight * wishes[side], weights += weight;
    }
    return sum / weights;
}

double freedomAt(double x, double z) { return eased(std::min({x, z, last - x, last - z}), 0.5, 11); }

const std::vector<LandPiece>& landPieces() {
    static const std::vector<LandPiece> made = shapeAll();
    return made;
}

}  // namespace vh::demo
