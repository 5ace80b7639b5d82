/*
 * Cuts the game's maps into square blocks of terrain that can be laid side by side. cutLibrary
 * sends the candidates through one Cutter, which loads a map, sorts its features by owner, checks
 * that it belongs to the world, finds its land level and then tries a block at each cutting step.
 * Blocks that pass become pieces, with their tiles, shades and heights, and the map becomes a
 * donor. When all maps are done, land with more varied tiles than usual is marked. The order of
 * maps and blocks fixes the order of the pieces.
 */
#include "data/generator/harvest/library.h"

#include "base/ascii.h"
#include "data/archives/fnv.h"
#include "data/generator/harvest/piece_shape.h"
#include "data/generator/recipe.h"
#include "data/maps/tnt.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>
#include <set>

namespace vh::mapgen::harvest {

namespace {

// Returns the folder in which each feature is first defined, which names its world.
std::map<std::string, std::string> featureOwners(const GameFiles& files) {
    std::map<std::string, std::string> owners;
    for (const std::string& path : files.list("features", ".tdf")) {
        // For "features/acid/trees.tdf", begin is 9 and end is 13, which gives "acid". A file
        // directly in the first folder has no second slash and is skipped.
        const std::size_t begin = path.find('/') + 1, end = path.find('/', begin);
        if (end == std::string::npos) continue;
        // emplace keeps the first owner of a name. The paths are sorted, so that owner is the same
        // on every machine.
        for (const std::string& name : files.readText(path).childNames)
            owners.emplace(name, path.substr(begin, end - begin));
    }
    return owners;
}

// Whose a feature is, as the world that is being cut sees it.
enum class Owner : std::uint8_t { Own, Lender, Everybody, Foreign };

// A map that is being cut.
struct Source {
    const CandidateMap& candidate;
    tnt::Map map;
    std::vector<Owner> owners = {};  // By the map's numbers of features.
    Donor donor = {};
    // This and the shades are indexed by the map's tile numbers, and worked out once per tile
    // before any block is cut.
    std::vector<std::uint64_t> tileDigests = {};
    std::vector<std::uint8_t> tileShades = {};
};

class Cutter {
  public:
    // The world must have rules, because the result is dereferenced unchecked. The library is
    // filled in place and must outlive the cutter.
    Cutter(std::uint8_t world, Edition which, const GameFiles& gameFiles, Library& filled)
        : key(worldKey(world)), rule(*rules(world)), edition(which), files(gameFiles), library(filled) {}

    void cut(const CandidateMap& candidate);

  private:
    Owner ownerOf(const std::string& feature) const;
    bool showsWorld(const Source& source) const;
    Donor levelsOf(const Source& source) const;
    bool isClear(const Source& source, const Area<Cell>& square) const;
    std::optional<Piece> pieceAt(const Source& source, Cell origin) const;
    bool isNew(const Piece& piece, const Source& source);

    const std::string_view key;
    const Rules& rule;
    const Edition edition;
    const GameFiles& files;
    Library& library;
    // This and `folders` are initialized from `files`, so they must be declared after it.
    const Colours colours{files};
    const std::map<std::string, std::string> folders = featureOwners(files);
    // Lasts for all maps of the library, so a block that two maps share is taken once.
    std::set<std::uint64_t> pieceDigests;
};

Owner Cutter::ownerOf(const std::string& feature) const {
    const auto found = folders.find(lowered(feature));
    // A feature that no listed file defines counts as foreign, and isClear then rejects the blocks
    // that hold it.
    if (found == folders.end()) return Owner::Foreign;
    const auto& [name, folder] = *found;
    if (folder == key) return Owner::Own;
    if (folder == rule.borrowWorld) return Owner::Lender;
    // The ground under a wall shows its outline.
    const bool isWall = std::ranges::any_of(std::array{"drag", "teeth", "fort"}, [&](const char* word) {
        return found->first.find(word) != std::string::npos;
    });
    // The test for walls applies to the shared folder alone. A wall from the world's own folder
    // remains its own.
    return folder == "all worlds" && !isWall ? Owner::Everybody : Owner::Foreign;
}

// Maps are often filed under the wrong planet, or under none. What grows on them tells the truth.
bool Cutter::showsWorld(const Source& source) const {
    constexpr int enoughToTell = 50;
    int total = 0, owned = 0, borrowed = 0;
    for (const std::uint16_t feature : source.map.featureAt) {
        // Numbers past the end of the list name no feature, so they do not count towards the
        // total.
        if (feature >= source.owners.size()) continue;
        ++total;
        owned += source.owners[feature] == Owner::Own;
        borrowed += source.owners[feature] == Owner::Lender;
    }
    // With a named planet, half of the features must be its own, and fewer than 50 features are
    // too few to contradict the name.
    if (!source.candidate.world.empty()) return total < enoughToTell || owned * 100 >= total * 50;
    // Borrowed features help once the world's own number 50 and make up a tenth. With 500
    // features, 60 own and 260 borrowed, the sum is 320, or 64 percent, and passes the 60 below.
    // In the first edition the 60 alone fail.
    if (edition == Edition::Second && owned >= enoughToTell && owned * 10 >= total) owned += borrowed;
    return total >= enoughToTell && owned * 100 >= total * 60;
}

// The land's level is the most frequent pair of heights near the level of the world.
Donor Cutter::levelsOf(const Source& source) const {
    const bool hasSea = rule.seaLevel > 0;
    const tnt::Map& map = source.map;
    // On a world without a sea the donor's level is set to 0, whatever the map says.
    Donor donor{source.candidate.tnt, map.width, map.height, map.tileCount, hasSea ? map.seaLevel : 0};
    int counts[256] = {}, land = 0;
    for (const std::uint8_t height : map.heights)
        if (!hasSea || height > donor.seaLevel) ++counts[height], ++land;

    const int reach = edition == Edition::Second ? 255 : 20;
    // Keeps the window above the donor's sea. For a land level of 100, a reach of 20 and a sea at
    // 60, it runs from max(61, 80) = 80 to 120.
    const int low = std::max(hasSea ? std::min(donor.seaLevel, 255) + 1 : 0, rule.landLevel - reach);
    const int high = std::min(rule.landLevel + reach, 255);
    int nearLevel = 0, most = -1;
    for (int height = low; height <= high; ++height) {
        nearLevel += counts[height];
        // The lowest height has no partner inside the window, and at 0 the index before it would
        // be -1. On a tie the lower pair stays.
        if (height == low || counts[height - 1] + counts[height] <= most) continue;
        most = counts[height - 1] + counts[height];
        // Takes the more frequent height of the pair: 300 cells at 90 and 500 at 91 make 91. Equal
        // counts give the lower one.
        donor.landLevel = counts[height - 1] < counts[height] ? height : height - 1;
    }
    // At least a fifth of the land must lie in the window, or the level found says little about
    // the map.
    donor.hasLand = donor.landLevel > donor.seaLevel && land > 0 && 5 * nearLevel >= land;
    return donor;
}

bool Cutter::isClear(const Source& source, const Area<Cell>& square) const {
    constexpr std::uint16_t lastFeature = 0xFFFA;
    const tnt::Map& map = source.map;
    // The second edition is for worlds without a sea, where the donor's sea level is 0. A map that
    // has water all the same would otherwise pass its sea bed off as land.
    const bool mustBeDry = edition == Edition::Second && map.seaLevel > 0;
    // Looks one cell beyond the square, so the square must not touch the edge of the map. The
    // loops in cut keep that distance.
    for (const Cell cell : square.grown(1)) {
        const std::uint16_t feature = map.featureAt[indexOf(cell, map.width)];
        if (feature == voidCell) return false;
        // In the outer ring only void cells matter. Features and water there belong to other
        // blocks.
        if (!square.holds(cell)) continue;
        // Numbers above lastFeature are not features and pass. One at or below it must have a name
        // and an owner that is not foreign.
        if (feature <= lastFeature &&
            (feature >= source.owners.size() || source.owners[feature] == Owner::Foreign))
            return false;
        if (mustBeDry && map.heights[indexOf(cell, map.width)] <= map.seaLevel) return false;
    }
    // No start may lie in the square or within 4 cells of it.
    return std::ranges::none_of(source.candidate.starts,
                                [&](Cell start) { return square.grown(4).holds(start); });
}

std::optional<Piece> Cutter::pieceAt(const Source& source, Cell origin) const {
    const tnt::Map& map = source.map;
    if (!isClear(source, {origin, blockCells, blockCells})) return std::nullopt;
    Piece piece;
    // The number this map will get when cut adds it to the donors, after its pieces. A map that
    // gives none is not added, and the next one takes the number.
    piece.donor = static_cast<int>(library.donors.size());
    piece.origin = origin;
    piece.heights = heightsAt(library, source.donor, map, origin);
    if (!takeShape(piece, library)) return std::nullopt;

    piece.tiles = Grid<Tile, std::uint16_t>(tilesOf(Block{}));
    piece.shades = Grid<Tile, std::uint8_t>(tilesOf(Block{}));
    for (const Tile tile : piece.tiles.area()) {
        // Shifts a tile of the piece to its place on the map: origin {64, 32} is tile {32, 16}, so
        // tile {3, 2} reads {35, 18}.
        const std::uint16_t number = map.tileMap[indexOf(tileOf(origin) + (tile - Tile{}), map.tilesWide)];
        // Also keeps the lookups of shades and digests by this number within their lists.
        if (number >= map.tileCount) return std::nullopt;
        piece.tiles[tile] = number;
        piece.shades[tile] = source.tileShades[number];
    }
    // Groups pieces by the brightness of their edges, in steps of 24: a median of 130 gives band
    // 5.
    piece.band = medianOf(edgeShadesOf(piece)) / 24;
    piece.meanShade = std::accumulate(piece.shades.values.begin(), piece.shades.values.end(), 0) /
                      piece.shades.area().count();
    return piece;
}

bool Cutter::isNew(const Piece& piece, const Source& source) {
    hpi::Fnv digest(digestStart);
    digest.add(piece.heights.values);
    // Tile numbers mean something else on each map, so the pixels' digests stand in for them. This
    // lets equal ground from two maps match.
    for (const std::uint16_t tile : piece.tiles.values) digest.addNumber(source.tileDigests[tile]);
    return pieceDigests.insert(digest.value()).second;
}

std::optional<tnt::Map> loadCandidate(const CandidateMap& candidate, const GameFiles& files) try {
    tnt::Map map = tnt::Map::load(files.tryRead(candidate.tnt).value_or(Bytes{}), candidate.tnt);
    const auto [shorter, longer] = std::minmax(map.width, map.height);
    // The shorter side must measure at least two blocks of 32 cells. A map that fails here or does
    // not load is skipped, and the others are still cut.
    if (shorter < 64 || longer > 4096 || map.tileCount < 1) return std::nullopt;
    return map;
} catch (const std::runtime_error&) {
    return std::nullopt;
}

// Counts tile numbers, so the pieces must all come from one map. The table covers all 65536 values
// of a 16-bit number.
int differentTiles(std::span<const Piece> pieces) {
    std::vector<bool> seen(65536);
    int count = 0;
    for (const Piece& piece : pieces)
        for (const std::uint16_t tile : piece.tiles.values) {
            count += !seen[tile];
            seen[tile] = true;
        }
    return count;
}

void Cutter::cut(const CandidateMap& candidate) {
    if (!candidate.world.empty() && candidate.world != key) return;
    std::optional<tnt::Map> loaded = loadCandidate(candidate, files);
    if (!loaded) return;
    Source source{candidate, std::move(*loaded)};
    const tnt::Map& map = source.map;
    // Must be filled before showsWorld and isClear, which look owners up by feature number.
    for (const std::string& name : map.featureNames) source.owners.push_back(ownerOf(name));
    if (!showsWorld(source)) return;
    source.donor = levelsOf(source);
    // With neither usable land nor a sea, the heights have nothing to be fitted to.
    if (!source.donor.hasLand && source.donor.seaLevel <= 0) return;
    for (std::size_t tile = 0; std::cmp_less(tile, map.tileCount); ++tile) {
        source.tileDigests.push_back(digestOf(pixelsOf(map.tileGfx, tile)));
        source.tileShades.push_back(colours.shadeOf(pixelsOf(map.tileGfx, tile)));
    }

    // The last two columns and the last eight rows of a map are never shown, and often hold rubbish.
    const std::size_t first = library.pieces.size();
    // Starts one step in from the edge. With a height of 128, y + 32 may reach 120, so y stops at
    // 88 at the latest.
    for (int y = cuttingStep; y + blockCells <= map.height - 8; y += cuttingStep)
        for (int x = cuttingStep; x + blockCells <= map.width - 2; x += cuttingStep)
            if (std::optional<Piece> piece = pieceAt(source, {x, y}); piece && isNew(*piece, source))
                library.pieces.push_back(std::move(*piece));
    // Counts over the pieces of this map alone, which begin at `first`.
    source.donor.tilesUsed = differentTiles(std::span(library.pieces).subspan(first));
    if (source.donor.tilesUsed > 0) library.donors.push_back(source.donor);
}

void markBusyLand(std::vector<Piece>& pieces) {
    const auto varietyOf = [](const Piece& piece) { return differentTiles({&piece, 1}); };
    std::vector<int> varieties;
    for (const Piece& piece : pieces)
        if (piece.isLand()) varieties.push_back(varietyOf(piece));
    // For varieties of 40, 90 and 120 the usual one is 90, and just the piece with 120 is busy.
    // Without any land it is 0, and no piece is marked.
    const int usual = medianOf(varieties);
    for (Piece& piece : pieces) piece.busy = piece.isLand() && varietyOf(piece) > usual;
}

}  // namespace

Edition editionFor(std::uint8_t world, std::uint16_t version) {
    // A world without rules is not dry, so it gets the first edition, as do recipes older than
    // pieceCosts.
    const bool isDry = rules(world) && rules(world)->seaLevel == 0;
    return isDry && version >= versions::pieceCosts ? Edition::Second : Edition::First;
}

// Bends a donor's heights so that its sea and land levels meet the library's. With levels 40 and
// 80 here and 60 and 110 on the donor, 30 becomes 40 * 30 / 60 = 20, 85 becomes 40 + 25 * 40 / 50
// = 60, and 130 becomes 130 + 80 - 110 = 100. The parts join at both levels: 60 gives 40 and 110
// gives 80.
std::uint8_t rawHeight(const Library& library, const Donor& donor, int height) {
    const int sea = library.seaLevel, land = library.landLevel;
    const auto byte = [](std::int64_t value) {
        return static_cast<std::uint8_t>(std::min<std::int64_t>(value, 255));
    };
    // Without a sea the whole relief is shifted, but never below 1.
    if (sea == 0) return byte(std::max(1, height + land - donor.landLevel));
    // A donor whose sea level is 0 has its lowest ground put at sea level, which also avoids
    // dividing by zero.
    if (height <= donor.seaLevel) return byte(donor.seaLevel <= 0 ? sea : sea * height / donor.seaLevel);
    const std::int64_t aboveSea = std::int64_t{height} - donor.seaLevel;
    if (!donor.hasLand) return byte(sea + aboveSea);
    if (height > donor.landLevel) return byte(height + land - donor.landLevel);
    // The divisor is positive: the height is above the donor's sea and no higher than its land.
    return byte(sea + aboveSea * (land - sea) / (std::int64_t{donor.landLevel} - donor.seaLevel));
}

Library cutLibrary(std::uint8_t world, Edition edition, const GameFiles& files,
                   const Candidates& candidates) {
    // The world must have rules. The levels go in first because the cutter needs them to fit
    // heights.
    Library library{candidates.manifest, rules(world)->seaLevel, rules(world)->landLevel, {}, {}};
    Cutter cutter(world, edition, files, library);
    for (const CandidateMap& candidate : candidates.maps) cutter.cut(candidate);
    // This type of error is the one that the cache keeps.
    if (library.pieces.empty())
        throw NoPieces("no terrain pieces could be cut from the game's " + std::string(worldRow(world).name) +
                       " maps");
    // Waits for the last map, because the usual variety is taken over the whole library.
    markBusyLand(library.pieces);
    return library;
}

}  // namespace vh::mapgen::harvest
