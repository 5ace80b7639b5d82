/*
 * Resolves a standstill between allied members by sending some of them to spots off the path that
 * another needs. partnerOf decides who belongs to the knot, spotOf and ownSpot look for room, and
 * untangle chooses who goes. All spots are found before anyone is told to step aside, so a failed
 * attempt leaves the world as it was. The number of times a member has parted under its order
 * limits how often it can be asked and settles who stays.
 */
#include "sim/navigator/steering/remedies/knots.h"

#include "sim/navigator/steering/remedies/clear_cells.h"
#include "sim/navigator/steering/remedies/part_counts.h"
#include "sim/navigator/steering/remedies/swaps.h"
#include "sim/navigator/steering/remedies/yields.h"

#include <array>
#include <optional>

namespace vh::sim::nav {
namespace {

constexpr Tick swapperKnotTicks = 4200;  // Plain moves nearly always sort themselves out by swapping.
constexpr std::size_t largestKnot = 4;

// Another member in the knot.
struct Partner {
    const Unit& unit;
    const Member& member;
    bool queues;  // It waits for the passage that the asker is in. Otherwise it wants the asker's ground.

    std::uint16_t passage() const { return queues ? member.admitRef : noVia; }
};

// Accepts a standing member with orders that is not already yielding, stepping aside, anchored or
// pending, since a second instruction would clash with the first.
std::optional<Partner> partnerOf(const Mover& mover, std::int32_t id) {
    const Navigator& nav = mover.nav;
    const Member* const other = nav.core.members.find(id);
    const Unit* const unit = other ? living(mover.world, id) : nullptr;
    if (!unit || other->state != MemberState::Held || !standKind(*other) || unit->speed != Fixed() ||
        unit->orders.empty() || !mover.world.allied(unit->owner, mover.unit.owner) ||
        nav.steering.yields.contains(id) || nav.steering.asides.contains(id) ||
        nav.core.anchors.contains(id) || nav.core.isPending(id))
        return std::nullopt;
    const Tick needed =
        swapLeg(mover.member.missionKind) || swapLeg(other->missionKind) ? swapperKnotTicks : knotTicks;
    // The one that has stood for the shorter time decides, so a member that has just arrived at an
    // old jam is given time to move by itself.
    if (std::min(standingFor(mover.member, mover.now), standingFor(*other, mover.now)) < needed)
        return std::nullopt;

    const bool queues =
        other->admitRef != noVia && openingOf(other->admitRef) == openingOf(mover.member.openingRef);
    // The other's body is swept from its cell to the cell it wants. It is in the knot if that
    // sweep touches the member's ground.
    const bool crosses = other->admitMark != noCell &&
                         pathOf(bodyOf(*unit->type), cellOf(*unit), mover.plane.cellOf(other->admitMark))
                             .meets(mover.body.at(mover.cell));
    return queues || crosses ? std::optional(Partner{*unit, *other, queues}) : std::nullopt;
}

std::optional<Cell> spotOf(Mover& mover, const Partner& partner, const KeepClear& path) {
    if (partingsOf(mover.nav, partner.member) >= maxPartings) return std::nullopt;
    return clearCell(mover.world, partner.unit, partner.member, path);
}

// The member's stepping aside helps only a partner whom nobody else blocks.
std::optional<Cell> ownSpot(Mover& mover, const Partner& partner, std::int32_t onward) {
    // A queuing partner is turned away first. One that passes was accepted for crossing, so its
    // admitMark below is a real cell.
    if (partner.queues || partingsOf(mover.nav, mover.member) >= maxPartings) return std::nullopt;
    const Cell from = cellOf(partner.unit), to = mover.plane.cellOf(partner.member.admitMark);
    const Bodies blockers = stepBodies(mover.world, partner.unit, from, to);
    if (blockers.size() != 1 || blockers[0] != mover.unit.id) return std::nullopt;
    return clearCell(mover.world, mover.unit, mover.member,
                     pathOf(bodyOf(*partner.unit.type), from, to, onward));
}

// Works in two passes, first a spot for each body and then the orders. A spot that meets one
// already taken fails the whole attempt, as no second choice is looked for.
bool allStepAside(Mover& mover, const Bodies& bodies, const KeepClear& path) {
    std::array<Cell, largestKnot> spots;
    KeepClear taken;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        const std::optional<Partner> partner = partnerOf(mover, bodies[i]);
        const std::optional<Cell> spot = partner ? spotOf(mover, *partner, path) : std::nullopt;
        if (!spot || taken.meets(bodyOf(*partner->unit.type).at(*spot))) return false;
        spots[i] = *spot;
        taken.add(bodyOf(*partner->unit.type).at(*spot));
    }
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        const Partner partner = *partnerOf(mover, bodies[i]);
        stepAside(mover.world, partner.unit, partner.member, spots[i], mover.unit, partner.passage());
    }
    return true;
}

// The one that has made way more often stays, and of equals the lower id.
bool outranks(const Mover& mover, const Partner& partner) {
    // With 2 partings against 1 the member stays and the partner goes. With 1 each, the lower id
    // stays, so both sides reach the same verdict.
    const std::uint8_t ours = partingsOf(mover.nav, mover.member),
                       theirs = partingsOf(mover.nav, partner.member);
    return ours != theirs ? ours > theirs : mover.unit.id < partner.unit.id;
}

bool untangle(Mover& mover, Cell wanted, std::int32_t onward) {
    const Bodies bodies = stepBodies(mover.world, mover.unit, mover.cell, wanted);
    const KeepClear path = pathOf(mover.body, mover.cell, wanted, onward);
    // Two to four bodies have to go together, because the cell stays blocked while one of them
    // remains.
    if (bodies.size() > 1 && bodies.size() <= largestKnot && allStepAside(mover, bodies, path)) return true;

    for (const std::int32_t id : bodies) {
        const std::optional<Partner> partner = partnerOf(mover, id);
        if (!partner) continue;
        // Moving one of several would not free the cell, so with more than one body only the
        // member's own retreat is left.
        const std::optional<Cell> theirs = bodies.size() == 1 ? spotOf(mover, *partner, path) : std::nullopt;
        const std::optional<Cell> ours = ownSpot(mover, *partner, onward);
        // When both have room, rank decides. When only one has, that one goes, whatever its rank.
        if (theirs && (!ours || outranks(mover, *partner))) {
            stepAside(mover.world, partner->unit, partner->member, *theirs, mover.unit, partner->passage());
            return true;
        }
        if (ours) {
            stepAside(mover.world, mover.unit, mover.member, *ours, partner->unit);
            return true;
        }
    }
    return false;
}

}  // namespace

// Backing off along the other's line only moves the knot by a cell, so that is the last resort.
bool knotGiveWay(Mover& mover, Cell wanted) {
    // The first try also keeps clear the stretch beyond the wanted cell, and the second gives that
    // up.
    return untangle(mover, wanted, farthestAside) || untangle(mover, wanted, 0);
}

}  // namespace vh::sim::nav
