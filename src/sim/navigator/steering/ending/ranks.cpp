/*
 * Lets the faster members of a layout get past the slower ones, where a higher rank means a slower
 * unit. On the approach a slow member eases its pace for a faster one coming up beside it, and on
 * its own spot it waits for faster ones still further out. When slower mates block a step,
 * laidGiveWay checks that each may be asked, finds a spot for each outside the corridor, and only
 * then sends them aside. Arrived mates that move are given a record of the way home.
 */
#include "sim/navigator/steering/ending/ranks.h"

#include "sim/navigator/arrival/formation_cells.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/remedies/clear_cells.h"
#include "sim/navigator/steering/remedies/part_counts.h"
#include "sim/navigator/steering/remedies/yields.h"
#include "sim/world/unit_facts.h"

#include <array>

namespace vh::sim::nav {
namespace {

constexpr std::int64_t approachDepth =
    384;  // Map units before the formation in which the ranks sort themselves.
constexpr std::int64_t besideWithin = 256;  // Map units.
constexpr Tick longestWait = 300;           // On its spot.
constexpr Tick stalledMate = 180;           // Nobody waits for a mate that has made no progress for so long.
constexpr Tick returnTicks = 600;  // An arrived unit that has made way tries for so long to get back.

// Calls test(unit, member) for the members of the point that can get there, until it answers true.
template <class Test>
bool anyMate(const World& world, const Point& point, Test&& test) {
    return std::ranges::any_of(point.memberIds, [&](std::int32_t id) {
        const Unit* const unit = living(world, id);
        const Member& member = world.navigator->core.members[id];
        return unit && !member.cutOff && test(*unit, member);
    });
}

// An arrived mate that has already made way can be asked again only while its way home is still on
// record, and only up to the limit of its anchor.
bool mayAskArrived(const Mover& mover, const Unit& other) {
    const Anchor* const anchor = mover.nav.core.anchors.find(other.id);
    return anchor && anchor->commandKey == mover.member.commandKey && anchor->yieldsTaken < maxAnchorYields &&
           (anchor->yieldsTaken == 0 || mover.nav.steering.returns.contains(other.id)) &&
           other.orders.empty() && other.speed == Fixed();
}

bool mayAskMember(const Mover& mover, const Unit& other, const Member& mate) {
    const Navigator& nav = mover.nav;
    if (mate.point != mover.member.point || other.orders.empty() || mate.cutOff || !isUnderWay(mate) ||
        rirozoFormationGroup(mover.world, other) != 0 || nav.steering.asides.contains(other.id) ||
        nav.core.anchors.contains(other.id) || partingsOf(nav, mate) >= maxPartings)
        return false;
    // Mates on a course within a quarter turn of the asker's qualify, and so do those waiting on
    // their spot for faster ones. Oncoming traffic is not asked.
    return angleBetween(courseOf(other, mate), courseOf(mover.unit, mover.member)) < quarterTurn ||
           waitOnSpot(mover.world, other, mate);
}

bool mayAsk(const Mover& mover, std::int32_t id, std::int32_t ownRank) {
    const Unit* const other = living(mover.world, id);
    // The rank must be strictly higher, so two mates of one class cannot keep sending each other
    // aside.
    if (!other || rankOf(mover.point, id) <= ownRank || mover.nav.steering.yields.contains(id) ||
        mover.nav.core.isPending(id))
        return false;
    const Member* const mate = mover.nav.core.members.find(id);
    return mate ? mayAskMember(mover, *other, *mate) : mayAskArrived(mover, *other);
}

// Returns the ground that the member needs in order to get past the blockers.
KeepClear corridorAhead(const Mover& mover, const Bodies& blockers, Cell direction) {
    constexpr std::int32_t runOut = 4;  // Cells.
    KeepClear corridor;
    if (direction.x != 0 && direction.z != 0) {
        // Single footprints follow the diagonal; one box round them all would also claim the
        // ground on both sides of it.
        for (const std::int32_t ahead : {0, 2, 4})
            corridor.add(mover.body.at(mover.cell + direction * ahead));
        return corridor;
    }
    std::int32_t largest = 0;
    for (const std::int32_t id : blockers)
        largest = std::max(largest, bodyOf(*mover.world.unit(id)->type).size());
    Box lane = boxOf(mover.body.at(mover.cell));
    // Reaches past the largest blocker and the member's own width. With a blocker of size 3 and a
    // body 2 wide, the lane extends 3 + 2 + 4 = 9 cells ahead.
    lane.include(boxOf(mover.body.at(mover.cell + direction * (largest + mover.body.x + runOut))));
    corridor.add({lane.minX, lane.minZ, lane.width(), lane.height()});
    return corridor;
}

std::optional<Cell> spotFor(Mover& mover, const Unit& other, const KeepClear& corridor) {
    const Member* const mate = mover.nav.core.members.find(other.id);
    if (!mate) return settledClearCell(mover.world, other, mover.point, corridor);
    // The search goes no further than the mate can drive in the longest yield. The lower bound of
    // 1 still gives a very slow unit one cell to try.
    const auto inReach = static_cast<std::int32_t>(yieldSpeed(other) * longestYield >> Track::cellShift);
    return clearCell(mover.world, other, *mate, corridor, std::clamp(inReach, 1, farthestAside));
}

void sendAside(Mover& mover, const Unit& other, Cell spot) {
    Navigator& nav = mover.nav;
    if (const Member* const mate = nav.core.members.find(other.id))
        return stepAside(mover.world, other, *mate, spot, mover.unit);

    yieldAnchored(mover.world, other.id, spot);
    const Return home{.homeCell = mover.plane.indexOf(cellOf(other)),
                      .homeX = other.x.floorInt(),
                      .homeZ = other.z.floorInt()};
    // An existing entry keeps its first home. A unit sent from A to B and asked again at B still
    // returns to A; only the asker and the expiry are renewed.
    Return& back = nav.steering.returns.try_emplace(other.id, home).first->second;
    back.asker = mover.unit.id;
    back.expires = mover.now + returnTicks;
}

}  // namespace

std::int32_t rankOf(const Point& point, std::int32_t unit) {
    const LayoutSlot* const slot = point.layout.empty() ? nullptr : layoutSlotOf(point, unit);
    return slot ? slot->speedRank : noRank;
}

Fixed laidPace(const Mover& mover) {
    const Point& point = mover.point;
    if (point.layout.empty() || mover.member.cutOff || !mover.hasPlace() || !mover.rules.shares)
        return mover.pace;
    const Vec own = positionOf(mover.unit), target = goalOf(point.key);
    const std::int64_t leftSq = lengthSq(target - own);
    // Squares spare the root. With a spread of 200 the pace can change only beyond 200 and up to
    // 584 map units from the target.
    if (leftSq <= square(point.spread) || leftSq > square(point.spread + approachDepth)) return mover.pace;
    const std::int32_t rank = rankOf(point, mover.unit.id);
    if (rank <= 0 || rirozoFormationGroup(mover.world, mover.unit) != 0) return mover.pace;

    const bool overtaken = anyMate(mover.world, point, [&](const Unit& other, const Member& mate) {
        const Vec place = positionOf(other);
        if (mate.state != MemberState::Moving || lengthSq(target - place) <= leftSq ||
            lengthSq(place - own) > square(besideWithin))
            return false;
        // Slowing down before a mate that is straight behind would only hold that up.
        const std::int64_t clearance = (mover.body.span() + bodyOf(*other.type).span()) / 2;
        const std::int32_t theirs = rankOf(point, other.id);
        // The cross product is the sideways offset times the distance left, so both sides carry
        // that distance squared. With 300 left and a clearance of 32, a mate 40 to the side gives
        // 12000 against 9600 before squaring and counts; one at 20 gives 6000 and does not.
        return theirs != noRank && theirs < rank &&
               square(cross(place - own, target - own)) >= square(clearance) * leftSq;
    });
    // Three quarters of the pace: a raw 1000 becomes 750. The product is formed in 64 bits so that
    // it cannot overflow.
    return overtaken ? Fixed::fromRaw(saturate32(std::int64_t{mover.pace.raw()} * 3 / 4)) : mover.pace;
}

bool waitOnSpot(const World& world, const Unit& unit, const Member& member) {
    const Policy& rules = policy(member.missionKind);
    const Point& point = world.navigator->core.points[member.point];
    const Tick now = world.clock.tick;
    const std::int32_t rank = rankOf(point, unit.id);
    // Waiting makes sense only on the member's own goal cell and with a faster class above it, so
    // rank 0 does not wait. The limit on the time held keeps the wait from lasting for ever.
    if (rank <= 0 || member.slot < 0 || !rules.shares || rules.passesOn ||
        indexOf(cellOf(unit), world.terrain.mapWidth) != member.goalCell ||
        rirozoFormationGroup(world, unit) != 0 ||
        (member.state == MemberState::Held && heldFor(member, now) >= longestWait))
        return false;

    const Vec target = goalOf(point.key);
    const std::int64_t ownSq = lengthSq(target - positionOf(unit));
    return anyMate(world, point, [&](const Unit& other, const Member& mate) {
        // A mate whose turn is still to come has not had this tick's chance.
        const Tick lastChance = mate.stepTick == now ? now : now - 1;
        // Keeps the answer from depending on who steps first. For progress last made at tick 1000,
        // a mate that has already stepped at 1180 no longer counts, while one still to step is
        // judged by 1179 and does.
        return lastChance < mate.progressTick + stalledMate && lengthSq(target - positionOf(other)) > ownSq &&
               rankOf(point, other.id) < rank;
    });
}

bool laidGiveWay(Mover& mover, Cell entered, Vec way) {
    constexpr std::size_t mostAsked = 2;
    const Member& member = mover.member;
    const std::int32_t rank = rankOf(mover.point, member.unit);
    if (rank == noRank || member.cutOff || !member.steps.empty() || !mover.rules.shares ||
        mover.rules.passesOn)
        return false;
    // More than two blockers are refused as a whole, which also keeps the index into spots within
    // its bounds.
    const Bodies blockers = bodiesOn(mover.world, mover.unit, entered);
    if (blockers.empty() || blockers.size() > mostAsked ||
        !std::ranges::all_of(blockers, [&](std::int32_t id) { return mayAsk(mover, id, rank); }))
        return false;

    KeepClear corridor = corridorAhead(mover, blockers, directionOf(way));
    std::array<Cell, mostAsked> spots;
    for (std::size_t i = 0; i < blockers.size(); ++i) {
        const Unit& other = *mover.world.unit(blockers[i]);
        const std::optional<Cell> spot = spotFor(mover, other, corridor);
        if (!spot) return false;
        spots[i] = *spot;
        // The chosen spot joins the ground to keep clear, so the next blocker is not sent to the
        // same place.
        corridor.add(bodyOf(*other.type).at(*spot));
    }
    // Nobody is sent before all have a spot. If the second blocker finds none, the first has not
    // been moved for nothing.
    for (std::size_t i = 0; i < blockers.size(); ++i)
        sendAside(mover, *mover.world.unit(blockers[i]), spots[i]);
    return true;
}

}  // namespace vh::sim::nav
