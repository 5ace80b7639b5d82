#include "sim/membership/stamps.h"

#include "sim/core/require.h"
#include "sim/membership/count_down.h"

#include <algorithm>
#include <map>
#include <vector>

namespace vh::sim::nav {

namespace {

std::uint64_t cellTerm(std::size_t cell, std::int32_t id, SoftKind kind) {
    constexpr std::uint64_t tag = 0x736F6674;  // "soft"
    return hashMix(hashMix(tag, std::uint64_t{cell} << 32 | static_cast<std::uint32_t>(id)), kind);
}

std::uint64_t keyTerm(std::int32_t id, std::uint64_t key) {
    constexpr std::uint64_t tag = 0x6F776E6572;  // "owner"
    return hashMix(hashMix(tag, id), key);
}

// What one covered cell adds to the words of the footprints that lie on it, and to those beside it.
struct Contribution {
    std::uint32_t under = 0, around = 0;
};

Contribution contributionOf(SoftKind kind) {
    using namespace soft_count;
    if (kind == SoftKind::Free) return {};
    return {under, around + (kind == SoftKind::Keyed ? keyedAround : 0) +
                       (kind == SoftKind::Liftable ? liftableAround : 0)};
}

// The differences wrap round, and so do the additions that bring them in.
void recount(const Soft& soft, SoftCounts& grid, Cell cell, SoftKind from, SoftKind to) {
    const Contribution before = contributionOf(from), after = contributionOf(to);
    const auto add = [&](const CellRect& corners, std::uint32_t amount) {
        if (amount == 0) return;
        eachCell(corners, soft.width, soft.height, [&](std::size_t i) { grid.counts[i] += amount; });
    };
    const std::int32_t sizeX = grid.footprintX, sizeZ = grid.footprintZ;
    add({cell.x - sizeX + 1, cell.z - sizeZ + 1, sizeX, sizeZ}, after.under - before.under);
    add({cell.x - sizeX, cell.z - sizeZ, sizeX + 2, sizeZ + 2}, after.around - before.around);
}

// Makes the stamp of a unit the one that shows on the cell, or none with the id 0.
void show(Soft& soft, std::size_t i, std::int32_t id) {
    const auto index = static_cast<CellIndex>(i);
    const Cell cell = cellOf(index, soft.width);
    const SoftKind before = soft.softKind[i];
    const SoftKind after = id != 0 ? soft.softStamps[at(id)].shape.kind : SoftKind::Free;

    ++soft.sectorSoft[at((cell.z >> soft.sectorShift) * soft.sectorSoftCols + (cell.x >> soft.sectorShift))];
    if (before != after)
        for (SoftCounts& grid : soft.softCounts) recount(soft, grid, cell, before, after);
    if (before == SoftKind::Liftable) countDown(soft.liftPlayers, soft.shownAt(index).player);
    if (before != SoftKind::Free) --soft.softCells;

    soft.softOwner[i] = id;
    soft.softKind[i] = after;
    if (after == SoftKind::Liftable) ++soft.liftPlayers[soft.shownAt(index).player];
    if (after != SoftKind::Free) ++soft.softCells;
}

void cover(Soft& soft, std::size_t cell, std::int32_t id) {
    const std::int32_t shown = soft.softOwner[cell];
    if (shown != 0) {
        std::vector<std::int32_t>& ids = soft.sharedCells[static_cast<CellIndex>(cell)];
        if (ids.empty()) ids.push_back(shown);
        ids.insert(std::ranges::lower_bound(ids, id), id);
    }
    if (shown == 0 || id < shown) show(soft, cell, id);
}

void uncover(Soft& soft, std::size_t cell, std::int32_t id) {
    std::int32_t next = 0;
    const auto shared = soft.sharedCells.find(static_cast<CellIndex>(cell));
    if (shared != soft.sharedCells.end()) {
        std::erase(shared->second, id);
        next = shared->second.front();
        if (shared->second.size() == 1) soft.sharedCells.erase(shared);
    }
    if (soft.softOwner[cell] == id) show(soft, cell, next);
}

}  // namespace

void prepareSoft(Soft& soft, std::int32_t width, std::int32_t height, std::int32_t sectorShift) {
    if (soft.width == width && soft.height == height) return;
    soft = Soft();
    soft.width = width;
    soft.height = height;
    soft.softOwner.assign(at(width * height), 0);
    soft.softKind.assign(at(width * height), SoftKind::Free);

    const auto sectors = [&](std::int32_t cells) { return (cells + (1 << sectorShift) - 1) >> sectorShift; };
    soft.sectorShift = sectorShift;
    soft.sectorSoftCols = sectors(width);
    soft.sectorSoft.assign(at(sectors(width) * sectors(height)), 0);
}

SoftStamp& softStampOf(Soft& soft, std::int32_t id) {
    if (at(id) >= soft.softStamps.size()) soft.softStamps.resize(at(id) + 1);
    return soft.softStamps[at(id)];
}

void stamp(Soft& soft, std::int32_t id, const SoftShape& shape) {
    SoftStamp& record = softStampOf(soft, id);
    require(id > 0 && !record.stamped && shape.kind != SoftKind::Free,
            "a unit is marked twice, or as nothing");
    record.shape = shape;
    record.stamped = true;
    eachCell(shape.cells, soft.width, soft.height, [&](std::size_t cell) {
        soft.softDigest += cellTerm(cell, id, shape.kind);
        cover(soft, cell, id);
    });
    if (shape.key != noSoftKey) {
        ++soft.goalKeySet[shape.key];
        soft.softDigest += keyTerm(id, shape.key);
    }
    ++soft.prefetchRound;
}

void unstamp(Soft& soft, std::int32_t id) {
    if (at(id) >= soft.softStamps.size() || !soft.softStamps[at(id)].stamped) return;
    SoftStamp& record = soft.softStamps[at(id)];
    const SoftShape& shape = record.shape;
    eachCell(shape.cells, soft.width, soft.height, [&](std::size_t cell) {
        soft.softDigest -= cellTerm(cell, id, shape.kind);
        uncover(soft, cell, id);
    });
    if (shape.key != noSoftKey) {
        countDown(soft.goalKeySet, shape.key);
        soft.softDigest -= keyTerm(id, shape.key);
    }
    soft.restingUnits.erase(id);
    record.stamped = false;
    ++soft.prefetchRound;
}

const SoftCounts& softCountsFor(Soft& soft, std::int32_t footprintX, std::int32_t footprintZ) {
    for (const SoftCounts& grid : soft.softCounts)
        if (grid.footprintX == footprintX && grid.footprintZ == footprintZ) return grid;

    SoftCounts& grid = soft.softCounts.emplace_back();
    grid.footprintX = footprintX;
    grid.footprintZ = footprintZ;
    grid.counts.assign(soft.softKind.size(), 0);
    for (CellIndex cell = 0; at(cell) < soft.softKind.size(); ++cell)
        if (const SoftKind kind = soft.softKind[at(cell)]; kind != SoftKind::Free)
            recount(soft, grid, cellOf(cell, soft.width), SoftKind::Free, kind);
    return grid;
}

}  // namespace vh::sim::nav
