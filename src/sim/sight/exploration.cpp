/*
 * Remembers which ground each player has ever seen, as one bit for each player in a 16-bit word
 * for each sight cell. A pass turns alliances into masks, lets the living units set bits around
 * their new places, and then sums up the blocks that were touched. Units may run on several
 * threads: they read the summaries, set bits atomically and flag blocks, while the summaries
 * themselves change only before and after. Nothing is taken back when a unit moves on;
 * `setMapExplored` is what clears bits.
 */
#include "sim/sight/sight_footprint.h"
#include "sim/sight/views.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <atomic>

namespace vh::sim::sight {
namespace {

constexpr std::int32_t blockShift = 3;

// Ground is seen for the first time only once, so a summary for each 8 x 8 cells lets units pass over known
// ground without looking at its cells. The summaries are read by all and brought up to date when everybody is
// done.
class Explorers {
  public:
    // Rounds up, so 100 cells give 107 >> 3 = 13 blocks, the last one 4 cells wide. When only the
    // summaries have the wrong size, as after `setMapExplored`, the plane keeps its bits and they
    // are summed up from it.
    explicit Explorers(World& w)
        : world(w),
          tables(*w.sight.sightTables),
          plane(w.terrain),
          wide((plane.width + 7) >> blockShift),
          high((plane.height + 7) >> blockShift) {
        const auto count = static_cast<std::size_t>(wide * high);
        if (w.sight.exploredPlane.size() == plane.size() && w.sight.exploredBlocks.size() == count) return;
        if (w.sight.exploredPlane.size() != plane.size()) w.sight.exploredPlane.assign(plane.size(), 0);
        w.sight.exploredBlocks.assign(count, 0);
        for (std::int32_t block = 0; block < wide * high; ++block) summarise(block);
    }

    // The footprint serves as a memory of the last place, so a unit that stays in its cell costs
    // almost nothing. The view is marked dirty before the test for known ground, and so even where
    // nothing new is found.
    void explore(Unit& unit, std::uint16_t players) {
        RetailSightFootprint& footprint = unit.sight.exploreFootprint;
        const RetailSightFootprint fresh =
            freshFootprint(unit, world.rules.trueLineOfSight, world.rules.doubleSight);
        if (!sameShape(fresh, footprint)) footprint = fresh;
        const SightPlace place = sightPlace(fresh, unit, static_cast<std::uint8_t>(world.terrain.seaLevel));
        if (staysAt(footprint, place)) return;
        moveTo(footprint, place, plane);
        if (!footprint.applied) return;
        markViewDirty(world, footprint);
        if (players == 0 || knowsAllAround(footprint, players)) return;
        visitSight(tables, footprint, plane,
                   [&](std::int32_t column, std::int32_t row) { exploreCell(column, row, players); });
    }

    void finish() {
        for (std::int32_t block = 0; block < wide * high; ++block)
            if (world.sight.touchedBlocks[static_cast<std::size_t>(block)]) summarise(block);
    }

  private:
    std::int32_t blockOf(std::int32_t column, std::int32_t row) const {
        return (row >> blockShift) * wide + (column >> blockShift);
    }

    // Looks at whole blocks around the footprint's square: column 20 with reach 6 spans cells 14
    // to 26, blocks 1 to 3. An unknown cell outside the footprint can make this false, which costs
    // a needless visit but loses no ground.
    bool knowsAllAround(const RetailSightFootprint& footprint, std::uint16_t players) const {
        const std::int32_t reach = retailSightRadius(tables, footprint);
        const std::int32_t right = std::min(plane.width - 1, footprint.cellX + reach) >> blockShift;
        const std::int32_t bottom = std::min(plane.height - 1, footprint.cellY + reach) >> blockShift;
        for (std::int32_t row = std::max(0, footprint.cellY - reach) >> blockShift; row <= bottom; ++row)
            for (std::int32_t column = std::max(0, footprint.cellX - reach) >> blockShift; column <= right;
                 ++column)
                if ((world.sight.exploredBlocks[static_cast<std::size_t>(row * wide + column)] & players) !=
                    players)
                    return false;
        return true;
    }

    // The summary may lag behind the cells during a pass, but bits are only added then, so it
    // cannot claim too much. The load spares a write to shared memory when the bits are there
    // already. Relaxed order will do, because the result of OR does not depend on who comes first.
    void exploreCell(std::int32_t column, std::int32_t row, std::uint16_t players) {
        const auto block = static_cast<std::size_t>(blockOf(column, row));
        if ((world.sight.exploredBlocks[block] & players) == players) return;
        const std::atomic_ref cell(
            world.sight.exploredPlane[static_cast<std::size_t>(row * plane.width + column)]);
        if ((cell.load(std::memory_order_relaxed) & players) == players) return;
        cell.fetch_or(players, std::memory_order_relaxed);
        std::atomic_ref(world.sight.touchedBlocks[block]).store(1, std::memory_order_relaxed);
    }

    // Keeps the bits that all cells of the block share: cells with 0b011 and 0b110 leave 0b010, so
    // only player 1 knows it whole. Blocks at the right and bottom edge stop at the plane's end.
    void summarise(std::int32_t block) {
        const std::int32_t left = block % wide << blockShift, top = block / wide << blockShift;
        std::uint16_t all = 0xFFFF;
        for (std::int32_t row = top; row < std::min(top + 8, plane.height); ++row)
            for (std::int32_t column = left; column < std::min(left + 8, plane.width); ++column)
                all &= world.sight.exploredPlane[static_cast<std::size_t>(row * plane.width + column)];
        world.sight.exploredBlocks[static_cast<std::size_t>(block)] = all;
    }

    World& world;
    const RetailSightTables& tables;
    SightPlane plane;
    std::int32_t wide, high;  // blocks
};

}  // namespace

void updateExplorationPlane(World& world) {
    if (world.terrain.sightHeights.empty()) return;
    Explorers explorers(world);
    world.sight.touchedBlocks.assign(world.sight.exploredBlocks.size(), 0);

    std::array<std::uint16_t, playerSlots> masks{};
    const bool specialExists = world.roster.playerLimit >= 0;
    // `viewShareMask` gives 0 for the special player, so he gets his own bit here.
    for (int p = 0; p < std::min<int>(static_cast<int>(world.roster.players.size()), playerSlots); ++p)
        masks[static_cast<std::size_t>(p)] = specialExists && p == specialPlayer
                                                 ? static_cast<std::uint16_t>(1U << specialPlayer)
                                                 : viewShareMask(world, p);

    auto& units = world.roster.units;
    constexpr std::uint64_t unitsForWorkers = 4096, chunkOfUnits = 256;
    const auto exploreAll = [&](std::uint64_t first, std::uint64_t end, std::uint32_t) {
        for (std::uint64_t i = first; i < end; ++i)
            if (units[i].alive() && units[i].type)
                explorers.explore(units[i], masks[static_cast<std::size_t>(units[i].owner)]);
    };
    if (units.size() >= unitsForWorkers && world.simPool().workers() > 0) {
        world.simPool().forChunks((units.size() + chunkOfUnits - 1) / chunkOfUnits, chunkOfUnits,
                                  units.size(), exploreAll);
    } else {
        exploreAll(0, units.size(), 0);
    }
    // Must wait until the last unit is done, for it rewrites the summaries that the workers read.
    explorers.finish();
}

void setMapExplored(World& world, int player, bool explored) {
    const auto bit = static_cast<std::uint16_t>(1U << player);
    const std::size_t cells = SightPlane(world.terrain).size();  // not there yet before the first tick
    if (world.sight.exploredPlane.size() != cells) world.sight.exploredPlane.assign(cells, 0);
    for (std::uint16_t& cell : world.sight.exploredPlane)
        cell = static_cast<std::uint16_t>(explored ? cell | bit : cell & ~bit);
    world.sight.exploredBlocks.clear();  // summed up anew by the next pass
    std::ranges::fill(world.sight.dirtyBlocks, std::uint8_t{1});
    if (explored) return;
    // These units feed the player's bit. Had they kept their old places, those standing still
    // would not explore their surroundings again.
    for (Unit& unit : world.roster.units)
        if (world.allied(player, unit.owner)) unit.sight.exploreFootprint = {};
}

}  // namespace vh::sim::sight
