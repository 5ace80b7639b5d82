/*
 * Tells groups that the static ground has changed under or beside their fields. staticChanged
 * begins the epoch, logs what opened and picks candidate groups, either from the route bins or
 * simply all of them. The bins merely narrow the choice: notify then tests the fields of each
 * candidate against the changes on its plane. A cut field leads to a refresh, an opening to a
 * place in the queue, and in both cases the group is listed.
 */
#include "sim/navigator/ground/notices.h"

#include "sim/membership/listing.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstddef>
#include <span>

namespace vh::sim::nav {

namespace {

// Calls visit(entries) for every bin that a change overlaps, once for each such change.
template <class Visit>
void eachChangedBin(RouteBins& index, const PlaneChanges& changes, Visit&& visit) {
    // There may be fewer planes with bins than planes with changes, and a plane without bins is
    // passed over.
    for (std::size_t plane = 0; plane < std::min(changes.size(), index.bins.size()); ++plane) {
        if (index.bins[plane].empty()) continue;
        for (const StaticChange& change : changes[plane]) {
            constexpr std::int32_t shift = RouteBins::shift;
            const Box& box = change.box;
            for (std::int32_t row = box.minZ >> shift; row <= box.maxZ >> shift; ++row)
                for (std::int32_t col = box.minX >> shift; col <= box.maxX >> shift; ++col)
                    visit(index.bins[plane][at(row * index.binCols + col)]);
        }
    }
}

// The bins name a group once for each that it crosses, so for a large change they are the longer list.
bool binsPay(Navigator& nav, const PlaneChanges& changes) {
    // With 50 groups the bins are used up to 200 entries. An entry counts again for every change
    // that overlaps its bin, and dead entries count too.
    constexpr std::size_t entriesOfGroup = 4;
    std::size_t entries = 0;
    eachChangedBin(nav.routes.routeBins, changes, [&](const auto& bin) { entries += bin.size(); });
    return entries <= entriesOfGroup * nav.core.groups.size();
}

// Returns the ids of the groups whose fields may reach to a change, ascending.
std::vector<std::int32_t> groupsNear(Navigator& nav, const PlaneChanges& changes) {
    std::vector<std::int32_t> ids;
    if (!nav.tuning.routeIndex || !binsPay(nav, changes)) {
        for (const Group& group : nav.core.groups) ids.push_back(group.id);
        return ids;
    }
    RouteBins& index = nav.routes.routeBins;
    eachChangedBin(index, changes, [&](std::vector<RouteBins::Entry>& bin) {
        // Dead entries are dropped on the way and taken off the count. A bin visited again has
        // none left, so nothing is subtracted twice.
        index.staleEntries -= std::erase_if(bin, [&](const auto& entry) { return !index.isLive(entry); });
        for (const RouteBins::Entry& entry : bin) ids.push_back(entry.group);
    });
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

// A cell that opens right beside the field matters too, for it may be a short cut.
bool reachesTo(const Field& field, const Box& changed) {
    const Box around = changed.grown(1);
    bool reaches = false;
    // The window is the cheap test that spares most walks over the parts.
    if (field.window.meets(around))
        field.forEachRect([&](const Box& part) { reaches |= part.meets(around); });
    return reaches;
}

struct Hit {
    bool blocked = false, opened = false;
};

// The flags are only ever added to, so earlier hits on the field stay, and `hit` sums up both
// fields of a group.
void markField(Field& field, std::span<const StaticChange> changes, Hit& hit) {
    for (const StaticChange& change : changes) {
        if (!reachesTo(field, change.box)) continue;
        field.staticHit = true;
        field.blockedHit |= change.blocked;
        field.openedHit |= change.opened;
        hit.blocked |= change.blocked;
        hit.opened |= change.opened;
    }
}

void notify(World& world, Group& group, std::span<const StaticChange> changes) {
    Hit hit;
    for (const FieldId id : {group.field, group.nextField})
        if (Field* const field = world.navigator->routes.field(id)) markField(*field, changes, hit);
    // A group without a current field still had its next one marked above, but has nothing to
    // renew.
    if (group.field == noField || (!hit.blocked && !hit.opened)) return;

    group.areaBounds.clear();
    group.packBounds.clear();
    // A cut outweighs an opening: the refresh takes the place of any waiting for a shorter way.
    if (hit.blocked) {
        group.refreshWanted = true;
        group.serveStamp = never;
        restaleSlots(group);
    } else if (group.serveStamp == never && !group.refreshWanted) {
        // Set only when the group is not waiting yet, so openings at ticks 100 and 140 leave it at
        // 100 and it keeps its turn.
        group.serveStamp = world.clock.tick;
    }
    listGroup(world, group);
}

}  // namespace

void staticChanged(World& world, const PlaneChanges& changes) {
    Navigator& nav = *world.navigator;
    ++nav.ground.staticEpoch;
    for (std::int32_t plane = 0; at(plane) < changes.size(); ++plane)
        for (const StaticChange& change : changes[at(plane)])
            if (change.opened) logImprovement(nav, plane, change.box);

    for (const std::int32_t id : groupsNear(nav, changes)) {
        Group& group = nav.core.groups[id];
        // The changes need a list for the plane of every candidate, even an empty one, since all
        // groups may be candidates.
        notify(world, group, changes[at(group.plane)]);
    }
}

}  // namespace vh::sim::nav
