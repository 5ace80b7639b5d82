/*
 * Boils the state of the navigator down to one 64-bit number, so that two runs can be compared by
 * it. One running hash goes through the queues, groups, members, arrivals, agreements and openings
 * in a fixed order, and each value is mixed into what the earlier ones left. A separate function
 * adds up the bytes of shared arrays.
 */
#include "sim/world/navigator/navigator_state.h"

#include <algorithm>

// No place in a pool, no statistic, no memo and no array over the map enters the digest. A difference in one
// of those that matters shows in the positions of units within a few ticks.
namespace vh::sim::nav {
namespace {

class Fold {
  public:
    template <class... Values>
    void operator()(const Values&... values) {
        (add(values), ...);
    }
    // Calls foldOne(item) for each item, after folding their number.
    template <class List, class FoldOne>
    void each(const List& list, FoldOne&& foldOne) {
        // The number in front keeps neighbouring lists apart: {1}, {2, 3} folds as 1 1 2 2 3, but
        // {1, 2}, {3} as 2 1 2 1 3.
        add(list.size());
        for (const auto& item : list) foldOne(item);
    }

    std::uint64_t hash = 0x6E6176;  // "nav"

  private:
    template <class Value>
    void add(Value value) {
        hash = hashMix(hash, value);
    }
    void add(Fixed value) { add(value.raw()); }
    void add(const CommandKey& key) { (*this)(key.issuer, key.commandId, key.x, key.z); }
};

// Dead registrations are left out and serials are not folded, so only the waiting units and their
// order count. Every queued unit, dead entry or not, needs a place in `pendingMarks`, as the
// lookup has no bounds test.
void foldQueues(Fold& fold, const Navigator& nav) {
    for (const QueuedRegistration& entry : nav.core.queue)
        if (nav.core.pendingMarks[at(entry.unit)] == entry.serial) fold(entry.unit);
    fold.each(nav.ground.planeQueue, [&](std::int32_t index) {
        const PlaneBuild& build = nav.ground.planes[at(index)].build;
        fold(index, build.phase, build.cursor, build.flood.size());
    });
}

void foldGroup(Fold& fold, const Routes& routes, const Group& group) {
    fold(group.id, group.plane, group.goalCell, group.members.size(), seedsKey(group.seeds));
    // The version grows whenever a value of the field may have changed, so it stands in for all
    // the cells.
    for (const FieldId id : {group.field, group.nextField})
        fold(id, id == noField ? 0 : routes.field(id)->version);
    fold(group.refreshWanted, group.reseeded, group.replanMark, group.fieldUrgent);
    // The fold itself is the function called for each item. It is taken by reference, so the items
    // reach this hash and not that of a copy.
    fold.each(group.ring.cells, fold);
    fold.each(group.ring.claimedBy, fold);
}

// Two values to a word: there may be twenty thousand members, and every fold waits for the one before.
void foldMember(Fold& fold, const Member& m) {
    // Going through 32 bits keeps a negative low value from spilling into the high half: 7 and -1
    // give 0x00000007FFFFFFFF.
    const auto pair = [](auto high, auto low) {
        return std::uint64_t{static_cast<std::uint32_t>(high)} << 32 | static_cast<std::uint32_t>(low);
    };
    fold(pair(m.unit, m.groupId), pair(m.goalCell, m.slot), pair(m.heldSince, m.standTick));
    fold(pair(m.progressTick, m.viaCell), pair(m.pressX.raw(), m.steps.size()));
    // In the low half, `openingRef` starts at bit 16, so 3 and 5 give 196613. The two stay apart
    // as long as `courseBase` is below 65536.
    fold(pair(m.state, m.openingRef << 16 | m.courseBase));
}

void foldArrivals(Fold& fold, const Core& core) {
    // The entry's second part is only the place in the pool, so the point is looked up and its
    // contents are folded instead.
    fold.each(core.points.byKey, [&](const auto& entry) {
        const Point& point = core.points[entry.second];
        fold(point.key, point.refs, point.laid, point.spread, point.meetTick);
    });
    fold(core.anchors.size());
    core.anchors.each(
        [&](std::int32_t id, const Anchor& anchor) { fold(id, anchor.homeCell, anchor.yieldsTaken); });
}

void foldAgreements(Fold& fold, const Steering& steering) {
    fold.each(steering.yields, [&](const auto& e) { fold(e.first, e.second.cell, e.second.ticks); });
    fold.each(steering.parts, [&](const auto& e) {
        fold(e.first, e.second.count, e.second.dirX, e.second.dirZ, e.second.orderKey);
    });
    fold.each(steering.asides,
              [&](const auto& e) { fold(e.first, e.second.forUnit, e.second.forCell, e.second.expires); });
    fold.each(steering.returns,
              [&](const auto& e) { fold(e.first, e.second.homeCell, e.second.asker, e.second.expires); });
    fold(steering.standstills.size());
    steering.standstills.each([&](std::int32_t id, const Standstill& s) { fold(id, s.since, s.liveTick); });
}

void foldOpenings(Fold& fold, const Openings& openings) {
    // Openings without pressure or flow side add nothing, yet `id` counts them too. If only the
    // third of three has pressure, 4 and 0, this folds 2, 4, 0.
    for (std::size_t id = 0; const Opening& opening : openings.list) {
        if (opening.pressure[0] != 0 || opening.pressure[1] != 0)
            fold(id, opening.pressure[0], opening.pressure[1]);
        if (opening.flowSide >= 0) fold(id, opening.flowSide, opening.stalled);
        ++id;
    }
}

}  // namespace

std::uint64_t digest(const Navigator& nav) {
    Fold fold;
    fold(nav.core.nextGroupId, nav.ground.staticEpoch, nav.ground.planeDebt, nav.soft.prefetchRound,
         nav.soft.softDigest);
    fold(nav.routes.tiles.count(), nav.routes.tiles.digest());
    foldQueues(fold, nav);
    fold.each(nav.core.groups, [&](const Group& group) { foldGroup(fold, nav.routes, group); });
    fold.each(nav.core.members, [&](const Member& member) { foldMember(fold, member); });
    foldArrivals(fold, nav.core);
    foldAgreements(fold, nav.steering);
    foldOpenings(fold, nav.openings);
    // While the cursor is negative, whatever the other two fields still hold makes no difference
    // to the digest.
    if (const Aware& aware = nav.arrival.aware; aware.cursor >= 0)
        fold(aware.cursor, aware.roundTick, aware.digest);
    return fold.hash;
}

// Of a field only the tile values count, not its `vias` or avoid cache, and tiles marked as cached
// are passed over.
std::uint64_t sharedBytes(const Navigator& nav) {
    std::uint64_t bytes = nav.ground.structuresOver.sharedBytes();
    for (const Plane& plane : nav.ground.planes)
        bytes += plane.fits.sharedBytes() + plane.labels.sharedBytes() + plane.open.sharedBytes();
    for (const Field& field : nav.routes.fields)
        for (const RouteGrid::Tile& tile : field.tiles)
            if (!tile.cached) bytes += tile.values.sharedBytes();
    return bytes;
}

}  // namespace vh::sim::nav
