/*
 * Puts ore, vents, trees and rocks on a finished map, partly by dice and partly by copying what
 * stood on the donors' pieces. `occupancy` links the steps: placeFeat marks the cells it covers as
 * taken, and later tests refuse them. carryOver counts the trees and rocks it brings, and
 * placeTrees and placeRocks use up those counts instead of planting, so it must run before them.
 * The order of the dice draws shapes the map, including draws for spots that turn out not to fit.
 */
#include "data/generator/features/dressing.h"

#include "base/detmath.h"
#include "data/generator/pieces/quilt.h"

#include <algorithm>
#include <numbers>

namespace vh::mapgen {

namespace {

// Pieces bring along all of their trees and rocks from this value of the slider upwards.
constexpr int allCarried = 128;

Cell donorCellOf(const Quilt& quilt, Cell cell) {
    return firstCell(quilt.provenance[tileOf(cell)].tile) + (cell - firstCell(tileOf(cell)));
}

}  // namespace

Dressing::Dressing(Draft& map, const FeatureLists& features)
    : draft(map),
      lists(features),
      occupancy(draft.heights.area()),
      blocked(occupancy.area()),
      nearDeposit(occupancy.area()) {
    // Reserved cells fail isFree but pass isUntaken, so a start's own ore may still use them while
    // trees, rocks, vents and other ore may not stand there.
    for (const Cell start : draft.starts) occupancy.fill(Area<Cell>::around(start, 6), Use::Reserved);
}

Area<Cell> Dressing::inset(int before, int after) const {
    return {{before, before}, occupancy.width - before - after, occupancy.height - before - after};
}

// At the slider's end there is one for every so many cells.
int Dressing::share(int amount, int cellsEach) const {
    // The product needs 64 bits on large maps, and the division rounds down, so a small map can
    // get none. With amount 128, 65536 cells and one for every 2048, 8388608 / 522240 gives 16.
    return static_cast<int>(std::int64_t{amount} * occupancy.area().count() / (255 * cellsEach));
}

bool Dressing::isInside(const Area<Cell>& footprint) const { return inset(2, 3).holds(footprint); }

bool Dressing::isFree(const Area<Cell>& footprint) const {
    return isInside(footprint) && occupancy.allAre(footprint, Use::Free);
}

bool Dressing::isDry(const Area<Cell>& footprint) const {
    return rangeOf(draft.heights, footprint).low > draft.seaLevel;
}

bool Dressing::isUntaken(const Area<Cell>& cells) const {
    return occupancy.all(cells, [](Use use) { return use != Use::Taken; });
}

void Dressing::placeFeat(const Feat& feat, Cell origin, Obstacle obstacle) {
    occupancy.fill(feat.at(origin), Use::Taken);
    if (feat.blocking) blocked.fill(feat.at(origin), obstacle);
    std::vector<std::string>& names = draft.featureNames;
    const auto known = std::ranges::find(names, feat.name);
    // A new name gets the present length of the list as its number, which is where the next line
    // appends it.
    draft.featureAt[origin] = static_cast<std::uint16_t>(known - names.begin());
    if (known == names.end()) names.push_back(feat.name);
}

// An extractor needs level ground round the deposit, and at sea room for its hull.
bool Dressing::tryDeposit(const Feat& ore, Cell origin, const Field& field) {
    const Area<Cell> footprint = ore.at(origin), yard = Area<Cell>::around(ore.middleAt(origin), 2);
    if (!isInside(footprint) || !inset(1, 1).holds(yard) || nearDeposit[origin] || !isUntaken(yard))
        return false;
    if (field.ofStart ? !isUntaken(footprint) : !isFree(footprint)) return false;
    const HeightRange ground = rangeOf(draft.heights, yard);
    // Sea ore needs more than 18 of depth even at the yard's highest point: with the sea at 75,
    // ground at 56 passes and 57 does not. On land the footprint is tested too, because a large
    // one can reach beyond the yard.
    const bool suits = field.floor == Floor::Land
                           ? ground.low > draft.seaLevel && ground.relief() <= 10 && isDry(footprint)
                           : ground.high + 18 < draft.seaLevel && ground.relief() <= 20;
    if (!suits) return false;
    placeFeat(ore, origin);
    occupancy.fill(yard, Use::Taken);
    // Only the origin of later ore is tested against these marks. They are cut to the map because
    // the square can stick out past its edge.
    nearDeposit.fill(Area<Cell>::around(origin, 5).within(nearDeposit.area()), true);
    return true;
}

void Dressing::scatterFeats(const Field& field) {
    // Without land ore a land field uses sea ore, but tryDeposit still holds it to the rules for
    // land, since those follow the field's floor.
    const std::vector<Feat>& ores =
        field.floor == Floor::Seabed || lists.landMetal.empty() ? lists.waterMetal : lists.landMetal;
    if (ores.empty()) return;
    for (int tries = 0, placed = 0; tries < 30 * field.deposits && placed < field.deposits; ++tries) {
        const Feat& ore = draft.dice.oneOf(ores);
        placed += tryDeposit(ore, draft.dice.placeIn(Area<Cell>::around(field.middle, 7)), field);
    }
}

Cell Dressing::oreFieldOf(Cell start) {
    constexpr int distance = 9;
    // Both ways go nine cells out in a random direction, but they use the dice differently, so
    // merging them would change the maps of older recipes.
    if (draft.has(versions::integers)) return start + stepAt(draft.dice.sixteenBits(), distance);
    const double angle = 2 * std::numbers::pi * draft.dice.unit();
    return start + Step{static_cast<int>(distance * detmath::cosExact(angle)),
                        static_cast<int>(distance * detmath::sinExact(angle))};
}

void Dressing::placeMetal() {
    draft.reseed(Stream::Metal);
    if (lists.landMetal.empty() && lists.waterMetal.empty()) return;
    const int metal = draft.amounts.metal, cells = occupancy.area().count();
    const bool seaHasOre =
        draft.seaLevel > 0 && !lavaWorld(draft.recipe.world) && (!draft.rules || draft.rules->oreUnderWater);
    for (const Cell start : draft.starts) {
        const Cell middle = oreFieldOf(start);
        const bool atSea = draft.rules && seaHasOre && !draft.isDry(middle);
        scatterFeats({middle, 2 + 4 * metal / 255, atSea ? Floor::Seabed : Floor::Land, true});
    }
    // Both formulas run from one field for every 16384 cells at slider 0 to six at 255; the older
    // one works in floating point and can round differently.
    const int fields = draft.has(versions::integers)
                           ? share(255 + 5 * metal, 16384)
                           : static_cast<int>((metal * 2.5 / 255 + 0.5) * (cells / 8192.0));
    for (int i = 0; i < fields; ++i) {
        const Cell middle = draft.dice.placeIn(inset(6, 9));
        const bool atSea = !draft.isDry(middle);
        if (atSea && (!seaHasOre || lists.waterMetal.empty())) continue;
        scatterFeats({middle, 1 + draft.dice.below(3), atSea ? Floor::Seabed : Floor::Land, false});
    }
}

bool Dressing::tryVent(const Feat& vent, Cell origin) {
    const Area<Cell> yard = Area<Cell>::around(vent.middleAt(origin), 3);
    const auto isNear = [&](Cell other) { return Area<Cell>::around(origin, 11).holds(other); };
    if (!inset(2, 2).holds(yard) || !isUntaken(yard) || std::ranges::any_of(vents, isNear)) return false;
    if (!isFree(vent.at(origin)) || !isDry(vent.at(origin)) || !isDry(yard) ||
        rangeOf(draft.heights, yard).relief() > 10)
        return false;
    placeFeat(vent, origin);
    occupancy.fill(yard, Use::Taken);
    vents.push_back(origin);
    return true;
}

void Dressing::placeVents() {
    if (lists.vents.empty()) return;
    // These dice are apart from the main stream, so the number of tries used here does not shift
    // its draws.
    Dice dice = draft.diceFor(Stream::Vents);
    for (const Cell start : draft.starts)
        for (int tries = 0; tries < 40; ++tries) {
            // Drawn in a statement of its own, since C++ leaves open the order in which the
            // arguments of one call are evaluated.
            const int angle = dice.sixteenBits();
            const Cell origin = start + stepAt(angle, 12 + dice.below(13));
            if (tryVent(dice.oneOf(lists.vents), origin)) break;
        }
    for (int left = share(255, 65536); left > 0; --left)
        for (int tries = 0; tries < 20; ++tries) {
            const Cell origin = dice.placeRowFirst(inset(8, 11));
            if (tryVent(dice.oneOf(lists.vents), origin)) break;
        }
}

// True when no seam runs through the footprint, and none of it has been flooded or laid dry.
bool Dressing::liesAsInDonor(const Quilt& quilt, const Area<Cell>& footprint) const {
    const int donor = quilt.provenance[tileOf(footprint.origin)].donor;
    const Cell first = donorCellOf(quilt, footprint.origin);
    // Each cell must keep its place relative to the origin: if the origin is donor cell (10, 4),
    // the cell two to the east must be (12, 4). The donor is compared first, so cells from
    // elsewhere are not looked up in it.
    return std::ranges::all_of(footprint, [&](Cell cell) {
        const Cell there = first + (cell - footprint.origin);
        return quilt.provenance[tileOf(cell)].donor == donor && donorCellOf(quilt, cell) == there &&
               draft.isDry(cell) == (quilt.donors.heightAt(donor, there) > quilt.donors.library().seaLevel);
    });
}

void Dressing::tryCarry(const Quilt& quilt, const Carry& carry, Cell origin) {
    // The hash gives each origin a fixed number from 0 to 127 without touching the dice. The
    // feature passes when its slider is above that number, so 0 keeps none, 64 about half, and 128
    // or more all.
    const std::uint64_t luck = draft.hashed(Stream::Thinning, keyOf(origin.x, origin.y)) % allCarried;
    if (std::cmp_less_equal(carry.amountIn(draft.amounts), luck)) return;
    const Area<Cell> footprint = carry.feat.at(origin);
    const auto isNear = [&](Cell start) { return footprint.grown(16).holds(start); };
    if (carry.feat.blocking && (!draft.attempt.carriesObstacles || std::ranges::any_of(draft.starts, isNear)))
        return;
    if (!isFree(footprint) || !liesAsInDonor(quilt, footprint)) return;
    // The separate mark lets judge compare the map with and without carried obstacles.
    placeFeat(carry.feat, origin, Obstacle::Carried);
    carriedTrees += carry.family == Carry::Family::Trees;
    carriedRocks += carry.family == Carry::Family::Rocks;
}

void Dressing::carryOver(const Quilt& quilt) {
    std::vector<std::vector<const Carry*>> ofDonors;
    for (int donor = 0; donor < quilt.donors.count(); ++donor)
        ofDonors.push_back(quilt.donors.isChosen(donor)
                               ? lists.carriedOf(quilt.donors.mapOf(donor).featureNames)
                               : std::vector<const Carry*>());
    for (const Cell cell : occupancy.area()) {
        if (cell.x == 0) draft.checkStop();
        const Source source = quilt.provenance[tileOf(cell)];
        if (!source.exists()) continue;
        const std::vector<const Carry*>& carried = ofDonors[static_cast<std::size_t>(source.donor)];
        const std::uint16_t number = quilt.donors.featureAt(source.donor, donorCellOf(quilt, cell));
        if (number < carried.size() && carried[number]) tryCarry(quilt, *carried[number], cell);
    }
}

// The oldest recipes draw in the opposite order.
std::pair<const Feat*, Cell> Dressing::drawFeat(const std::vector<Feat>& list, const Area<Cell>& origins) {
    if (draft.has(versions::integers)) {
        const Feat& feat = draft.dice.oneOf(list);
        return {&feat, draft.dice.placeIn(origins)};
    }
    const Cell origin = draft.dice.placeRowFirst(origins);
    return {&draft.dice.oneOf(list), origin};
}

void Dressing::placeTrees() {
    constexpr int cellsPerGrove = 2048;
    draft.reseed(Stream::Trees);
    if (lists.trees.empty()) return;
    const bool underWater = draft.rules && draft.rules->growsUnderWater;
    const int groves = share(draft.amounts.trees, cellsPerGrove);
    // Carrying is complete at 128, so carried trees may stand in for the groves up to that amount,
    // and later groves are planted in addition. With 65536 cells and the slider at 255, that is
    // the first 16 of 32 groves.
    const int replaceable = share(std::min(draft.amounts.trees, allCarried), cellsPerGrove);
    for (int grove = 0; grove < groves; ++grove) {
        const Cell middle = draft.dice.placeIn(inset(4, 5));
        const int count = 6 + draft.dice.below(19);
        const Area<Cell> origins = Area<Cell>::around(middle, 3 + draft.dice.below(6));
        for (int i = 0; i < count; ++i) {
            const auto [tree, origin] = drawFeat(lists.trees, origins);
            const Area<Cell> footprint = tree->at(origin);
            // The tree is drawn before this test, so replacing it leaves the later draws
            // unchanged. A carried tree is used up even where the drawn spot would not have
            // fitted.
            if (carriedTrees > 0 && grove < replaceable) --carriedTrees;
            else if (isFree(footprint) &&
                     (underWater ? rangeOf(draft.heights, footprint).high + 3 < draft.seaLevel
                                 : isDry(footprint)))
                placeFeat(*tree, origin);
        }
    }
}

void Dressing::placeRocks() {
    draft.reseed(Stream::Rocks);
    if (lists.rocks.empty()) return;
    const std::uint8_t world = draft.recipe.world;
    const int cellsPerRock = world == worlds::crystal ? 4096 : world == worlds::ice ? 2048 : 1024;
    const int rocks = share(draft.amounts.rocks, cellsPerRock);
    // On a crystal world with 65536 cells and the slider at 255, carried rocks can replace the
    // first 8 of 16.
    const int replaceable = share(std::min(draft.amounts.rocks, allCarried), cellsPerRock);
    for (int i = 0; i < rocks; ++i) {
        const auto [rock, origin] = drawFeat(lists.rocks, inset(4, 7));
        if (carriedRocks > 0 && i < replaceable) --carriedRocks;
        else if (isFree(rock->at(origin)) && isDry(rock->at(origin))) placeFeat(*rock, origin);
    }
}

}  // namespace vh::mapgen
