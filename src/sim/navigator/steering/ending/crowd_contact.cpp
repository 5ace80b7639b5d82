/*
 * Examines the bodies around a stalled member to tell whether it has run into a crowd that has
 * settled at its goal. Each living neighbour goes through one scan, which first notes facts that
 * hold for anybody, then narrows down to units of the same owner that are ahead on the route or
 * bar the member's place. Those are judged by their anchor, or by their orders and state if they
 * have none. The findings gather in one CrowdContact, and a blocked one ends the scan early, so
 * its other fields may then be incomplete.
 */
#include "sim/navigator/steering/ending/crowd_contact.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/ending/ranks.h"
#include "sim/navigator/steering/ending/standstills.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/units/slots.h"

#include <algorithm>
#include <utility>

namespace vh::sim::nav {
namespace {

// Unreached in both fields means that the route knows none of the cells.
struct Values {
    std::uint32_t least = unreached, middle = unreached;
};

// Returns the route values of the cells on which the member's middle would lie on the other body.
Values valuesUnder(const Mover& mover, const Field& field, const CellRect& other) {
    const Footprint body = mover.body;
    // A body of the same size stands on exactly one cell of this route, so there is no range to
    // halve.
    if (other.width == body.x && other.height == body.z) {
        const std::uint32_t value = field.known(Cell{other.x, other.z});
        return {value, value};
    }
    std::uint32_t least = unreached, greatest = 0;
    // For a body 3 wide and another 4 wide at x 10, the bounds are 9 and 12. The middle lies one
    // cell further on, at 10 and 13, the other's first and last columns.
    forCells({other.x - body.x / 2, other.z - body.z / 2, other.x + other.width - (body.x + 1) / 2,
              other.z + other.height - (body.z + 1) / 2},
             [&](Cell cell) {
                 const std::uint32_t value = field.known(cell);
                 least = std::min(least, value);
                 // An unreached cell would distort the midpoint. Values from 40 to 47 give a
                 // middle of 43.
                 if (value != unreached) greatest = std::max(greatest, value);
             });
    return least == unreached ? Values{} : Values{least, least + (greatest - least) / 2};
}

class ContactScan {
  public:
    ContactScan(const Mover& stalled, const Field& route, std::int64_t distance, std::int32_t ownRank)
        : mover(stalled), key(stalled.member.commandKey), field(route), toTarget(distance), rank(ownRank) {}

    // The order of the tests matters: structures and strangers can still occupy the goal, and
    // strangers make the contact busy, but neither gets as far as the route values.
    void look(const Unit& other) {
        contact.atGoal |= isOnGoal(other);
        if (isStructure(*other.type)) return;
        contact.busy |= other.owner != mover.unit.owner || isWorking(other.work);
        if (other.owner != mover.unit.owner) return;

        const Values values = valuesUnder(mover, field, footprintOf(other));
        const Anchor* const anchor = mover.nav.core.anchors.find(other.id);
        if (!isAhead(other, values) && !(anchor && barsPlace(other, *anchor))) return;
        // A mate of equal rank still counts; noRank switches the test off.
        if (rank != noRank && rankOf(mover.point, other.id) > rank) return;
        anchor ? noteArrived(*anchor, values.middle) : noteUnanchored(other);
    }

    CrowdContact contact;

  private:
    // Somebody who only passes over the goal will make room for the member.
    bool isOnGoal(const Unit& other) const {
        const Member* const member = mover.nav.core.members.find(other.id);
        return overlap(footprintOf(other), mover.body.at(mover.plane.cellOf(mover.member.targetCell))) &&
               !(member && wantsToGoOn(mover.world, *member));
    }
    bool isAhead(const Unit& other, Values values) const {
        // Without a route value, a body of another size is never ahead, while one of the same size
        // is compared by its straight distance to the goal.
        if (values.least != unreached || bodyOf(*other.type) != mover.body)
            return values.least < field.known(mover.cell);
        return lengthSq(goalOf(key) - positionOf(other)) < square(toTarget);
    }

    // A member's place may lie uphill of it, and what stands there or on the last cells before it counts too.
    bool barsPlace(const Unit& other, const Anchor& anchor) const {
        if (!mover.hasPlace()) return false;
        if (overlap(footprintOf(other), mover.body.at(mover.goal()))) return true;
        const Vec place = mover.body.centreAt(mover.goal());
        // For a body of size 2 this reaches 6 cells from its place, and the other must stand
        // nearer to that place than the member does.
        return mover.inFormation() && anchor.commandKey == key &&
               cellsBetween(mover.cell, mover.goal()) <= 3 * mover.body.size() &&
               lengthSq(bodyOf(*other.type).centreAt(cellOf(other)) - place) <
                   lengthSq(mover.body.centreAt(mover.cell) - place);
    }

    // Anchors for goals further apart than two body spans are ignored. Close by, another command
    // blocks, while the same key counts as arrived.
    void noteArrived(const Anchor& anchor, std::uint32_t value) {
        const CommandKey& theirs = anchor.commandKey;
        if (theirs.issuer != mover.unit.owner ||
            lengthSq(goalOf(theirs) - goalOf(key)) > square(2 * mover.body.span()))
            return;
        if (theirs.commandId != key.commandId) {
            contact.blocked = true;
        } else if (theirs == key) {
            contact.arrivedAhead = true;
            // Keeps the greatest value, that of the arrived mate furthest back on the route.
            // Unreached stands for none yet and needs its own test.
            if (value != unreached && (contact.bestAhead == unreached || value > contact.bestAhead))
                contact.bestAhead = value;
        }
    }

    // An idle unit without an anchor blocks. One with orders counts as arrived if it is a held
    // mate bound for the same destination and the rules share arrivals.
    void noteUnanchored(const Unit& other) {
        contact.blocked |= other.orders.empty();
        const Member* const mate = other.orders.empty() ? nullptr : mover.nav.core.members.find(other.id);
        contact.arrivedAhead |= mate && mover.rules.shares && (mover.rules.passesOn || mate->windowMark) &&
                                mate->state == MemberState::Held &&
                                destinationOf(mate->commandKey) == destinationOf(key);
    }

    const Mover& mover;
    const CommandKey& key;
    const Field& field;
    const std::int64_t toTarget;
    const std::int32_t rank;
};

}  // namespace

CrowdContact crowdContact(const Mover& mover, const Field& field, std::int64_t toTarget, std::int32_t rank) {
    constexpr std::int32_t hugeBody = 6;
    ContactScan scan(mover, field, toTarget, rank);
    std::int32_t last = 0;
    const CellRect around = grownBy(mover.body.at(mover.cell), mover.body.size() >= hugeBody ? 1 : 2);
    anyBody(mover.world, around, mover.unit.id, [&](std::int32_t id) {
        // Skips a body reported twice in a row. Other repeats do no harm, since the flags and the
        // maximum stay the same.
        if (const Unit* const other = std::exchange(last, id) != id ? living(mover.world, id) : nullptr)
            scan.look(*other);
        return scan.contact.blocked;
    });
    return scan.contact;
}

}  // namespace vh::sim::nav
