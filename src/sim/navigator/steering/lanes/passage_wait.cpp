/*
 * Keeps members from meeting head-on in a narrow opening. notePassage ties a member that already
 * stands in a touched opening to that opening and to the side it is bound for, and enters its unit
 * as admitted. waitsAtPassage stops a member that admissionHold keeps back and, where the rules
 * complete, lets it inherit the life of the sides present in the passage.
 */
#include "sim/navigator/steering/lanes/passage_wait.h"

#include "sim/navigator/arrival/admission.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/ending/progress.h"
#include "sim/navigator/steering/remedies/stuck.h"

namespace vh::sim::nav {
namespace {

// A few units find their way past each other without waiting for a turn.
bool isTraffic(const Group& group, const Field& field) {
    constexpr std::int32_t column = 8;
    return field.chargeBoth || (field.mode == FieldMode::Chain && group.hasSoftKey &&
                                (field.targetGoal || group.memberCount() >= column));
}

}  // namespace

void notePassage(Mover& mover) {
    Member& member = mover.member;
    if (member.openingRef != noVia) return;
    Openings& openings = mover.nav.openings;
    const Cell middle = cellAt(mover.unit.x, mover.unit.z);
    if (!openings.nearTouched.contains(middle)) return;
    for (const std::int32_t id : openings.touchedOpenings) {
        const Opening& opening = openings[id];
        const std::int32_t along = opening.along(middle), across = opening.across(middle);
        // The body's size widens the opening on both sides: with lo 10, hi 14 and size 2, a middle
        // at 8 to 16 across still counts.
        if (along < opening.stripFirst || along > opening.stripLast ||
            across < opening.lo - mover.body.size() || across > opening.hi + mover.body.size())
            continue;
        // A goal on or before the line gives side 1, one beyond it side 0: with the line at 40, 40
        // gives 1 and 41 gives 0.
        member.openingRef = viaOf(id, opening.along(mover.goal()) <= opening.line ? 1 : 0);
        openings.admitted.insert(member.unit);
        return;
    }
}

bool waitsAtPassage(Mover& mover) {
    Member& member = mover.member;
    if (!mover.field || !isTraffic(mover.group, *mover.field) || member.state == MemberState::Done ||
        !admissionHold(mover.claimant(), mover.cell))
        return false;

    excuseTick(mover);
    if (mover.rules.completes) {
        const Opening& passage = mover.nav.openings[openingOf(member.admitRef)];
        for (const std::size_t side : {0U, 1U})
            if (passage.sidePresent[side])
                inheritLife(member, passage.sideLive[side], passage.sideStand[side], mover.now);
    }
    holdBlocked(mover, Why::HoldAdmission);
    return true;
}

}  // namespace vh::sim::nav
