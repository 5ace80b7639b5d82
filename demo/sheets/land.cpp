/*
 * Paints the sheets on which the palette, growth, effects, map sections and whole maps can be
 * looked over, each saved as its own PNG. Most functions here work out a layout, open a Board of
 * that size and draw into its cells; whole maps go through Field instead. A Board can't grow, so
 * its size has to be known before the first drawing.
 */
#include "demo/sheets/land.h"

#include "demo/content/effects.h"
#include "demo/content/growth.h"
#include "demo/content/maps.h"
#include "demo/content/missions.h"
#include "demo/content/sections.h"
#include "demo/content/worlds.h"
#include "demo/sheets/field.h"

#include <algorithm>
#include <functional>

namespace vh::demo {

namespace {

constexpr std::uint8_t meadow = colors::grass[4];

void drawPalette(const std::filesystem::path& file) {
    constexpr int patch = 32;
    Board board(16 * patch, 16 * patch, colors::black);
    // Sixteen patches to a row, each two pixels short of its cell so that black lines part them.
    // Index 37 lands in column 5, row 2, at (160, 64).
    for (int i = 0; i < 256; ++i)
        board.fill(i % 16 * patch, i / 16 * patch, patch - 2, patch - 2, static_cast<std::uint8_t>(i));
    board.save(file);
}

// Each world's growth on its own ground, then one tree from the first flame to the last.
void drawGrowth(const std::filesystem::path& file) {
    constexpr int gap = 64, across = 18;
    const int bands = static_cast<int>(worlds().size());
    // The two extra bands hold the relic and the burning tree. A world with more than 18 growths
    // would run off the right edge, where Board clips.
    Board board(across * gap, (bands + 2) * gap, meadow);
    int y = 0;
    for (const World& world : worlds()) {
        board.fill(0, y, board.width, gap, world.ground.meadow[world.ground.meadow.steps / 2]);
        int x = gap / 2;
        for (const auto& [name, growth] : growths()) {
            if (growth.folder != world.folder) continue;
            board.shade(growth.shadow, x, y + gap * 3 / 4);
            board.draw(growth.picture, x, y + gap * 3 / 4);
            x += gap;
        }
        y += gap;
    }
    const Growth& relic = growths().at("oldpump_dead");
    board.shade(relic.shadow, gap / 2, y + gap * 3 / 4);
    board.draw(relic.picture, gap / 2, y + gap * 3 / 4);
    const std::vector<GafFrame>& burning = growths().at("alder4").burning;
    // Spreads the frames evenly over the width, whatever their number: with 10 frames on 1152
    // pixels they stand at 30, 145, 260 and so on.
    for (std::size_t i = 0; i < burning.size(); ++i)
        board.draw(burning[i], static_cast<int>(i) * board.width / static_cast<int>(burning.size()) + 30,
                   y + gap * 7 / 4);
    board.save(file);
}

// Each sequence is a strip; strips stand side by side on shelves, the tallest first.
void drawEffects(const std::filesystem::path& file) {
    constexpr int boardWidth = 1600, mostFrames = 12, gap = 4;
    struct Strip {
        const GafSequence* sequence;
        int frames, left = 0, up = 0, cell = 0, height = 0;
    };
    std::vector<Strip> strips;
    for (const EffectFile& effects : effectFiles())
        for (const GafSequence& sequence : effects.sequences) {
            Strip strip{&sequence, std::min(static_cast<int>(sequence.frames.size()), mostFrames)};
            // Measures all frames, even those that won't be shown. One common left and up for the
            // strip puts the anchor at the same spot in each cell, so movement between frames
            // shows truly.
            for (const GafFrame& frame : sequence.frames) {
                strip.left = std::max(strip.left, frame.xOffset + gap);
                strip.up = std::max(strip.up, frame.yOffset + gap);
                strip.cell = std::max(strip.cell, frame.picture.width + gap);
                strip.height = std::max(strip.height, frame.picture.height + 2 * gap);
            }
            // Keeps a strip within the board: cells of 300 pixels leave room for 5 frames. The
            // wrapping in place relies on this, as a strip moved to a new shelf has to fit there.
            strip.frames = std::min(strip.frames, boardWidth / strip.cell);
            strips.push_back(strip);
        }
    std::ranges::stable_sort(strips, std::greater(), &Strip::height);

    // Walks the layout and returns its total height. It runs twice, first with a draw that does
    // nothing, to size the board, then to paint; both passes must see the same strips to agree.
    auto place = [&](auto draw) {
        int x = 0, y = 0, shelf = 0;
        for (const Strip& strip : strips) {
            if (x + strip.frames * strip.cell > boardWidth) x = 0, y += shelf, shelf = 0;
            draw(strip, x, y);
            x += strip.frames * strip.cell + 4 * gap;
            shelf = std::max(shelf, strip.height);
        }
        return y + shelf;
    };
    Board board(boardWidth, place([](const Strip&, int, int) {}), meadow);
    place([&](const Strip& strip, int x, int y) {
        const std::vector<GafFrame>& frames = strip.sequence->frames;
        for (int i = 0; i < strip.frames; ++i)
            board.draw(frames[static_cast<std::size_t>(i) * frames.size() / strip.frames],
                       x + i * strip.cell + strip.left, y + strip.up);
    });
    board.save(file);
}

// Board::at doesn't check its place, so the tiles must fit on the board from left and top on.
void drawTiles(Board& board, const TileMap& tiles, int left, int top) {
    for (int y = 0; y < tiles.tilesHigh * TileMap::tileSize; ++y)
        for (int x = 0; x < tiles.tilesWide * TileMap::tileSize; ++x)
            board.at(left + x, top + y) = palette()[tiles.at(x, y)];
}

// The same six pieces of each world side by side, to look for seams between them.
void drawSections(const std::filesystem::path& file) {
    constexpr int size = 512;
    constexpr std::string_view pieces[2][3] = {{"coast08a", "coast12b", "coast04c"},
                                               {"coast10a", "flat01", "coast05b"}};
    Board board(6 * size, 6 * size, colors::black);
    // Counts only worlds that have sections, so the others leave no hole. Two worlds share a row
    // of blocks, each 3 pieces wide and 2 high: number 3 starts at column 3, row 2, which is pixel
    // (1536, 1024).
    int number = 0;
    for (const World& world : worlds()) {
        if (world.sections.empty()) continue;
        for (int row = 0; row < 2; ++row)
            for (int col = 0; col < 3; ++col)
                drawTiles(board, paintSection(world, pieces[row][col]), (number % 2 * 3 + col) * size,
                          (number / 2 * 2 + row) * size);
        ++number;
    }
    board.save(file);
}

// The frame spans the whole map, at 16 pixels to a cell.
void drawMap(const MapFile& map, const std::filesystem::path& file) {
    Field(map, {0, 0, map.width * 16, map.height * 16}).draw().save(file);
}

}  // namespace

void drawLandSheets(const std::filesystem::path& folder) {
    drawPalette(folder / "palette.png");
    drawGrowth(folder / "growth.png");
    drawEffects(folder / "effects.png");
    drawSections(folder / "sections.png");
    // The built map is a temporary that lives until drawMap returns, long enough for the Field
    // that refers to it. Sheets are named by plan.file, so two plans with the same one would write
    // to the same path.
    for (const Plan& plan : maps()) drawMap(buildMap(plan), folder / ("map-" + plan.file + ".png"));
    for (const Mission& mission : missions())
        drawMap(buildMap(mission.plan), folder / ("map-" + mission.plan.file + ".png"));
}

}  // namespace vh::demo
