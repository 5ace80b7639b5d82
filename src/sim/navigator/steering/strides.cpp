#include "sim/navigator/steering/strides.h"

#include "sim/membership/leaving.h"
#include "sim/navigator/steering/remedies/dodges.h"
#include "sim/navigator/steering/remedies/stuck.h"

namespace vh::sim::nav {
namespace {

bool mayMakeRoom(const Mover& mover, const Aim& aim) {
    const Member& member = mover.member;
    return !mover.nav.steering.reservations.empty() && aim.field && !aim.passing &&
           !fights(member.missionKind) && mover.inFormation() && member.openingRef == noVia &&
           mover.point.meetTick == never && member.aimSource != AimSource::Lane;
}

}  // namespace

void commit(const Drive& drive, Vec stride, Course course) {
    Mover& mover = drive.mover;
    const Cell direction = mover.cellAt(movedBy(mover.unit, stride)) - mover.cell;
    if (direction != Cell{} && mayMakeRoom(mover, drive.aim)) {
        if (const std::optional<Vec> round = makeRoom(mover, signsOf(direction), drive.speed)) {
            mover.member.why = Why::Room;
            stride = *round;
            course = Course::Stays;
        }
    }
    if (mover.member.reservedCell != noCell) dropReservation(mover.nav, mover.member);
    mover.unit.speed = Fixed::fromRaw(saturate32(drive.speed));
    if (!moveBody(mover.world, mover.unit, stride)) return holdBlocked(mover, Why::HoldRefused);
    noteMove(drive, course);
}

}  // namespace vh::sim::nav
