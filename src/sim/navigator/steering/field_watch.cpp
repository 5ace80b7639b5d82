/*
 * Compares a unit's cell with its group's field and settles whether the unit can steer by that
 * field, must wait, or is trapped. lacksField reads the cell's value once, feeds the group's sums
 * with it, and asks for more ground while the field is unfinished. A unit outside the covered
 * ground goes to stopsOutside, which tries a repair, then an urgent replacement, then a fresh
 * start for the group. Those cures change the group itself, so one stray member affects the fields
 * of all the others.
 */
#include "sim/navigator/steering/field_watch.h"

#include "sim/membership/field_store.h"
#include "sim/membership/listing.h"
#include "sim/navigator/arrival/slots.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/fields/seeds.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/holding.h"

namespace vh::sim::nav {
namespace {

constexpr Tick ticksPerSecond = 30;
constexpr std::uint8_t maxPlanMisses = 3;

// The look-ahead and the route search learn from these sums where the group is.
void sample(Mover& mover, std::uint32_t value) {
    RouteSample& sums = mover.group.sample;
    // Ticks 30 to 59 all fall in second 1. The first sample of second 2 discards these sums, so
    // positions from different seconds are not averaged together.
    if (const std::uint32_t second = mover.now / ticksPerSecond; sums.second != second)
        sums = {.second = second};
    sums.sumX += mover.cell.x;
    sums.sumZ += mover.cell.z;
    ++sums.count;
    // The rear is the sampled member with the greatest value, which has the dearest way still to
    // go. On a tie the earlier one stays.
    if (value != unreached && (sums.rearCell == noCell || value > sums.rearValue)) {
        sums.rearCell = mover.here;
        sums.rearValue = value;
    }
}

void keepFieldAhead(Mover& mover, Field& field) {
    Group& group = mover.group;
    // Clearing the serial keeps later calls from listing the group again until it is set anew.
    if (group.listedSerial != noField && inLargePart(mover) && !mover.nav.tuning.pauseAll) {
        group.listedSerial = noField;
        listGroup(mover.world, group);
    }
    const std::uint32_t margin = memberMargin(&mover.point, mover.member.missionKind, mover.body.size());
    if (!field.ahead(mover.cell, margin)) demand(mover.world, group, field, mover.here, margin);
}

// Makes the group start again. After too many misses its fields cover all the ground that they can reach.
void dropFields(Mover& mover, const Field& field) {
    Group& group = mover.group;
    if (field.mode == FieldMode::Window) {
        group.wideWindow |= field.window != seedBox(group, mover.plane);
    } else if (group.planMisses >= maxPlanMisses) {
        // Counting from zero, three misses raise planMisses to 3, and the fourth ends here.
        group.wideWindow = true;
    } else {
        ++group.planMisses;
    }
    releaseField(mover.nav.routes, group.field);
    releaseField(mover.nav.routes, group.nextField);
    group.refreshWanted = group.reseeded = group.fieldUrgent = false;
    restaleSlots(group);
    listGroup(mover.world, group);
}

// A planned field that the map has changed under is replaced anyway. Returns true when that is under way, and
// makes it urgent.
bool hurriesReplacement(Mover& mover, const Field& field) {
    Group& group = mover.group;
    if (field.mode == FieldMode::Window || !field.staticHit) return false;
    if (group.serveStamp != never) {
        promoteImprovement(mover.world, group);
    } else if (!group.refreshWanted) {
        // With neither an improvement nor a refresh pending there is nothing to hurry, and the
        // caller drops the fields instead.
        return false;
    }
    if (!group.reseeded) {
        group.reseeded = true;
        listGroup(mover.world, group);
    }
    group.urgeTick = mover.now;
    return true;
}

// The unit has strayed from the ground that its group's field covers.
bool stopsOutside(Mover& mover, Field& field) {
    if (seedReach(mover.group, mover.plane, mover.here) == SeedReach::CutOff) {
        // A cut-off unit on larger ground goes on, and the group keeps its fields.
        if (mover.member.state != MemberState::Trapped && !inPocket(mover)) return false;
        trapped(mover.world, mover.unit, mover.member);
        return true;
    }
    const bool repaired =
        field.mode == FieldMode::Chain && field.complete && requestRepair(mover.world, field, mover.here);
    // The order matters: dropFields releases both fields for the whole group, so it runs only when
    // the two milder cures have failed.
    if (!repaired && !hurriesReplacement(mover, field)) dropFields(mover, field);
    waitForField(mover);
    return true;
}

}  // namespace

bool lacksField(Mover& mover) {
    if (!mover.groupField) return false;
    Field& field = *mover.groupField;
    const std::uint32_t value = field.cellAt(mover.cell);
    if (field.complete || field.vouchesFor(mover.cell, value)) mover.field = &field;

    const bool inside = value != unreached || field.inside(mover.cell);
    if (field.readable()) {
        if (mover.field && isUnderWay(mover.member)) sample(mover, value);
        claimSlot(mover.claimant(), mover.cell);
        if (!field.complete && inside) keepFieldAhead(mover, field);
    }
    // An unfinished field may still reach an inside cell, but a complete one will not, so there an
    // unreached cell counts as strayed.
    const bool strayed = !inside || (field.complete && value == unreached);
    const bool couldCoverMore = field.bounded && (!mover.group.wideWindow || field.mode != FieldMode::Window);
    // stopsOutside acts on the unit and the group, so both tests must come before it.
    return strayed && couldCoverMore && stopsOutside(mover, field);
}

}  // namespace vh::sim::nav
