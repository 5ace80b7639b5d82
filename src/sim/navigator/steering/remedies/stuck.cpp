#include "sim/navigator/steering/remedies/stuck.h"

#include "sim/membership/leaving.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/ending/standstills.h"
#include "sim/navigator/steering/holding.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/remedies/knots.h"
#include "sim/navigator/steering/remedies/shoving.h"
#include "sim/navigator/steering/remedies/trades.h"

namespace vh::sim::nav {
namespace {

bool knotIsDue(const Member& member, Tick standing) {
    return standing >= knotTicks && standing % patience::knotRetry == 0 && !hasWaypoint(member);
}

bool untangles(Mover& mover, Cell wanted, Tick standing) {
    return (knotIsDue(mover.member, standing) && knotGiveWay(mover, wanted)) || shovesThrough(mover, wanted);
}

}  // namespace

void holdBlocked(Mover& mover, Why why, CellIndex wanted, bool allStale) {
    Member& member = mover.member;
    member.admitMark = wanted;
    Standstill& standstill = noteStandstill(mover, wanted);
    if (wanted != noCell && tradesPlaces(mover, standstill, mover.plane.cellOf(wanted))) return;
    if (!standKind(member)) return hold(mover, why);

    // One that works its way past idle friends by trades has not come to its end.
    const bool getsOn =
        standstill.tradeTick != never && mover.now - standstill.tradeTick < staleStandDownTicks;
    const Tick standing = standingFor(member, mover.now);
    if (standing >= (allStale && !getsOn ? staleStandDownTicks : standDownTicks)) {
        member.why = why;
        standDown(mover.world, mover.unit, member);
    } else if (wanted != noCell && untangles(mover, mover.plane.cellOf(wanted), standing)) {
        holdAfterAsking(mover);
    } else {
        hold(mover, why);
    }
}

}  // namespace vh::sim::nav
