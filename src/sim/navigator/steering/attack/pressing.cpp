#include "sim/navigator/steering/attack/pressing.h"

#include "sim/combat/ranges.h"
#include "sim/navigator/arrival/occupants.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/bodies/window_search.h"
#include "sim/navigator/rings/reach.h"
#include "sim/navigator/steering/mover.h"
#include "sim/navigator/steering/patience.h"

#include <algorithm>
#include <optional>

namespace vh::sim::nav {
namespace {

constexpr std::int64_t one = 1 << 16;  // A map unit.

constexpr Vec rawOf(Position place) { return {place.x.raw(), place.z.raw()}; }
constexpr Position placeOf(Vec raw) {
    return {Fixed::fromRaw(saturate32(raw.x)), Fixed::fromRaw(saturate32(raw.z))};
}

bool isMoving(const Navigator& nav, std::int32_t id) {
    const Member* const member = nav.core.members.find(id);
    return member && member->state == MemberState::Moving;
}

// The positions at which a body is on one cell, in 1/65536 map units.
struct Range {
    Vec low, high;

    Range(const Mover& mover, Cell cell)
        : low(rawOf(mover.middleOf(cell)) - Vec{8 * one, 8 * one}), high(low + Vec{0xFF000, 0xFF000}) {}
    Vec nearestTo(Vec point) const {
        return {std::clamp(point.x, low.x, high.x), std::clamp(point.z, low.z, high.z)};
    }
};

class Press {
  public:
    Press(Mover& attacker, const Unit& victim, Reach weapons)
        : mover(attacker),
          target(victim),
          reach(weapons),
          own(rawOf(exactly(attacker.unit))),
          aim(rawOf(exactly(victim))) {}

    bool begin() {
        const std::int64_t distanceSq = lengthSq(positionOf(target) - positionOf(mover.unit));
        const bool inReach = distanceSq <= square(reach.distance);
        if (distanceSq > square(reach.distance + 2 * mover.body.span()) || (inReach && hasLine(own)))
            return false;

        eachCell([&](Cell cell) { tryToFireFrom(Range(mover, cell)); });
        if (best) return start();
        if (!reach.clearLine) return false;
        return inReach ? walksToLine() : closesInBlind();
    }

  private:
    bool hasLine(Vec from) const {
        const Position place = placeOf(from);
        return !reach.clearLine ||
               combat::combatLineOfSight(mover.world, *mover.unit.type, place.x, place.z, target);
    }
    bool reaches(Vec from, std::int64_t margin = 0) const {
        constexpr std::int64_t longestWay = 46340 * one;  // Across the largest map. Its square just fits.
        return lengthSq(aim - from) <=
               square(std::clamp<std::int64_t>(reach.distance * one - margin, 0, longestWay));
    }
    bool isNearer(Vec point) const { return !best || lengthSq(point - own) < lengthSq(*best - own); }

    template <class Visit>
    void eachCell(Visit&& visit) const {
        visit(mover.cell);
        for (const Cell direction : neighbourSteps)
            if (mover.canStep(direction)) visit(mover.cell + direction);
    }

    bool accept(Vec point) {
        if (!reaches(point) || !isNearer(point) || !hasLine(point)) return false;
        best = point;
        return true;
    }

    // A line of fire goes by cells, so the last fraction of a map unit towards the target can clear it.
    void tryToFireFrom(const Range& range) {
        const Vec nearest = range.nearestTo(aim), edge = range.low + Vec{0xFFFFF, 0xFFFFF};
        if (accept(nearest) || !reach.clearLine) return;
        if (nearest.x < aim.x) accept({edge.x, nearest.z});
        if (nearest.z < aim.z) accept({nearest.x, edge.z});
        if (nearest.x < aim.x && nearest.z < aim.z) accept(edge);
    }

    // Goes no further into the cell than it takes to be safely in reach.
    void tryToReachFrom(const Range& range) {
        constexpr std::int64_t safely = 4 * one, parts = 4096;
        const Vec deepest = range.nearestTo(aim), first = range.nearestTo(own);
        if (!reaches(deepest, one / 16)) return;
        const auto pointAt = [&](std::int64_t part) { return first + (deepest - first) * part / parts; };
        std::int64_t tooFar = -1, enough = parts;
        while (reaches(deepest, safely) && enough - tooFar > 1) {
            const std::int64_t middle = (tooFar + enough) / 2;
            (reaches(pointAt(middle), safely) ? enough : tooFar) = middle;
        }
        if (isNearer(pointAt(enough))) best = pointAt(enough);
    }

    // Where nobody can see the target, a member that has no place in reach at least gets into reach.
    bool closesInBlind() {
        const Ring& ring = mover.group.ring;
        const bool hasPlaceInReach = mover.member.goalCell != noCell && !mover.onGoal() &&
                                     reaches(rawOf(mover.middleOf(mover.goal())));
        if (!ring.exists() || hasPlaceInReach) return false;
        if (ring.clearLineDropped) tryToReachFrom(Range(mover, mover.cell));
        if (!best && ring.hasBlind) {
            const auto passes = [&](std::int32_t id) { return isMoving(mover.nav, id); };
            eachCell([&](Cell cell) {
                if (cell == mover.cell ||
                    !anyBody(mover.world, grownBy(mover.body.at(cell), 1), mover.unit.id, passes))
                    tryToReachFrom(Range(mover, cell));
            });
        }
        return best && *best != own && start();
    }

    bool start() {
        Member& member = mover.member;
        const Position spot = placeOf(*best);
        member.pressX = spot.x;
        member.pressZ = spot.z;
        member.pressTicks = 0;
        member.spotCell = noCell;
        member.ringFlag |= mover.group.ring.hasBlind;
        ++mover.nav.stats.presses;
        return true;
    }

    bool hasRoom(Cell cell) const {
        return !anyBody(mover.world, mover.body.at(cell), mover.unit.id,
                        [&](std::int32_t id) { return willStay(mover.world, id); });
    }

    // Searches a few cells within reach for one with a clear line, or else for one that is nearer to the
    // target.
    bool walksToLine() {
        constexpr std::int64_t leastGain = 8;  // Map units.
        if (mover.member.restCount % patience::walkRetry != patience::press) return false;
        const auto distanceSq = [&](Cell cell) {
            return lengthSq(positionOf(target) - mover.body.centreAt(cell));
        };
        // One that holds a place in the ring would only drive back there from a cell that is merely nearer.
        const bool holdsPlace = mover.group.ring.has(mover.member.slot);
        std::int64_t nearestSq =
            holdsPlace ? 0 : square(std::max<std::int64_t>(0, rootOf(distanceSq(mover.cell)) - leastGain));
        std::optional<Cell> end;

        WindowSearch<6> search(mover.plane, mover.cell);
        search.run([&](Cell, Cell to) { return hasRoom(to); },
                   [&](Cell cell) {
                       if (cell == mover.cell) return SearchOn::FromHere;
                       if (distanceSq(cell) > square(reach.distance)) return SearchOn::Elsewhere;
                       const bool fires =
                           distanceSq(cell) < square(reach.distance) && hasLine(rawOf(mover.middleOf(cell)));
                       if (fires || distanceSq(cell) < nearestSq) {
                           end = cell;
                           nearestSq = distanceSq(cell);
                       }
                       return fires ? SearchOn::No : SearchOn::FromHere;
                   });
        if (!end) return false;
        search.readWay(*end, mover.member.steps);
        mover.member.spotCell = noCell;
        holdBeforeSteps(mover.member, mover.now);
        return true;
    }

    Mover& mover;
    const Unit& target;
    const Reach reach;
    const Vec own, aim;  // The positions of the two.
    std::optional<Vec> best;
};

const Unit* targetOf(const World& world, const Member& member) {
    return targetOf(world, world.navigator->core.groups[member.groupId]);
}

}  // namespace

bool pressIn(World& world, Unit& unit, Member& member) {
    if (member.missionKind != MissionKind::Attack || member.restCount < patience::press ||
        hasWaypoint(member) || isPressing(member))
        return false;
    const Unit* const target = targetOf(world, member);
    if (!target || target->type->canFly) return false;
    const Reach reach = reachPx(unit, *target);
    Mover mover(world, unit, member, unit.maxSpeed);
    return reach.distance > 0 && Press(mover, *target, reach).begin();
}

void pressEnd(Member& member) {
    member.spotCell = noCell;
    member.pressX = noPress;
}

bool pressHidden(const World& world, const Unit& unit, const Member& member) {
    const Unit* const target = targetOf(world, member);
    return target && reachPx(unit, *target).clearLine &&
           !combat::combatLineOfSight(world, *unit.type, unit.x, unit.z, *target);
}

bool pressWaits(const World& world, const Unit& unit, Cell cell) {
    const Bodies bodies = bodiesOn(world, unit, cell);
    return cell != cellOf(unit) && !bodies.empty() &&
           std::ranges::all_of(bodies, [&](std::int32_t id) { return isMoving(*world.navigator, id); });
}

}  // namespace vh::sim::nav
