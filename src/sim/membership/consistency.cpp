/*
 * Compares the navigator's records with each other and reports the first mismatch as a text with
 * an id. It goes through members, groups and points, then through the fields, the claims and the
 * anchors. The group pass also counts who holds which field, and the field pass compares that
 * count with the store, so the groups must come first. Nothing in the world is changed. The checks
 * go on after a mismatch, but only the first text is kept.
 */
#include "sim/membership/consistency.h"

#include "sim/membership/leaving.h"
#include "sim/world/world.h"

#include <algorithm>
#include <map>
#include <set>

namespace vh::sim::nav {
namespace {

class Audit {
  public:
    explicit Audit(const World& w) : world(w) {}

    std::string run() {
        for (const Member& member : core.members) checkMember(member);
        for (const Group& group : core.groups) checkGroup(group);
        for (const auto& [key, id] : core.points.byKey) checkPoint(key, id);
        checkFields();
        checkClaims();
        checkAnchors();
        return fault;
    }

  private:
    void expect(bool holds, const char* what, std::int64_t id) {
        if (!holds && fault.empty()) fault = what + (": " + std::to_string(id));
    }

    void checkMember(const Member& member) {
        const Group* const group = core.groups.find(member.groupId);
        const Point& point = core.points[member.point];
        expect(world.unit(member.unit), "a member has no unit", member.unit);
        // The binary searches here and the subset test in checkGroup rely on id lists in ascending
        // order; an unsorted list can show up as a missing member.
        expect(group && std::ranges::binary_search(group->members, member.unit),
               "a member is not in its group", member.unit);
        expect(point.key == member.commandKey && std::ranges::binary_search(point.memberIds, member.unit),
               "a member is not at its point", member.unit);
        // A member without a slot has no claim to show.
        expect(member.slot < 0 ||
                   point.claimedCells.meets(footprintOn(member, member.goalCell, world.terrain.mapWidth)),
               "a member's place is not claimed", member.unit);
    }

    void checkGroup(const Group& group) {
        const auto belongs = [&](std::int32_t id) {
            return core.members.contains(id) && core.members[id].groupId == group.id;
        };
        expect(!group.members.empty() && std::ranges::all_of(group.members, belongs) &&
                   std::ranges::includes(group.members, group.ringMembers),
               "a group lists a stranger, or nobody", group.id);
        // An id of 0 marks a free place in the ring.
        for (const std::int32_t id : group.ring.claimedBy)
            expect(id == 0 || belongs(id), "a stranger holds a place in a ring", id);

        const bool hasField = group.field != noField, hasNext = group.nextField != noField;
        // Each list must hold the group exactly when its condition is true, so a group left in a
        // list it no longer belongs to is found as well as one that is missing.
        expect(routes.fieldless.contains(group.id) == (!hasField && !hasNext && !group.seeds.empty()) &&
                   routes.refreshGroups.contains(group.id) == (hasField && !hasNext && group.refreshWanted) &&
                   routes.improveGroups.contains(group.id) == (group.serveStamp != never),
               "a group is not filed by what it wants", group.id);
        for (const FieldId id : {group.field, group.nextField})
            if (id != noField) ++holders[id];
    }

    void checkPoint(const CommandKey& key, PointId id) {
        const Point& point = core.points[id];
        std::size_t held = 0;
        for (const std::int32_t unit : point.memberIds) {
            const Member* const member = core.members.find(unit);
            expect(member && member->point == id, "a point lists a stranger", unit);
            // Sums the areas of the members that hold a slot. Two such members of area 4 allow up
            // to 8 claimed cells; fewer pass, because only the upper bound is tested below.
            if (member && member->slot >= 0) held += at(member->footprintArea);
        }
        // Each reference must belong to a listed member, so a point held for something else at the
        // time of the check is reported.
        expect(point.key == key && point.refs > 0 && point.refs == std::ssize(point.memberIds),
               "a point miscounts", key.commandId);
        expect(point.claimedCells.size() <= held, "a point has claims that nobody holds", key.commandId);
    }

    void checkFields() {
        // Equal sizes, together with the lookup of each counted id below, mean that the store and
        // the groups name the same fields.
        expect(routes.fields.size() == holders.size(), "fields without a holder", std::ssize(routes.fields));
        for (const auto& [id, count] : holders)
            expect(routes.field(id) && routes.field(id)->holders == count, "a field miscounts its holders",
                   static_cast<std::int64_t>(id));
        for (const auto* const list :
             {&routes.fieldWork, &routes.fieldless, &routes.refreshGroups, &routes.improveGroups})
            for (const std::int32_t id : *list)
                expect(core.groups.contains(id), "a group that is gone is still filed", id);
    }

    // Goes from the lists to the members only: an entry must match the cell that its member
    // remembers. A remembered cell without an entry is not reported here.
    void checkClaims() {
        const auto holds = [&](std::int32_t id, CellIndex Member::*claim, CellIndex cell) {
            return core.members.contains(id) && core.members[id].*claim == cell;
        };
        for (const auto& [cell, id] : nav.steering.reservations)
            expect(holds(id, &Member::reservedCell, cell), "a stale reservation", id);
        for (const auto& [cell, id] : nav.arrival.cellClaims)
            expect(holds(id, &Member::claimCell, cell), "a stale step claim", id);
        for (const std::int32_t id : nav.openings.admitted)
            expect(core.members.contains(id), "a stale admission", id);
    }

    void checkAnchors() {
        std::map<Destination, std::int32_t> counts;
        core.anchors.each([&](std::int32_t id, const Anchor& anchor) {
            expect(world.unit(id), "an anchor has no unit", id);
            ++counts[destinationOf(anchor.commandKey)];
        });
        // The maps must be equal key by key, so a destination whose count fell to zero has to be
        // gone from the stored one.
        expect(counts == core.anchorCounts, "anchors are miscounted", std::ssize(core.anchors));
    }

    // The references below are initialized from one another in this order, so the order of
    // declaration matters. The navigator must exist, which firstInconsistency checks beforehand.
    const World& world;
    const Navigator& nav = *world.navigator;
    const Core& core = nav.core;
    const Routes& routes = nav.routes;
    std::map<FieldId, std::int32_t> holders;
    std::string fault;
};

}  // namespace

std::string firstInconsistency(const World& world) { return world.navigator ? Audit(world).run() : ""; }

}  // namespace vh::sim::nav
