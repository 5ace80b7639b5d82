/*
 * Answers from where a target can be fired at and remembers the answers, so that lines over the
 * obstacle grid are walked seldom. The navigator holds two stores: one by target, footprint and
 * grid, filled through `losMemo`, and one by group, filled through `RingShots`. Each entry keeps
 * the basis that its answers rest on and starts over when that differs. `pruneShotMemos` drops the
 * entries that have gone unused.
 */
#include "sim/navigator/rings/shots.h"

#include "sim/navigator/rings/ring_shape.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <utility>

namespace vh::sim::nav {

namespace {

constexpr Tick memoLifetime = 60;
constexpr std::int32_t widestShotMemo = 320;  // Cells.
constexpr std::int32_t memoFootprints = 10;   // A shot memo reaches so many footprints beyond the ring.

const NavGrid& obstacleGrid(const World& world, bool waterGrid) {
    return waterGrid ? world.terrain.seaNav : world.terrain.landNav;
}

template <class Test>
bool remembered(Tested& answer, Test test) {
    if (answer == Tested::NotYet) answer = test() ? Tested::Yes : Tested::No;
    return answer == Tested::Yes;
}

}  // namespace

bool FireLines::clearFrom(float x, float z) const {
    return grid.obstacleLosBetween(x, z, basis.targetX, basis.targetZ, shooter.size() / 2, basis.targetHalf);
}

bool FireLines::clearFrom(Cell cell) const {
    const Vec centre = shooter.centreAt(cell);
    return clearFrom(static_cast<float>(centre.x), static_cast<float>(centre.z));
}

FireLines linesTo(const World& world, const Ring& ring, Footprint shooter) {
    const NavGrid& grid = obstacleGrid(world, ring.waterGrid);
    // The revision is that of the grid now, though the end of the lines is the ring's.
    return {grid, shooter, {grid.revision, ring.targetX, ring.targetZ, ring.targetHalf}};
}

FireLines linesTo(const World& world, const Unit& target, bool waterGrid, Footprint shooter) {
    const NavGrid& grid = obstacleGrid(world, waterGrid);
    // Half the longer side in whole cells, rounded down: a body of 3 by 2 gives 1.
    const std::int32_t half = bodyOf(*target.type).size() / 2;
    return {grid, shooter, {grid.revision, target.x.toFloat(), target.z.toFloat(), half}};
}

LosMemo& losMemo(World& world, std::int32_t target, bool waterGrid, const FireLines& lines, const Box& box) {
    LosMemo& memo = world.navigator->arrival.losMemos[{target, lines.shooter.x, lines.shooter.z, waterGrid}];
    // A target that has moved or a new grid revision throws away every answer, and the box with
    // them.
    if (memo.basis != lines.basis) memo = {.basis = lines.basis, .box = {}, .lastTick = 0, .lines = {}};
    memo.lastTick = world.clock.tick;

    Box grown = memo.box;
    grown.include(box);
    if (grown == memo.box) return memo;
    // New slots get the zero value of `Tested`, which has to be `NotYet`, or they would pass for
    // answered.
    std::vector<Tested> answers(grown.cellCount());
    // A wider box shifts the slots, so answers move cell by cell: in a box from (0, 0), cell (1,
    // 1) goes from slot 5 to 7 when the width grows from 4 to 6.
    forCells(memo.box, [&](Cell cell) { answers[slotIn(grown, cell)] = memo.lines[slotIn(memo.box, cell)]; });
    memo.box = grown;
    memo.lines = std::move(answers);
    return memo;
}

bool clearFrom(LosMemo& memo, const FireLines& lines, Cell cell) {
    return remembered(memo.lines[slotIn(memo.box, cell)], [&] { return lines.clearFrom(cell); });
}

RingShots::RingShots(World& world, const Group& group, Footprint shooter)
    : ring(group.ring), lines(linesTo(world, group.ring, shooter)) {
    const Box box =
        cellsAround(middleOf(ring), std::int64_t{ring.reach} + memoFootprints * shooter.span(), shooter)
            .clipped(world.terrain.mapWidth, world.terrain.mapHeight);
    // `memo` stays null here, and each query then makes its test afresh.
    if (box.empty() || std::max(box.width(), box.height()) > widestShotMemo) return;

    memo = &world.navigator->arrival.shotMemos[group.id];
    memo->lastTick = world.clock.tick;
    const ShotMemo::Basis basis{lines.basis, ring.centreX, ring.centreZ, ring.reach};
    if (memo->basis == basis && memo->box == box) return;
    memo->basis = basis;
    memo->box = box;
    memo->cells.assign(box.cellCount(), Tested::NotYet);
    memo->halfCells.assign(4 * box.cellCount(), Tested::NotYet);
}

// Points count in half map units here, so that the one between two cells is whole.
bool RingShots::fromPoint(Vec doubled) const {
    // The reach is doubled to match the point, and its cap keeps the square within 64 bits. The
    // cheap distance test comes first and spares walking lines that are too long.
    const std::int64_t reach = 2 * std::min<std::int64_t>(ring.reach, widestMap);
    return lengthSq(doubled - middleOf(ring) * 2) <= reach * reach &&
           lines.clearFrom(static_cast<float>(doubled.x) / 2, static_cast<float>(doubled.z) / 2);
}

bool RingShots::fromCell(Cell cell) {
    const auto test = [&] {
        // The middle, and the four corners of where the unit may stand without leaving the cell.
        constexpr std::array<Vec, 5> offsets{{{0, 0}, {-8, -8}, {7, -8}, {-8, 7}, {7, 7}}};
        const Vec centre = lines.shooter.centreAt(cell);
        return std::ranges::any_of(offsets, [&](Vec offset) { return fromPoint((centre + offset) * 2); });
    };
    return memo && memo->box.contains(cell) ? remembered(memo->cells[slotIn(memo->box, cell)], test) : test();
}

bool RingShots::between(Cell a, Cell b) {
    const auto test = [&] { return fromPoint(lines.shooter.centreAt(a) + lines.shooter.centreAt(b)); };
    if (!memo || !memo->box.contains(a) || !memo->box.contains(b)) return test();
    const Box& box = memo->box;
    // The sums give the midpoint in half cells, whichever cell comes first. With minX 10, columns
    // 11 and 12 give 23 - 20 = 3. Pairs that cross at one midpoint share its slot, and rightly its
    // answer.
    const std::int32_t column = a.x + b.x - 2 * box.minX, row = a.z + b.z - 2 * box.minZ;
    return remembered(memo->halfCells[at(row * 2 * box.width() + column)], test);
}

// An entry last used at tick 100 survives tick 160 and goes at 161. A `RingShots` points into its
// entry, so none may be kept across this call.
void pruneShotMemos(World& world) {
    Navigator& nav = *world.navigator;
    const auto isOld = [&](const auto& entry) {
        return world.clock.tick - entry.second.lastTick > memoLifetime;
    };
    std::erase_if(nav.arrival.losMemos, isOld);
    std::erase_if(nav.arrival.shotMemos, isOld);
}

}  // namespace vh::sim::nav
