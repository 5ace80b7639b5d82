#include "demo/content/sections.h"

#include "demo/art/noise.h"
#include "demo/content/worlds.h"
#include "demo/land/ground.h"
#include "demo/writers/land.h"

#include <algorithm>
#include <cstdlib>

namespace vh::demo {

namespace {

constexpr int margin = 4;

// With a margin that repeats the border, so that the painter sees level ground beyond it.
Terrain terrainOf(const LandPiece& piece, const World& world) {
    const auto letters = [&](std::size_t from) {
        return static_cast<std::uint32_t>(piece.name[piece.name.size() - from]);
    };
    Terrain terrain{.width = piece.wide + 2 * margin,
                    .height = piece.high + 2 * margin,
                    .seaLevel = world.sectionSea,
                    .heights = {},
                    .margin = margin,
                    .seed = hash(letters(1), letters(2), static_cast<std::uint32_t>(piece.name.front()))};
    for (int row = -margin; row < piece.high + margin; ++row)
        for (int col = -margin; col < piece.wide + margin; ++col) {
            const std::uint8_t height =
                piece.heights[static_cast<std::size_t>(std::clamp(row, 0, piece.high - 1)) * piece.wide +
                              std::clamp(col, 0, piece.wide - 1)];
            terrain.heights.push_back(height);
            // Only hills have marks of their own. Level ground is the same everywhere: its tiles are
            // scattered over the plains, and the fewer there are, the sooner a random map is made.
            const double hill = eased(height - pieceGround, 3, 8),
                         growth = noise(col / 9.0, row / 9.0, terrain.seed);
            terrain.variety.push_back(hill);
            if (world.ground.meadow.first != colors::grass.first) continue;
            terrain.woods.push_back(hill * eased(growth, 0, 0.3));
            terrain.tracks.push_back(hill * eased(-growth, 0.1, 0.4));
        }
    return terrain;
}

TileMap paintPiece(const World& world, const LandPiece& piece) {
    return paintGround(terrainOf(piece, world), world.ground);
}

}  // namespace

TileMap paintSection(const World& world, std::string_view name) {
    return paintPiece(world, *std::ranges::find(landPieces(), name, &LandPiece::name));
}

// The map generator strews tiles of level ground over the plains, and takes a tile for level when its own
// four corners are. But high ground leans over what lies north of it. Where a slope shows in such a tile, one
// of its corners is raised by a trifle, or shreds of hills would lie about on the plains.
std::vector<std::uint8_t> heightsInFile(const LandPiece& piece) {
    constexpr int trifle = 3;  // the least that does not pass for level
    std::vector<std::uint8_t> heights = piece.heights;
    const auto cell = [&](int col, int row) {
        return static_cast<std::size_t>(row) * static_cast<std::size_t>(piece.wide) +
               static_cast<std::size_t>(col);
    };
    const auto isLevel = [&](int left, int top, int right, int bottom) {
        for (int row = std::max(top, 0); row <= std::min(bottom, piece.high - 1); ++row)
            for (int col = std::max(left, 0); col <= std::min(right, piece.wide - 1); ++col)
                if (std::abs(piece.heights[cell(col, row)] - pieceGround) >= trifle) return false;
        return true;
    };
    for (int row = 0; row < piece.high; row += 2)
        for (int col = 0; col < piece.wide; col += 2)
            if (isLevel(col, row, col + 1, row + 1) && !isLevel(col - 1, row, col + 3, row + 5))
                // Not on the border, where pieces meet.
                heights[cell(col + 2 < piece.wide ? col + 1 : col, row + 2 < piece.high ? row + 1 : row)] =
                    pieceGround + trifle;
    return heights;
}

void addSectionJobs(std::vector<FileJob>& jobs) {
    for (const World& world : worlds())
        for (const LandPiece& piece : landPieces()) {
            if (world.sections.empty()) continue;
            jobs.push_back([&world, &piece] {
                // One of them is from an older tool, with wider cells.
                const int version = piece.name == "flat06" ? 2 : 3;
                Bytes file = writeSct(paintPiece(world, piece), heightsInFile(piece), version);
                if (version == 2) file.resize(file.size() + 3);  // which also left some bytes behind the end
                return std::pair("sections/" + std::string(world.sections) + "/" + piece.name + ".sct",
                                 std::move(file));
            });
        }
}

}  // namespace vh::demo
