#include "sim/navigator/steering/blocked.h"

#include "sim/membership/leaving.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/ending/ranks.h"
#include "sim/navigator/steering/ending/settled.h"
#include "sim/navigator/steering/holding.h"
#include "sim/navigator/steering/lanes/overtaking.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/remedies/detours.h"
#include "sim/navigator/steering/remedies/dodges.h"
#include "sim/navigator/steering/remedies/obstruction.h"
#include "sim/navigator/steering/remedies/parting.h"
#include "sim/navigator/steering/remedies/stuck.h"
#include "sim/navigator/steering/remedies/swaps.h"
#include "sim/navigator/steering/strides.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

// Returns the part of a stride that keeps the unit in its own column or row wherever `target` lies in that.
Vec confinedTo(const Mover& mover, Cell target, Vec stride) {
    constexpr std::int64_t half = Track::cellSide / 2;
    const Vec toMiddle = wayTo(mover.unit, mover.middleOf(mover.cell));
    if (target.x == mover.cell.x) stride.x = std::clamp(stride.x, toMiddle.x - half, toMiddle.x + half - 1);
    if (target.z == mover.cell.z) stride.z = std::clamp(stride.z, toMiddle.z - half, toMiddle.z + half - 1);
    return stride;
}

// Of two mates that want the same ground, the one that has waited longer may reserve it.
bool deservesReservation(const Mover& mover, const Field& field) {
    const std::uint32_t own = field.cellAt(mover.cell);
    if (fights(mover.member.missionKind) || !mover.inFormation() || own == unreached) return false;
    const Tick waited = heldFor(mover.member, mover.now);
    bool contested = false;
    const auto comesFirst = [&](std::int32_t id) {
        const Member* const other = mover.nav.core.members.find(id);
        contested = true;
        return !other || other->groupId != mover.member.groupId || hasStopped(*other) ||
               (other->state == MemberState::Held && heldFor(*other, mover.now) > waited);
    };
    for (const Cell direction : neighbourSteps) {
        const Cell cell = mover.cell + direction;
        if (field.cellAt(cell) < own && step(mover.plane, mover.cell, direction) &&
            anyBody(mover.world, mover.body.at(cell), mover.unit.id, comesFirst))
            return false;
    }
    return contested;
}

class Blocked {
  public:
    Blocked(const Drive& refused, Vec wanted)
        : drive(refused),
          mover(refused.mover),
          member(mover.member),
          stride(wanted),
          entered(mover.cellAt(movedBy(mover.unit, wanted))),
          target(entered),
          cutsCorner(entered.x != mover.cell.x && entered.z != mover.cell.z &&
                     !step(mover.plane, mover.cell, entered - mover.cell)) {}

    void resolve() {
        member.aimSource = AimSource::Waypoint;
        why = firstReason();
        const std::optional<Cell> wanted = cutsCorner ? cellAlongWall() : entered;
        const bool allStale = wanted && mover.rules.completes && liveStep(mover, *wanted);

        if (swaps() || flows() || slides() || overtakes()) return;
        if (laidGiveWay(mover, entered, drive.way)) return hold(mover, Why::HoldAsk);
        if (nudges()) return;

        updateReservation();
        if (contactArrival(mover)) return complete(mover.world, mover.unit, member, Arrived::InCrowd);
        if (drive.aim.field && findsRemedy()) return;
        holdBlocked(mover, why, wanted ? mover.plane.indexOf(*wanted) : noCell, allStale);
    }

  private:
    // An attacker that is stuck at a target which stands still has nothing to gain from shuffling about.
    Why firstReason() const {
        if (mover.isMilling()) return Why::HoldLivelock;
        const bool inPlace =
            member.stillSince != never && stillTarget(mover.world, member) && !shadowWalk(mover.claimant());
        return inPlace ? Why::HoldStill : Why::HoldMovers;
    }

    // Returns the passable one of the two cells beside a diagonal step that the plane has refused.
    std::optional<Cell> cellAlongWall() const {
        for (const Cell cell : {Cell{mover.cell.x, entered.z}, Cell{entered.x, mover.cell.z}})
            if (mover.plane.fitsAt(cell)) return cell;
        return std::nullopt;
    }

    // True when only units that are being built are in the way. They do not move, and flowing along them
    // leads into their factory.
    bool onlySites() const {
        const IdLayer& sites = mover.nav.soft.layers.siteCells;
        if (sites.empty()) return false;
        const Bodies bodies = bodiesOn(mover.world, mover.unit, entered);
        return !bodies.empty() && std::ranges::all_of(bodies, [&](std::int32_t id) {
            const Unit* const other = mover.world.unit(id);
            return other && other->underConstruction && other->type->maxVelocity > Fixed();
        });
    }

    bool take(Why reason, Vec way, Course course) {
        member.why = reason;
        commit(drive, way, course);
        return true;
    }

    bool swaps() {
        Unit* const partner = swapPartner(drive, entered);
        if (!partner) return false;
        dropReservation(mover.nav, member);
        mover.unit.speed = Fixed::fromRaw(saturate32(drive.speed));
        swapBodies(mover, *partner);
        noteMove(drive, Course::Follows);
        return true;
    }

    bool flows() {
        if (!drive.aim.field || why != Why::HoldMovers || onlySites()) return false;
        const std::optional<Vec> way = flowStep(drive);
        return way && take(Why::FlowFirst, *way, Course::Stays);
    }

    bool slides() {
        if (!cutsCorner) return false;
        why = Why::HoldCorner;
        const std::optional<Cell> along = cellAlongWall();
        if (!along) return false;
        target = *along;
        return stepFree(mover.world, mover.unit, mover.cell, target) &&
               take(Why::Corner, confinedTo(mover, target, stride), Course::Follows);
    }

    bool overtakes() {
        if (!overtakeRoute(drive, entered)) return false;
        const std::optional<Vec> way =
            freeStride(mover, mover.plane.cellOf(member.steps.front()), drive.speed);
        return way && take(Why::RouteBrisk, *way, Course::Stays);
    }

    // Keeps the part of the stride that is free, so that a column closes up and does not stop at every touch.
    bool nudges() {
        constexpr std::int64_t leastNudge = 4096;
        if (member.missionKind != MissionKind::Move || mover.isMilling()) return false;
        for (const Cell cell : {Cell{entered.x, mover.cell.z}, Cell{mover.cell.x, entered.z}}) {
            if (cell != mover.cell && (cell == entered || !mover.canStep(cell - mover.cell))) continue;
            const Vec way = confinedTo(mover, cell, stride);
            if (std::abs(way.x) + std::abs(way.z) >= leastNudge)
                return take(Why::Nudge, way, Course::Follows);
        }
        return false;
    }

    void updateReservation() {
        const bool wanted =
            drive.aim.field && mover.plane.contains(entered) && deservesReservation(mover, *drive.aim.field);
        if (!wanted) return dropReservation(mover.nav, member);
        member.reservedTick = mover.now;
        const CellIndex cell = mover.plane.indexOf(entered);
        if (member.reservedCell == cell) return;
        dropReservation(mover.nav, member);
        member.reservedCell = cell;
        mover.nav.steering.reservations.emplace(cell, member.unit);
    }

    // Returns true when the member is held until a remedy works, and otherwise says more exactly why it
    // stands.
    bool findsRemedy() {
        const bool settled = blockedBySettled(mover, target);
        if (member.viaCell == noCell) sidestep(mover, target);
        if (!hasWaypoint(member) && (asksAgain(settled) || findsDetour(settled) || asksForRoom()))
            return true;
        if (why != Why::HoldMovers) return false;
        if (settled) {
            why = Why::HoldSettled;
        } else if (blockedByJam(mover.claimant(), target)) {
            why = Why::HoldJam;
        }
        return false;
    }

    // The last detour has gained nothing, so the member asks early.
    bool asksAgain(bool settled) {
        if (!settled || member.bestEver != member.detourBest || member.restCount < patience::sidestep ||
            !yieldLane(mover, target))
            return false;
        holdAfterAsking(mover);
        return true;
    }

    // Each search without a new best doubles the wait for the next, up to 16 seconds.
    bool findsDetour(bool settled) {
        constexpr std::uint32_t firstWait = 30, doublings = 4;
        if (member.restCount < member.restWake && !(member.sinceBest == 0 && onlySites())) return false;
        const bool jammed = member.restCount >= patience::jamDetour &&
                            (mover.inFormation() || blockedByJam(mover.claimant(), target));
        if (!settled && !jammed) return false;

        const std::uint32_t wait = firstWait << std::min(member.sinceBest++, doublings);
        const bool found = localDetour(mover, drive.aim.direct ? nullptr : drive.aim.field);
        member.restWake = wait + member.restCount;
        if (!found) return false;
        member.why = Why::HoldDetour;
        mover.unit.speed = Fixed();
        return true;
    }

    bool asksForRoom() {
        const bool asked = (member.restCount >= patience::askAside &&
                            (yieldLane(mover, target) || partLane(mover, target))) ||
                           (member.restCount >= patience::giveWay && giveWay(mover));
        if (asked) holdAfterAsking(mover);
        return asked;
    }

    const Drive& drive;
    Mover& mover;
    Member& member;
    const Vec stride;
    const Cell entered;  // The cell into which the stride leads.
    Cell target;         // The same, or the cell along the wall that the member would be content with.
    const bool cutsCorner;
    Why why = Why::HoldMovers;
};

}  // namespace

void driveBlocked(const Drive& drive, Vec stride) { Blocked(drive, stride).resolve(); }

}  // namespace vh::sim::nav
