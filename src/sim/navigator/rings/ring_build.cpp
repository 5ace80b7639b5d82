#include "sim/navigator/rings/ring_build.h"

#include "sim/combat/ranges.h"
#include "sim/membership/kinds.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/rings/reach.h"
#include "sim/navigator/rings/ring_shape.h"
#include "sim/navigator/rings/shots.h"
#include "sim/world/navigator/cell_set.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t longestDeepReach = 640;
constexpr std::int32_t deepDetourFootprints = 3;  // A way in that is this much longer makes a ring deep.
constexpr std::int32_t firstWidening = 3;         // Footprints; the usual firing band is one and a half wide.
constexpr std::size_t sparePlaces = 8;

// The distances from the target at which the middle of a place may lie, both included.
struct Annulus {
    std::int64_t inner = 0, outer = 0;
};

enum class Line : std::uint8_t { Any, Clear, Blocked };

// How attackers get to the places of a ring when each stops where it can first fire.
struct Access {
    std::size_t firingPlaces = 0;  // Those that they get to at all.
    bool isDeep = false;           // The way to some place is much longer than the straight one.
};

// Packs footprints into the bands round one target.
class RingPacker {
  public:
    // `empty` has the reach, the centre, the front and the far end of the lines of fire, but no places.
    RingPacker(World& w, const Group& group, const Plane& ground, const Unit& target, const Ring& empty)
        : world(w),
          plane(ground),
          outline(empty),
          targetId(target.id),
          footprint(bodyOf(plane)),
          lines(linesTo(world, outline, footprint)),
          label(plane.labelAt(group.goalCell)),
          nearest((footprint.span() + bodyOf(*target.type).span()) / 2),
          members(group.ringMembers.size()) {}

    Ring usualRing() { return packed(outline, usualInner()); }

    // Returns a ring for a target to which no place has a line of fire: what is in the way may yet fall.
    Ring blindRing() {
        Ring empty = outline;
        empty.clearLine = false;
        empty.clearLineDropped = true;
        const Ring ring = packed(empty, usualInner());
        return ring.exists() ? ring : packed(empty, 0);
    }

    // Returns the ring with the narrowest firing band that holds everybody, or else the most. There is none
    // when no wider band holds more than `most`.
    std::optional<Ring> widenedRing(std::size_t most) {
        std::optional<std::int64_t> best;
        std::int64_t inner = -1;
        for (std::int64_t rows = firstWidening; most < std::min(members, Ring::maxPlaces); ++rows) {
            const std::int64_t wider = std::max(nearest, outline.reach - footprint.span() * rows);
            if (wider >= usualInner() || wider == inner) break;
            inner = wider;
            Packing trial{outline, {}};
            packFiringBand(trial, inner);
            if (trial.ring.cells.size() <= most) continue;
            most = trial.ring.cells.size();
            best = inner;
        }
        if (!best) return std::nullopt;
        Ring ring = packed(outline, *best);
        ring.innerOverride = static_cast<std::int32_t>(*best);
        return ring;
    }

    Access accessTo(const Ring& ring) const {
        Access access{at(ring.firingCount), false};
        if (!ring.hasBlind || !ring.clearLine || ring.reach > longestDeepReach) return access;
        world.navigator->work.ringWork += Inroads::boxOf(ring, plane).cellCount();
        const Inroads inroads(ring, plane, label, [&](Cell cell, std::int64_t distanceSq) {
            return distanceSq <= square(ring.reach) && lines.clearFrom(cell) ? Inroads::Ground::Firing
                                                                             : Inroads::Ground::Through;
        });
        for (std::size_t i = 0; i < ring.cells.size() && ring.bands[i] <= band::blind; ++i) {
            const Cell place = plane.cellOf(ring.cells[i]), mouth = outerMouth(ring, footprint, place);
            const bool fires = ring.bands[i] == band::firing;
            const bool byMouth = fires && !ringInner(ring, footprint, place) && liesIn(plane, label, mouth);
            const std::int64_t way = inroads.stepsTo(byMouth ? mouth : place) * cellSize;
            const std::int64_t straight =
                Inroads::rimOf(ring, footprint) - lengthOf(footprint.centreAt(place) - middleOf(ring));
            if (way - std::max<std::int64_t>(straight, 0) >= deepDetourFootprints * footprint.span())
                access.isDeep = true;
            if (fires && way < 0) --access.firingPlaces;
        }
        return access;
    }

  private:
    struct Packing {
        Ring ring;
        CellSet taken;
    };
    using Candidate = std::pair<std::int32_t, CellIndex>;  // Its angle comes first.

    std::int64_t usualInner() const { return outline.reach - footprint.span() * 3 / 2; }

    Ring packed(const Ring& empty, std::int64_t inner) {
        Packing packing{empty, {}};
        Ring& ring = packing.ring;
        packFiringBand(packing, inner);
        ring.firingCount = static_cast<std::int32_t>(ring.cells.size());
        const std::size_t wanted = std::min(Ring::maxPlaces, std::max(2 * members, members + sparePlaces));
        const auto wantsMore = [&] { return ring.exists() && ring.cells.size() < wanted; };

        if (wantsMore() && ring.clearLine && ring.reach <= longestSurveyedReach)
            packBand(packing, band::blind, {0, outline.reach}, Line::Blocked);
        ring.hasBlind = ring.clearLineDropped || ring.cells.size() > at(ring.firingCount);
        for (std::uint8_t outer = band::firstOuter; outer <= band::lastOuter && wantsMore(); ++outer) {
            const std::int64_t from = outline.reach + footprint.span() * (outer - band::firstOuter);
            packBand(packing, outer, {from, from + footprint.span()}, Line::Any);
        }
        ring.claimedBy.assign(ring.cells.size(), 0);
        return std::move(ring);
    }

    void packFiringBand(Packing& packing, std::int64_t inner) {
        packBand(packing, band::firing, {inner, outline.reach},
                 packing.ring.clearLine ? Line::Clear : Line::Any);
    }

    // Goes once round the target and takes every place that still has room.
    void packBand(Packing& packing, std::uint8_t number, Annulus annulus, Line line) {
        annulus.inner = std::max(annulus.inner, nearest);
        const Box box =
            cellsAround(middleOf(outline), annulus.outer, footprint).clipped(plane.width, plane.height);
        if (annulus.inner > std::min(annulus.outer, widestMap) || box.empty()) return;
        world.navigator->work.ringWork += box.cellCount();
        LosMemo* const memo =
            line == Line::Any ? nullptr : &losMemo(world, targetId, outline.waterGrid, lines, box);

        // A wide band has far more candidates than the ring has places, so they are ordered only as far as
        // they are looked at, and a line of fire is walked only for one that has room.
        std::vector<Candidate> heap =
            candidates(box, annulus, number >= band::firstOuter ? ringQuarter : 2 * ringQuarter);
        std::ranges::make_heap(heap, std::greater());
        for (; !heap.empty() && packing.ring.cells.size() < Ring::maxPlaces; heap.pop_back()) {
            std::ranges::pop_heap(heap, std::greater());
            const Cell cell = cellOf(heap.back().second, plane.width);
            if (packing.taken.meets(footprint.at(cell))) continue;
            if (memo && clearFrom(*memo, lines, cell) != (line == Line::Clear)) continue;
            packing.taken.add(footprint.at(cell));
            packing.ring.cells.push_back(heap.back().second);
            packing.ring.bands.push_back(number);
        }
    }

    std::vector<Candidate> candidates(const Box& box, Annulus annulus, std::int32_t widestAngle) const {
        std::vector<Candidate> found;
        const std::int64_t innerSq = square(annulus.inner),
                           outerSq = square(std::min(annulus.outer, widestMap));
        for (std::int32_t z = box.minZ; z <= box.maxZ; ++z) {
            for (std::int32_t x = box.minX; x <= box.maxX; ++x) {
                const Vec offset = footprint.centreAt({x, z}) - middleOf(outline);
                if (lengthSq(offset) < innerSq) {
                    // The hole is as wide beyond the centre as before it.
                    x += static_cast<std::int32_t>(std::max<std::int64_t>(-2 * offset.x / cellSize, 0));
                    continue;
                }
                if (lengthSq(offset) > outerSq || !liesIn(plane, label, {x, z})) continue;
                const std::int32_t angle = ringAngle(outline, offset);
                if (std::abs(angle) <= widestAngle) found.emplace_back(angle, indexOf({x, z}, plane.width));
            }
        }
        return found;
    }

    World& world;
    const Plane& plane;
    const Ring& outline;
    const std::int32_t targetId;
    const Footprint footprint;
    const FireLines lines;
    const std::int32_t label;
    const std::int64_t nearest;  // Any nearer, the two bodies would overlap.
    const std::size_t members;
};

// Returns the member whose weapon decides the reach of the ring: the first with the shortest.
const Unit* shortestArmed(const World& world, const Group& group, const Unit& target) {
    const Unit* shortest = nullptr;
    for (const std::int32_t id : group.ringMembers) {
        const Unit* const unit = world.unit(id);
        if (unit && (!shortest || reachPx(*unit, target).distance < reachPx(*shortest, target).distance))
            shortest = unit;
    }
    return shortest;
}

// Returns a ring without places. It keeps what the group's present one knows of earlier attempts.
Ring outlineOf(const World& world, const Group& group, Footprint footprint, const Unit& shooter,
               const Unit& target) {
    Ring ring;
    ring.built = true;
    ring.rebuildTried = group.ring.rebuildTried;
    const Reach reach = reachPx(shooter, target);
    ring.reach = reach.distance;
    ring.clearLine = reach.clearLine;

    const Vec centre = positionOf(target);
    const Box& box = group.memberBox;
    const Vec front =
        (footprint.centreAt({box.minX, box.minZ}) + footprint.centreAt({box.maxX, box.maxZ})) / 2 - centre;
    ring.centreX = centre.x;
    ring.centreZ = centre.z;
    ring.frontX = front == Vec() ? -1 : front.x;
    ring.frontZ = front.z;

    ring.waterGrid = combat::firesOverWater(*shooter.type, *target.type);
    const LosMemo::Basis end = linesTo(world, target, ring.waterGrid, footprint).basis;
    ring.targetX = end.targetX;
    ring.targetZ = end.targetZ;
    ring.targetHalf = end.targetHalf;
    return ring;
}

// Members drive on through the firing band of a widened ring to its inner places. Behind a running target
// they would never get there. Where the ways in are few and long, as into a walled yard, it is slow, and
// worth it only when most of them could otherwise not fire at all.
Ring bestRing(RingPacker packer, const Group& group, const Unit& target) {
    Ring usual = packer.usualRing();
    const Access access = packer.accessTo(usual);
    usual.deep = access.isDeep;
    if (target.speed <= Fixed() && usual.reach <= longestSurveyedReach) {
        const bool isShutOut = 2 * access.firingPlaces < group.ringMembers.size();
        std::optional<Ring> widened =
            packer.widenedRing(isShutOut ? access.firingPlaces : at(usual.firingCount));
        if (widened && (isShutOut || !packer.accessTo(*widened).isDeep)) return std::move(*widened);
    }
    return usual.exists() || !usual.clearLine ? usual : packer.blindRing();
}

void seedFromRing(Group& group, std::int32_t mapWidth) {
    group.seeds.assign(group.ring.cells.begin(), group.ring.cells.begin() + group.ring.firingCount);
    std::ranges::sort(group.seeds);
    for (const CellIndex seed : group.seeds) group.seedRect.include(cellOf(seed, mapWidth));
}

}  // namespace

bool buildRing(World& world, Group& group) {
    measureMembers(world, group);
    group.ring.built = true;
    const Unit* const target = targetOf(world, group);
    if (group.ringMembers.size() < 2 || group.goalCell == noCell || !target) return false;
    const Unit* const shooter = shortestArmed(world, group, *target);
    const Plane& ground = plane(world, group.plane);
    if (!shooter || reachPx(*shooter, *target).distance < 1 || ground.labelAt(group.goalCell) < 0)
        return false;

    const Ring outline = outlineOf(world, group, bodyOf(ground), *shooter, *target);
    Ring ring = bestRing(RingPacker(world, group, ground, *target, outline), group, *target);
    if (!ring.exists()) return false;
    group.ring = std::move(ring);
    seedFromRing(group, ground.width);
    return true;
}

}  // namespace vh::sim::nav
