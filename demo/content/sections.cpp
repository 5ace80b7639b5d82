#include "demo/content/sections.h"

#include "demo/art/noise.h"
#include "demo/content/section_shapes.h"
#include "demo/content/worlds.h"
#include "demo/land/ground.h"
#include "demo/writers/land.h"

#include <algorithm>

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

void addSectionJobs(std::vector<FileJob>& jobs) {
    for (const World& world : worlds())
        for (const LandPiece& piece : landPieces()) {
            if (world.sections.empty()) continue;
            jobs.push_back([&world, &piece] {
                // One of them is from an older tool, with wider cells.
                const int version = piece.name == "flat06" ? 2 : 3;
                Bytes file = writeSct(paintPiece(world, piece), piece.heights, version);
                if (version == 2) file.resize(file.size() + 3);  // which also left some bytes behind the end
                return std::pair("sections/" + std::string(world.sections) + "/" + piece.name + ".sct",
                                 std::move(file));
            });
        }
}

}  // namespace vh::demo
