/*
 * Describes tiles by keys and computes them. A tile holds the potentials of one region of a
 * sector, spread from the values at the portal through which the chain enters it. The key gathers
 * the boundary, the crowded cells and the zones that matter there, and the building reads nothing
 * but the key and the plane; fields with equal keys can therefore share a tile. Crowded cells are
 * recorded and read back in the same walk over the region, whose order must stay the same for
 * both.
 */
#include "sim/navigator/fields/tiles.h"

#include "sim/core/trig.h"
#include "sim/navigator/fields/step_costs.h"
#include "sim/navigator/grid/steps.h"
#include "sim/world/world.h"

#include <algorithm>
#include <span>

namespace vh::sim::nav {
namespace {

// Calls visit(cell, slot) for the cells of the key's region, row by row.
template <class Visit>
void eachCellOf(const TileKey& key, const hier::Hierarchy& hierarchy, Visit&& visit) {
    const Box box = hierarchy.boxOf(key.sector());
    const SharedArray<std::uint16_t>& labels = hierarchy[key.sector()].labels;
    // Marks are written and consumed in this order, so a change to it must hold for both.
    for (Cell cell{0, box.minZ}; cell.z <= box.maxZ; ++cell.z)
        for (cell.x = box.minX; cell.x <= box.maxX; ++cell.x)
            if (const std::size_t slot = at(hierarchy.slotOf(cell)); labels[slot] == key.region())
                visit(cell, slot);
}

std::int32_t middleOf(const hier::Portal& portal) { return portal.start + portal.length / 2; }

// The entry cell that is nearest to the anchor gets 0.
void setWave(TileKey& key, const Plane& plane, const ChainNode& node, const ChainNode& parent) {
    // Treats the way from the middle of the parent's portal as a straight wave front that meets
    // this entrance at an angle. The boundary then depends on the chain alone and is known before
    // the field has grown this far.
    const Cell anchor = entranceOf(parent).toCell(plane.hierarchy, middleOf(parent.portal));
    const Cell middle = entranceOf(node).fromCell(plane.hierarchy, middleOf(node.portal));
    const std::int64_t dx = anchor.x - middle.x, dz = anchor.z - middle.z;
    // At least 1, as the distance is a divisor below.
    const auto distance =
        static_cast<std::int64_t>(std::max<std::uint64_t>(1, isqrt64(at(dx * dx + dz * dz))));
    // The offset of the anchor along the portal; its sign tells which end is nearer.
    const std::int64_t slant = node.portal.axis == hier::eastSide ? dz : dx;
    const std::int64_t nearest = slant > 0 ? node.portal.length - 1 : 0;
    key.anchor = plane.indexOf(anchor);
    // Both factors have the same sign or one is 0, so the value is not negative before the cast.
    // With length 5, slant 30 and distance 50, the last cell gets 0 and the first 4 * 30 / 50 =
    // 2.4 times straightCost.
    for (std::int64_t i = 0; i < node.portal.length; ++i)
        key.boundary.push_back(static_cast<std::uint32_t>((nearest - i) * slant * straightCost / distance));
}

void addSurroundings(TileKey& key, World& world, const Plane& plane, const Field& field) {
    if (const CrowdingView crowding(world, plane, field); crowding.active()) {
        eachCellOf(key, plane.hierarchy, [&](Cell cell, std::size_t slot) {
            // Free cells are left out, so a slot without a mark means Free.
            if (const Crowding found = crowding.at(cell); found != Crowding::Free)
                key.marks.push_back({static_cast<std::uint16_t>(slot), found});
        });
    }
    for (const AvoidZone& zone : field.avoid) {
        bool touches = false;
        eachCellOf(key, plane.hierarchy, [&](Cell cell, std::size_t) {
            touches = touches || avoidLevel(std::span(&zone, 1), plane, cell) != 0;
        });
        // A zone that does not affect the region stays out of the key, so that it does not keep
        // otherwise equal tiles apart.
        if (touches) key.zones.push_back(zone);
    }
}

// Leaves out some parts of the key, so different tiles may share a hash and a lookup must compare
// keys too. Whatever is mixed in must belong to the key, or equal keys would hash differently.
std::uint64_t tileHash(const TileKey& key) {
    std::uint64_t hash = 0x74696C65;  // "tile"
    const auto mix = [&](auto... values) { ((hash = hashMix(hash, values)), ...); };
    mix(key.planeSerial, key.sectorVersion, key.otherVersion, key.portal.start, key.fromB, key.anchor);
    for (const std::uint32_t value : key.boundary) mix(value);
    for (const TileKey::Mark& mark : key.marks) mix(mark.slot << 8 | static_cast<int>(mark.crowding));
    for (const AvoidZone& zone : key.zones) mix(zone.ax, zone.az, zone.bx, zone.bz, zone.radius, zone.span);
    return hash;
}

// Returns for each slot by what the length of a step onto it is multiplied; 0 outside the region.
std::vector<std::uint8_t> costFactors(const TileKey& key, const Plane& plane) {
    // Starts with zeros, which close the slots of other regions for buildTile. A region cell needs
    // a factor above 0, even when it is free and far from zones.
    std::vector<std::uint8_t> factors(plane.hierarchy[key.sector()].labels.size());
    auto mark = key.marks.begin();
    eachCellOf(key, plane.hierarchy, [&](Cell cell, std::size_t slot) {
        // The iterator moves on only at a match. It relies on the marks being in the order of this
        // walk; a mark out of order would hold up all those behind it.
        const Crowding crowding =
            mark != key.marks.end() && mark->slot == slot ? (mark++)->crowding : Crowding::Free;
        const std::uint32_t avoided = key.zones.empty() ? 0 : avoidLevel(key.zones, plane, cell);
        factors[slot] = static_cast<std::uint8_t>(static_cast<std::uint32_t>(crowding) + avoided);
    });
    return factors;
}

}  // namespace

std::vector<std::uint32_t> entryValues(const Field& field, const Plane& plane, const ChainNode& node) {
    std::vector<std::uint32_t> values;
    values.reserve(at(node.portal.length));
    // Reads the field on the far side of the portal, outside the tile. A cell may still be
    // unreached there; buildTile does not queue it.
    for (std::int32_t i = 0; i < node.portal.length; ++i)
        values.push_back(field.cellAt(entranceOf(node).fromCell(plane.hierarchy, node.portal.start + i)));
    return values;
}

Tile keyTile(World& world, const Field& field, std::size_t index, Boundary boundary, std::uint64_t& work) {
    const Navigator& nav = *world.navigator;
    const Plane& plane = nav.ground.planes[at(field.plane)];
    const ChainNode& node = field.chain[index];
    Tile tile;
    TileKey& key = tile.key;
    key.planeIndex = plane.index;
    key.planeSerial = plane.serial;
    key.sectorVersion = node.sectorVersion;
    key.otherVersion = node.otherVersion;
    key.portal = node.portal;
    key.fromB = node.fromB;
    // A wave needs a parent, so the node's prev must not be negative here. The exact boundary
    // needs values that the field has already.
    if (boundary == Boundary::Wave) setWave(key, plane, node, field.chain[at(node.prev)]);
    else key.boundary = entryValues(field, plane, node);
    // Needs the portal and its side in the key, which has to name its sector and region for the
    // walk. The hash comes last, once boundary, marks and zones are complete.
    addSurroundings(key, world, plane, field);
    tile.hash = tileHash(key);
    // One scan of the sector for each zone and one for crowding: 2 zones and some soft cells in a
    // sector of 256 cells add 768. The sum goes on top of what the caller has in work.
    const std::uint64_t scans = field.avoid.size() + (nav.soft.softCells != 0 ? 1 : 0);
    work += scans * plane.hierarchy.boxOf(node.sector).cellCount();
    return tile;
}

void buildTile(Tile& tile, const Plane& plane) {
    const TileKey& key = tile.key;
    const hier::Hierarchy& hierarchy = plane.hierarchy;
    const Box box = hierarchy.boxOf(key.sector());
    const std::vector<std::uint8_t> factors = costFactors(key, plane);
    tile.potentials.assign(factors.size(), unreached);
    std::uint32_t* const potentials = tile.potentials.edit();

    BucketQueue queue;
    const hier::Crossing entrance{key.portal, !key.fromB};
    for (std::int32_t i = 0; i < key.portal.length; ++i)
        if (const std::uint32_t value = key.boundary[at(i)]; value != unreached)
            queue.push(value, entrance.fromCell(hierarchy, key.portal.start + i));

    // Cells are settled in ascending order of value. A step adds a positive amount, so nothing is
    // queued below the value that the queue has been raised to.
    while (!queue.empty()) {
        const std::uint32_t value = queue.lowestKey();
        queue.raiseTo(value);
        const Cell cell = queue.pop();
        if (box.contains(cell)) {  // The entry cells lie outside.
            // A cell that was improved is in the queue more than once. Queued at 50 and then at
            // 40, it is handled at 40, and the entry of 50 no longer matches and is dropped.
            if (potentials[hierarchy.slotOf(cell)] != value) continue;
            // Values come out in ascending order, so the last one kept is the largest.
            tile.maxPotential = value;
        }
        tile.work += neighbourSteps.size();
        const unsigned open = steps(plane, cell);
        for (std::size_t i = 0; i < neighbourSteps.size(); ++i) {
            const Cell to{cell.x + neighbourSteps[i].x, cell.z + neighbourSteps[i].z};
            // Bit i of the mask stands for neighbourSteps[i]. The box keeps the search in the
            // sector, and the factor below keeps it in the region.
            if ((open >> i & 1) == 0 || !box.contains(to)) continue;
            const std::size_t slot = at(hierarchy.slotOf(to));
            const std::uint32_t offered = value + lengthOfStep(i) * factors[slot];
            // Factor 0 needs its own test: the offer would equal the present value and look like a
            // free step into another region. Otherwise a value of 100, a length of 10 and a factor
            // of 3 offer 130, which must beat what the slot holds.
            if (factors[slot] == 0 || offered >= potentials[slot]) continue;
            potentials[slot] = offered;
            queue.push(offered, to);
        }
    }
}

}  // namespace vh::sim::nav
