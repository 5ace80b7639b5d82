#include "data/generator/pieces/piece_cost.h"

#include <algorithm>
#include <bit>

namespace vh::mapgen {

namespace {

using harvest::Kind;

constexpr int twinCost = 1'000'000;      // For a piece beside itself.
constexpr int overlapCost = 200'000;     // For a piece beside one that shows some of the same ground.
constexpr int useCost = 8000;            // For each time that its ground is on the map already.
constexpr int strangerCost = 2000;       // For a piece in the region of another donor.
constexpr int continuationBonus = 6000;  // For two pieces that were neighbours in their donor.

// Scatters seeds, each with the donor of a random piece. A block takes the donor of the nearest.
Grid<Block, int> donorRegions(const Quilt& quilt) {
    struct Seed {
        Block at;
        int donor;
    };
    const Area<Block> blocks = quilt.draft.blocks;
    Grid<Block, int> regions(blocks, -1);
    if (quilt.patches.empty()) return regions;
    Dice dice = quilt.draft.diceFor(Stream::DonorRegions);
    std::vector<Seed> seeds(static_cast<std::size_t>(blocks.count() / 12));
    for (Seed& seed : seeds) {
        seed.at = dice.placeIn(blocks);
        seed.donor = dice.oneOf(quilt.patches).piece.donor;
    }
    for (const Block block : blocks)
        regions[block] = std::ranges::min_element(seeds, {}, [&](const Seed& seed) {
                             const Step way = seed.at - block;
                             return way.x * way.x + way.y * way.y;
                         })->donor;
    return regions;
}

// Both blocks that share a border get the same key for it.
std::uint64_t borderKey(Block block, Side side) {
    const Block after = side == Bottom || side == Right ? block + towards(side) : block;
    return keyOf(2 * after.x, 2 * after.y + (side == Left || side == Right));
}

}  // namespace

PieceCost::PieceCost(const Quilt& laid, const Survey& measured)
    : quilt(laid), draft(quilt.draft), survey(measured), blockDonor(donorRegions(quilt)) {}

int PieceCost::placementCost(std::size_t patch, Block block, Role role) const {
    int cost = repetitionCost(patch, block) - roleBonus(patch, role) + kindCost(patch, block);
    cost -= 100 * std::min(survey.pieces[patch].wholeFeatures, 8);
    for (const Side side : sides) {
        const Block next = block + towards(side);
        if (!draft.blocks.holds(next)) continue;
        cost +=
            quilt.placed[next] ? seamCost(patch, side, *quilt.placed[next]) : openSideCost(patch, side, next);
    }
    return cost;
}

int PieceCost::repetitionCost(std::size_t patch, Block block) const {
    int uses = quilt.patches[patch].uses;
    for (const std::size_t other : survey.pieces[patch].overlapping) uses += quilt.patches[other].uses;
    return useCost * uses + (blockDonor[block] == quilt.patches[patch].piece.donor ? 0 : strangerCost);
}

int PieceCost::roleBonus(std::size_t patch, Role role) const {
    if (role == Role::Plain) return 0;
    const PieceFacts& facts = survey.pieces[patch];
    const int relief = quilt.patches[patch].range.relief();
    const int steepness = std::min(relief, 80), markings = std::min(facts.landShadeOff, 200);
    if (!draft.has(versions::seamRepair))
        return role == Role::Hill ? 50 * steepness + 16 * markings : 40 * facts.shallowPercent;
    if (role == Role::Reef) return 40 * std::min(facts.waterShadeOff, 120);

    // Each seed has its own favourites, or every map would begin with the same highest hills.
    const harvest::Piece& piece = quilt.patches[patch].piece;
    const std::uint64_t favour =
        draft.hashed(Stream::HillBonus, keyOf(piece.donor, piece.origin.x << 16 | piece.origin.y));
    return 25 * steepness + (relief > 15 ? 1600 : 0) + 4 * markings + static_cast<int>(favour % 2400);
}

int PieceCost::kindCost(std::size_t patch, Block block) const {
    const PieceFacts& facts = survey.pieces[patch];
    const Kind kind = quilt.patches[patch].piece.kind;
    const bool isNewer = draft.has(versions::seamRepair);
    if (kind != Kind::WaterWithRises)
        return (isNewer ? 250 * facts.stripeScore : 0) + (kind == Kind::Coast ? shoreCost(patch, block) : 0);
    int cost = isNewer ? -150 * facts.landPercent : 0;
    for (const PieceSide& side : facts.sides) cost += 24 * side.shadeError;
    return cost;
}

// Each block wishes for its own share of land, and each border for its own crossing, so that coasts wander.
int PieceCost::shoreCost(std::size_t patch, Block block) const {
    const PieceFacts& facts = survey.pieces[patch];
    int share = 15 + 35 * (std::popcount(quilt.patches[patch].piece.mask) - 1);
    if (draft.has(versions::seamRepair)) {
        const auto whim = static_cast<int>(draft.hashed(Stream::LandShare, keyOf(block.x, block.y)) % 41);
        share = std::clamp(share - 20 + whim, 8, 92);
    }
    int cost = 40 * std::abs(facts.landPercent - share);
    for (const Side side : sides)
        if (const std::optional<int> cut = facts.sides[side].shoreCut) {
            const int wished =
                6 + static_cast<int>(draft.hashed(Stream::ShoreCrossing, borderKey(block, side)) % 21);
            cost += 60 * std::abs(*cut - wished);
        }
    return cost;
}

int PieceCost::seamCost(std::size_t patch, Side side, std::size_t neighbour) const {
    const PieceFacts& facts = survey.pieces[patch];
    const PieceSide &own = facts.sides[side], &facing = survey.pieces[neighbour].sides[opposite(side)];
    if (neighbour == patch) return twinCost;
    if (own.beyond == neighbour) return -continuationBonus;
    return (std::ranges::count(facts.overlapping, neighbour) > 0 ? overlapCost : 0) +
           4 * difference(own.heights, facing.heights) + difference(own.colours, facing.colours);
}

// A side that looks unusual is hard to match later, unless the piece that continues it may come next.
int PieceCost::openSideCost(std::size_t patch, Side side, Block neighbour) const {
    const harvest::Piece& piece = quilt.patches[patch].piece;
    if (piece.kind == Kind::Coast) return 0;
    const PieceSide& edge = survey.pieces[patch].sides[side];
    const auto mayFollow = [&](const Patch& next) {
        if (!piece.isLand()) return next.piece.mask == allWater;
        return next.inPool && (!quilt.nearStart[neighbour] || next.piece.kind == Kind::FlatLand);
    };
    return (edge.beyond && mayFollow(quilt.patches[*edge.beyond]) ? 1 : 24) * edge.shadeError;
}

int PieceCost::edgeScore(std::size_t patch, Block block) const {
    const harvest::Piece& piece = quilt.patches[patch].piece;
    int score = 0;
    for (const Side side : sides) {
        const Block next = block + towards(side);
        if (!draft.blocks.holds(next)) continue;
        const PieceSide& own = survey.pieces[patch].sides[side];
        if (const std::optional<std::size_t> other = quilt.placed[next]) {
            const PieceSide& facing = survey.pieces[*other].sides[opposite(side)];
            score += (other == patch ? twinCost : 0) + 4 * difference(own.heights, facing.heights) +
                     4 * difference(own.shades, facing.shades) +
                     16 * std::abs(piece.meanShade - quilt.patches[*other].piece.meanShade);
        } else if (piece.isLand()) {
            for (const int shade : own.shades) score += std::abs(shade - survey.landLum);
        }
    }
    return score;
}

}  // namespace vh::mapgen
