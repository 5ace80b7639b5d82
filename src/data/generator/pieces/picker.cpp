/*
 * Picks the cheapest piece for a block from a short list of candidates and stamps it on the quilt.
 * Filling a block stores its wish; the later passes lift its piece and choose again under that
 * same wish, so filling must come first. Prices read the neighbours and the use counts of the
 * moment, which makes the result depend on the order in which blocks are visited.
 */
#include "data/generator/pieces/picker.h"

#include <algorithm>
#include <climits>

namespace vh::mapgen {

namespace {

bool holds(const Choices& list, std::size_t patch) { return std::ranges::find(list, patch) != list.end(); }

// Returns up to 48 of the pieces whose measure is above `least`, the highest first.
Choices mostOf(Choices list, const Survey& survey, int PieceFacts::*measure, int least) {
    const auto measured = [&](std::size_t patch) { return survey.pieces[patch].*measure; };
    std::erase_if(list, [&](std::size_t patch) { return measured(patch) <= least; });
    std::ranges::stable_sort(list, std::ranges::greater{}, measured);
    list.resize(std::min<std::size_t>(list.size(), 48));
    return list;
}

}  // namespace

Picker::Picker(Quilt& laid, const FeatureLists& features)
    : quilt(laid),
      draft(quilt.draft),
      survey(surveyPieces(quilt, features)),
      wishes(draft.blocks),
      tabu(draft.blocks) {
    if (!draft.has(versions::seamRepair)) return;
    const Choices& water = quilt.coasts.sets[allWater];
    reefPieces = mostOf(water, survey, &PieceFacts::waterShadeOff, 20);
    for (const std::size_t patch : mostOf(water, survey, &PieceFacts::wholeFeatures, 0))
        reefPieces.push_back(patch);
}

// Weighing a whole library for every block would take too long. Each block looks at its own window of the
// list, and at some more pieces from the donor of its region.
Choices Picker::candidatesFor(Block block, const Wish& wish) const {
    constexpr std::size_t window = 96, ofOwnDonor = 32;
    const Choices& list = *wish.list;
    const bool byCost = draft.has(versions::pieceCosts);
    // The hash depends on the block's place, so a block gets the same window whenever it is asked
    // again. The index wraps round: in a list of 100 with start 90, i = 15 reads entry 5.
    const std::size_t start = draft.hashed(Stream::BlockChoice, keyOf(block.x, block.y)) % list.size();
    Choices candidates;
    for (std::size_t i = 0; i < list.size() && candidates.size() < window + (byCost ? ofOwnDonor : 0); ++i) {
        const std::size_t patch = list[(start + i) % list.size()];
        // The first 96 pieces get in whoever their donor is. After that only pieces of the
        // region's donor do, until 128 are gathered or the list has gone round once.
        if (i < window || quilt.patches[patch].piece.donor == cost.donorOf(block))
            candidates.push_back(patch);
    }
    if (!byCost) return candidates;
    if (wish.role == Role::Reef) candidates.insert(candidates.end(), reefPieces.begin(), reefPieces.end());
    addContinuations(block, wish, candidates);
    return candidates;
}

void Picker::addContinuations(Block block, const Wish& wish, Choices& candidates) const {
    for (const Side side : sides) {
        const Block next = block + towards(side);
        if (!draft.blocks.holds(next) || !quilt.placed[next]) continue;
        // A neighbour to the right is asked what lay beyond its left side in the donor, since that
        // piece would carry on its ground here.
        const std::optional<std::size_t> sequel =
            survey.pieces[*quilt.placed[next]].sides[opposite(side)].beyond;
        if (sequel && (wish.fromPool ? quilt.patches[*sequel].inPool : holds(*wish.list, *sequel)))
            candidates.push_back(*sequel);
    }
}

// Of equal costs the first wins, so a piece that is a candidate twice does no harm.
std::size_t Picker::pickPiece(Block block, std::optional<std::size_t> prefer) const {
    draft.checkStop();
    const Wish& wish = wishes[block];
    Choices candidates = candidatesFor(block, wish);
    // In front, the old piece wins a tie, because a later one must be strictly cheaper.
    if (prefer) candidates.insert(candidates.begin(), *prefer);
    // This stands if the tabu rules out every candidate, so the caller still gets a piece.
    std::size_t best = candidates.front();
    int lowest = INT_MAX;
    for (const std::size_t patch : candidates) {
        if (holds(tabu[block], patch)) continue;
        const int price = draft.has(versions::pieceCosts) ? cost.placementCost(patch, block, wish.role)
                                                          : cost.edgeScore(patch, block);
        if (price >= lowest) continue;
        best = patch;
        lowest = price;
    }
    return best;
}

void Picker::fill(Block block, const Wish& wish) {
    wishes[block] = wish;
    quilt.stampPiece(pickPiece(block), block);
}

bool Picker::isOpenToChange(Block block) const {
    // Island blocks are known by the address of their list, not by its contents, so an equal copy
    // of the list would not count.
    return quilt.placed[block] && wishes[block].list != &quilt.coasts.islandPieces;
}

void Picker::pickAgain() {
    bool changed = true;
    for (int pass = 0; pass < 2 && std::exchange(changed, false); ++pass)
        for (const Block block : draft.blocks) {
            if (!isOpenToChange(block)) continue;
            const std::size_t before = *quilt.placed[block];
            // Lifting comes before pricing, or the piece's own use here would add 8000 to its
            // price.
            quilt.lift(block);
            const std::size_t after = pickPiece(block, before);
            quilt.stampPiece(after, block);
            changed |= after != before;
        }
}

std::optional<int> Picker::exchangeableCost(Block block) const {
    if (!isOpenToChange(block) || wishes[block].role == Role::Hill) return std::nullopt;
    return cost.placementCost(*quilt.placed[block], block, wishes[block].role);
}

void Picker::exchange(Block block) {
    // The number has to be noted before lifting, which clears it.
    tabu[block].push_back(*quilt.placed[block]);
    quilt.lift(block);
    quilt.stampPiece(pickPiece(block), block);
}

}  // namespace vh::mapgen
