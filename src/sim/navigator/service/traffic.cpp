#include "sim/navigator/service/traffic.h"

#include "sim/core/require.h"
#include "sim/membership/stamps.h"
#include "sim/navigator/ground/openings.h"

#include <algorithm>
#include <cstddef>

namespace vh::sim::nav {
namespace {

constexpr std::uint64_t maxPressure = 1 << 20;
constexpr std::uint32_t maxTollPressure = 1 << 16;

// Changes with any stamp that a footprint in the sector can touch: there, to the east or to the south.
std::uint64_t stampsDigest(const Soft& soft, const hier::Hierarchy& hierarchy, std::int32_t sector) {
    const std::int32_t column = sector % hierarchy.cols, row = sector / hierarchy.cols;
    std::uint64_t digest = 0;
    for (std::int32_t z = row; z <= row + 1 && z < hierarchy.rows; ++z)
        for (std::int32_t x = column; x <= column + 1 && x < soft.sectorSoftCols; ++x)
            digest = hashMix(digest, soft.sectorSoft[at(z * soft.sectorSoftCols + x)]);
    return digest;
}

// Returns false when a unit under the footprint is in everybody's way. Otherwise `owners` gets the keys of
// those that lie there, each once.
bool collectOwners(const Soft& soft, const Plane& plane, Cell corner, std::vector<std::uint64_t>& owners,
                   std::uint64_t& work) {
    owners.clear();
    for (std::int32_t z = corner.z; z < corner.z + plane.footprintZ; ++z) {
        for (std::int32_t x = corner.x; x < corner.x + plane.footprintX; ++x) {
            ++work;
            const CellIndex cell = plane.indexOf({x, z});
            const SoftKind kind = soft.softKind[at(cell)];
            if (kind == SoftKind::Solid) return false;
            if (kind == SoftKind::Keyed && std::ranges::count(owners, soft.shownAt(cell).key) == 0)
                owners.push_back(soft.shownAt(cell).key);
        }
    }
    return true;
}

void addShare(std::vector<SectorTraffic::Share>& shares, std::uint64_t owner) {
    auto share = std::ranges::lower_bound(shares, owner, {}, &SectorTraffic::Share::owner);
    if (share == shares.end() || share->owner != owner) share = shares.insert(share, {owner, 0});
    ++share->count;
}

void countTraffic(SectorTraffic& traffic, Soft& soft, const Plane& plane, std::int32_t sector,
                  std::uint64_t& work) {
    const std::size_t regions = plane.hierarchy[sector].regions.size();
    traffic.regionCounts.assign(regions, 0);
    traffic.regionEntries.assign(regions, {});
    const auto& counts = softCountsFor(soft, plane.footprintX, plane.footprintZ).counts;
    const Box box = plane.hierarchy.boxOf(sector);
    work += box.cellCount();
    std::vector<std::uint64_t> owners;
    for (Cell cell{0, box.minZ}; cell.z <= box.maxZ; ++cell.z) {
        for (cell.x = box.minX; cell.x <= box.maxX; ++cell.x) {
            if (soft_count::of(counts[at(plane.indexOf(cell))], soft_count::under) == 0) continue;
            const std::uint16_t region = plane.hierarchy.regionAt(cell);
            if (region == hier::noRegion) continue;
            if (!collectOwners(soft, plane, cell, owners, work)) ++traffic.regionCounts[region];
            else
                for (const std::uint64_t owner : owners) addShare(traffic.regionEntries[region], owner);
        }
    }
}

std::uint64_t ownLoad(const Group& group, std::uint32_t via) {
    const auto found = std::ranges::lower_bound(group.viaLoads, via, {}, &ViaLoad::via);
    return found != group.viaLoads.end() && found->via == via ? found->amount : 0;
}

bool liesIn(const Opening& opening, const Box& box) {
    const Cell low{box.minX, box.minZ}, high{box.maxX, box.maxZ};
    return opening.line >= opening.along(low) && opening.line < opening.along(high) &&
           opening.hi >= opening.across(low) && opening.lo <= opening.across(high);
}

}  // namespace

std::uint64_t trafficPenalty(Soft& soft, Plane& plane, std::int32_t sector, std::uint16_t region,
                             std::uint64_t base, std::uint64_t softKey, std::uint64_t& work) {
    if (softKey == softOff || soft.softCells == 0) return 0;
    const hier::Sector& ground = plane.hierarchy[sector];
    require(!ground.dirty, "traffic is counted in the old regions of a sector");
    plane.traffic.resize(plane.hierarchy.sectors.size());
    SectorTraffic& traffic = plane.traffic[at(sector)];
    const std::uint64_t digest = stampsDigest(soft, plane.hierarchy, sector);
    if (traffic.sectorVersion != ground.version || traffic.inputDigest != digest) {
        traffic.sectorVersion = ground.version;
        traffic.inputDigest = digest;
        countTraffic(traffic, soft, plane, sector, work);
    }
    std::uint64_t taken = traffic.regionCounts[region];
    for (const SectorTraffic::Share& share : traffic.regionEntries[region])
        if (share.owner != softKey) taken += share.count;
    const std::uint64_t cells = at(ground.regions[region].cells);
    return std::min(taken, cells) * base * 3 / cells;
}

void addLoad(std::vector<ViaLoad>& loads, Via via, std::uint64_t amount) {
    if (via == noVia) return;
    auto load = std::ranges::lower_bound(loads, std::uint32_t{via}, {}, &ViaLoad::via);
    if (load == loads.end() || load->via != via) load = loads.insert(load, {via, 0});
    load->amount += amount;
}

std::uint32_t pressureOf(const Opening& opening, std::uint64_t sameWay, std::uint64_t oncoming) {
    const std::uint64_t load = sameWay + (opening.narrow() ? 2 * oncoming : oncoming / 2);
    return static_cast<std::uint32_t>(std::min(maxPressure, load / at(std::max(opening.width, 1))));
}

std::uint32_t othersPressure(const Openings& openings, const Group& group, Via via) {
    const Opening& opening = openings[openingOf(via)];
    const auto others = [&](std::uint32_t way) {
        const std::uint64_t load = opening.load[sideOf(way)];
        return load - std::min(load, ownLoad(group, way));
    };
    return pressureOf(opening, others(via), others(via ^ 1U));
}

std::uint32_t tollOf(const Openings& openings, const Group& group, Via via) {
    const std::uint32_t pressure = othersPressure(openings, group, via) / (ownLoad(group, via) != 0 ? 2 : 1);
    return pressure > easyPressure ? std::min(pressure, maxTollPressure) * straightCost : 0;
}

std::vector<ViaCharge> openingCharges(const Openings& openings, const Group& group, const Box& box) {
    std::vector<ViaCharge> charges;
    if (group.memberCount() < smallestTrafficGroup || !group.hasSoftKey) return charges;
    for (std::int32_t id = 0; openings.contains(id); ++id) {
        const Opening& opening = openings[id];
        if ((opening.pressure[0] == 0 && opening.pressure[1] == 0) || !liesIn(opening, box)) continue;
        for (const Via via : {viaOf(id, 0), viaOf(id, 1)})
            if (const std::uint32_t toll = tollOf(openings, group, via)) charges.push_back({via, toll});
    }
    return charges;
}

Via viaOfCrossing(Openings& openings, Plane& plane, const hier::Crossing& crossing, std::uint64_t& work) {
    const std::int32_t opening = openingAt(openings, plane, crossing.portal, work);
    return opening == noOpening ? noVia : viaOf(opening, crossing.forward ? 1 : 0);
}

}  // namespace vh::sim::nav
