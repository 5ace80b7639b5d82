#include "data/generator/pieces/recut.h"

#include <algorithm>

namespace vh::mapgen {

namespace {

constexpr int widestBand = 8;
constexpr int impossible = 0x1FFFFFFF;

// Which of the two blocks a tile of the band continues.
enum Donating { Before, After };

// One row of tiles across the band. Cut c gives the tiles below position c to the block before the border.
struct BandRow {
    Source options[widestBand][2];
    int firstCut = 0, lastCut = 0;  // Beyond these, a donor would have to give a tile that does not fit.
    int cost[widestBand + 1];       // Of the cheapest seam from the first row down to this cut.
    int previous[widestBand + 1];   // The cut of the row before on that seam.

    Source shown(int position, int cut) const { return options[position][position < cut ? Before : After]; }
};

class Recutter {
  public:
    explicit Recutter(Quilt& laid)
        : quilt(laid),
          draft(quilt.draft),
          donors(quilt.donors),
          half(draft.has(versions::seamRepair) ? 4 : 3) {}

    void recutSeam(Join join);

  private:
    Tile tileAt(int row, int position) const {
        return first + towards(along) * row + towards(across) * position;
    }
    bool keepsHeights(Tile tile) const;
    bool optFits(Source option, Tile tile);
    int mismatch(Source tile, Side side, Source neighbour);
    void findOptions(int row);
    int cutCost(int row, int cut);
    void extendSeams(int row);
    void show(Source option, Tile tile);

    Quilt& quilt;
    Draft& draft;
    Donors& donors;
    const int half;  // The band's tiles on either side of the border.
    Side across = Right, along = Bottom;
    Tile first;
    BandRow rows[blockTiles] = {};
};

bool Recutter::keepsHeights(Tile tile) const {
    return !draft.has(versions::seamRepair) || quilt.nearStart[blockOf(tile)] ||
           quilt.holdsIsland(blockOf(tile));
}

bool Recutter::optFits(Source option, Tile tile) {
    if (!option.exists()) return false;
    const tnt::Map& map = donors.mapOf(option.donor);
    const Area<Cell> sound{{}, map.width - 2, map.height - 8};
    if (!sound.holds(cellsOf(option.tile)) || donors.tileAt(option) >= map.tileCount) return false;
    if (donors.avoidsGreen() && donors.isGreenTile(option)) return false;
    for (const Cell cell : cellsOf(option.tile))
        if (donors.featureAt(option.donor, cell) == harvest::voidCell) return false;
    if (!keepsHeights(tile)) return true;

    // The picture must then go with the heights that are there.
    const int sea = draft.seaLevel;
    bool similar = true, submerged = sea > 0;
    for (const Cell cell : cellsOf(tile)) {
        const int now = draft.heights[cell];
        const int offered = donors.heightAt(option.donor, firstCell(option.tile) + (cell - firstCell(tile)));
        similar &= std::abs(offered - now) <= 12 && (sea == 0 || (offered > sea) == (now > sea));
        submerged &= std::max(offered, now) <= sea;
    }
    return similar || submerged;
}

int Recutter::mismatch(Source tile, Side side, Source neighbour) {
    return tile + towards(side) == neighbour ? 0 : donors.contrast(tile, side, neighbour);
}

void Recutter::findOptions(int number) {
    BandRow& row = rows[number];
    row = {};
    std::ranges::fill(row.cost, impossible);
    for (int position = 0; position < 2 * half; ++position)
        row.options[position][position < half ? Before : After] = quilt.provenance[tileAt(number, position)];

    const auto runsOn = [&](Donating from, int position, int border) {
        const Source option = row.options[border][from] + towards(across) * (position - border);
        if (!optFits(option, tileAt(number, position))) return false;
        row.options[position][from] = option;
        return true;
    };
    row.firstCut = row.lastCut = half;
    while (row.firstCut > 0 && runsOn(After, row.firstCut - 1, half)) --row.firstCut;
    while (row.lastCut < 2 * half && runsOn(Before, row.lastCut, half - 1)) ++row.lastCut;
}

// Among equally good cuts, the one nearest to the border is a little cheaper.
int Recutter::cutCost(int row, int cut) {
    const Source before = cut > 0 ? rows[row].options[cut - 1][Before] : quilt.provenance[tileAt(row, -1)];
    const Source after = cut < 2 * half ? rows[row].options[cut][After] : quilt.provenance[tileAt(row, cut)];
    return mismatch(before, across, after) + std::abs(cut - half);
}

// A seam moves by at most one tile from row to row. Whatever the two cuts, each position shows one of only
// four pairs of tiles, so those are compared first.
void Recutter::extendSeams(int number) {
    const BandRow& above = rows[number - 1];
    BandRow& row = rows[number];
    int pairs[widestBand][2][2];
    for (int position = 0; position < 2 * half; ++position)
        for (const Donating upper : {Before, After})
            for (const Donating lower : {Before, After})
                pairs[position][upper][lower] =
                    mismatch(above.options[position][upper], along, row.options[position][lower]);

    for (int cut = row.firstCut; cut <= row.lastCut; ++cut) {
        const int own = cutCost(number, cut);
        for (int from = std::max(cut - 1, above.firstCut); from <= std::min(cut + 1, above.lastCut); ++from) {
            int total = above.cost[from] + own;
            for (int position = 0; position < 2 * half; ++position)
                total += pairs[position][position < from ? Before : After][position < cut ? Before : After];
            if (total >= row.cost[cut]) continue;
            row.cost[cut] = total;
            row.previous[cut] = from;
        }
    }
}

void Recutter::show(Source option, Tile tile) {
    constexpr std::size_t mostTiles = 16384;
    if (option == quilt.provenance[tile] || draft.graphics.count() >= mostTiles) return;
    quilt.provenance[tile] = option;
    draft.tiles[tile] = donors.intern(option, draft.graphics);
    const bool keeps = keepsHeights(tile);
    for (const Cell cell : cellsOf(tile)) {
        const std::uint8_t offered =
            donors.heightAt(option.donor, firstCell(option.tile) + (cell - firstCell(tile)));
        const bool submerged = draft.seaLevel > 0 && std::max(draft.heights[cell], offered) <= draft.seaLevel;
        if (!keeps || submerged) draft.heights[cell] = offered;
    }
}

void Recutter::recutSeam(Join join) {
    across = join.side;
    along = across == Right ? Bottom : Right;
    first = firstTile(join.after()) - towards(across) * half;
    for (int row = 0; row < blockTiles; ++row) findOptions(row);
    for (int cut = rows[0].firstCut; cut <= rows[0].lastCut; ++cut) rows[0].cost[cut] = cutCost(0, cut);
    for (int row = 1; row < blockTiles; ++row) extendSeams(row);

    // The border itself is always a possible seam, and it wins a tie.
    const BandRow& last = rows[blockTiles - 1];
    int cut = half;
    for (int other = last.firstCut; other <= last.lastCut; ++other)
        if (last.cost[other] < last.cost[cut]) cut = other;
    for (int row = blockTiles - 1; row >= 0; cut = rows[row--].previous[cut])
        for (int position = 0; position < 2 * half; ++position)
            show(rows[row].shown(position, cut), tileAt(row, position));
}

}  // namespace

std::vector<Join> joinsOf(const Area<Block>& blocks) {
    std::vector<Join> joins;
    for (int x = 0; x + 1 < blocks.width; ++x)
        for (int y = 0; y < blocks.height; ++y) joins.push_back({{x, y}, Right});
    for (const Block block : Area<Block>{{}, blocks.width, blocks.height - 1})
        joins.push_back({block, Bottom});
    return joins;
}

void recutSeams(Quilt& quilt) {
    Recutter recutter(quilt);
    for (const Join join : joinsOf(quilt.draft.blocks)) {
        quilt.draft.checkStop();
        recutter.recutSeam(join);
    }
}

}  // namespace vh::mapgen
