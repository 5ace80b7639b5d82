#include "sim/navigator/steering/step.h"

#include "sim/ground/steering.h"
#include "sim/navigator/arrival/slots.h"
#include "sim/navigator/steering/aiming.h"
#include "sim/navigator/steering/drive.h"
#include "sim/navigator/steering/ending/leg_checks.h"
#include "sim/navigator/steering/ending/progress.h"
#include "sim/navigator/steering/ending/ranks.h"
#include "sim/navigator/steering/enrolment.h"
#include "sim/navigator/steering/field_watch.h"
#include "sim/navigator/steering/lanes/passage_wait.h"
#include "sim/navigator/steering/manoeuvres.h"
#include "sim/navigator/steering/remedies/detours.h"
#include "sim/navigator/steering/remedies/off_plane.h"
#include "sim/navigator/steering/remedies/rest.h"

#include <array>

namespace vh::sim::nav {
namespace {

// Each stage that returns true has moved, held or stopped the unit, and so ends the step.
void steer(Mover& mover) {
    mover.member.kept.until = 0;
    mover.pace = laidPace(mover);
    if (legIsOver(mover)) return;
    mover.group.stepTick = mover.now;
    if (regainsPlane(mover) || losesGoal(mover)) return;

    noteRecentCell(mover);
    if (lacksField(mover)) return;
    if (settlesShortOfGoal(mover) || settlesInWindow(mover)) return;

    notePassage(mover);
    updateClaim(mover.claimant(), mover.field, mover.cell);
    if (waitsAtPassage(mover)) return;
    if (followsPress(mover) || followsSteps(mover) || followsVia(mover)) return;

    measureProgress(mover);
    if (settlesWhenStalled(mover) || gropesWithoutField(mover)) return;
    driveToGoal(mover);
}

}  // namespace

void stepUnit(World& world, Unit& unit, Fixed pace) {
    if (world.navigator->core.isPending(unit.id)) return ground::brakeGround(world, unit);
    if (standsAside(world, unit)) return;
    Member* const member = memberForOrder(world, unit);
    if (!member) return ground::brakeGround(world, unit);

    Mover mover(world, unit, *member, pace);
    beginStep(mover);
    if (!drivesOn(mover) && !awaitsField(mover) && !rests(mover)) steer(mover);
}

const char* whyName(Why why) {
    static constexpr std::array<const char*, whyCount> names{
        "none",         "steer",       "direct",        "pass",           "flow_first",  "flow_brisk",
        "flow_cap",     "sidestep",    "room",          "corner",         "route_brisk", "route_cap",
        "press",        "yield",       "hold_movers",   "hold_settled",   "hold_jam",    "hold_corner",
        "hold_refused", "hold_detour", "hold_ask",      "hold_admission", "hold_noaim",  "hold_ring",
        "hold_spot",    "hold_rest",   "hold_yielding", "hold_livelock",  "hold_still",  "wait",
        "trapped",      "nudge"};
    const auto index = static_cast<std::size_t>(why);
    return index < names.size() ? names[index] : "?";
}

}  // namespace vh::sim::nav
