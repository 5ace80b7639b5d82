/*
 * Measures every patch of the quilt once, so that pricing can read ready numbers. The usual
 * brightness of land and water borders comes first, because the facts of each piece are measured
 * against it. When all pieces have their facts, a last step links those that touched or overlapped
 * in their donor. The facts stand in the same order as the patches, so one index serves both.
 */
#include "data/generator/pieces/piece_facts.h"

#include "data/generator/harvest/piece_shape.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace vh::mapgen {

namespace {

int usualEdgeShade(const Quilt& quilt, const Choices& among) {
    std::vector<int> shades;
    for (const std::size_t i : among)
        for (const int shade : harvest::edgeShadesOf(quilt.patches[i].piece)) shades.push_back(shade);
    return medianOf(std::move(shades));
}

int countOf(const std::vector<std::uint8_t>& values, auto test) {
    return static_cast<int>(std::ranges::count_if(values, test));
}

// Looks at the border between each line of tiles and the next, in both directions. A run grows
// while just one of the two tiles is watery, and counts if it is longer than 5: a run of 6 adds 6,
// a run of 5 nothing.
int stripesOf(const Grid<Tile, std::uint8_t>& shades, int waterLum) {
    const auto isWatery = [&](Tile tile) { return std::abs(shades[tile] - waterLum) <= 8; };
    int score = 0;
    for (const auto& [across, along] : {std::pair(east, south), std::pair(south, east)})
        for (int line = 0; line + 1 < blockTiles; ++line)
            for (int position = 0, run = 0; position <= blockTiles; ++position) {
                // The position goes one past the block to close a run that reaches the edge. The
                // range test stands first in the condition, so the shades are not read there.
                const Tile tile = Tile{} + across * line + along * position;
                if (position < blockTiles && isWatery(tile) != isWatery(tile + across)) ++run;
                else if (const int length = std::exchange(run, 0); length > 5) score += length;
            }
    return score;
}

PieceSide sideOf(const Patch& patch, Side side, int usualShade, Donors& donors) {
    PieceSide edge;
    std::ranges::transform(patch.heights.area().edge(side), edge.heights.begin(),
                           [&](Cell cell) { return patch.heights[cell]; });
    auto shade = edge.shades.begin();
    auto colour = edge.colours.begin();
    for (const Tile tile : tilesOf(Block{}).edge(side)) {
        *shade++ = patch.piece.shades[tile];
        // Each signature goes in right behind the last, so the colours follow the order of the
        // tiles along the side.
        colour = std::ranges::copy(donors.edgeSignature(patch.sourceOf(tile), side), colour).out;
        // The first 6 steps of difference are free: a shade of 50 against a usual 40 adds 4.
        edge.shadeError += std::max(std::abs(patch.piece.shades[tile] - usualShade) - 6, 0);
    }
    const int sea = donors.library().seaLevel;
    // Finds the first cell that is not on the same side of sea level as cell 0. With the sea at 3,
    // heights 0, 0, 5 give a cut of 2. Later crossings are ignored, and a side without any keeps
    // no cut.
    const auto shore = std::ranges::find_if(
        edge.heights, [&](int height) { return (height > sea) != (edge.heights[0] > sea); });
    if (shore != edge.heights.end()) edge.shoreCut = static_cast<int>(shore - edge.heights.begin());
    return edge;
}

PieceFacts factsOf(const Patch& patch, const Survey& survey, Donors& donors) {
    const harvest::Piece& piece = patch.piece;
    const int sea = donors.library().seaLevel, cells = patch.heights.area().count();
    PieceFacts facts;
    for (const Side side : sides)
        facts.sides[side] = sideOf(patch, side, piece.isLand() ? survey.landLum : survey.waterLum, donors);
    facts.landPercent = countOf(patch.heights.values, [=](int height) { return height > sea; }) * 100 / cells;
    // Shallow means above a third of sea level and not above the sea itself: with the sea at 90,
    // heights 31 to 90.
    facts.shallowPercent =
        countOf(patch.heights.values, [=](int height) { return height > sea / 3 && height <= sea; }) * 100 /
        cells;
    facts.landShadeOff =
        countOf(piece.shades.values, [&](int shade) { return std::abs(shade - survey.landLum) > 10; });
    facts.waterShadeOff =
        countOf(piece.shades.values, [&](int shade) { return std::abs(shade - survey.waterLum) > 12; });
    if (!piece.isLand()) facts.stripeScore = stripesOf(piece.shades, survey.waterLum);
    return facts;
}

void findNeighbours(const std::vector<Patch>& patches, Survey& survey) {
    std::map<std::tuple<int, int, int>, std::size_t> byPlace;
    // Donor and origin together identify a piece, so a lookup finds a neighbour without comparing
    // all pairs.
    for (std::size_t i = 0; i < patches.size(); ++i)
        byPlace[{patches[i].piece.donor, patches[i].piece.origin.x, patches[i].piece.origin.y}] = i;
    for (std::size_t i = 0; i < patches.size(); ++i) {
        const auto pieceAt = [&](Step step) -> std::optional<std::size_t> {
            const Cell origin = patches[i].piece.origin + step;
            const auto found = byPlace.find({patches[i].piece.donor, origin.x, origin.y});
            return found != byPlace.end() ? std::optional(found->second) : std::nullopt;
        };
        // A whole block away lies the piece that continues this one; a single cutting step away
        // lie those that share its ground. The zero step finds the piece itself, which the test
        // against i keeps out.
        for (const Side side : sides)
            survey.pieces[i].sides[side].beyond = pieceAt(towards(side) * blockCells);
        for (const Cell around : Area<Cell>::around({}, 1))
            if (const auto other = pieceAt((around - Cell{}) * harvest::cuttingStep); other && other != i)
                survey.pieces[i].overlapping.push_back(*other);
    }
}

int wholeFeaturesOf(const harvest::Piece& piece, const Quilt& quilt, const FeatureLists& features) {
    const std::vector<const Carry*> carried =
        features.carriedOf(quilt.donors.mapOf(piece.donor).featureNames);
    const Area<Cell> square{piece.origin, blockCells, blockCells};
    // A cell counts if its feature is carried, has an amount above zero and fits wholly inside the
    // piece. One that the edge would cut brings nothing.
    return static_cast<int>(std::ranges::count_if(square, [&](Cell cell) {
        const std::uint16_t number = quilt.donors.featureAt(piece.donor, cell);
        const Carry* const carry = number < carried.size() ? carried[number] : nullptr;
        return carry && carry->amountIn(quilt.draft.amounts) > 0 && square.holds(carry->feat.at(cell));
    }));
}

}  // namespace

Survey surveyPieces(Quilt& quilt, const FeatureLists& features) {
    // The pool and the coasts must be sorted by now, since both brightness values are taken from
    // them.
    Survey survey{usualEdgeShade(quilt, quilt.pool), usualEdgeShade(quilt, quilt.coasts.sets[allWater]), {}};
    for (const Patch& patch : quilt.patches) {
        PieceFacts& facts = survey.pieces.emplace_back(factsOf(patch, survey, quilt.donors));
        // On other worlds the count stays 0, so it neither lowers a price nor brings a piece into
        // the picker's reef list.
        if (quilt.draft.recipe.world == worlds::water)
            facts.wholeFeatures = wholeFeaturesOf(patch.piece, quilt, features);
    }
    findNeighbours(quilt.patches, survey);
    return survey;
}

}  // namespace vh::mapgen
