/*
 * Turns the blocks that no chunk covers into triangles grouped by tile. `update` walks the blocks
 * in view, `addBlock` lays down a quad for each and, when magnified and filtered, strips along its
 * sides, and `groupByTile` sorts each layer into runs. The result is kept until the window, the
 * filter or the covered places change. A change in the map's tiles alone does not rebuild it;
 * `clear` does, by forgetting what it was built for.
 */
#include "client/terrain/tile_batch.h"

#include "data/maps/tnt.h"

namespace vh::terrain {
namespace {

// The middles of the first and the last texel of a section. Filtering must not reach beyond them.
constexpr float firstStep = 0.5F / blockSide, last = 1 - firstStep;

// Corners go clockwise from the top left, and side i runs from corner i to the next one.
constexpr std::array<SDL_FPoint, 4> texelCorners{
    {{firstStep, firstStep}, {last, firstStep}, {last, last}, {firstStep, last}}};
constexpr std::array<SDL_Point, 4> outwards{{{0, -1}, {1, 0}, {0, 1}, {-1, 0}}};

// For side 1, the right one, the strip runs from the block's top right to its bottom right corner
// and takes texel corners 0 and 3, the neighbour's left side. At the edge each block shows about
// half of the other, so both reach nearly the same colour; `depth` further in, the strip has faded
// to nothing.
std::array<SDL_Vertex, 4> stripAlong(const std::array<SDL_Vertex, 4>& block, std::size_t side, float depth) {
    const SDL_Point out = outwards[side];
    // The neighbour meets this side with its opposite one, which runs the other way round.
    const SDL_Vertex first{block[side].position, withAlpha(pureWhite, 128), texelCorners[(side + 3) % 4]};
    const SDL_Vertex second{block[(side + 1) % 4].position, withAlpha(pureWhite, 128),
                            texelCorners[(side + 2) % 4]};
    const auto inner = [&](const SDL_Vertex& edge) {
        return SDL_Vertex{{edge.position.x - float(out.x) * depth, edge.position.y - float(out.y) * depth},
                          withAlpha(pureWhite, 0),
                          edge.tex_coord};
    };
    return {first, second, inner(second), inner(first)};
}

}  // namespace

void TileBatch::update(const tnt::Map& map, const MapWindow& window, SDL_ScaleMode filter,
                       const std::vector<ChunkKey>& covered) {
    if (built && built->window == window && built->filter == filter && builtCovered == covered) return;
    built = {window, filter};
    builtCovered = covered;
    quads.loose.clear();
    strips.loose.clear();

    const bool drawable = map.tilesWide > 0 && map.tilesHigh > 0 && window.zoom > 0;
    const GridRange range =
        drawable ? window.touched(blockSide, {0, 0, map.tilesWide - 1, map.tilesHigh - 1}) : GridRange{};
    for (int row = range.top; row <= range.bottom; ++row)
        for (int column = range.left; column <= range.right; ++column) {
            // A covered chunk is passed over in one step: setting the low bits moves to its last
            // column, and the loop goes on to the next chunk. This needs `chunkBlocks` to be a
            // power of two.
            if (std::ranges::binary_search(covered, ChunkKey{0, column / chunkBlocks, row / chunkBlocks}))
                column |= chunkBlocks - 1;
            else addBlock(map, column, row);
        }

    needed.clear();
    for (Layer* layer : {&quads, &strips}) {
        layer->groupByTile();
        for (const Run& run : layer->runs) needed.push_back(run.tile);
    }
    // A tile can have a run in both layers, and `unique` removes just equal neighbours, so the
    // list is sorted first.
    std::ranges::sort(needed);
    needed.erase(std::unique(needed.begin(), needed.end()), needed.end());
}

void TileBatch::clear() {
    if (built) *this = TileBatch();
}

void TileBatch::addBlock(const tnt::Map& map, int column, int row) {
    const MapWindow& window = built->window;
    const float left = window.screenX(column * blockSide), right = window.screenX((column + 1) * blockSide);
    const float top = window.screenY(row * blockSide), bottom = window.screenY((row + 1) * blockSide);
    const bool filtered = built->filter != SDL_ScaleModeNearest;
    // Unfiltered texels may be taken right to the edge, which keeps them where a chunk has them.
    const auto texel = [&](std::size_t corner) {
        const SDL_FPoint inset = texelCorners[corner];
        return filtered ? inset : SDL_FPoint{std::round(inset.x), std::round(inset.y)};
    };
    const std::array<SDL_Vertex, 4> block{{{{left, top}, pureWhite, texel(0)},
                                           {{right, top}, pureWhite, texel(1)},
                                           {{right, bottom}, pureWhite, texel(2)},
                                           {{left, bottom}, pureWhite, texel(3)}}};
    quads.loose.push_back({map.tileMap[row * map.tilesWide + column], block});
    if (!filtered || window.zoom < 1) return;
    for (std::size_t side = 0; side < outwards.size(); ++side) {
        const int x = column + outwards[side].x, z = row + outwards[side].y;
        // At the map's edge there is no neighbour to fade in. The depth is in screen pixels: at
        // zoom 4 it is 2.
        if (x >= 0 && x < map.tilesWide && z >= 0 && z < map.tilesHigh)
            strips.loose.push_back(
                {map.tileMap[z * map.tilesWide + x], stripAlong(block, side, window.zoom / 2)});
    }
}

void TileBatch::Layer::groupByTile() {
    // Sorting brings equal tiles together, so each tile gets one run. Tiles 7, 3, 7 become a run
    // of 6 vertices for 3 and one of 12 for 7.
    std::ranges::sort(loose, {}, &Quad::tile);
    runs.clear();
    vertices.clear();
    vertices.reserve(6 * loose.size());  // the runs point into it
    for (const auto& [tile, corners] : loose) {
        if (runs.empty() || runs.back().tile != tile)
            runs.push_back({tile, {vertices.data() + vertices.size(), 0}});
        for (const int corner : {0, 1, 2, 0, 2, 3}) vertices.push_back(corners[corner]);
        runs.back().vertices = {runs.back().vertices.data(), runs.back().vertices.size() + 6};
    }
}

}  // namespace vh::terrain
