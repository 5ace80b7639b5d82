#include "sim/navigator/arrival/ring_scan.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/membership/listing.h"
#include "sim/navigator/arrival/occupants.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/arrival/ring_claims.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/rings/reach.h"
#include "sim/navigator/rings/ring_build.h"
#include "sim/navigator/rings/ring_shape.h"
#include "sim/navigator/rings/shots.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr Tick scanPeriod = 30, lastPhase = scanPeriod - 1;
constexpr std::size_t ringsScannedTogether = 16;  // More than this are spread over the ticks of the period.
constexpr std::size_t rebuildMembers = 8;
constexpr Tick stuckTicks = 90;
constexpr std::int32_t zoneFootprints = 4;  // Members this near to the reach widen the zone.

// True when the group's field is complete and nothing newer is on its way.
bool hasSettledField(const World& world, const Group& group) {
    const Field* const field = fieldOf(world, group);
    return field && field->complete && group.nextField == noField && !group.refreshWanted;
}

const Unit* standingTarget(const World& world, const Group& group) {
    const Unit* const target = targetOf(world, group);
    return target && target->speed <= Fixed() ? target : nullptr;
}

void askForNewField(World& world, Group& group) {
    group.refreshWanted = group.reseeded = true;
    listGroup(world, group);
}

// A group may have got no ring because most of it joined only after its first field was started.
void retryRing(World& world, Group& group) {
    if (group.ring.exists() || group.ring.rebuildTried || group.ringMembers.size() < rebuildMembers ||
        !hasSettledField(world, group) || !standingTarget(world, group))
        return;
    group.ring.rebuildTried = true;
    if (buildRing(world, group)) askForNewField(world, group);
}

// A ring that has followed its target behind a wall, or has had one built across it, offers firing places
// from which nobody can fire. It is made anew once all its members have come to nothing.
void renewSilentRing(World& world, Group& group) {
    constexpr Tick pause = 300;  // Between two attempts, each of which ends with a new field.
    const Ring& ring = group.ring;
    const Tick now = world.clock.tick;
    if (!ring.assigned || ring.clearLineDropped || now - group.fieldTick < pause ||
        !hasSettledField(world, group) || !standingTarget(world, group))
        return;
    bool allWait = true, misled = false;
    forMembers(world, group.ringMembers, [&](const Unit& unit, const Member& member) {
        allWait &= member.state == MemberState::Held && heldFor(member, now) >= stuckTicks;
        misled |= holdsRingPlace(ring, member) && ring.bands[at(member.slot)] == band::firing &&
                  indexOf(cellOf(unit), world.terrain.mapWidth) == member.goalCell;
    });
    if (!allWait || !misled) return;
    forMembers(world, group.ringMembers, [&](const Unit&, Member& member) { releaseSlot(world, member); });
    buildRing(world, group);
    askForNewField(world, group);
}

void listZone(World& world, const Group& group) {
    const Unit* const target = group.ring.assigned ? standingTarget(world, group) : nullptr;
    if (!target) return;
    const std::int64_t span = bodyOf(plane(world, group.plane)).span();
    const Vec centre = positionOf(*target);
    std::int64_t radius = group.ring.reach;
    forMembers(world, group.ringMembers, [&](const Unit& unit, const Member&) {
        const std::int64_t distance = lengthOf(positionOf(unit) - centre);
        if (distance <= group.ring.reach + zoneFootprints * span) radius = std::max(radius, distance);
    });
    world.navigator->arrival.ringZones.push_back(
        {group.softKey, centre.x, centre.z, radius + span / 2, target->owner});
}

// One look at one ring.
class RingUpkeep {
  public:
    RingUpkeep(World& w, Group& g)
        : world(w),
          group(g),
          ring(g.ring),
          ground(plane(w, g.plane)),
          body(bodyOf(ground)),
          label(groupComp(g, ground)) {}

    void run() {
        const std::vector<std::uint8_t> blockedBefore = ring.blocked;
        markBlockedPlaces();
        const std::vector<std::int32_t> relieved = relieveStuckHolders();
        forMembers(world, group.ringMembers, [&](const Unit& unit, Member& member) {
            if (std::ranges::find(relieved, unit.id) == relieved.end() && wantsBetterPlace(unit, member))
                findBetterPlace(claimantOf(unit, member), blockedBefore);
        });
    }

  private:
    Claimant claimantOf(const Unit& unit, Member& member) const {
        return {world, unit, member, group, ground};
    }

    bool isStoodOn(Cell cell) const {
        return anyOccupant(world, body.at(cell), [&](std::int32_t id) { return willStay(world, id); });
    }

    // A mate that is only held up will move on when the way before it clears.
    bool barsTheWay(std::int32_t id) const {
        const Member* const member = world.navigator->core.members.find(id);
        return !(member && member->groupId == group.id && member->state == MemberState::Held) &&
               willStay(world, id);
    }

    // Returns nothing for a ring that is too large, or that has no outside on this map.
    std::optional<Inroads> surveyInroads() const {
        const Box box = Inroads::boxOf(ring, ground);
        const auto isOutside = [&](Cell cell) {
            return lengthSq(body.centreAt(cell) - middleOf(ring)) >= square(Inroads::rimOf(ring, body));
        };
        if (ring.reach > longestSurveyedReach || box.empty() ||
            !(isOutside({box.minX, box.minZ}) || isOutside({box.maxX, box.minZ}) ||
              isOutside({box.minX, box.maxZ}) || isOutside({box.maxX, box.maxZ})))
            return std::nullopt;

        const FireLines lines = linesTo(world, ring, body);
        LosMemo* const memo =
            ring.clearLine ? &losMemo(world, group.targetId, ring.waterGrid, lines, box) : nullptr;
        // Members of a widened ring drive on through its firing band.
        const std::int64_t stopsWithinSq =
            ring.innerOverride != 0 ? square(ring.innerOverride) - 1 : square(ring.reach);
        return Inroads(ring, ground, label, [&](Cell cell, std::int64_t distanceSq) {
            if (anyOccupant(world, body.at(cell), [&](std::int32_t id) { return barsTheWay(id); }))
                return Inroads::Ground::Closed;
            const bool stops = memo && distanceSq <= stopsWithinSq && clearFrom(*memo, lines, cell);
            return stops ? Inroads::Ground::Firing : Inroads::Ground::Through;
        });
    }

    bool isCutOff(std::size_t place, const std::optional<Inroads>& inroads) const {
        Cell entry = ground.cellOf(ring.cells[place]);
        if (isStoodOn(entry)) return true;
        if (ring.bands[place] == band::firing && !ring.clearLineDropped && !ringInner(ring, body, entry)) {
            const Cell mouth = outerMouth(ring, body, entry);
            if (isStoodOn(mouth)) return true;
            if (ring.clearLine && liesIn(ground, label, mouth)) entry = mouth;
        }
        return inroads && inroads->stepsTo(entry) < 0;
    }

    // The firing places that are left become the seeds, so that the field leads round those who fire already.
    void markBlockedPlaces() {
        const std::optional<Inroads> inroads = surveyInroads();
        ring.blocked.assign(ring.cells.size(), 0);
        std::vector<CellIndex> seeds;
        for (std::size_t place = 0; place < ring.cells.size() && ring.bands[place] <= band::blind; ++place) {
            if (!liesIn(ground, label, ground.cellOf(ring.cells[place]))) continue;
            ring.blocked[place] = isCutOff(place, inroads);
            if (!ring.isBlocked(place) && ring.bands[place] == band::firing)
                seeds.push_back(ring.cells[place]);
        }
        std::ranges::sort(seeds);
        if (seeds.empty() || seeds == group.seeds) return;
        group.seeds = std::move(seeds);
        askForNewField(world, group);
    }

    // Returns the member from an outer band that is nearest to the place, if it is a footprint nearer than
    // the holder.
    const Unit* standInFor(const Unit& holder, std::size_t place) const {
        const Vec middle = body.centreAt(ground.cellOf(ring.cells[place]));
        const Unit* nearest = nullptr;
        std::int64_t limit = lengthOf(positionOf(holder) - middle) - body.span() + 1;
        forMembers(world, group.ringMembers, [&](const Unit& unit, const Member& member) {
            if (!holdsRingPlace(ring, member) || member.state == MemberState::Engaged ||
                ring.bands[at(member.slot)] < band::firstOuter)
                return;
            const std::int64_t distance = lengthOf(positionOf(unit) - middle);
            if (distance >= limit) return;
            limit = distance;
            nearest = &unit;
        });
        return nearest;
    }

    // Returns the members that had to give their place in reach to a nearer one.
    std::vector<std::int32_t> relieveStuckHolders() {
        IdMap<Member>& members = world.navigator->core.members;
        std::vector<std::int32_t> relieved;
        for (std::size_t place = 0; place < ring.cells.size() && ring.bands[place] <= band::blind; ++place) {
            Member* const holder = ring.isBlocked(place) ? nullptr : members.find(ring.claimedBy[place]);
            if (!holder || holder->state != MemberState::Held ||
                heldFor(*holder, world.clock.tick) < stuckTicks)
                continue;
            const Unit* const stuck = world.unit(holder->unit);
            const Unit* const standIn = stuck ? standInFor(*stuck, place) : nullptr;
            if (!standIn) continue;
            Member& other = members[standIn->id];
            const std::size_t outerPlace = at(other.slot);
            releaseSlot(world, *holder);
            ringTake(claimantOf(*standIn, other), place);
            ringTake(claimantOf(*stuck, *holder), outerPlace);
            relieved.push_back(stuck->id);
        }
        return relieved;
    }

    bool wantsBetterPlace(const Unit& unit, const Member& member) const {
        if (!holdsRingPlace(ring, member) || member.state == MemberState::Engaged) return false;
        const std::uint8_t held = ring.bands[at(member.slot)];
        if (held >= band::firstOuter) return true;
        return held == band::blind || (!isOnItsPlace(unit, member) && ring.isBlocked(at(member.slot)));
    }

    bool isOnItsPlace(const Unit& unit, const Member& member) const {
        return ground.indexOf(cellOf(unit)) == member.goalCell;
    }

    // A walk is dear, so a member on its way to a blind place that is still open takes one every other scan.
    // Returns true when nothing more is to be tried.
    bool tryDeepClaim(const Claimant& who) const {
        const std::size_t place = at(who.member.slot);
        if (ring.bands[place] != band::blind || ring.isBlocked(place))
            return ringDeepClaim(who, HeldPlace::GiveUp);
        const bool isItsTurn = (static_cast<Tick>(who.unit.id) + world.clock.tick / scanPeriod) % 2 == 0;
        return !isItsTurn || ringDeepClaim(who, HeldPlace::KeepIfCloser);
    }

    void findBetterPlace(const Claimant& who, const std::vector<std::uint8_t>& blockedBefore) const {
        const bool inReach = lengthSq(positionOf(who.unit) - middleOf(ring)) <= square(ring.reach);
        if (inReach && ring.clearLineDropped) return;
        const std::size_t place = at(who.member.slot);
        if (ring.bands[place] == band::blind && isOnItsPlace(who.unit, who.member)) {
            ringNearest(who, band::firing);
            return;
        }
        if (ring.deep && tryDeepClaim(who)) return;

        if (inReach && ring.clearLine) {
            ringNearest(who, band::firing);
        } else if (ring.bands[place] >= band::firstOuter) {
            ringNearest(who, band::blind);
        } else if (!ringNearest(who, band::firing) && ring.isBlocked(place)) {
            // The ways into a deep ring are often blocked for a moment, so its places get one more scan.
            const bool wasBlocked = place < blockedBefore.size() && blockedBefore[place] != 0;
            if (!ring.deep || wasBlocked) ringNearest(who, band::lastOuter);
        }
    }

    World& world;
    Group& group;
    Ring& ring;
    const Plane& ground;
    const Footprint body;
    const std::int32_t label;
};

}  // namespace

void ringScan(World& world) {
    Navigator& nav = *world.navigator;
    const Tick now = world.clock.tick;
    std::vector<Group*> attacking;
    for (const std::int32_t id : nav.routes.attackGroups) attacking.push_back(&nav.core.groups[id]);
    const auto isDue = [&](const Group& group) {
        const Tick offset = attacking.size() > ringsScannedTogether ? static_cast<Tick>(group.id) : 0;
        return (now + offset) % scanPeriod == lastPhase;
    };

    for (Group* const group : attacking) {
        if (!isDue(*group)) continue;
        retryRing(world, *group);
        renewSilentRing(world, *group);
    }
    if (now % scanPeriod == lastPhase) {
        pruneShotMemos(world);
        nav.arrival.ringZones.clear();
        for (const Group* const group : attacking) listZone(world, *group);
    }
    for (Group* const group : attacking)
        if (isDue(*group) && group->ring.assigned && hasSettledField(world, *group))
            RingUpkeep(world, *group).run();
}

}  // namespace vh::sim::nav
