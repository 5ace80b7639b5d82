/*
 * Keeps the number of fields and their memory within limits by taking old fields away from the
 * groups that hold them. makeRoom tests the limits and, while they are exceeded, has evictOldest
 * strip one field at a time from all its holders. A search that finds nothing is remembered with
 * its tick and the count of completed fields, so that later requests in that tick can give up
 * without another search.
 */
#include "sim/navigator/service/field_limits.h"

#include "sim/membership/field_store.h"
#include "sim/membership/listing.h"
#include "sim/world/world.h"

#include <algorithm>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr std::uint64_t defaultFieldBytes = 128 << 20;
constexpr std::uint64_t maxChainFields = 16'384, maxOtherFields = 1024;
constexpr Tick sparedTicks = 300;

bool fitsIn(const Navigator& nav, const Plane& plane, FieldMode mode, std::uint64_t bytes) {
    // `fields` counts both kinds, so the other modes are what is left after the chain fields. A
    // request that lands exactly on the byte limit still fits.
    const FieldAccount& account = nav.routes.fieldAccount;
    const bool tooMany = mode == FieldMode::Chain ? account.chainFields >= maxChainFields
                                                  : account.fields - account.chainFields >= maxOtherFields;
    return !tooMany && account.bytes() + bytes <= fieldByteLimit(nav.tuning, plane);
}

// Returns all groups that hold the field, or none when one of them has not had it for long enough.
std::vector<std::int32_t> evictableHolders(const Navigator& nav, const Field& field, Tick now) {
    std::vector<std::int32_t> holders;
    // The index goes by plane and seeds, so it can name groups that hold another field; these are
    // skipped. A single group that awaits this field as its next one, or was given a field less
    // than 300 ticks ago, keeps it for all holders.
    for (const std::int32_t id : nav.routes.fieldIndex.at({field.plane, field.seedsKey})) {
        const Group& group = nav.core.groups[id];
        if (group.nextField == field.serial) return {};
        if (group.field != field.serial) continue;
        if (now - group.fieldTick < sparedTicks) return {};
        holders.push_back(id);
    }
    return holders;
}

bool evictOldest(World& world) {
    Navigator& nav = *world.navigator;
    const Tick now = world.clock.tick;
    std::vector<std::int32_t> holders;
    for (const auto& [since, id] : nav.routes.fieldAges) {
        // The ages run from oldest to youngest, so no later entry can be old enough either.
        if (now - since < sparedTicks) break;
        const Field& field = *nav.routes.field(nav.core.groups[id].field);
        if (field.readable()) holders = evictableHolders(nav, field, now);
        if (!holders.empty()) break;
    }
    for (const std::int32_t id : holders) {
        Group& group = nav.core.groups[id];
        releaseField(nav.routes, group.field);
        // A replacement that is still growing goes too, and the flags that ask for a better field
        // are cleared, as there is none left to better.
        releaseField(nav.routes, group.nextField);
        group.refreshWanted = group.fieldUrgent = group.reseeded = false;
        listGroup(world, group);
    }
    nav.stats.routes.fieldsEvicted += !holders.empty();
    return !holders.empty();
}

}  // namespace

std::uint64_t fieldByteLimit(const Tuning& tuning, const Plane& plane) {
    // Two fields over the whole map always fit.
    return std::max(tuning.fieldBytes != 0 ? tuning.fieldBytes : defaultFieldBytes,
                    8 * plane.bounds().cellCount());
}

bool memoryIsScarce(const Navigator& nav, const Plane& plane) {
    return 2 * nav.routes.fieldAccount.bytes() > fieldByteLimit(nav.tuning, plane);
}

bool makeRoom(World& world, const Plane& plane, FieldMode mode, std::uint64_t bytes) {
    Routes& routes = world.navigator->routes;
    while (!fitsIn(*world.navigator, plane, mode, bytes)) {
        // Within a tick, only a field that has been completed can have become evictable.
        if (routes.evictFailTick == world.clock.tick && routes.evictFailCompleted == routes.fieldsCompleted)
            return false;
        if (evictOldest(world)) continue;
        routes.evictFailTick = world.clock.tick;
        routes.evictFailCompleted = routes.fieldsCompleted;
        return false;
    }
    return true;
}

}  // namespace vh::sim::nav
