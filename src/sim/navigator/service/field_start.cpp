/*
 * Gets a group its field, either by sharing one that exists or by creating one from a route plan.
 * startField builds a ring first if one is due; then start tries to share, makes or reuses a plan,
 * tries to share again, and creates a field only if the offered budget and the memory allow it. A
 * group's first field is used at once as `field`, while a later one waits in `nextField` until
 * finishField finds it complete and switches over. Work is added up in `cost` for the caller to
 * charge.
 */
#include "sim/navigator/service/field_start.h"

#include "sim/core/require.h"
#include "sim/membership/field_store.h"
#include "sim/membership/kinds.h"
#include "sim/membership/listing.h"
#include "sim/navigator/fields/expansion.h"
#include "sim/navigator/fields/seeds.h"
#include "sim/navigator/grid/steps.h"
#include "sim/navigator/ground/soft.h"
#include "sim/navigator/rings/ring_build.h"
#include "sim/navigator/service/field_limits.h"
#include "sim/navigator/service/route_plans.h"
#include "sim/navigator/service/shared_fields.h"
#include "sim/navigator/service/traffic.h"

#include <algorithm>
#include <cstddef>
#include <memory>

namespace vh::sim::nav {
namespace {

constexpr Tick planTicks = 30;  // How long a plan waits for its field before it is made again.
constexpr std::uint64_t cellsPerStartWork =
    16;  // A start is charged for the memory that the field will touch.

// Makes the group drive on a complete field from now on.
void replaceField(World& world, Group& group, const Field& field) {
    Routes& routes = world.navigator->routes;
    // The field is held as the current one before it is let go as the next one, so the group does
    // not drop it in between.
    holdField(routes, group.field, field.serial);
    releaseField(routes, group.nextField);
    // The goal or the ground may have changed again while the field was growing.
    group.reseeded = field.seedsKey != seedsKey(group.seeds);
    // A field with `blockedHit` is still driven on, but another is asked for at once. `openedHit`
    // alone only stamps the time, and an earlier stamp is kept.
    group.refreshWanted = group.reseeded || field.blockedHit;
    if (!field.blockedHit && field.openedHit && group.serveStamp == never)
        group.serveStamp = world.clock.tick;
    group.fieldUrgent = false;
    restaleSlots(group);
}

void giveField(World& world, Group& group, const Field& field) {
    group.fieldTick = world.clock.tick;
    group.replanMark = false;
    // Read before holdField changes `group.field`. It cannot be taken from the start of the
    // request, because makeRoom may have evicted this group's own field since then, which turns a
    // refresh into a first field.
    const bool first = group.field == noField;
    if (!first) group.serveStamp = never;
    holdField(world.navigator->routes, first ? group.field : group.nextField, field.serial);
    // An adopted field may be complete already, and then the group switches now. finishField lists
    // the group itself.
    if (!first && field.complete) finishField(world, group, field);
    else listGroup(world, group);
}

bool adoptShared(World& world, Group& group, const RoutePlan& plan) {
    const Field* const shared = sharedField(world, group, plan);
    if (!shared) return false;
    ++world.navigator->stats.routes.fieldsAdopted;
    giveField(world, group, *shared);
    return true;
}

bool planStillFits(const Navigator& nav, const Group& group) {
    // The age of the plan is not tested here, so a plan older than `planTicks` can still serve to
    // find a shared field.
    return group.plan && group.planStatic == nav.ground.staticEpoch &&
           group.planMembers == group.memberCount() && group.planSeeds == seedsKey(group.seeds);
}

void updatePlan(World& world, Group& group, const Box& window, std::uint64_t& cost) {
    Navigator& nav = *world.navigator;
    // A plan made at tick 100 is used up to tick 129 and made again at 130, or sooner if the
    // static ground, the member count or the seeds change.
    if (planStillFits(nav, group) && world.clock.tick - group.planTick < planTicks) return;
    std::uint64_t work = 0;
    group.plan = std::make_shared<const RoutePlan>(planRoute(world, group, window, work));
    group.planTick = world.clock.tick;
    group.planStatic = nav.ground.staticEpoch;
    group.planSeeds = seedsKey(group.seeds);
    group.planMembers = group.memberCount();
    nav.work.routeWork += work;
    cost += work;
}

// The cells for which the account is charged.
struct Size {
    std::uint64_t cells = 0;
    bool sealed = false;
};

Size sizeOf(const RoutePlan& plan, const Group& group, const Plane& plane) {
    if (plan.mode != FieldMode::Window) return {plan.area, false};
    // When no seed has a step out of it, the field is charged for one tile per seed instead of the
    // window, and never for more than the window. With a shift of 4, three seeds give 3 << 8 = 768
    // cells.
    const auto walledIn = [&](CellIndex seed) { return steps(plane, plane.cellOf(seed)) == 0; };
    if (!std::ranges::all_of(group.seeds, walledIn)) return {plan.window.cellCount(), false};
    return {std::min<std::uint64_t>(plan.window.cellCount(), group.seeds.size() << 2 * plane.hierarchy.shift),
            true};
}

void layOut(Field& field, const RoutePlan& plan, const Group& group, const Plane& plane) {
    field.mode = plan.mode;
    field.initTiles(plane.width, plan.window, plane.hierarchy.shift);
    field.masked = plan.mode != FieldMode::Window;
    field.bounded = field.masked || plan.window != fullWindow(group, plane);
    RouteGrid::Tile* const tiles = field.tiles.edit();
    for (std::size_t i = 0; i < plan.sectorMask.size(); ++i) {
        tiles[i].inMask = plan.sectorMask[i] != 0;
        // A chain field expands at first only in the tiles of the goal mask, though all of the
        // sector mask belongs to it. Other modes expand in the whole sector mask.
        tiles[i].expands = (plan.mode == FieldMode::Chain ? plan.goalMask : plan.sectorMask)[i] != 0;
    }
    field.chain = plan.chain;
    field.eagerNodes = plan.mainNodes;
    field.nodeStates.resize(plan.chain.size());
    const Box& members = group.memberBox;
    // The reference is the middle of the members' box, rounded by integer division: 10 to 21 gives
    // 15. `guided` tells whether there was a box to take it from.
    field.guided = !members.empty();
    field.reference = {(members.minX + members.maxX) / 2, (members.minZ + members.maxZ) / 2};
}

void setCosts(Field& field, const World& world, const Group& group, const Plane& plane) {
    const Navigator& nav = *world.navigator;
    field.avoid = fieldAvoid(group, plane);
    field.softKey = softKeyOf(group);
    field.keyListed = nav.soft.goalKeySet.contains(field.softKey);
    field.alliedList = std::ranges::any_of(nav.soft.liftPlayers, [&](const auto& lifting) {
        return world.allied(lifting.first, playerOfSoftKey(field.softKey));
    });
    // Without a soft key the tracking and the charges below stay as they were. The mode is read
    // next, so layOut has to come first.
    if (!group.hasSoftKey) return;
    if (field.mode == FieldMode::Chain) {
        field.targetGoal = true;
    } else {
        field.viaTracking = true;
        field.chargeBoth = group.memberCount() >= smallestTrafficGroup;
        field.charges = openingCharges(nav.openings, group, field.window);
    }
}

Field& createField(World& world, const Group& group, const Plane& plane, const RoutePlan& plan, Size size) {
    Navigator& nav = *world.navigator;
    const FieldId serial = ++nav.routes.fieldSerials;
    Field& field = nav.routes.fields.obtain(static_cast<std::int32_t>(serial));
    field.serial = serial;
    field.plane = group.plane;
    field.startTick = field.servedTick = world.clock.tick;
    field.staticEpoch = nav.ground.staticEpoch;
    field.seeds = group.seeds;
    field.seedsKey = seedsKey(group.seeds);
    field.cells = size.cells;
    field.sealed = size.sealed;
    layOut(field, plan, group, plane);
    setCosts(field, world, group, plane);

    FieldAccount& account = nav.routes.fieldAccount;
    ++account.fields;
    account.chainFields += field.mode == FieldMode::Chain;
    account.cells += field.cells;
    plantSeeds(world, field);
    // The service's mayShare picks up new entries as they appear, so a request later in the same
    // tick can already find this field.
    nav.routes.freshFields.push_back({field.startTick, seedsHint(group.plane, seedBox(group, plane))});
    ++nav.stats.routes.fieldsStarted;
    return field;
}

Start::Outcome start(World& world, Group& group, StartMode mode, std::uint64_t budget, std::uint64_t& cost) {
    const Navigator& nav = *world.navigator;
    const Plane& plane = nav.ground.planes[at(group.plane)];
    measureMembers(world, group);
    RoutePlan whole;
    whole.window = fieldWindow(group, plane);
    // Sharing over the whole window is tried first, as it needs no plan and so costs no route
    // work.
    if (adoptShared(world, group, whole)) return Start::Adopted;

    if (mode == StartMode::Any) updatePlan(world, group, whole.window, cost);
    if (planStillFits(nav, group) && group.plan->mode != FieldMode::Window &&
        adoptShared(world, group, *group.plan))
        return Start::Adopted;
    if (mode == StartMode::OnlyShared) return Start::NothingToShare;

    // A plan in Window mode that is not cut off adds nothing, and the plain window is used.
    const RoutePlan& plan = group.plan->mode != FieldMode::Window || group.plan->cutOff ? *group.plan : whole;
    const Size size = sizeOf(plan, group, plane);
    // 160,000 cells are charged as 10,000. The price is checked before makeRoom, so no group loses
    // its field for a start that the budget cannot pay.
    if (budget < size.cells / cellsPerStartWork) return Start::TooDear;
    // This asks for 4 bytes a cell and 8 a seed: 10,000 cells and 50 seeds need 40,400 bytes.
    if (!makeRoom(world, plane, plan.mode, 4 * (size.cells + 2 * group.seeds.size())))
        return Start::MemoryFull;
    cost += size.cells / cellsPerStartWork;
    giveField(world, group, createField(world, group, plane, plan, size));
    return Start::Started;
}

}  // namespace

Start startField(World& world, Group& group, StartMode mode, std::uint64_t budget) {
    require(group.nextField == noField, "a group that awaits a new field gets another");
    Start result;
    // The ring comes before any search for a field to share, and its work is charged even if no
    // field results. The difference of the work counter gives that cost.
    if (group.field == noField && !group.ring.built && group.ringMembers.size() >= 2) {
        const std::uint64_t before = world.navigator->work.ringWork;
        buildRing(world, group);
        result.cost = world.navigator->work.ringWork - before;
    }
    result.outcome = start(world, group, mode, budget, result.cost);
    // After a refusal the plan stays, so that another try soon after need not pay for it again.
    if (result.outcome == Start::Started || result.outcome == Start::Adopted) group.plan.reset();
    return result;
}

void finishField(World& world, Group& group, const Field& field) {
    // Only a field started at or after `awareSince` clears it; an older one leaves it standing.
    if (field.startTick >= group.awareSince) group.awareSince = 0;
    if (group.nextField == field.serial) {
        replaceField(world, group, field);
        // Counted once for each group that switches, not for a first field. A switch can make a
        // field evictable, since evictableHolders spares whatever is some group's `nextField`, and
        // makeRoom searches again when this count has changed.
        ++world.navigator->routes.fieldsCompleted;
    }
    listGroup(world, group);
}

}  // namespace vh::sim::nav
