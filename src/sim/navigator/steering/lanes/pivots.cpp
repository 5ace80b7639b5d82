/*
 * Picks the cells at which a member aims to round a bend at its own distance from the inner wall.
 * pivotAim runs a PivotSearch and keeps the result in the member until its cell changes. The
 * search follows the path down the field, cuts it to wide ground, gives the member a ribbon if it
 * has none, and then looks outwards from the wall for a cell within a straight sweep. For a
 * crowded member it also records the bend, which isInBend and cutsBend read until the member has
 * passed it.
 */
#include "sim/navigator/steering/lanes/pivots.h"

#include "sim/navigator/arrival/gate_span.h"
#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/ground/proximity.h"
#include "sim/navigator/steering/lanes/ribbons.h"
#include "sim/navigator/steering/patience.h"

#include <optional>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t leg = 6;          // The steps over which a direction of the path is measured.
constexpr std::int32_t wideEnough = 7;   // Free cells across, below which a gate's lanes take over.
constexpr std::int64_t tooCloseSq = 35;  // A pivot within six cells would only make the unit swerve.

struct WallContact {
    bool touches = false;
    Vec away;
};

// Sums the directions that lead away from the blocked neighbours. A wall along the whole +x side
// gives (-3, 0). Walls on opposite sides cancel out, so `touches` is kept apart from `away`.
WallContact wallsAround(const RouteProbe& probe, Cell cell) {
    WallContact contact;
    const std::uint8_t open = steps(probe.plane, cell);
    for (std::size_t i = 0; i < neighbourSteps.size(); ++i) {
        const Cell direction = neighbourSteps[i];
        if ((open >> i & 1) || !wallOrigin(probe.world, probe.plane, cell + direction)) continue;
        contact.touches |= direction.x == 0 || direction.z == 0;
        contact.away = contact.away - wide(direction);
    }
    contact.touches |= contact.away != Vec{};
    return contact;
}

// The next cells down the field, as far as they are wide and far from the goal.
class PivotSearch {
  public:
    explicit PivotSearch(RouteProbe& look)
        : probe(look),
          member(look.member),
          body(bodyOf(look.plane)),
          crowded(isCrowded(*look.world.navigator, look.member)),
          path(look) {}

    CellIndex run() {
        path.extendTo(DescentMemo::maxSteps);
        length = static_cast<std::int32_t>(path.size());
        while (firstWall < length && !wallsAround(probe, cellAt(firstWall)).touches) ++firstWall;
        // The cut must come before the ribbon, for assignRibbon and enterBend measure turns only
        // up to `length`.
        if (!cutToOpenGround()) return noCell;
        if (member.ribbonOffset == unassignedRibbon && !assignRibbon()) return noCell;

        // Starting at 4 keeps the look back of three cells in pivotBeside within the path.
        for (std::int32_t i = std::max(firstWall, 4); i < length && !probe.offRoute; ++i)
            if (const std::optional<Cell> pivot = pivotBeside(i);
                pivot && sweep(probe.plane, probe.unit, *pivot))
                return probe.plane.indexOf(*pivot);
        return noCell;
    }

  private:
    Cell cellAt(std::int32_t i) const { return path[at(i)]; }
    Vec legFrom(std::int32_t i) const { return wide(cellAt(i + leg) - cellAt(i)); }

    bool cutToOpenGround() {
        for (std::int32_t i = firstWall; i < length; ++i) {
            const Cell cell = cellAt(i);
            if (roomOn(probe.plane, cell, Axis::X).total() < wideEnough ||
                roomOn(probe.plane, cell, Axis::Z).total() < wideEnough) {
                length = i;
                break;
            }
            // An unknown value counts as 0 and so ends the path too. Shortening `length` also ends
            // the loop.
            if (probe.valueAt(cell).value_or(0) < lanelessRange) length = i;
        }
        return firstWall < length && !probe.offRoute;
    }

    bool hasInnerWall(std::int32_t start, std::int32_t side) const {
        for (std::int32_t i = start; i <= start + 2 * leg; ++i) {
            const Vec away = wallsAround(probe, cellAt(i)).away;
            // A negative product means that the wall lies on the inside of the turn: with the leg
            // (6, 0), side 1 and `away` (0, -1), the cross product is -6.
            if (side * cross(legFrom(start), away) < 0 || side * cross(legFrom(start + leg), away) < 0)
                return true;
        }
        return false;
    }

    // Looks for the first turn of 30 degrees or more.
    bool assignRibbon() {
        for (std::int32_t start = firstWall; start + 2 * leg < length; start += 2) {
            const std::int32_t corner = start + leg;
            const Vec in = legFrom(start), out = legFrom(corner);
            // Compares the squared sine with a quarter, which avoids roots. From (6, 0) to (6, 3)
            // gives 1296 < 1620 and is skipped; to (6, 4) gives 2304 against 1872 and is a turn.
            if (4 * square(cross(in, out)) < lengthSq(in) * lengthSq(out)) continue;
            const std::int32_t side = cross(in, out) > 0 ? 1 : -1;
            // A member that is not crowded settles on the first turn, even if that leaves it with
            // noRibbon. A crowded one looks on past old bends and those without an inner wall.
            if (!crowded) {
                member.ribbonOffset = ownRibbon(probe, cellAt(corner), side);
                return member.ribbonOffset > 0;
            }
            if (isNewBend(member, cellAt(corner), probe.plane.width) && hasInnerWall(start, side))
                return enterBend(corner, side);
        }
        return false;
    }

    // The bend ends where the path turns by less than about 15 degrees.
    bool enterBend(std::int32_t corner, std::int32_t side) {
        const auto isStraight = [](Vec a, Vec b) {
            // The squared tangent must stay below 1/15. From (6, 0) to (6, 1) gives 540 < 1296 and
            // is straight; to (6, 2) gives 2160 and still bends.
            return dot(a, b) > 0 && 15 * square(cross(a, b)) < square(dot(a, b));
        };
        std::int32_t exit = corner;
        while (exit + 2 * leg < length && !isStraight(legFrom(exit), legFrom(exit + leg))) exit += 2;
        // Nothing is recorded until the end of the bend is in view. The ribbon stays unassigned,
        // so the search in a later cell tries again.
        if (exit + 2 * leg >= length) return false;

        const Vec in = legFrom(corner - leg), out = legFrom(exit);
        member.cornerSide = static_cast<std::int8_t>(side);
        member.cornerCell = probe.plane.indexOf(cellAt(corner));
        member.cornerExit = probe.plane.indexOf(cellAt(exit));
        member.cornerInX = static_cast<std::int16_t>(in.x);
        member.cornerInZ = static_cast<std::int16_t>(in.z);
        member.cornerOutX = static_cast<std::int16_t>(out.x);
        member.cornerOutZ = static_cast<std::int16_t>(out.z);
        // In a second bend to the same side the member keeps its ribbon, so the order within the
        // crowd holds. Otherwise shareRibbons deals them out anew, and it reads the corner fields
        // set above.
        if (member.lastRibbonOffset != unassignedRibbon && member.lastCornerSide == side) {
            member.ribbonOffset = member.lastRibbonOffset;
            member.ribbonTick = probe.world.clock.tick;
        } else {
            shareRibbons(probe);
        }
        return member.ribbonOffset > 0;
    }

    // Goes out from the wall for up to the member's ribbon offset. Trees and rocks are gone past, walls are
    // not.
    std::optional<Cell> outFrom(Cell start, Vec normal) {
        const std::int64_t scale = lengthOf(normal);
        // A member that is not crowded takes no pivot nearer to the wall than twice its body size.
        const std::int32_t least = crowded ? 1 : 2 * body.size();
        std::optional<Cell> farthest;
        for (std::int32_t out = 1; out <= member.ribbonOffset; ++out) {
            // Multiplying before the division keeps the direction in whole cells: the normal (3,
            // 4) has length 5, so step 2 gives (1, 1) and step 5 gives (3, 4).
            const Vec offset = normal * out / scale;
            const Cell cell = start + Cell{saturate32(offset.x), saturate32(offset.z)};
            if (!probe.plane.fitsAt(cell)) {
                if (wallOrigin(probe.world, probe.plane, cell)) break;
            } else if (probe.field.cellAt(cell) == unreached) {
                // In an incomplete field, an unreached cell may just not be worked out yet. Unless
                // it is proven unreached, offRoute ends the whole search.
                probe.offRoute |= !probe.field.complete &&
                                  !provenUnreached(*probe.world.navigator, probe.field, probe.plane,
                                                   probe.label, probe.plane.indexOf(cell));
                break;
            } else if (out >= least) {
                farthest = cell;
            }
        }
        return farthest;
    }

    std::optional<Cell> pivotBeside(std::int32_t i) {
        const Vec away = wallsAround(probe, cellAt(i)).away;
        const Cell along = cellAt(std::min(i + 3, length - 1)) - cellAt(i - 3);
        // Picks the side that faces away from the wall. It is 0 where no wall touches or the walls
        // cancel out, and then there is no pivot.
        const std::int32_t side = signOf(dot(wide(rightOf(along)), away));
        const std::optional<Cell> pivot =
            side != 0 ? outFrom(cellAt(i), wide(rightOf(along) * side)) : std::nullopt;
        if (!pivot || probe.offRoute) return std::nullopt;
        const Vec way = wide(*pivot - probe.cell);
        // The pivot must lie ahead and not too near: (6, 0) gives 36 and passes, (5, 3) gives 34
        // and does not. The last cell may be nearer, as no later one can replace it.
        const bool usable = dot(way, wide(along)) > 0 && (lengthSq(way) > tooCloseSq || i == length - 1);
        return usable ? pivot : std::nullopt;
    }

    RouteProbe& probe;
    Member& member;
    const Footprint body;
    const bool crowded;
    RoutePath path;
    std::int32_t length = 0, firstWall = 0;
};

bool hasPassedBend(const Mover& mover) {
    const Member& member = mover.member;
    const Vec in{member.cornerInX, member.cornerInZ}, out{member.cornerOutX, member.cornerOutZ};
    const Vec pastExit = wide(mover.cell - mover.plane.cellOf(member.cornerExit));
    // The member must be two cells beyond the exit, measured along the way out, and not short of
    // the corner along the way in. With `out` (0, 6), a place (1, 2) past the exit gives 12 / 6 =
    // 2.
    return dot(pastExit, out) / std::max<std::int64_t>(1, lengthOf(out)) >= 2 &&
           dot(wide(mover.cell - mover.plane.cellOf(member.cornerCell)), in) >= 0;
}

// Makes the ribbon unassigned again, so that the next search can give one. The `last` fields stay,
// for isNewBend and enterBend compare against them.
void leaveBend(Member& member) {
    member.cornerCell = member.cornerExit = member.pivotFrom = member.pivotCell = noCell;
    member.cornerSide = 0;
    member.ribbonOffset = unassignedRibbon;
}

}  // namespace

CellIndex pivotAim(RouteProbe& probe) {
    Member& member = probe.member;
    if (member.ribbonOffset < 0) return noCell;
    const CellIndex here = probe.plane.indexOf(probe.cell);
    if (member.pivotFrom != here) {
        const CellIndex pivot = PivotSearch(probe).run();
        // After offRoute the cell is not noted, so the next call searches again from the same
        // place.
        member.pivotFrom = probe.offRoute ? noCell : here;
        member.pivotCell = probe.offRoute || pivot == here ? noCell : pivot;
    }
    return member.pivotCell;
}

bool isInBend(Mover& mover) {
    Member& member = mover.member;
    if (member.cornerCell == noCell) return false;
    // A point that has grown too large drops the bend at once, without noting it as the last one.
    if (mover.point.memberIds.size() <= largestRibbonPoint) {
        // A ribbon on which the member gets nowhere is worse than the inner wall.
        if (member.ribbonOffset > 0 &&
            std::min(mover.sinceProgress(), mover.now - member.ribbonTick) >= patience::stall) {
            // The member still counts as in the bend until it has passed it, but pivotAim now
            // returns noCell.
            member.ribbonOffset = noRibbon;
            member.pivotFrom = member.pivotCell = noCell;
        }
        if (!hasPassedBend(mover)) return true;
        member.lastCornerCell = member.cornerCell;
        member.lastCornerExit = member.cornerExit;
        member.lastCornerSide = member.cornerSide;
        member.lastRibbonOffset = member.ribbonOffset;
    }
    leaveBend(member);
    return false;
}

// Finds the point of the line nearest to each recorded cell, in 1024ths of its length. From (0, 0)
// to (20, 0) with a corner at (10, 3), the share is 512 and the squared distance 9; a ribbon of 6
// and a body of 2 need 16, so the line cuts the bend. Both corner cells must be set, as they are
// while isInBend returns true.
bool cutsBend(const Mover& mover) {
    constexpr std::int64_t whole = 1024;
    const std::int64_t clearance = mover.member.ribbonOffset - mover.body.size();
    const Vec line = wide(mover.goal() - mover.cell);
    const auto comesTooClose = [&](CellIndex cell) {
        const Vec from = wide(mover.cell - mover.plane.cellOf(cell));
        const std::int64_t share = std::clamp<std::int64_t>(
            -dot(from, line) * whole / std::max<std::int64_t>(1, lengthSq(line)), 0, whole);
        return lengthSq(from + line * share / whole) < square(clearance);
    };
    return clearance > 0 &&
           (comesTooClose(mover.member.cornerCell) || comesTooClose(mover.member.cornerExit));
}

}  // namespace vh::sim::nav
