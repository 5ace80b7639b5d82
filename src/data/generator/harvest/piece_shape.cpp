/*
 * Decides whether a square of heights can be a piece, and of which kind. `heightsAt` first brings
 * the donor's heights to the library's scale; `takeShape` then reads the corners, checks the sides
 * against them, measures the slopes and names the kind. Fading comes last, so each test sees the
 * heights as they were cut.
 */
#include "data/generator/harvest/piece_shape.h"

#include "data/maps/tnt.h"

#include <algorithm>
#include <cstdlib>

namespace vh::mapgen::harvest {

namespace {

// On a world without a sea every height is dry, since none is below 1.
struct Levels {
    int sea, land;

    bool isDry(int height) const { return height > sea; }
    bool isPlainLand(int height) const { return isDry(height) && std::abs(height - land) <= 24; }
    // With the sea at 50, heights from 51 are dry and those up to 38 are deep; 39 to 50 are
    // neither, and a corner there rejects the piece.
    bool isDeep(int height) const { return height < sea - 11; }
};

// Counts the squares between four neighbouring heights.
struct Slopes {
    int all = 0, gentle = 0, land = 0, gentleLand = 0;
};

Slopes slopesOf(const Heights& heights, Levels levels) {
    Slopes slopes;
    for (const Cell cell : Area<Cell>{{}, heights.width - 1, heights.height - 1}) {
        const HeightRange square = rangeOf(heights, {cell, 2, 2});
        const bool gentle = square.relief() < 16, land = levels.isDry(square.low);
        slopes = {slopes.all + 1, slopes.gentle + gentle, slopes.land + land,
                  slopes.gentleLand + (gentle && land)};
    }
    return slopes;
}

bool edgeFits(const Heights& heights, Side side, CornerMask mask, Levels levels) {
    const Area<Cell> edge = heights.area().edge(side);
    const CornerMask ends = mask & cornersOn(side);
    if (ends == cornersOn(side))
        return heights.all(edge, [=](int height) { return levels.isPlainLand(height); });
    if (ends == allWater) return heights.all(edge, [=](int height) { return levels.isDeep(height); });
    int shores = 0;
    // Starts from the first cell, so that the loop's first comparison counts no shore. A side that
    // goes from land to water, back to land and into water again has three and fails.
    bool dry = levels.isDry(heights[edge.origin]);
    for (const Cell cell : edge)
        shores += std::exchange(dry, levels.isDry(heights[cell])) != levels.isDry(heights[cell]);
    return shores == 1;
}

void fadeToLand(Heights& heights, Side side, int level) {
    constexpr int depth = 6;
    for (const Cell cell : heights.area().edge(side))
        for (int inwards = 0; inwards < depth; ++inwards) {
            std::uint8_t& height = heights[cell - towards(side) * inwards];
            // The border gets exactly `level`, and the cut height returns step by step: at level
            // 60, a height of 72 becomes 60 on the border, 62 one cell inwards and 70 five cells
            // inwards. A side already flattened stays flat when the next one is faded.
            height = static_cast<std::uint8_t>(level + (height - level) * inwards / depth);
        }
}

}  // namespace

Heights heightsAt(const Library& library, const Donor& donor, const tnt::Map& map, Cell origin) {
    Heights heights(cellsOf(Block{}));
    for (const Cell cell : heights.area())
        heights[cell] = rawHeight(library, donor, map.heights[indexOf(origin + (cell - Cell{}), map.width)]);
    return heights;
}

bool takeShape(Piece& piece, const Library& library) {
    const Levels levels{library.seaLevel, library.landLevel};
    Heights& heights = piece.heights;
    for (int corner = 0; corner < 4; ++corner) {
        const int height = heights[cornerCell(corner)];
        // Bits are only added, so the mask must arrive as `allWater`. After a false return the
        // piece is half filled in and not for use.
        if (levels.isPlainLand(height)) piece.mask |= CornerMask{1} << corner;
        else if (!levels.isDeep(height)) return false;
    }
    if (!std::ranges::all_of(sides, [&](Side side) { return edgeFits(heights, side, piece.mask, levels); }))
        return false;
    const Slopes slopes = slopesOf(heights, levels);
    if (slopes.gentle * 100 < slopes.all * 60) return false;

    const HeightRange range = rangeOf(heights, heights.area());
    if (piece.mask == allLand) {
        // The sides are known to be dry here, so this rejects water enclosed in the middle.
        if (!levels.isDry(range.low)) return false;
        piece.kind = range.relief() > 10 ? Kind::RoughLand : Kind::FlatLand;
    } else if (piece.mask == allWater) {
        piece.kind = levels.isDry(range.high) ? Kind::WaterWithRises : Kind::OpenWater;
    } else {
        if (slopes.gentleLand * 100 < slopes.land * 85) return false;
        piece.kind = Kind::Coast;
    }
    for (const Side side : sides)
        if ((piece.mask & cornersOn(side)) == cornersOn(side)) fadeToLand(heights, side, levels.land);
    return true;
}

std::vector<int> edgeShadesOf(const Piece& piece) {
    std::vector<int> shades;
    for (const Side side : sides)
        for (const Tile tile : piece.shades.area().edge(side)) shades.push_back(piece.shades[tile]);
    return shades;
}

}  // namespace vh::mapgen::harvest
