#include "sim/navigator/arrival/ring_claims.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/navigator/arrival/occupants.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/arrival/ring_walk.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/rings/ring_shape.h"

#include <algorithm>
#include <compare>
#include <cstdlib>
#include <limits>
#include <optional>
#include <span>
#include <tuple>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

// A member picks its place in a deep ring only within so many footprints of the reach.
constexpr std::int32_t deepClaimFootprints = 8;
// A place of a deep ring is not taken when that makes the way to another longer by more footprints than this.
constexpr std::int32_t detourFootprints = 3;

Cell cellOfPlace(const Claimant& who, std::size_t place) {
    return who.plane.cellOf(who.group.ring.cells[place]);
}

Vec middleOfPlace(const Claimant& who, std::size_t place) {
    return bodyOf(who.plane).centreAt(cellOfPlace(who, place));
}

// True when nobody has claimed the place and a way leads there.
bool isOpen(const Claimant& who, std::size_t place) {
    const Ring& ring = who.group.ring;
    if (ring.claimedBy[place] != 0 || ring.isBlocked(place) || !who.plane.fitsAt(ring.cells[place]))
        return false;
    const Field* const field = fieldOf(who.world, who.group);
    return field && field->cellAt(ring.cells[place]) != unreached;
}

bool isStoodOn(const Claimant& who, std::size_t place) {
    return anyOccupant(who.world, bodyOf(who.plane).at(cellOfPlace(who, place)),
                       [&](std::int32_t id) { return id != who.unit.id; });
}

// Returns by how many footprints a firing place of a widened ring lies inside the reach, and 0 for any other.
std::int64_t depthOf(const Claimant& who, std::size_t place) {
    const Ring& ring = who.group.ring;
    if (ring.innerOverride == 0 || ring.bands[place] != band::firing) return 0;
    const std::int64_t inside = ring.reach - lengthOf(middleOfPlace(who, place) - middleOf(ring));
    return std::max<std::int64_t>(inside, 0) / bodyOf(who.plane).span();
}

// How good a place is for one member. The lower rank is the better.
struct Rank {
    std::uint8_t band = 0;
    std::int64_t shallowness = 0, distanceSq = 0;
    auto operator<=>(const Rank&) const = default;
};

Rank nearnessOf(const Claimant& who, std::size_t place) {
    return {who.group.ring.bands[place], 0, lengthSq(middleOfPlace(who, place) - positionOf(who.unit))};
}

// The innermost places fill first, for those on the outer ones would bar the way to them.
Rank depthAndNearnessOf(const Claimant& who, std::size_t place) {
    Rank rank = nearnessOf(who, place);
    rank.shallowness = -depthOf(who, place);
    return rank;
}

// Takes the best free place from `firstBand` on that ranks below `limit`.
bool takeBest(const Claimant& who, std::uint8_t firstBand, Rank limit,
              Rank (*rankOf)(const Claimant&, std::size_t)) {
    const Ring& ring = who.group.ring;
    std::optional<std::size_t> best;
    for (std::size_t place = 0; place < ring.cells.size() && ring.bands[place] <= limit.band; ++place) {
        if (ring.bands[place] < firstBand || !isOpen(who, place)) continue;
        const Rank rank = rankOf(who, place);
        if (rank >= limit || isStoodOn(who, place)) continue;
        limit = rank;
        best = place;
    }
    if (best) ringTake(who, *best);
    return best.has_value();
}

constexpr Rank anyOf(std::uint8_t worstBand) {
    return {worstBand, 0, std::numeric_limits<std::int64_t>::max()};
}

// True when the field has a value for every place that it will ever reach. Otherwise it is asked to grow.
bool coversRing(const Claimant& who, const Field& field) {
    if (field.complete) return true;
    const std::int32_t label = groupComp(who.group, who.plane);
    const bool covers = std::ranges::all_of(who.group.ring.cells, [&](CellIndex cell) {
        return field.cellAt(cell) != unreached ||
               provenUnreached(*who.world.navigator, field, who.plane, label, cell);
    });
    if (!covers) runOnRoute(who.world, who.group, RouteNeed::Ring);
    return covers;
}

// Returns the members that wait for a place, those nearest to the target first.
std::vector<const Unit*> applicantsOf(const Claimant& who) {
    std::vector<const Unit*> units;
    forMembers(who.world, who.group.ringMembers, [&](const Unit& unit, const Member& member) {
        if (member.slot < 0 && member.state != MemberState::Engaged) units.push_back(&unit);
    });
    std::ranges::stable_sort(
        units, {}, [&](const Unit* unit) { return lengthSq(positionOf(*unit) - middleOf(who.group.ring)); });
    return units;
}

// Pairs members and places in their order round the target, so that no two ways cross.
void pairOff(const Claimant& who, std::span<const Unit*> units, std::vector<std::size_t> places) {
    const Ring& ring = who.group.ring;
    std::ranges::sort(places);
    std::ranges::stable_sort(
        units, {}, [&](const Unit* unit) { return ringAngle(ring, positionOf(*unit) - middleOf(ring)); });
    for (std::size_t i = 0; i < units.size(); ++i)
        ringTake(
            {who.world, *units[i], who.world.navigator->core.members[units[i]->id], who.group, who.plane},
            places[i]);
}

// Shares the ring out in layers, from the best band and its innermost row outwards. The nearest members get
// the first layer, and of a layer that is not needed whole they get the side that faces them.
void assignRing(const Claimant& who) {
    struct Offer {
        std::pair<std::uint8_t, std::int64_t> layer;
        std::int32_t offFront;
        std::size_t place;
    };
    const Ring& ring = who.group.ring;
    std::vector<Offer> offers;
    for (std::size_t place = 0; place < ring.cells.size(); ++place) {
        if (!isOpen(who, place)) continue;
        const std::int32_t angle = ringAngle(ring, middleOfPlace(who, place) - middleOf(ring));
        offers.push_back({{ring.bands[place], -depthOf(who, place)}, std::abs(angle), place});
    }
    std::ranges::sort(offers, {}, [](const Offer& o) { return std::tie(o.layer, o.offFront, o.place); });

    std::vector<const Unit*> units = applicantsOf(who);
    const std::size_t count = std::min(units.size(), offers.size());
    for (std::size_t first = 0, end = 0; first < count; first = end) {
        std::vector<std::size_t> places;
        for (; end < count && offers[end].layer == offers[first].layer; ++end)
            places.push_back(offers[end].place);
        pairOff(who, std::span(units).subspan(first, end - first), std::move(places));
    }
}

bool isNearDeepRing(const Claimant& who) {
    const Ring& ring = who.group.ring;
    return lengthSq(positionOf(who.unit) - middleOf(ring)) <=
           square(ring.reach + deepClaimFootprints * bodyOf(who.plane).span());
}

// The search for a place in a deep ring, over one walk from where the member stands.
class DeepClaim {
  public:
    DeepClaim(const Claimant& claimant, std::int64_t reach) : who(claimant), walk(claimant, reach) {}

    bool walkOut(RingWalk::Firing how) {
        firing = how;
        return walk.run(cellOf(who.unit), firing);
    }

    std::int32_t stepsTo(std::size_t place) const { return walk.stepsTo(who.group.ring.cells[place]); }

    // Returns the nearest free place of the band whose holder would not cut off the others.
    std::optional<std::size_t> choose(std::uint8_t wanted) const {
        const Ring& ring = who.group.ring;
        std::vector<Way> ways;
        for (std::size_t place = 0; place < ring.cells.size(); ++place)
            if (ring.bands[place] == wanted && stepsTo(place) >= 0 && ringFree(who, place))
                ways.push_back({place, walk.wayTo(ring.cells[place])});
        std::ranges::stable_sort(ways, {}, [](const Way& way) { return way.cells.size(); });

        RingWalk trial = walk;
        for (const Way& way : ways)
            if (leavesRoom(trial, way.place, ways)) return way.place;
        return std::nullopt;
    }

  private:
    struct Way {
        std::size_t place;
        std::vector<CellIndex> cells;
    };

    bool leavesRoom(RingWalk& trial, std::size_t place, std::span<const Way> ways) const {
        const Ring& ring = who.group.ring;
        const Footprint body = bodyOf(who.plane);
        const auto isBarred = [&](CellIndex cell) {
            return body.overlaps(who.plane.cellOf(cell), cellOfPlace(who, place));
        };
        std::vector<RingWalk::Goal> goals;
        for (const Way& way : ways)
            if (way.place != place && std::ranges::any_of(way.cells, isBarred))
                goals.push_back({ring.cells[way.place], stepsTo(way.place) + detourFootprints * body.size()});
        if (goals.empty()) return true;
        trial.run(cellOf(who.unit), firing, ring.cells[place], goals);
        return std::ranges::all_of(goals, [&](const RingWalk::Goal& goal) {
            const std::int32_t steps = trial.stepsTo(goal.cell);
            return steps >= 0 && steps <= goal.limit;
        });
    }

    const Claimant& who;
    RingWalk walk;
    RingWalk::Firing firing = RingWalk::Firing::EndsTheWay;
};

bool hasFreePlace(const Claimant& who, std::uint8_t wanted) {
    const Ring& ring = who.group.ring;
    for (std::size_t place = 0; place < ring.cells.size() && ring.bands[place] <= wanted; ++place)
        if (ring.bands[place] == wanted && ringFree(who, place)) return true;
    return false;
}

}  // namespace

bool holdsRingPlace(const Ring& ring, const Member& member) {
    return ring.has(member.slot) && ring.claimedBy[at(member.slot)] == member.unit;
}

bool ringFree(const Claimant& claimant, std::size_t place) {
    return isOpen(claimant, place) && !isStoodOn(claimant, place);
}

void ringTake(const Claimant& claimant, std::size_t place) {
    Ring& ring = claimant.group.ring;
    releaseSlot(claimant.world, claimant.member);
    ring.claimedBy[place] = claimant.unit.id;
    holdPlace(claimant.world, claimant.unit, claimant.member, static_cast<std::int32_t>(place),
              ring.cells[place]);
}

void claimRingPlace(const Claimant& claimant) {
    Ring& ring = claimant.group.ring;
    const Member& member = claimant.member;
    if (member.slot >= 0 || member.cutOff || member.state == MemberState::Engaged || !ring.exists()) return;
    if (ring.deep && ring.assigned && !isNearDeepRing(claimant)) return;
    const Field* const field = fieldOf(claimant.world, claimant.group);
    if (!field || !field->readable() || field->seeds != claimant.group.seeds || !coversRing(claimant, *field))
        return;

    const bool isFirst = !std::exchange(ring.assigned, true);
    if (ring.deep) {
        if (!isNearDeepRing(claimant) || ringDeepClaim(claimant, HeldPlace::GiveUp)) return;
        // It waits outside for a way in to clear, and does not plug one.
        if (takeBest(claimant, band::firstOuter, anyOf(band::lastOuter), nearnessOf)) return;
    } else if (isFirst) {
        return assignRing(claimant);
    }
    takeBest(claimant, band::firing, anyOf(band::lastOuter), depthAndNearnessOf);
}

bool ringNearest(const Claimant& claimant, std::uint8_t worstBand) {
    return takeBest(claimant, band::firing, anyOf(worstBand), nearnessOf);
}

bool ringRechoose(const Claimant& claimant) {
    const Ring& ring = claimant.group.ring;
    if (ring.deep || !ring.has(claimant.member.slot)) return false;
    const Field* const field = fieldOf(claimant.world, claimant.group);
    if (!field || (field->usable && !coversRing(claimant, *field))) return false;
    const std::size_t held = at(claimant.member.slot);
    return takeBest(claimant, band::firing,
                    isStoodOn(claimant, held) ? anyOf(ring.bands[held]) : nearnessOf(claimant, held),
                    nearnessOf);
}

bool ringDeepClaim(const Claimant& claimant, HeldPlace held) {
    const Ring& ring = claimant.group.ring;
    if (!ring.deep || !isNearDeepRing(claimant) ||
        !(hasFreePlace(claimant, band::firing) || hasFreePlace(claimant, band::blind)))
        return false;

    DeepClaim claim(claimant,
                    lengthOf(positionOf(claimant.unit) - middleOf(ring)) + bodyOf(claimant.plane).span());
    // Most firing places lie a cell or two behind the line at which a unit stops to fire, so one that is only
    // reached over that line is still better than any blind place.
    for (const std::uint8_t wanted : {band::firing, band::blind}) {
        if (!hasFreePlace(claimant, wanted)) continue;
        for (const RingWalk::Firing firing : {RingWalk::Firing::EndsTheWay, RingWalk::Firing::IsPassed}) {
            if (!claim.walkOut(firing)) return false;
            const std::optional<std::size_t> chosen = claim.choose(wanted);
            if (!chosen) continue;
            if (held == HeldPlace::KeepIfCloser && holdsRingPlace(ring, claimant.member)) {
                const std::size_t own = at(claimant.member.slot);
                if (ring.bands[own] <= wanted && claim.stepsTo(own) >= 0 &&
                    claim.stepsTo(own) <= claim.stepsTo(*chosen))
                    return true;
            }
            ringTake(claimant, *chosen);
            return true;
        }
    }
    return false;
}

}  // namespace vh::sim::nav
