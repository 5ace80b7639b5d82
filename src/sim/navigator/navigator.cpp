#include "sim/navigator/navigator.h"

#include "sim/membership/listing.h"
#include "sim/membership/marks.h"
#include "sim/membership/stamps.h"
#include "sim/membership/warming.h"
#include "sim/navigator/arrival/admission.h"
#include "sim/navigator/arrival/meetings.h"
#include "sim/navigator/arrival/ring_scan.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/ground/standing.h"
#include "sim/navigator/ground/statics.h"
#include "sim/navigator/members/registration.h"
#include "sim/navigator/members/upkeep.h"
#include "sim/navigator/prune.h"
#include "sim/navigator/service/block_replans.h"
#include "sim/navigator/service/field_service.h"
#include "sim/navigator/service/opening_scan.h"
#include "sim/navigator/steering/foresight/look_ahead.h"
#include "sim/navigator/steering/remedies/swaps.h"
#include "sim/navigator/steering/remedies/yields.h"
#include "sim/navigator/steering/step.h"

namespace vh::sim::nav {
namespace {

// In between, the marks of those who have driven on lie a little behind them, and cost a look too many.
bool marksAreDue(const World& world) {
    constexpr Tick period = 8;
    return world.clock.tick % period == 0 || world.navigator->steering.passMarks.masks.empty();
}

void beginTick(World& world) {
    Navigator& nav = *world.navigator;
    nav.arrival.boundMemo.clear();
    forgetOldSwaps(nav, world.clock.tick);
    nav.core.registerBudget = nav.tuning.divided(budget::registrations);
    nav.ground.planeBudget = nav.tuning.divided(budget::planes);
}

// A way that has opened is looked into within five seconds, also when no member has come near it.
void promoteOldImprovements(World& world) {
    constexpr Tick patience = 150;
    Navigator& nav = *world.navigator;
    for (const std::int32_t id : nav.routes.improveGroups) {
        Group& group = nav.core.groups[id];
        if (world.clock.tick - group.serveStamp >= patience) promoteImprovement(world, group);
    }
}

void renewPassMarks(World& world) {
    clearPassMarks(world);
    MembersAhead ahead(world, OrderPart::Head);
    for (const Member& member : world.navigator->core.members) {
        ahead.advance();
        if (isOnItsWay(member)) markPass(world, *world.unit(member.unit), member.goalCell);
    }
}

}  // namespace

void create(World& world, const Tuning& tuning) {
    Navigator& nav = world.navigator.emplace();
    nav.tuning = tuning;
    prepareSoft(nav.soft, world.terrain.mapWidth, world.terrain.mapHeight, tuning.sectorShift);
}

// An order that is given before this tick registers in its unit's turn, and gets its field in the next tick.
void tick(World& world) {
    if (!world.navigator) return;
    const Tick inSecond = world.clock.tick % 30;
    beginTick(world);
    drainRegistrations(world);

    // What is in the way: structures and features, then the units that stand.
    syncStatic(world);
    if (advancePlaneBuilds(world)) drainRegistrations(world);
    stampGrounded(world);
    stampSites(world);
    scanStill(world);
    liftFlyers(world);
    if (inSecond == 29 && makeBlockEvents(world.navigator->soft, world.clock.tick)) replanForBlocks(world);

    // What crowds have to settle among themselves.
    ringScan(world);
    awareScan(world);
    meetScan(world);
    if (inSecond == 10) openingScan(world);
    admissionTick(world);
    if (tricklePlanes(world)) drainRegistrations(world);

    prune(world);
    serviceYields(world);
    promoteOldImprovements(world);
    serveFields(world);
    if (marksAreDue(world)) renewPassMarks(world);
}

void move(World& world, Unit& unit, Fixed pace) {
    if (!world.navigator) return;
    const IdMap<Member>& members = world.navigator->core.members;
    // Where it set out is marked already.
    const Cell from = cellOf(unit);
    const Member* member = members.find(unit.id);
    const CellIndex marked = member && isOnItsWay(*member) ? member->goalCell : noCell;
    stepUnit(world, unit, pace);
    member = members.find(unit.id);
    if (member && (member->goalCell != marked || cellOf(unit) != from))
        markPass(world, unit, member->goalCell);
}

}  // namespace vh::sim::nav
