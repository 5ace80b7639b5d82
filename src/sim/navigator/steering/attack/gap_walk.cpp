#include "sim/navigator/steering/attack/gap_walk.h"

#include "sim/combat/ranges.h"
#include "sim/membership/kinds.h"
#include "sim/navigator/arrival/occupants.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/rings/reach.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstddef>
#include <cstdlib>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t windowReach = 10;
constexpr std::size_t windowCells = boxAround({}, windowReach).cellCount();
using Cells = std::bitset<windowCells>;

// The cells round one attacker, and who can stand on them.
class GapWindow {
  public:
    GapWindow(const Claimant& claimant, const Unit& aimedAt)
        : who(claimant),
          target(aimedAt),
          body(bodyOf(claimant.plane)),
          here(cellOf(claimant.unit)),
          box(boxAround(here, windowReach)) {
        forCells(box, [&](Cell cell) {
            if (!who.plane.fitsAt(cell)) return;
            free[slotIn(box, cell)] =
                !anyOccupant(who.world, body.at(cell), [&](std::int32_t id) { return !givesWay(id); });
            mates[slotIn(box, cell)] = !anyOccupant(
                who.world, body.at(cell), [&](std::int32_t id) { return !givesWay(id) && !isMate(id); });
        });
    }

    std::vector<CellIndex> walk() const {
        const Cells crowd = crowdBehind();
        std::array<Cell, windowCells> previous;
        std::vector<Cell> queue{here};
        Cells seen;
        seen[slotIn(box, here)] = true;
        for (std::size_t next = 0; next < queue.size(); ++next) {
            const Cell from = queue[next];
            for (const Cell direction : neighbourSteps) {
                const Cell to = from + direction;
                const bool cutsCorner = direction.x != 0 && direction.z != 0 &&
                                        !(has(free, {to.x, from.z}) && has(free, {from.x, to.z}));
                if (!has(free, to) || has(seen, to) || cutsCorner) continue;
                seen[slotIn(box, to)] = true;
                previous[slotIn(box, to)] = from;
                queue.push_back(to);
            }
        }
        const auto farthest = [&](auto&& isWanted) {
            return std::find_if(queue.rbegin(), queue.rend(), [&](Cell cell) {
                return !body.overlaps(cell, here) && isWanted(cell) && leadsOn(cell) && canFireFrom(cell);
            });
        };
        auto goal = farthest([&](Cell cell) { return !has(crowd, cell); });
        // There is a way past it, but nobody finds it. Further in it is in nobody's way.
        if (goal == queue.rend()) goal = farthest([&](Cell cell) { return isFurtherIn(cell); });
        std::vector<CellIndex> steps;
        for (Cell cell = goal != queue.rend() ? *goal : here; cell != here;
             cell = previous[slotIn(box, cell)])
            steps.push_back(who.plane.indexOf(cell));
        std::ranges::reverse(steps);
        return steps;
    }

  private:
    bool has(const Cells& cells, Cell cell) const { return box.contains(cell) && cells[slotIn(box, cell)]; }

    // True for a member that attacks the same target.
    bool isMate(std::int32_t id) const {
        const Core& core = who.world.navigator->core;
        const Member* const member = core.members.find(id);
        return member && member->missionKind == MissionKind::Attack &&
               core.groups[member->groupId].targetId == target.id;
    }

    bool isHeldMate(std::int32_t id) const {
        return isMate(id) && who.world.navigator->core.members[id].state == MemberState::Held;
    }
    bool givesWay(std::int32_t id) const {
        return id == who.unit.id || !willStay(who.world, id) || isHeldMate(id);
    }

    // Returns `from` and all that can be reached from it over `open`, without touching the attacker.
    Cells flooded(Cells from, const Cells& open) const {
        std::vector<Cell> queue;
        forCells(box, [&](Cell cell) {
            if (has(from, cell)) queue.push_back(cell);
        });
        for (std::size_t next = 0; next < queue.size(); ++next) {
            for (const Cell direction : neighbourSteps) {
                const Cell to = queue[next] + direction;
                if (!has(open, to) || has(from, to) || body.overlaps(to, here)) continue;
                from[slotIn(box, to)] = true;
                queue.push_back(to);
            }
        }
        return from;
    }

    // Returns the ground that is open to the mates who still want to get somewhere, on those sides of the
    // attacker on which they can get up to it.
    Cells crowdBehind() const {
        Cells waiting, beside;
        forCells(box.clipped(who.plane.width, who.plane.height), [&](Cell cell) {
            const std::int32_t id = occAt(who.world, who.plane.indexOf(cell));
            if (id != who.unit.id && isMate(id) && givesWay(id) && box.contains(cellOf(*who.world.unit(id))))
                waiting[slotIn(box, cellOf(*who.world.unit(id)))] = true;
            beside[slotIn(box, cell)] =
                std::abs(cell.x - here.x) <= body.x && std::abs(cell.z - here.z) <= body.z;
        });
        const Cells reached = flooded(waiting, mates);
        return flooded(flooded(reached & beside, reached) & waiting, free);
    }

    bool isFurtherIn(Cell cell) const {
        const Vec middle = positionOf(target);
        return lengthOf(body.centreAt(cell) - middle) + 2 * body.span() <=
               lengthOf(body.centreAt(here) - middle);
    }

    // True when the cell does not lead back towards the start of the attacker's last walk.
    bool leadsOn(Cell cell) const {
        if (who.member.shotFrom == noCell) return true;
        const Cell start = who.plane.cellOf(who.member.shotFrom);
        return cellsBetween(cell, start) > cellsBetween(here, start);
    }

    // The attacker may stop anywhere in the cell. This asks for the spot nearest to the target, and for the
    // cell's far edges where those lie towards it.
    bool canFireFrom(Cell cell) const {
        constexpr Fixed lastWhole = Fixed::fromRaw(0xFF000), last = Fixed::fromRaw(0xFFFFF);
        const Vec corner = body.centreAt(cell) - Vec{cellSize / 2, cellSize / 2};
        const Fixed left = Fixed::fromInt(saturate32(corner.x)), top = Fixed::fromInt(saturate32(corner.z));
        const Fixed x = std::clamp(target.x, left, left + lastWhole),
                    z = std::clamp(target.z, top, top + lastWhole);
        if (distanceSq(x, z, target.x, target.z) > square(reachPx(who.unit, target).distance)) return false;
        for (const Fixed probeZ : {z, z < target.z ? top + last : z})
            for (const Fixed probeX : {x, x < target.x ? left + last : x})
                if (combat::combatLineOfSight(who.world, *who.unit.type, probeX, probeZ, target)) return true;
        return false;
    }

    const Claimant& who;
    const Unit& target;
    const Footprint body;
    const Cell here;
    const Box box;
    Cells free;   // Nothing stands there that will stay.
    Cells mates;  // The same, apart from mates that have stopped to fire.
};

}  // namespace

bool standsInGap(const Plane& plane, Cell cell) {
    const Footprint body = bodyOf(plane);
    Cell edge = cell - Cell{body.x, body.z};
    std::int32_t openings = 0;
    for (const Cell direction : {Cell{1, 0}, Cell{0, 1}, Cell{-1, 0}, Cell{0, -1}}) {
        for (std::int32_t left = 2 * (direction.x != 0 ? body.x : body.z); left > 0;
             --left, edge = edge + direction)
            if (!plane.fitsAt(edge) && plane.fitsAt(edge + direction)) ++openings;
    }
    return openings >= 2;
}

std::vector<CellIndex> walkOutOfGap(const Claimant& claimant, const Unit& target) {
    return GapWindow(claimant, target).walk();
}

}  // namespace vh::sim::nav
