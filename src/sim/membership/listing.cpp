#include "sim/membership/listing.h"

#include "sim/membership/field_store.h"
#include "sim/world/world.h"

#include <algorithm>
#include <span>

namespace vh::sim::nav {
namespace {

// Returns true when the group has just come into the list.
bool keepIn(IdSet& list, const Group& group, bool belongs) {
    if (belongs) return list.insert(group.id);
    list.erase(group.id);
    return false;
}

void listAge(Routes& routes, Group& group) {
    const Tick age = group.field == noField ? never : group.fieldTick;
    if (age == group.agedTick) return;
    routes.fieldAges.erase({group.agedTick, group.id});
    if (age != never) routes.fieldAges.insert({age, group.id});
    group.agedTick = age;
}

void listRoutes(Routes& routes, Group& group, std::span<const Field* const> fields) {
    std::array<std::uint64_t, 2> keys{};
    std::uint8_t count = 0;
    for (const Field* const field : fields)
        if (field && (count == 0 || field->seedsKey != keys[0])) keys[count++] = field->seedsKey;
    if (count == group.indexKeyCount && keys == group.indexKeys) return;

    for (const std::uint64_t key : std::span(group.indexKeys).first(group.indexKeyCount)) {
        const auto sharers = routes.fieldIndex.find({group.plane, key});
        sharers->second.erase(group.id);
        if (sharers->second.empty()) routes.fieldIndex.erase(sharers);
    }
    for (const std::uint64_t key : std::span(keys).first(count))
        routes.fieldIndex[{group.plane, key}].insert(group.id);
    group.indexKeys = keys;
    group.indexKeyCount = count;
}

// The entries of the group die where they lie, and are swept up once the dead far outnumber the living.
void unfile(RouteBins& index, RouteBins::Filing& filing) {
    constexpr std::uint64_t toleratedDead = 65536;
    if (filing.generation % 2 == 0) return;
    ++filing.generation;
    index.liveEntries -= filing.listed;
    index.staleEntries += std::exchange(filing.listed, 0);
    if (index.staleEntries <= index.liveEntries + toleratedDead) return;
    for (auto& ofPlane : index.bins)
        for (auto& bin : ofPlane)
            std::erase_if(bin, [&](const RouteBins::Entry& entry) { return !index.isLive(entry); });
    index.staleEntries = 0;
}

void file(RouteBins& index, const Group& group, const Box& cells) {
    RouteBins::Filing& filing = index.filings[at(group.id)];
    const Box bins = Box{cells.minX >> RouteBins::shift, cells.minZ >> RouteBins::shift,
                         cells.maxX >> RouteBins::shift, cells.maxZ >> RouteBins::shift}
                         .clipped(index.binCols, index.binRows);
    for (std::int32_t z = bins.minZ; z <= bins.maxZ; ++z)
        for (std::int32_t x = bins.minX; x <= bins.maxX; ++x) {
            auto& bin = index.bins[at(group.plane)][at(z * index.binCols + x)];
            if (!bin.empty() && bin.back().group == group.id && index.isLive(bin.back())) continue;
            bin.push_back({group.id, filing.generation});
            ++filing.listed;
            ++index.liveEntries;
        }
}

void listBins(World& world, Group& group, std::span<const Field* const> fields) {
    if (group.binnedField == group.field && group.binnedNext == group.nextField) return;
    group.binnedField = group.field;
    group.binnedNext = group.nextField;

    RouteBins& index = world.navigator->routes.routeBins;
    if (index.filings.size() <= at(group.id)) index.filings.resize(at(group.id) + 1);
    unfile(index, index.filings[at(group.id)]);
    if (group.field == noField && group.nextField == noField) return;

    index.binCols = ((world.terrain.mapWidth - 1) >> RouteBins::shift) + 1;
    index.binRows = ((world.terrain.mapHeight - 1) >> RouteBins::shift) + 1;
    if (index.bins.size() <= at(group.plane)) index.bins.resize(at(group.plane) + 1);
    index.bins[at(group.plane)].resize(at(index.binCols * index.binRows));
    ++index.filings[at(group.id)].generation;
    for (const Field* const field : fields)
        if (field) field->forEachRect([&](const Box& cells) { file(index, group, cells.grown(1)); });
}

}  // namespace

void listGroup(World& world, Group& group) {
    Routes& routes = world.navigator->routes;
    const Field *const field = routes.field(group.field), *const next = routes.field(group.nextField);
    keepIn(routes.fieldWork, group,
           next || (field && !field->complete && field->serial != group.listedSerial));
    keepIn(routes.attackGroups, group, group.missionKind == MissionKind::Attack);
    keepIn(routes.improveGroups, group, group.serveStamp != never);

    const bool wantsFirst = !field && !next && !group.seeds.empty(),
               wantsAnother = field && !next && group.refreshWanted;
    const bool entersFirst = keepIn(routes.fieldless, group, wantsFirst);
    const bool entersAnother = keepIn(routes.refreshGroups, group, wantsAnother);
    if (entersFirst || entersAnother) group.requestSince = world.clock.tick;
    if (!wantsFirst && !wantsAnother) group.requestSince = never;

    const std::array fields{field, next};
    listAge(routes, group);
    listRoutes(routes, group, fields);
    listBins(world, group, fields);
}

void eraseGroup(World& world, Group& group) {
    Navigator& nav = *world.navigator;
    releaseField(nav.routes, group.field);
    releaseField(nav.routes, group.nextField);
    group.seeds.clear();
    group.serveStamp = never;
    listGroup(world, group);

    nav.routes.attackGroups.erase(group.id);
    nav.routes.demandGroups.erase(group.id);
    nav.routes.needGroups.erase(group.id);
    nav.arrival.shotMemos.erase(group.id);
    closeGroup(nav, group);
    nav.core.groups.erase(group.id);
}

void closeGroup(Navigator& nav, const Group& group) {
    const auto open = nav.core.openGroups.find(group.key);
    if (open != nav.core.openGroups.end() && open->second == group.id) nav.core.openGroups.erase(open);
}

void logImprovement(Navigator& nav, std::int32_t plane, const Box& cells) {
    auto& logs = nav.routes.improveLogs;
    if (logs.size() <= at(plane)) logs.resize(at(plane) + 1);
    ImproveLog& log = logs[at(plane)];
    log.entries.push_back({nav.ground.staticEpoch, cells});
    if (log.entries.size() <= ImproveLog::maxEntries) return;
    log.droppedVersion = log.entries.front().version;
    log.entries.pop_front();
}

void promoteImprovement(World& world, Group& group) {
    group.serveStamp = never;
    group.replanMark = true;
    if (group.field != noField) group.refreshWanted = true;
    listGroup(world, group);
}

}  // namespace vh::sim::nav
