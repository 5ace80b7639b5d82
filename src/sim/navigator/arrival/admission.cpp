#include "sim/navigator/arrival/admission.h"

#include "sim/membership/leaving.h"
#include "sim/navigator/arrival/life.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/ground/openings.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::size_t nodesAhead = 256;
// A flow ends when nobody has been admitted for this long. While the last admitted are still on their way to
// the passage it takes twice as long, and at least as long as they need: they would else stop in its mouth,
// and shut in those who come from the other side.
constexpr Tick quietTicks = 60;
constexpr Tick patienceTicks = 300;
constexpr std::int64_t longestCrossing = 0x100000;  // Ticks.

// Where a unit is with regard to one passage.
class Whereabouts {
  public:
    Whereabouts(const Opening& opening, const Unit& unit)
        : passage(opening),
          size(bodyOf(*unit.type).size()),
          along(opening.along(cellAt(unit.x, unit.z))),
          across(opening.across(cellAt(unit.x, unit.z))) {}

    // Returns how many cells before the passage a unit of this size has to wait, so that those who come out
    // can get round it.
    std::int32_t margin() const { return 6 * (size + 1); }

    bool isInZone() const { return isWithin(margin(), margin()); }
    bool isInside() const { return isWithin(0, size); }
    bool isBefore(std::size_t side) const {
        return side == 0 ? along < passage.stripFirst : along > passage.stripLast;
    }

  private:
    bool isWithin(std::int32_t ends, std::int32_t sides) const {
        return along >= passage.stripFirst - ends && along <= passage.stripLast + ends &&
               across >= passage.lo - sides && across <= passage.hi + sides;
    }

    const Opening& passage;
    std::int32_t size, along, across;
};

// Returns the first opening on the chain of a field, from the region of the cell on.
Via chainViaAhead(const Claimant& who, const Field& field, Cell cell) {
    Navigator& nav = *who.world.navigator;
    Plane& ground = nav.ground.planes[at(who.group.plane)];
    const std::uint16_t region = ground.hierarchy.regionAt(cell);
    if (region == hier::noRegion) return noVia;
    const std::int32_t sector = ground.hierarchy.sectorOf(cell);
    PassageMemo& memo = who.member.passageMemo;
    if (memo.field == field.serial && memo.planeVersion == ground.builtVersion && memo.sector == sector &&
        memo.region == region)
        return memo.ref;

    memo = {field.serial, ground.builtVersion, sector, region, noVia};
    const auto first = std::ranges::find_if(
        field.chain, [&](const ChainNode& node) { return node.sector == sector && node.region == region; });
    std::size_t index = at(first - field.chain.begin());
    for (std::size_t seen = 0; seen < nodesAhead && index < field.chain.size() && memo.ref == noVia; ++seen) {
        const ChainNode& node = field.chain[index];
        index = at(node.prev);
        if (node.sectorVersion != ground.hierarchy[node.sector].version) continue;
        std::uint64_t unpaid = 0;
        const std::int32_t opening = openingAt(nav.openings, ground, node.portal, unpaid);
        if (opening != noOpening) memo.ref = viaOf(opening, node.fromB ? 0 : 1);
    }
    return memo.ref;
}

// Returns the narrow passage that the member's route leads through next.
Via passageAhead(const Claimant& who, Cell cell) {
    const Field* const field = fieldOf(who.world, who.group);
    if (!field) return noVia;
    const Via via = field->mode == FieldMode::Chain ? chainViaAhead(who, *field, cell) : field->viaAt(cell);
    Openings& openings = who.world.navigator->openings;
    if (via == noVia || !openings[openingOf(via)].narrow()) return noVia;
    return viaOf(passageOf(openings, openingOf(via), who.plane), static_cast<std::int32_t>(sideOf(via)));
}

void touch(Openings& openings, std::int32_t id, Tick now) {
    if (std::exchange(openings[id].touchTick, now) == now) return;
    const auto place = std::ranges::lower_bound(openings.touchedOpenings, id);
    if (place != openings.touchedOpenings.end() && *place == id) return;
    openings.touchedOpenings.insert(place, id);
    markStrip(openings, id);
}

void startFlow(Opening& passage, std::size_t side, Tick now) {
    passage.flowSide = static_cast<std::int8_t>(side);
    passage.stalled = false;
    passage.flowStart = now;
    passage.waitStart[side] = never;
}

// Returns true when a unit of the player may enter from the side now, and starts a flow when it takes one.
bool letsIn(const World& world, Opening& passage, std::size_t side, std::int32_t player) {
    const bool isOncoming = passage.inside[1 - side] > 0;
    if (passage.flowSide >= 0 && world.allied(passage.flowOwner, player))
        return at(passage.flowSide) == side && !passage.stalled && !isOncoming;
    // Nobody waits for an enemy.
    if (passage.flowSide < 0 && isOncoming) return false;
    startFlow(passage, side, world.clock.tick);
    return true;
}

// Those who wait for a passage stay alive for as long as those in it do.
void noteSignsOfLife(Opening& passage, std::size_t side, const Member& member, Tick now) {
    passage.sidePresent[side] = true;
    const std::optional<Life> life = lifeOf(member, now);
    if (!life || *life <= Life{passage.sideLive[side], passage.sideStand[side]}) return;
    passage.sideLive[side] = life->live;
    passage.sideStand[side] = life->stand;
}

void countAdmitted(Opening& passage, const Unit& unit, const Member& member, Tick now) {
    const Whereabouts where(passage, unit);
    const std::size_t side = sideOf(member.openingRef);
    noteSignsOfLife(passage, side, member, now);
    if (where.isInside()) {
        ++passage.inside[side];
    } else if (where.isBefore(side)) {
        ++passage.approaching[side];
    }
    if (at(passage.flowSide) != side || unit.type->maxVelocity <= Fixed()) return;
    const std::int64_t way = std::int64_t{passage.stripLast - passage.stripFirst + 1 + where.margin()} *
                             Fixed::fromInt(cellSize).raw();
    passage.crossTicks = std::max(
        passage.crossTicks, static_cast<Tick>(std::min(way / unit.type->maxVelocity.raw(), longestCrossing)));
}

// Takes the admission from every member for which test(unit, member) holds.
template <class Test>
void dismissIf(World& world, Test test) {
    Navigator& nav = *world.navigator;
    for (const std::int32_t id : nav.openings.admitted) {
        Member& member = nav.core.members[id];
        const Unit* const unit = world.unit(member.unit);
        if (!unit || !unit->alive() || !unit->type || test(*unit, member)) dropAdmission(nav, member);
    }
}

// A member that waits here asks only in every `restStride`-th tick, so a side has stopped waiting only when
// it has been silent for that many.
void latchRequests(Opening& passage, std::uint32_t restStride) {
    for (std::size_t side = 0; side < 2; ++side) {
        std::uint8_t& idle = passage.idleTicks[side];
        passage.waiting[side] = std::exchange(passage.requested[side], false);
        idle = passage.waiting[side] ? 0 : static_cast<std::uint8_t>(std::min(idle + 1, 255));
        if (idle >= restStride) passage.waitStart[side] = never;
    }
}

bool hasDriedUp(const Opening& passage, Tick now, std::uint32_t restStride) {
    const std::size_t side = at(passage.flowSide);
    return now - passage.flowStart >= restStride && passage.inside[side] == 0 &&
           now - passage.lastAdmit >=
               (passage.approaching[side] == 0 ? quietTicks : std::max(2 * quietTicks, passage.crossTicks));
}

// Turns, ends or stalls the flow of a passage that has one.
void directFlow(World& world, std::int32_t id) {
    Opening& passage = world.navigator->openings[id];
    const Tick now = world.clock.tick;
    const std::uint32_t restStride = world.navigator->tuning.restStride;
    const std::size_t side = at(passage.flowSide), other = 1 - side;
    const bool otherAsks = passage.idleTicks[other] < restStride;
    // A stalled flow ends even when nobody is left on the other side, or it would hold its own side for ever.
    if (hasDriedUp(passage, now, restStride) && (otherAsks || passage.stalled || !passage.waiting[side])) {
        const Via ended = viaOf(id, passage.flowSide);
        passage.flowSide = -1;
        passage.stalled = false;
        if (otherAsks) startFlow(passage, other, now);
        dismissIf(world, [&](const Unit& unit, const Member& member) {
            return member.openingRef == ended && !Whereabouts(passage, unit).isInside();
        });
    } else if (passage.waiting[other] && passage.waitStart[other] != never &&
               now - passage.waitStart[other] >= std::max(patienceTicks, 2 * passage.crossTicks)) {
        passage.stalled = true;
    }
}

}  // namespace

bool admissionHold(const Claimant& claimant, Cell cell) {
    Navigator& nav = *claimant.world.navigator;
    Member& member = claimant.member;
    if (member.openingRef != noVia) {
        if (Whereabouts(nav.openings[openingOf(member.openingRef)], claimant.unit).isInZone()) return false;
        dropAdmission(nav, member);
    }
    const Via via = passageAhead(claimant, cell);
    if (via == noVia) return false;
    Opening& passage = nav.openings[openingOf(via)];
    const Whereabouts where(passage, claimant.unit);
    if (!where.isInZone()) return false;

    const Tick now = claimant.world.clock.tick;
    const std::size_t side = sideOf(via);
    touch(nav.openings, openingOf(via), now);
    if (!where.isInside()) {
        if (!letsIn(claimant.world, passage, side, claimant.unit.owner)) {
            passage.requested[side] = true;
            if (passage.waitStart[side] == never) passage.waitStart[side] = now;
            member.admitRef = via;
            return true;
        }
        passage.flowOwner = claimant.unit.owner;
        passage.lastAdmit = now;
        passage.waitStart[side] = never;
    }
    member.openingRef = via;
    nav.openings.admitted.insert(member.unit);
    return false;
}

void admissionTick(World& world) {
    Openings& openings = world.navigator->openings;
    const Tick now = world.clock.tick;
    for (const std::int32_t id : openings.touchedOpenings) {
        Opening& passage = openings[id];
        passage.inside = passage.approaching = {};
        passage.sideLive = passage.sideStand = {};
        passage.sidePresent = {};
        passage.crossTicks = 0;
    }
    dismissIf(world, [&](const Unit& unit, const Member& member) {
        return !Whereabouts(openings[openingOf(member.openingRef)], unit).isInZone();
    });
    forMembers(world, openings.admitted, [&](const Unit& unit, const Member& member) {
        countAdmitted(openings[openingOf(member.openingRef)], unit, member, now);
    });
    for (const std::int32_t id : openings.touchedOpenings) {
        latchRequests(openings[id], world.navigator->tuning.restStride);
        if (openings[id].flowSide >= 0) directFlow(world, id);
    }
    // Only listed passages are looked at, so one stays listed until all its counts have run out.
    std::erase_if(openings.touchedOpenings, [&](std::int32_t id) {
        const Opening& passage = openings[id];
        return passage.flowSide < 0 && now - passage.touchTick > world.navigator->tuning.restStride &&
               !passage.sidePresent[0] && !passage.sidePresent[1];
    });
    if (now % quietTicks != 0) return;
    openings.nearTouched.clear();
    for (const std::int32_t id : openings.touchedOpenings) markStrip(openings, id);
}

}  // namespace vh::sim::nav
