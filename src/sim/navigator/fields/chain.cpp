/*
 * Lays cached tiles into a field, one chain node after another. attachNode checks the node's
 * portal, reads the field's values along it, gets a tile made for such a boundary, and lifts that
 * tile until it joins the field. The values at a portal come from what was laid before, so a node
 * can only follow an attached predecessor. serveRepairs does the same for queued requests, within
 * a budget of work.
 */
#include "sim/navigator/fields/chain.h"

#include "sim/navigator/fields/prefetch.h"
#include "sim/navigator/fields/tiles.h"
#include "sim/world/world.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

// Looks in the cache, then among the staged tiles, and builds the tile itself only as the last
// resort. A hit in the cache costs no work. A staged tile is charged its full work, as if it had
// been built here, so that the budget does not depend on which of the two supplied it.
TileCache::Serial findOrBuild(Navigator& nav, Tile keyed, const Plane& plane, Tick now, std::uint64_t& work) {
    TileCache& cache = nav.routes.tiles;
    if (const TileCache::Serial found = cache.find(keyed.hash, keyed.key)) {
        ++nav.stats.routes.tileHits;
        cache.touch(found, now);
        return found;
    }
    std::shared_ptr<const Tile> tile = stagedTile(nav.routes, keyed);
    if (tile) {
        ++nav.stats.routes.tilesPrefetched;
    } else {
        buildTile(keyed, plane);
        tile = std::make_shared<const Tile>(std::move(keyed));
    }
    ++nav.stats.routes.tilesBuilt;
    work += tile->work;
    return cache.admit(std::move(tile), now);
}

// Returns the least that must be added to the tile so that it lies above the field all along the portal. A
// unit can then always go down from the tile into the field.
std::optional<std::uint32_t> joiningOffset(const Tile& tile, const std::vector<std::uint32_t>& entries) {
    // With entries 50 and 70 and tile boundary values 0 and 30 the differences are 50 and 40, so
    // the offset is 50 and the tile's 50 and 80 lie on or above the field. The start value of -1
    // remains when no slot has a value on both sides.
    std::int64_t offset = -1;
    for (std::size_t i = 0; i < entries.size(); ++i)
        if (entries[i] != unreached && tile.key.boundary[i] != unreached)
            offset = std::max(offset, std::int64_t{entries[i]} - tile.key.boundary[i]);
    // The highest value must stay clear of `unreached` once the offset is added, or a reached cell
    // would read as one without a way.
    if (offset < 0 || offset + tile.maxPotential >= unreached - 1) return std::nullopt;
    return static_cast<std::uint32_t>(offset);
}

// The first tile in a sector is taken as it is, with its offset kept beside it. A later one is
// merged cell by cell.
void layTile(Field& field, RouteGrid::Tile& place, const Tile& tile, std::uint32_t offset,
             FieldAccount& account) {
    place.isFinal = true;
    if (place.values.empty()) {
        place.values = tile.potentials;
        place.offset = offset;
        place.cached = true;
        return;
    }
    // The route passes this sector in another region too, so the field needs an array of its own.
    if (std::exchange(place.cached, false)) {
        // Counted only when the place stops being cached, so a third region in the same sector
        // adds nothing more.
        field.cells += field.tileCells();
        account.cells += field.tileCells();
    }
    std::uint32_t* const values = place.values.edit();
    // Values already in the field win, and the old offset is worked into them: 20 under an offset
    // of 100 becomes 120, and a cell that only the new tile reaches, at 5 with an offset of 300,
    // becomes 305. That is why the place's offset must be 0 afterwards.
    for (std::size_t slot = 0; slot < field.tileCells(); ++slot) {
        if (values[slot] != unreached) values[slot] += place.offset;
        else if (tile.potentials[slot] != unreached) values[slot] = tile.potentials[slot] + offset;
    }
    place.offset = 0;
}

}  // namespace

// A dirty sector counts as changed even while its version still matches.
bool isCurrent(const hier::Hierarchy& hierarchy, const ChainNode& node) {
    const hier::Sector &own = hierarchy[node.sector], &other = hierarchy[node.otherSector()];
    return !own.dirty && !other.dirty && own.version == node.sectorVersion &&
           other.version == node.otherVersion;
}

// Works on a copy of the node and stores it only at the end, so a failure leaves the chain as it
// was.
bool renewNode(Plane& plane, std::span<ChainNode> chain, std::size_t index, std::uint64_t& work) {
    ChainNode node = chain[index];
    const hier::Portal old = node.portal;
    // An old portal over cells 10 to 15 shares 2 cells with one over 8 to 11 and 3 with one over
    // 13 to 17, so the latter is taken. Portals that merely touch overlap by 0 and do not count;
    // of equals the first stays.
    std::int32_t largest = 0;
    for (const hier::Portal& portal : hier::side(plane, old.sectorA, old.axis, work)) {
        const std::int32_t overlap = std::min(old.start + old.length, portal.start + portal.length) -
                                     std::max(old.start, portal.start);
        if (overlap <= largest) continue;
        largest = overlap;
        node.portal = portal;
    }
    if (largest == 0) return false;
    if (node.prev >= 0) {
        const ChainNode& before = chain[at(node.prev)];
        if (before.sector != node.otherSector() || before.region != node.otherRegion()) return false;
    }
    node.region = entranceOf(node).toRegion();
    node.sectorVersion = plane.hierarchy[node.sector].version;
    node.otherVersion = plane.hierarchy[node.otherSector()].version;
    chain[index] = node;
    return true;
}

bool attachNode(World& world, Field& field, std::size_t index, std::uint64_t& work) {
    Navigator& nav = *world.navigator;
    Plane& plane = nav.ground.planes[at(field.plane)];
    const ChainNode& node = field.chain[index];
    if (!plane.ready()) return false;
    if (!isCurrent(plane.hierarchy, node) && !renewNode(plane, field.chain, index, work)) return false;
    if (node.prev >= 0 && field.nodeStates[at(node.prev)] != Field::NodeState::Attached) return false;
    const Box cells = plane.hierarchy.boxOf(node.sector).within(field.window);
    if (cells.empty()) return false;

    const std::vector<std::uint32_t> entries = entryValues(field, plane, node);
    work += entries.size();
    // A first node, or a portal with a cell that has no value, needs the exact boundary.
    const bool wave = node.prev >= 0 && std::ranges::find(entries, unreached) == entries.end();
    Tile keyed = keyTile(world, field, index, wave ? Boundary::Wave : Boundary::Exact, work);
    const TileCache::Serial serial = findOrBuild(nav, std::move(keyed), plane, world.clock.tick, work);

    TileCache& cache = nav.routes.tiles;
    const Tile& tile = cache[serial];
    const std::optional<std::uint32_t> offset = joiningOffset(tile, entries);
    if (offset) {
        layTile(field, field.tiles.edit()[field.tileOf({cells.minX, cells.minZ})], tile, *offset,
                nav.routes.fieldAccount);
        cache.use(serial, world.clock.tick);
        field.tileRefs.push_back(serial);
        field.nodeStates[index] = Field::NodeState::Attached;
        if (!tile.key.marks.empty()) field.softMet = true;
    }
    // `tile` refers into the cache, so evicting has to wait until its last use. It also runs when
    // no offset was found, since a tile may have been admitted all the same.
    cache.evict();
    return offset.has_value();
}

std::uint64_t serveRepairs(World& world, std::uint64_t budget) {
    Navigator& nav = *world.navigator;
    // Each request leaves the queue once handled, even if its node could not be attached. The last
    // one may cost more than is left, and the budget then ends at 0.
    for (auto& repairs = nav.routes.repairs; !repairs.empty() && budget > 0; repairs.pop_front()) {
        // Other groups may hold the field when the one that asked has let go of it, and they wait as well.
        const Repair repair = repairs.front();
        Field* const field = nav.routes.field(repair.field);
        if (!field || field->nodeStates[repair.node] == Field::NodeState::Attached) continue;
        field->nodeStates[repair.node] = Field::NodeState::Loose;
        std::uint64_t work = 0;
        attachNode(world, *field, repair.node, work);
        // The extra 1 changes the version even when no work was done, so that paths remembered
        // under the old version are dropped.
        field->version += work + 1;
        budget -= std::min(work, budget);
    }
    return budget;
}

}  // namespace vh::sim::nav
