/*
 * Turns the values of a field into steps. For one step, the slopes to a cell's neighbours are
 * measured, the steepest is chosen, and it is exchanged when it would put the footprint across two
 * lanes. Each member also remembers a path of such steps, which descentAt moves to the member's
 * cell or drops when field, goal or ground have changed, and which descentStep reads and
 * lengthens. Other functions tell whether a value is final and sort cells by value.
 */
#include "sim/navigator/fields/descent.h"

#include "sim/navigator/grid/steps.h"
#include "sim/navigator/ground/soft.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>

namespace vh::sim::nav {
namespace {

constexpr std::size_t noDirection = neighbourSteps.size();

constexpr Cell moved(Cell cell, Cell by, std::int32_t times = 1) {
    return {cell.x + by.x * times, cell.z + by.z * times};
}

// The passable cells before and after a cell on one axis.
struct Profile {
    std::int32_t before = 0, after = 0;
    bool operator==(const Profile&) const = default;
};

// Returns nothing for a closed cell and for a passage that is too wide for lanes.
std::optional<Profile> profileAt(const Plane& plane, Cell cell, Cell axis) {
    if (!plane.fitsAt(cell)) return std::nullopt;
    const Profile p =
        axis.x != 0
            ? Profile{plane.fitRows.runBefore(cell.z, cell.x), plane.fitRows.runAfter(cell.z, cell.x)}
            : Profile{plane.fitColumns.runBefore(cell.x, cell.z), plane.fitColumns.runAfter(cell.x, cell.z)};
    // The cell itself is in neither count: a passage of 8 cells gives a sum of 7 and has lanes,
    // one of 9 gives 8 and has none.
    return p.before + p.after < widestLanePassage ? std::optional(p) : std::nullopt;
}

bool conflictAcross(const Plane& plane, Cell cell, Cell axis, std::int32_t size) {
    if (size == 1) return false;
    const std::optional<Profile> here = profileAt(plane, cell, axis);
    // Lanes begin at multiples of the footprint's size, counted from the low end of the passage. A
    // footprint of 2 in a passage 4 wide can begin on three cells, with 0, 1 or 2 before it; 0 and
    // 2 are the lanes and 1 straddles them. With fewer such cells there is no room for two
    // abreast.
    if (!here || here->before + here->after < size || here->before % size == 0) return false;
    // It is a passage, and no mere pinch, when the next line along it looks the same.
    const Cell along{axis.z, axis.x};
    // A closed or too wide line gives no profile, which never equals `here`.
    return profileAt(plane, moved(cell, along, -1), axis) == here ||
           profileAt(plane, moved(cell, along), axis) == here;
}

// How steeply each neighbour of a cell lies below it; 0 for one that is closed or no lower.
using Slopes = std::array<std::uint64_t, neighbourSteps.size()>;

Slopes slopesAt(const Plane& plane, const Field& field, Cell from) {
    const unsigned open = steps(plane, from);
    Slopes slopes{};
    // Comparing a / straightCost with b / diagonalCost is the same as comparing a * diagonalCost
    // with b * straightCost, which needs no division. The first four neighbours are the straight
    // ones.
    const auto measure = [&](std::uint32_t here, auto valueAt) {
#pragma GCC unroll 8
        for (std::size_t i = 0; i < neighbourSteps.size(); ++i) {
            const std::uint32_t value = valueAt(neighbourSteps[i]);
            // The drop divided by the length of the step, scaled by the product of both lengths.
            const std::uint64_t slope = std::uint64_t{here - value} * (i < 4 ? diagonalCost : straightCost);
            // For a higher neighbour the subtraction has wrapped round, and for a closed one the
            // value means nothing; both results are dropped here.
            slopes[i] = (open >> i & 1) != 0 && value < here ? slope : 0;
        }
    };
    if (field.amidTile(from)) {
        const RouteGrid::Tile& tile = field.tiles[field.tileOf(from)];
        if (tile.values.empty()) return slopes;
        const std::uint32_t* const here = &tile.values[field.slotOf(from)];
        // The tile's offset drops out of every difference but that to a cell without a value.
        if (*here != unreached) {
            measure(*here, [&, side = 1 << field.tileShift](Cell by) { return here[by.z * side + by.x]; });
            return slopes;
        }
    }
    // A cell without a value counts as higher than any neighbour that has one, so a unit standing
    // there is still led into the field.
    measure(field.cellAt(from), [&](Cell by) { return field.cellAt(moved(from, by)); });
    return slopes;
}

std::size_t steepest(const Slopes& slopes, const Plane& plane, Cell from, CellIndex goalCell) {
    const auto distanceSq = [&](std::size_t direction) {
        const Cell to = moved(from, neighbourSteps[direction]), goal = plane.cellOf(goalCell);
        return (to.x - goal.x) * (to.x - goal.x) + (to.z - goal.z) * (to.z - goal.z);
    };
    std::size_t best = noDirection;
    std::uint64_t bestSlope = 0;
    for (std::size_t i = 0; i < slopes.size(); ++i) {
        if (slopes[i] == 0 || slopes[i] < bestSlope) continue;
        // The first direction taken has a slope above 0, so equality cannot occur while `best` is
        // still noDirection, which distanceSq could not look up.
        if (slopes[i] == bestSlope && distanceSq(i) >= distanceSq(best)) continue;
        best = i;
        bestSlope = slopes[i];
    }
    return best;
}

// Lanes only change a choice and never forbid a step: when every lower neighbour lies across two
// lanes, the steepest one is kept.
std::size_t wayDown(const Plane& plane, const Field& field, Cell from, CellIndex goalCell, Lanes lanes) {
    const Slopes slopes = slopesAt(plane, field, from);
    const std::size_t first = steepest(slopes, plane, from, goalCell);
    if (first == noDirection || lanes == Lanes::Ignore ||
        !laneConflict(plane, moved(from, neighbourSteps[first])))
        return first;
    std::size_t best = first;
    std::uint64_t bestSlope = 0;
    for (std::size_t i = 0; i < slopes.size(); ++i) {
        // Starting from 0, this also passes over neighbours that are closed or no lower. The lane
        // test comes last, so it runs only for a slope that would win.
        if (i == first || slopes[i] <= bestSlope || laneConflict(plane, moved(from, neighbourSteps[i])))
            continue;
        best = i;
        bestSlope = slopes[i];
    }
    return best;
}

// Drops the steps up to the cell. Returns false when the path does not lead over it.
bool advanceMemo(DescentMemo& memo, const Plane& plane, CellIndex cell) {
    // The path is held as a start and a list of directions, so the cells have to be walked again
    // to find this one.
    CellIndex reached = memo.from;
    for (std::uint8_t taken = 0; taken < memo.length;) {
        reached += plane.indexOf(neighbourSteps[memo.codes[taken++]]);
        if (reached != cell) continue;
        // With codes 2, 5, 1 and the cell reached after two steps, only the 1 is left. `ended` may
        // stay as it is, because the path still stops at the same cell.
        std::copy(memo.codes.begin() + taken, memo.codes.begin() + memo.length, memo.codes.begin());
        memo.length = static_cast<std::uint8_t>(memo.length - taken);
        return true;
    }
    return false;
}

}  // namespace

Reading certainValue(const Navigator& nav, const Field& field, const Plane& plane, std::int32_t label,
                     CellIndex cell) {
    const Cell place = plane.cellOf(cell);
    const std::uint32_t value = field.cellAt(place);
    if (field.complete || field.vouchesFor(place, value)) return {value, true};
    return provenUnreached(nav, field, plane, label, cell) ? Reading{unreached, true} : Reading{value, false};
}

bool provenUnreached(const Navigator& nav, const Field& field, const Plane& plane, std::int32_t label,
                     CellIndex cell) {
    if (!plane.fitsAt(cell)) return true;
    // The labels describe the present static ground, so they prove something only for a field made
    // in the same epoch.
    return label != noLabel && field.staticEpoch == nav.ground.staticEpoch && plane.labelAt(cell) != label;
}

bool laneConflict(const Plane& plane, Cell cell) {
    return conflictAcross(plane, cell, {0, 1}, plane.footprintZ) ||
           conflictAcross(plane, cell, {1, 0}, plane.footprintX);
}

CellIndex descend(const Plane& plane, const Field& field, Cell from, CellIndex goalCell, Lanes lanes) {
    const std::size_t direction = wayDown(plane, field, from, goalCell, lanes);
    return direction == noDirection ? noCell : plane.indexOf(moved(from, neighbourSteps[direction]));
}

CellIndex descendStrictly(const Plane& plane, const Field& field, Cell from, CellIndex goalCell, Lanes lanes,
                          bool& offRoute) {
    if (!field.complete) {
        const unsigned open = steps(plane, from);
        // The search ends at the first value that is not final, and is skipped when an earlier
        // call has already set the flag. Neighbours that cannot be stepped on do not matter.
        for (std::size_t i = 0; i < neighbourSteps.size() && !offRoute; ++i)
            offRoute = (open >> i & 1) != 0 && !field.settled(moved(from, neighbourSteps[i]));
    }
    return descend(plane, field, from, goalCell, lanes);
}

bool waysStillHold(const Plane& plane, std::uint64_t version, CellIndex from, std::int32_t steps) {
    if (version == plane.builtVersion) return true;
    // A step looks at its neighbours, and from those across a passage.
    const Cell start = plane.cellOf(from);
    // For 5 steps the box reaches 5 + 1 + 8 = 14 cells to each side.
    return plane.changes.spared(Box{start.x, start.z, start.x, start.z}.grown(steps + 1 + widestLanePassage),
                                version);
}

void descentAt(Member& member, const Plane& plane, const Field& field, CellIndex cell) {
    DescentMemo& memo = member.descent;
    // The field's version is part of the key, so any growth of the field drops the path.
    const DescentMemo::Key key{field.serial, field.version, member.goalCell};
    const bool holds = memo.key == key && waysStillHold(plane, memo.planeVersion, memo.from, memo.length);
    // The ground round the path has just been compared up to this version, so the next check need
    // only cover later changes.
    memo.planeVersion = plane.builtVersion;
    if (holds && memo.from == cell) return;
    if (!holds || !advanceMemo(memo, plane, cell)) {
        memo.key = key;
        memo.length = 0;
        memo.ended = false;
    }
    memo.from = cell;
    // These results hold for one start cell only and lapse when it moves.
    memo.aimBoxTested = memo.aimBoxClear = 0;
}

// With 3 steps remembered, n = 2 is read from the path, n = 4 is worked out and appended, and n =
// 6 is worked out without being stored, since the path may have no gaps. `cell` is not compared
// with the path, so the caller must pass the right one.
CellIndex descentStep(Member& member, const Plane& plane, const Field& field, std::int32_t n,
                      CellIndex cell) {
    DescentMemo& memo = member.descent;
    if (n >= 1 && n <= memo.length) return cell + plane.indexOf(neighbourSteps[memo.codes[at(n - 1)]]);
    if (n != memo.length + 1 || n > DescentMemo::maxSteps)
        return descend(plane, field, plane.cellOf(cell), member.goalCell);
    if (memo.ended) return noCell;
    const std::size_t direction = wayDown(plane, field, plane.cellOf(cell), member.goalCell, Lanes::Keep);
    // Remembering the end saves measuring the lowest cell again at every call.
    memo.ended = direction == noDirection;
    if (memo.ended) return noCell;
    memo.codes[memo.length++] = static_cast<std::uint8_t>(direction);
    return cell + plane.indexOf(neighbourSteps[direction]);
}

bool freeDescent(World& world, const Group& group, const Plane& plane, const Field& field, Cell from) {
    const std::uint32_t here = field.known(from);
    const SoftView soft(world, plane, group);
    return std::ranges::any_of(neighbourSteps, [&](Cell by) {
        const Cell to = moved(from, by);
        return step(plane, from, by) && field.known(to) < here && !soft.blocks(to);
    });
}

void sortByPotential(std::vector<std::pair<std::uint32_t, CellIndex>>& pairs) {
    // This also keeps an empty list away from minmax, which needs at least one element.
    if (pairs.size() < 2) return;
    constexpr auto value = &std::pair<std::uint32_t, CellIndex>::first;
    const auto [low, high] = std::ranges::minmax(pairs, {}, value);
    const std::size_t range = high.first - low.first;
    // Counting takes time and memory for the whole range of values; 100 pairs may span up to 1824.
    if (range > 8 * pairs.size() + 1024) {
        std::ranges::stable_sort(pairs, {}, value);
        return;
    }
    // The cells round a goal have few different values, so counting them beats comparing them.
    std::vector<std::uint32_t> firstOf(range + 2);
    // Counting one place further on makes the sums below give the first slot of each value. For 5,
    // 3, 5 the counts are 0, 1, 0, 2 and the sums 0, 1, 1, 3, so 3 goes to slot 0 and the fives to
    // slots 1 and 2, in their old order.
    for (const auto& pair : pairs) ++firstOf[pair.first - low.first + 1];
    for (std::size_t i = 1; i < firstOf.size(); ++i) firstOf[i] += firstOf[i - 1];
    std::vector<std::pair<std::uint32_t, CellIndex>> sorted(pairs.size());
    for (const auto& pair : pairs) sorted[firstOf[pair.first - low.first]++] = pair;
    pairs.swap(sorted);
}

}  // namespace vh::sim::nav
