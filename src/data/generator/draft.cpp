/*
 * Sets up the state that one attempt at a random map works on, and turns it into the finished map.
 * The constructor derives amounts, start places and empty grids from a recipe and an attempt
 * number. TileGraphics numbers the tile pictures that the tile grid refers to, and finish() moves
 * it all into a tnt::Map, which leaves the draft spent. The version in the recipe chooses between
 * older and newer arithmetic.
 */
#include "data/generator/draft.h"

#include "base/detmath.h"
#include "data/generator/game_files.h"

#include <algorithm>
#include <numbers>
#include <stdexcept>

namespace vh::mapgen {

namespace {

Amounts amountsOf(const Params& recipe, int attempt) {
    const auto read = [&](Slider slider, int whenNotOffered) -> int {
        // The oldest version counts every slider but two, whatever the world; later ones ask
        // worldHas. A slider that does not count yields its fallback, not what the recipe says.
        const bool counts = recipe.version == versions::oldest
                                ? slider != Slider::Shoreline && slider != Slider::Islands
                                : worldHas(recipe.world, slider, recipe.version);
        return counts ? sliderValue(recipe, slider) : whenNotOffered;
    };
    Amounts amounts{.hills = read(Slider::Hills, 128),
                    .water = read(Slider::Water, harvest::seaAbsent(recipe.world)),
                    .shoreline = read(Slider::Shoreline, 128),
                    .islands = read(Slider::Islands, 0),
                    .metal = read(Slider::Metal, 128),
                    .trees = read(Slider::Trees, 0),
                    .rocks = read(Slider::Rocks, 0)};
    // Later attempts ask for less. Any retry gives up the hills; the last one also gives up water
    // and rocks, and trees where the world has harvest rules.
    if (attempt > 0) amounts.hills = 0;
    if (attempt == Attempt::last) amounts.water = amounts.rocks = 0;
    if (attempt == Attempt::last && harvest::rules(recipe.world)) amounts.trees = 0;
    return amounts;
}

// The starts lie on an ellipse of 72 % of the map's size. The first is an eighth of a gap south of east.
Cell startOf(const Params& recipe, int player) {
    const int width = recipe.width, height = recipe.height;
    if (recipe.version == versions::oldest) {
        const double angle = (player + 0.125) * 2 * std::numbers::pi / recipe.players;
        return {static_cast<int>(width * detmath::cosExact(angle) * 0.36 + width / 2),
                static_cast<int>(height * detmath::sinExact(angle) * 0.36 + height / 2)};
    }
    // In units of 65536 a turn. With 4 players the first gets 65536 / 32 = 2048, an eighth of the
    // quarter turn between neighbours.
    const int angle = (8 * player + 1) * 4 * quarterTurn / (8 * recipe.players);
    // Multiplies before it divides, to keep precision; sizes up to 3640 fit an int. For size 256
    // and the sine 3196 of angle 2048 this gives 128 + 17 = 145.
    const auto along = [](int size, int sine) { return size / 2 + size * sine * 36 / (100 * sineUnit); };
    return {along(width, isin(angle + quarterTurn)), along(height, isin(angle))};
}

}  // namespace

std::vector<Cell> startsOf(const Params& recipe) {
    const Params clean = sanitize(recipe);
    std::vector<Cell> starts;
    for (int player = 0; player < clean.players; ++player) starts.push_back(startOf(clean, player));
    return starts;
}

std::uint16_t TileGraphics::append(ByteView tiles) {
    const std::size_t first = count();
    // Tile numbers have 16 bits. The test comes before the insertion, so a throw leaves the store
    // as it was. The number returned is that of the first new tile, and the rest follow in order.
    if (first + tiles.size() / tnt::tilePixels > 65535)
        throw std::runtime_error("random map: too many source tiles");
    pixels.insert(pixels.end(), tiles.begin(), tiles.end());
    return static_cast<std::uint16_t>(first);
}

std::uint16_t TileGraphics::internTile(ByteView tile) {
    const std::uint64_t digest = digestOf(tile);
    // Different tiles may share a digest, so the pixels decide. Tiles that came in through
    // append() alone have no digest here and are not found.
    for (auto [known, end] = byDigest.equal_range(digest); known != end; ++known)
        if (std::ranges::equal(tile, pixelsOf(pixels, known->second))) return known->second;
    return byDigest.emplace(digest, append(tile))->second;
}

// Drops the tiles that the map does not use and renumbers the rest in their old order: a map of 5,
// 2, 5 becomes 1, 0, 1. Each entry must be below count(). The digests are not carried over, so
// internTile() does not recognise the tiles kept.
void TileGraphics::compact(std::vector<std::uint16_t>& tileMap) {
    std::vector<bool> used(count());
    for (const std::uint16_t tile : tileMap) used[tile] = true;
    TileGraphics kept;
    std::vector<std::uint16_t> newNumber(count());
    for (std::size_t tile = 0; tile < count(); ++tile)
        if (used[tile]) newNumber[tile] = kept.append(pixelsOf(pixels, tile));
    for (std::uint16_t& tile : tileMap) tile = newNumber[tile];
    *this = std::move(kept);
}

// The recipe must be sanitized already. Members are initialised in the order the class declares
// them, so recipe, attempt, heights and tiles must be declared before the members built from them.
Draft::Draft(const Params& cleanRecipe, const Attempt& thisAttempt, StopToken stopToken)
    : recipe(cleanRecipe),
      rules(harvest::rules(recipe.world)),
      attempt(thisAttempt),
      amounts(amountsOf(recipe, attempt.number)),
      blocks{{}, recipe.width / blockCells, recipe.height / blockCells},
      starts(startsOf(recipe)),
      stop(std::move(stopToken)),
      dice(diceFor(Stream::Main)),
      heights({{}, recipe.width, recipe.height}),
      tiles({{}, recipe.width / tileCells, recipe.height / tileCells}),
      tileUsed(tiles.area()),
      featureAt(heights.area(), tnt::noFeature) {}

void Draft::reseed(Stream stream) {
    // Recipes older than this go on drawing from the main stream, where one draw more or less
    // shifts all that follow.
    if (has(versions::ownStreams)) dice = diceFor(stream);
}

void Draft::checkStop() const {
    if (isStopped(stop)) throw std::runtime_error("random map: stopped");
}

Result finish(Draft&& draft) {
    Result result{{}, draft.starts};
    tnt::Map& map = result.map;
    map.width = draft.heights.width;
    map.height = draft.heights.height;
    map.seaLevel = draft.seaLevel;
    map.tilesWide = draft.tiles.width;
    map.tilesHigh = draft.tiles.height;
    map.heights = std::move(draft.heights.values);
    map.featureAt = std::move(draft.featureAt.values);
    map.tileMap = std::move(draft.tiles.values);
    // Counted before release() hands the pixels over.
    map.tileCount = static_cast<std::int32_t>(draft.graphics.count());
    map.tileGfx = draft.graphics.release();
    // Needs map.heights in place, as it takes its size, one element a cell.
    map.cellExtra.resize(map.heights.size());
    map.featureNames = std::move(draft.featureNames);
    return result;
}

}  // namespace vh::mapgen
