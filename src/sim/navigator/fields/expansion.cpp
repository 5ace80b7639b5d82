/*
 * Spreads values outward from a field's seeds, lowest sum of value and estimate first, in slices
 * bounded by a budget of work. plantSeeds comes first and fills the list of waiting seeds; advance
 * is then called until the field is complete. Each slice makes a new Expansion, while values,
 * queue, waiting seeds and bound stay in the field for the next one. Once the search has run dry,
 * advance attaches the eager chain nodes, which read the values found here.
 */
#include "sim/navigator/fields/expansion.h"

#include "sim/core/require.h"
#include "sim/navigator/fields/chain.h"
#include "sim/navigator/fields/step_costs.h"
#include "sim/navigator/grid/steps.h"
#include "sim/navigator/ground/openings.h"
#include "sim/world/world.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <functional>

namespace vh::sim::nav {
namespace {

// Returns the array of a tile for writing, which is made when the tile has none.
template <class T>
T* writable(SharedArray<T>& tile, const Field& field, T blank) {
    if (tile.empty()) tile.assign(field.tileCells(), blank);
    return tile.edit();
}

// One call's worth of the search that gives a field its values. The tiles that it writes have no offset,
// since nothing is attached to a field before its own tiles are done.
class Expansion {
  public:
    // The pointers into the field's grids are fetched once, so nothing may replace those grids
    // while an Expansion lives.
    Expansion(World& world, Field& grown)
        : field(grown),
          tiles(grown.tiles.edit()),
          vias(grown.vias.edit()),
          queue(grown.frontier.queue),
          plane(world.navigator->ground.planes[at(grown.plane)]),
          openings(world.navigator->openings),
          account(world.navigator->routes.fieldAccount),
          crowding(world, plane, grown) {}

    bool finished() const { return queue.empty() && field.frontier.waitingSeeds.empty(); }

    [[gnu::flatten]] std::uint64_t run(std::uint64_t budget) {
        std::uint64_t work = 0;
        while (!finished() && work < budget) {
            const Cell cell = takeLowest();
            const std::size_t tile = field.tileOf(cell), slot = field.slotOf(cell);
            // A cell with an estimate of 40 that was queued at value 100 and again at 90 has the
            // keys 140 and 130. It is expanded at 130; when 140 comes up, 90 + 40 no longer
            // matches the bound and the entry is skipped at no cost.
            const std::uint32_t value = tiles[tile].values[slot];
            // A cell is queued again whenever its value falls, and only the last entry counts.
            if (value + field.estimate(cell) != field.bound) continue;
            expand({cell, value, viaOfSlot(tile, slot)}, tile, slot);
            work += neighbourSteps.size();
        }
        return work;
    }

  private:
    struct Source {
        Cell cell;
        std::uint32_t value;
        Via via;
    };

    // Must not be called once finished, as there would be nothing to pop. The seeds are sorted
    // with the lowest key at the back: with 70 lowest in the queue and seeds at 90, 60 and 60, the
    // bound becomes 60, both seeds of 60 enter the queue and one of them is returned.
    Cell takeLowest() {
        auto& seeds = field.frontier.waitingSeeds;
        field.bound = queue.empty() ? unreached : queue.lowestKey();
        if (!seeds.empty()) field.bound = std::min(field.bound, seeds.back().first);
        queue.raiseTo(field.bound);
        for (; !seeds.empty() && seeds.back().first == field.bound; seeds.pop_back())
            queue.push(field.bound, plane.cellOf(seeds.back().second));
        return queue.pop();
    }

    void expand(const Source& from, std::size_t tile, std::size_t slot) {
        crowding.warmAround(from.cell);
        const unsigned open = steps(plane, from.cell);
        if (field.sealed && open != 0) unseal();
        if (!field.amidTile(from.cell)) return expandAtEdge(from, open);
        // A seed may lie in a tile that does not expand. The search leaves such a tile only from
        // cells at its edge.
        if (!tiles[tile].expands) return;

        // Which neighbours can improve is as good as random, so they are first found without a branch.
        std::uint32_t* const values = tiles[tile].values.edit();
        const auto slotBeside = [&, side = 1 << field.tileShift](std::size_t i) {
            return slot + at(neighbourSteps[i].z * side + neighbourSteps[i].x);
        };
        unsigned higher = 0;
#pragma GCC unroll 8
        // Only the plain length of the step is tested here. relax adds crowding and avoidance and
        // may still refuse.
        for (std::size_t i = 0; i < neighbourSteps.size(); ++i)
            higher |= unsigned{from.value + lengthOfStep(i) < values[slotBeside(i)]} << i;
        // Clears the lowest set bit each time round, so a mask of binary 101000 gives neighbour 3
        // and then 5.
        for (higher &= open; higher != 0; higher &= higher - 1) {
            const std::size_t i = at(std::countr_zero(higher)), next = slotBeside(i);
            relax({from.cell.x + neighbourSteps[i].x, from.cell.z + neighbourSteps[i].z}, tile, next,
                  values[next], from.value, lengthOfStep(i), from.via);
        }
    }

    // A neighbour may lie in another tile or outside the window, so each one is looked up by
    // itself. Steps inside a tile hand on their via unchanged, which is right only because sector
    // borders fall on tile borders.
    void expandAtEdge(const Source& from, unsigned open) {
        for (std::size_t i = 0; i < neighbourSteps.size(); ++i) {
            const Cell to{from.cell.x + neighbourSteps[i].x, from.cell.z + neighbourSteps[i].z};
            if ((open >> i & 1) == 0 || !field.window.contains(to)) continue;
            const std::size_t tile = field.tileOf(to), slot = field.slotOf(to);
            if (!tiles[tile].expands) continue;
            std::uint32_t& value = writable(tiles[tile].values, field, unreached)[slot];
            if (from.value + lengthOfStep(i) >= value) continue;
            const Via crossed = field.viaTracking ? viaBetween(from.cell, to) : noVia;
            // The charge for an opening goes into the value before the step, so crowding does not
            // multiply it. A step that crosses no opening keeps the via it came with.
            relax(to, tile, slot, value, from.value + chargeOf(crossed), lengthOfStep(i),
                  crossed != noVia ? crossed : from.via);
        }
    }

    void relax(Cell cell, std::size_t tile, std::size_t slot, std::uint32_t& value, std::uint32_t before,
               std::uint32_t length, Via via) {
        const Crowding crowded = crowding.at(cell);
        if (crowded != Crowding::Free) field.softMet = true;
        // A step of length 10 with a crowding value of 1 and an avoid level of 2 costs 10 * 3 =
        // 30.
        const std::uint32_t factor = static_cast<std::uint32_t>(crowded) + avoidLevelAt(cell, tile, slot);
        const std::uint32_t offered = before + length * factor;
        if (offered >= value) return;
        value = offered;
        // Written only when it differs, so a tile without openings gets no array. Without via
        // tracking both sides are noVia, and `vias`, which has no tiles then, is not touched.
        if (via != viaOfSlot(tile, slot)) writable(vias[tile], field, noVia)[slot] = via;
        queue.push(offered + field.estimate(cell), cell);
    }

    std::uint32_t avoidLevelAt(Cell cell, std::size_t tile, std::size_t slot) {
        if (field.avoid.empty()) return 0;
        std::uint8_t& cached = writable<std::uint8_t>(field.frontier.avoidCache[tile], field, 0)[slot];
        // Stored one higher, so that 0 can mean not yet asked: level 3 is kept as 4. A level must
        // stay below 255 to fit.
        if (cached == 0) cached = static_cast<std::uint8_t>(avoidLevel(field.avoid, plane, cell) + 1);
        return cached - 1U;
    }

    Via viaOfSlot(std::size_t tile, std::size_t slot) const {
        return field.viaTracking && !vias[tile].empty() ? vias[tile][slot] : noVia;
    }

    // Returns the opening that a unit passes when it takes this step backwards. A step over the corner of a
    // sector counts as one across its east side.
    Via viaBetween(Cell from, Cell to) {
        const std::int32_t shift = plane.hierarchy.shift;
        const bool acrossEast = from.x >> shift != to.x >> shift;
        if (!acrossEast && from.z >> shift == to.z >> shift) return noVia;
        // A side belongs to the sector with the lower coordinate. With a shift of 5, a step from x
        // = 32 to x = 31 crosses the east side of the sector that holds 31; as that is not where
        // the step began, the via gets a 0.
        const Cell owner =
            acrossEast ? Cell{std::min(from.x, to.x), from.z} : Cell{from.x, std::min(from.z, to.z)};
        const std::int32_t position = acrossEast ? from.z : from.x;
        // The work of finding the openings is counted here and then dropped, so it does not use up
        // the budget.
        std::uint64_t uncharged = 0;
        for (const SideOpening& entry :
             sideOpenings(openings, plane, plane.hierarchy.sectorOf(owner),
                          acrossEast ? hier::eastSide : hier::southSide, uncharged))
            if (position >= entry.portalStart && position < entry.portalStart + entry.portalLength)
                return viaOf(entry.opening, owner == from ? 1 : 0);
        return noVia;
    }

    std::uint32_t chargeOf(Via via) const {
        if (via == noVia) return 0;
        // Needs the charges sorted by via. An opening that is not listed costs nothing.
        const auto found = std::ranges::lower_bound(field.charges, std::uint32_t{via}, {}, &ViaCharge::via);
        return found != field.charges.end() && found->via == via ? found->charge : 0;
    }

    // A wall round the seeds has fallen since the start, so the field will be as large as any other.
    void unseal() {
        field.sealed = false;
        // Only the growth is added to the account: a field counted at 300 cells in a window of
        // 4096 adds 3796.
        const std::uint64_t cells = std::max(field.cells, field.window.cellCount());
        account.cells += cells - field.cells;
        field.cells = cells;
    }

    Field& field;
    RouteGrid::Tile* const tiles;
    SharedArray<std::uint16_t>* const vias;  // None when the field does not track them.
    BucketQueue& queue;
    Plane& plane;
    Openings& openings;
    FieldAccount& account;
    const CrowdingView crowding;
};

// Takes off what this field added last time before adding its present size, so it can be called
// after any change to the frontier.
void accountFrontier(FieldAccount& account, Field& field) {
    account.openBytes -= field.openBytes;
    field.openBytes = 4 * field.frontier.queue.size() + 8 * field.frontier.waitingSeeds.size();
    account.openBytes += field.openBytes;
}

}  // namespace

void plantSeeds(World& world, Field& field) {
    require(field.tiles.size() != 0, "a field without a grid gets its seeds");
    auto& waiting = field.frontier.waitingSeeds;
    for (const CellIndex seed : field.seeds) {
        const Cell cell = cellOf(seed, field.stride);
        // Seeds outside the field are left out. If none remains, the first call of advance finds
        // the search finished.
        if (!field.inside(cell)) continue;
        writable(field.tiles.edit()[field.tileOf(cell)].values, field, unreached)[field.slotOf(cell)] = 0;
        waiting.emplace_back(field.estimate(cell), seed);
    }
    // Descending, so that takeLowest can take the lowest key from the back. Equal keys are ordered
    // by cell, whatever the order of the seeds.
    std::ranges::sort(waiting, std::greater());
    field.bound = waiting.empty() ? 0 : waiting.back().first;
    if (!field.avoid.empty()) field.frontier.avoidCache.resize(field.tiles.size());
    if (field.viaTracking) field.vias.assign(field.tiles.size(), {});
    accountFrontier(world.navigator->routes.fieldAccount, field);
}

std::uint64_t advance(World& world, Field& field, std::uint64_t budget) {
    Routes& routes = world.navigator->routes;
    std::uint64_t work = 0;
    if (!field.expanded) {
        Expansion expansion(world, field);
        work = expansion.run(budget);
        field.expanded = expansion.finished();
        // Frees the queue and caches before they are counted, which brings this field's share of
        // the open bytes to 0.
        if (field.expanded) field.frontier = {};
        accountFrontier(routes.fieldAccount, field);
    }
    if (field.expanded) {
        // A node that fails is passed over; its members find no value and ask for a new field.
        while (field.nextNode < field.eagerNodes && work < budget)
            attachNode(world, field, field.nextNode++, work);
        // Later nodes of the chain do not hold up completion; they are attached when members ask
        // for them. A call on a complete field would count it again, so callers must stop here.
        if (field.nextNode == field.eagerNodes) {
            field.complete = true;
            field.clearDemands();
            ++routes.fieldsCompleted;
        }
    }
    field.version += work + 1;
    return work;
}

}  // namespace vh::sim::nav
