/*
 * Builds the terrain of a section world by stamping sections onto the draft's tiles and heights,
 * layer upon layer. The carpet covers the whole map but leaves its tiles unmarked, while sea and
 * islands mark theirs in `tileUsed`, which the hills read to keep off them. The coasts are sorted
 * once, when the layer object is built, and both sea and islands draw their pieces from them. The
 * steps in `laySections` must keep their order, since the later ones read the heights and marks
 * that the earlier ones leave.
 */
#include "data/generator/terrain/section_world.h"

#include "data/generator/terrain/height_seams.h"
#include "data/generator/terrain/water_layout.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vh::mapgen {

namespace {

using TileNumbers = std::vector<std::uint16_t>;

// Drops the tiles that are more than 8 % lighter or darker than most, if enough are left.
void keepEvenlyLit(TileNumbers& tiles, const TileGraphics& graphics, const Colours& colours) {
    // Without colours there is nothing to measure, and a list of eight tiles or fewer is not
    // thinned out.
    if (!colours.arePresent() || tiles.size() <= 8) return;
    std::vector<int> lights;
    for (const std::uint16_t tile : tiles) {
        int sum = 0;
        for (const std::uint8_t pixel : pixelsOf(graphics.all(), tile)) sum += colours.luminance(pixel);
        lights.push_back(sum / tnt::tilePixels);
    }
    const int usual = medianOf(lights);
    TileNumbers even;
    // With a usual light of 100 a tile of 92 stays, since 800 is not above 800, and one of 91
    // goes.
    for (std::size_t i = 0; i < tiles.size(); ++i)
        if (100 * std::abs(usual - lights[i]) <= 8 * usual) even.push_back(tiles[i]);
    if (even.size() >= 4) tiles = std::move(even);
}

// Holds what the layers share. One object serves one draft, because it remembers which sections'
// graphics that draft has already taken in.
class SectionLayer {
  public:
    SectionLayer(Draft& map, const Stock& all)
        : draft(map),
          stock(all),
          coasts(sortCoasts(draft, stock)),
          firstTiles(stock.sections.size()),
          openWater(draft.tiles.area()) {}

    void layCarpet(const Colours& colours);
    void laySea();
    void layIslands();
    void layHills();

  private:
    std::uint16_t tileBaseOf(std::size_t section);
    std::uint16_t numberOf(std::size_t section, Tile tile);
    Area<Tile> extentOf(std::size_t section, Tile origin) const;
    void stamp(std::size_t section, Tile origin);
    TileNumbers flatTiles(const Colours& colours);
    void fillWithWater(Block block);
    void layIslandsInOpenWater();
    void layIslandsInPlainBlocks();
    int tryIsland(std::size_t section, Tile origin, int margin);

    Draft& draft;
    const Stock& stock;
    // Made from `draft` and `stock`, so it must stay declared below them: members are built in the
    // order of their declaration.
    const Coasts coasts;
    std::vector<std::optional<std::uint16_t>> firstTiles;  // Of the sections whose pictures are in the map.
    Marks<Tile> openWater;                                 // Where an island may still go.
};

// Adds a section's graphics to the map when they are first asked for, and remembers where they
// begin. A section that is stamped many times is so added once, and one that is never asked for
// takes no room.
std::uint16_t SectionLayer::tileBaseOf(std::size_t section) {
    std::optional<std::uint16_t>& first = firstTiles[section];
    if (!first) first = draft.graphics.append(stock.sections[section].tileGfx);
    return *first;
}

// Turns a tile of the section into its number in the map: entry 5 of a section whose graphics
// begin at 300 becomes 305.
std::uint16_t SectionLayer::numberOf(std::size_t section, Tile tile) {
    return static_cast<std::uint16_t>(tileBaseOf(section) + stock.sections[section].tileMap[tile]);
}

Area<Tile> SectionLayer::extentOf(std::size_t section, Tile origin) const {
    return {origin, stock.sections[section].tileMap.width, stock.sections[section].tileMap.height};
}

// Tests neither the map's bounds nor what lies beneath. `laySea` passes only sections of a block's
// size at the block's first tile; `tryIsland` and `layHills` test the extent beforehand.
void SectionLayer::stamp(std::size_t section, Tile origin) {
    const Area<Tile> extent = extentOf(section, origin);
    for (const Tile tile : extent) draft.tiles[tile] = numberOf(section, Tile{} + (tile - origin));
    draft.tileUsed.fill(extent, true);
    draft.heights.paste(stock.sections[section].heights, firstCell(origin));
}

// Returns the tiles of level ground in up to twelve sections of the pool.
TileNumbers SectionLayer::flatTiles(const Colours& colours) {
    Choices order = stock.pool;
    draft.dice.shuffle(order);
    const auto isLevel = [this](int height) { return std::abs(height - stock.baseLevel) <= 2; };
    TileNumbers flat;
    int givers = 0;
    for (const std::size_t number : order) {
        const Sct& section = stock.sections[number];
        std::vector<Tile> level;
        for (const Tile tile : section.tileMap.area())
            if (section.heights.all(cellsOf(tile), isLevel)) level.push_back(tile);
        // Such a section gives no tiles at all and does not count towards the twelve.
        if (level.size() < 4) continue;
        // `numberOf` also brings the graphics into the map, where `keepEvenlyLit` reads their
        // pixels.
        for (const Tile tile : level) flat.push_back(numberOf(number, tile));
        if (++givers == 12) break;
    }
    // `unique` finds only equal neighbours, so the list is sorted first. With duplicates left in,
    // a tile that a section repeats would be drawn more often.
    std::ranges::sort(flat);
    flat.erase(std::unique(flat.begin(), flat.end()), flat.end());
    keepEvenlyLit(flat, draft.graphics, colours);
    // The draws in `layCarpet` need at least one tile. The pool has a first section, because
    // `loadSections` throws when it is empty.
    if (flat.empty()) flat.push_back(numberOf(stock.pool.front(), {}));
    return flat;
}

void SectionLayer::layCarpet(const Colours& colours) {
    draft.heights.fill(draft.heights.area(), static_cast<std::uint8_t>(stock.baseLevel));
    const TileNumbers flat = flatTiles(colours);
    // Among three or more tiles one always differs from both neighbours; among two there may be
    // none. After four redraws a repeat is accepted.
    const int redraws = flat.size() > 2 ? 4 : 0;
    for (const Tile at : draft.tiles.area()) {
        if (at.x == 0) draft.checkStop();
        const auto repeatsNeighbour = [&](std::uint16_t tile) {
            return (at.x > 0 && tile == draft.tiles[at - east]) ||
                   (at.y > 0 && tile == draft.tiles[at - south]);
        };
        std::uint16_t tile = draft.dice.oneOf(flat);
        for (int left = redraws; left > 0 && repeatsNeighbour(tile); --left) tile = draft.dice.oneOf(flat);
        draft.tiles[at] = tile;
    }
}

// Needs a water tile in `coasts`. `laySea` calls this only for blocks that are all water, as
// `layWater` leaves no mixed pattern without terrain.
void SectionLayer::fillWithWater(Block block) {
    const Coasts::WaterTile water = *coasts.waterTile();
    draft.tiles.fill(tilesOf(block), numberOf(water.coast, water.tile));
    draft.tileUsed.fill(tilesOf(block), true);
    draft.heights.fill(cellsOf(block), static_cast<std::uint8_t>(coasts.minLevel));
    openWater.fill(tilesOf(block), true);
}

void SectionLayer::laySea() {
    const WaterLayout layout = layWater(draft, coasts);
    for (const Block block : draft.blocks) {
        draft.checkStop();
        const CornerMask mask = maskOf(layout.corners, block);
        const Choices& set = coasts.sets[mask];
        if (mask == allLand) continue;
        // No section shows this pattern, so one water tile is repeated over the whole block.
        // Otherwise old recipes draw the section from the shared dice, and newer ones pick it by a
        // hash of the block's position.
        if (set.empty()) fillWithWater(block);
        else if (!draft.has(versions::ownStreams)) stamp(draft.dice.oneOf(set), firstTile(block));
        else
            stamp(set[draft.hashed(Stream::BlockChoice, keyOf(block.x, block.y)) % set.size()],
                  firstTile(block));
    }
    if (layout.hasWater()) draft.seaLevel = seaLevelOver(coasts.minLevel, draft, stock) & 255;
}

// Returns how many tiles the island has covered; 0 when it, or the margin round it, has found no open water.
int SectionLayer::tryIsland(std::size_t section, Tile origin, int margin) {
    const Area<Tile> extent = extentOf(section, origin), all = openWater.area();
    // The margin is cut off at the map's edge, so an island may touch the border of the map.
    if (!all.holds(extent) || !openWater.allAre(extent.grown(margin).within(all), true)) return 0;
    stamp(section, origin);
    // The margin itself stays open. The next island brings its own, so with a margin of 1 at least
    // one tile of water parts the two.
    openWater.fill(extent, false);
    return extent.count();
}

void SectionLayer::layIslandsInOpenWater() {
    const int waterCut = waterCutOf(draft, stock);
    std::int64_t open = 0;
    // Replaces the marks of `fillWithWater` by a test of the heights, so deep water within stamped
    // coast sections counts too. Each mark that is set adds 1 to `open`.
    for (const Tile tile : openWater.area())
        open += openWater[tile] =
            draft.heights.all(cellsOf(tile), [=](int height) { return height <= waterCut; });

    Dice dice = draft.diceFor(Stream::IslandPieces);
    std::vector<Block> blocks(draft.blocks.begin(), draft.blocks.end());
    dice.shuffle(blocks);
    // At its end the slider asks for half of the open water: 5100 open tiles and a slider of 160
    // give 1600.
    std::int64_t wanted = open * draft.amounts.islands / (2 * 255);
    // Every block gets one try per pass, with a new piece and a new place, until enough tiles are
    // covered.
    for (int pass = 0; pass < 2; ++pass)
        for (auto block = blocks.begin(); block != blocks.end() && wanted > 0; ++block) {
            const std::size_t section = dice.oneOf(coasts.islandPieces);
            const Area<Tile> size = extentOf(section, {});
            // The piece is centred on a random tile of the block and may reach into the blocks
            // beside it. A failed try takes off 0, and the last island may overshoot the goal.
            wanted -=
                tryIsland(section, dice.placeIn(tilesOf(*block)) - Step{size.width / 2, size.height / 2}, 1);
        }
}

// Old recipes put islands only into the blocks that `fillWithWater` has made.
void SectionLayer::layIslandsInPlainBlocks() {
    std::vector<Block> blocks;
    // `fillWithWater` marks whole blocks, so the first tile speaks for all of its block.
    for (const Block block : draft.blocks)
        if (openWater[firstTile(block)]) blocks.push_back(block);
    // Comes to 128 tiles per block at the slider's end: 10 blocks and a slider of 51 give 6528000
    // / 25500 = 256.
    const std::int64_t share = std::ssize(blocks) * draft.amounts.islands * 12800;
    std::int64_t wanted = share < 25600 ? 0 : share / 25500;
    for (std::size_t tries = 0; tries < 8 * blocks.size() && wanted > 0; ++tries) {
        const Block block = draft.dice.oneOf(blocks);
        const std::size_t section = draft.dice.oneOf(coasts.islandPieces);
        const Area<Tile> size = extentOf(section, {});
        // These are the origins that keep the piece inside its block. A piece 8 tiles narrower
        // than the block has 9 columns to start in; one as wide or wider has just the first.
        const Area<Tile> origins{firstTile(block), std::max(1, blockTiles + 1 - size.width),
                                 std::max(1, blockTiles + 1 - size.height)};
        wanted -= tryIsland(section, draft.dice.placeIn(origins), 0);
    }
}

void SectionLayer::layIslands() {
    if (draft.amounts.islands == 0 || coasts.islandPieces.empty()) return;
    if (draft.has(versions::ownStreams)) layIslandsInOpenWater();
    else layIslandsInPlainBlocks();
}

void SectionLayer::layHills() {
    Choices hills = stock.pool;
    // Sections with a relief of 10 or less hardly stand out from the carpet. They serve only when
    // the pool has nothing steeper.
    std::erase_if(hills, [this](std::size_t i) { return stock.sections[i].range.relief() <= 10; });
    if (hills.empty()) hills = stock.pool;

    draft.reseed(Stream::Hills);
    const std::int64_t free = std::ranges::count(draft.tileUsed.values, 0);
    // At its end the slider asks for 85 % of the free tiles: 3000 free tiles and a slider of 51
    // give 510. Old recipes keep the sum in floating point, so that their maps come out the same.
    const double wanted = draft.has(versions::integers)
                              ? static_cast<double>(free * draft.amounts.hills * 85 / (100 * 255))
                              : draft.amounts.hills / 255.0 * (static_cast<double>(free) * 0.85);
    const Area<Tile> all = draft.tiles.area();
    for (int tries = 0, covered = 0; covered < wanted && tries < 4 * all.count(); ++tries) {
        if (tries % 4096 == 0) draft.checkStop();
        const Tile origin = draft.dice.placeIn(all);
        // Leaves before a section is drawn. Moving this test below the draw would shift all later
        // draws and change the map.
        if (draft.tileUsed[origin]) continue;
        const std::size_t section = draft.dice.oneOf(hills);
        const Area<Tile> extent = extentOf(section, origin);
        // Most tries fail, and the opposite corner says so soonest.
        if (!all.holds(extent) || draft.tileUsed[{extent.right() - 1, extent.bottom() - 1}] ||
            !draft.tileUsed.allAre(extent, false))
            continue;
        stamp(section, origin);
        covered += extent.count();
    }
}

}  // namespace

void laySections(Draft& draft, const Stock& stock, const Colours& colours) {
    SectionLayer layer(draft, stock);
    layer.layCarpet(colours);
    layer.laySea();
    layer.layIslands();
    // Comes before the hills, so their heights stay as their sections have them.
    smoothBlockBorders(draft);
    layer.layHills();
}

}  // namespace vh::mapgen
