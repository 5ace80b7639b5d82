/*
 * Counts, for each player and sight cell, how many visits by footprints see that cell now. The
 * counts lie plane after plane by player, and a unit adds to its owner's plane and those of his
 * allies. Every placed footprint keeps the shape, place, owner and mask it was added with, so that
 * it can be subtracted exactly, even after the unit changed hands or an alliance broke. A pass
 * first settles fallen units, then moves the living, perhaps on several threads, and last removes
 * lingering sight whose time is up.
 */
#include "sim/sight/views.h"

#include "sim/sight/sight_footprint.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstdlib>

namespace vh::sim {

// Gives the planes that this player's units write to. Player 2 allied with player 0 gets 1 << 2 |
// 1 << 0 = 5. The special player and numbers out of range get 0, which callers take as seeing
// nothing.
std::uint16_t viewShareMask(const World& world, int player) {
    const auto& players = world.roster.players;
    const bool specialExists = world.roster.playerLimit >= 0;
    if (player < 0 || player > 15 || static_cast<std::size_t>(player) >= players.size() ||
        (specialExists && player == specialPlayer))
        return 0;
    auto mask = static_cast<std::uint16_t>(1U << player);
    for (int other = 0; other < std::min(world.playerCount(), 16); ++other)
        if (other != player && world.allied(player, other))
            mask = static_cast<std::uint16_t>(mask | 1U << other);
    return mask;
}

namespace sight {
namespace {

constexpr std::uint64_t unitsForWorkers = 4096;
constexpr std::uint64_t chunkOfUnits = 256;

// `by` can be more than one either way, since `collectStep` adds up the visits of several rays to
// one cell.
struct CellChange {
    std::uint32_t cell;
    std::int32_t by;
};

// What one moving footprint adds to and takes from the cells. One list for each thread, kept from unit to
// unit.
class CellChanges {
  public:
    void collect(const RetailSightTables& tables, const RetailSightFootprint& footprint,
                 const SightPlane& plane, std::int32_t by) {
        visitSight(tables, footprint, plane, [&](std::int32_t column, std::int32_t row) {
            list.push_back({static_cast<std::uint32_t>(row * plane.width + column), by});
        });
    }

    // A step to a neighbouring cell changes only the rim of a view. The two views are laid over each other on
    // a small grid first, so that every player's plane is written only where something changes.
    void collectStep(const RetailSightTables& tables, const RetailSightFootprint& from,
                     const RetailSightFootprint& to, const SightPlane& plane, std::int32_t reach) {
        // The box holds both views: a step from column 10 to 11 with reach 5 starts at 5 and is 1
        // + 10 + 1 = 12 wide, up to column 16. One reach serves for both because their shapes are
        // equal.
        const std::int32_t left = std::min(from.cellX, to.cellX) - reach,
                           top = std::min(from.cellY, to.cellY) - reach;
        const std::int32_t wide = std::abs(from.cellX - to.cellX) + 2 * reach + 1;
        const std::int32_t high = std::abs(from.cellY - to.cellY) + 2 * reach + 1;
        // The grid still holds the last unit's sums; only the part in use is wiped.
        std::fill_n(grid.begin(), wide * high, std::int16_t{0});
        const auto lay = [&](const RetailSightFootprint& footprint, int by) {
            visitSight(tables, footprint, plane, [&](std::int32_t column, std::int32_t row) {
                std::int16_t& cell = grid[static_cast<std::size_t>((row - top) * wide + column - left)];
                cell = static_cast<std::int16_t>(cell + by);
            });
        };
        // A cell on two rays before and three after ends at -2 + 3 = 1. Cells with equal visits in
        // both views end at 0 and are left out of the list.
        lay(from, -1);
        lay(to, +1);
        for (std::int32_t row = 0; row < high; ++row)
            for (std::int32_t column = 0; column < wide; ++column)
                if (const std::int32_t by = grid[static_cast<std::size_t>(row * wide + column)])
                    list.push_back(
                        {static_cast<std::uint32_t>((row + top) * plane.width + column + left), by});
    }

    // These bound the grid to 2 + 64 + 1 = 67 cells a side. `collectStep` does not check them
    // itself; `move` must do so before calling it.
    static constexpr std::int32_t longestStep = 2, widestView = 32;

    // Several threads may write the same cell; sums do not care in which order.
    void apply(World& world, std::size_t planeSize, std::uint16_t players, bool shared) {
        // Takes the lowest bit off in each round: mask 0b101 writes to plane 0 and then to plane
        // 2.
        for (std::uint32_t left = players; left != 0; left &= left - 1) {
            std::int32_t* const counts =
                world.sight.viewCounts.data() + static_cast<std::size_t>(std::countr_zero(left)) * planeSize;
            if (shared) {
                for (const CellChange& change : list)
                    std::atomic_ref(counts[change.cell]).fetch_add(change.by, std::memory_order_relaxed);
            } else {
                for (const CellChange& change : list) counts[change.cell] += change.by;
            }
        }
        // Emptied after the last player's plane, so that the next unit on this thread starts with
        // no changes but with the memory kept.
        list.clear();
    }

  private:
    std::vector<CellChange> list;
    std::array<std::int16_t, (longestStep + 2 * widestView + 1) * (longestStep + 2 * widestView + 1)> grid;
};

// Holds what stays the same during one pass, above all the masks, which are worked out once so
// that all units see the same alliances. `threads` is true only while workers run and makes
// `apply` use atomic sums.
struct ViewPass {
    World& world;
    const RetailSightTables& tables;
    SightPlane plane;
    std::array<std::uint16_t, 16> shared{};  // masks by player
    int players;
    bool threads = false;

    explicit ViewPass(World& w)
        : world(w),
          tables(*w.sight.sightTables),
          plane(w.terrain),
          players(static_cast<int>(w.roster.players.size())) {
        for (int p = 0; p < std::min(players, 16); ++p)
            shared[static_cast<std::size_t>(p)] = viewShareMask(w, p);
    }

    // Between collecting and applying, a thread handles one footprint, so one list for each thread
    // is enough.
    static CellChanges& changes() {
        thread_local CellChanges list;
        return list;
    }

    void take(const RetailSightFootprint& footprint, std::uint16_t from) {
        changes().collect(tables, footprint, plane, -1);
        changes().apply(world, plane.size(), from, threads);
    }

    // Takes the view from the planes in the recorded mask, not from those of today's allies.
    // Column -1 lies outside the plane, so `staysAt` fails for a unit on the map and the next look
    // places it anew.
    void withdraw(UnitSight& sight) {
        if (sight.viewFootprint.applied && sight.viewOwner >= 0 && sight.viewOwner < players) {
            markViewDirty(world, sight.viewFootprint);
            take(sight.viewFootprint, sight.viewMask);
        }
        sight.viewFootprint.applied = false;
        sight.viewFootprint.cellX = -1;
        sight.viewOwner = -1;
        sight.viewMask = 0;
    }

    void move(RetailSightFootprint& footprint, const SightPlace& place, std::uint16_t mask) {
        // The old place and eye height are needed to repeat the old visits, and `moveTo`
        // overwrites them.
        const RetailSightFootprint before = footprint;
        moveTo(footprint, place, plane);
        const std::int32_t reach = retailSightRadius(tables, footprint);
        // A step from column 10 to 12 can go through the grid; one to 13, or a view that enters or
        // leaves the plane, is collected in full. Both ways yield the same sums.
        const bool isStep = before.applied && footprint.applied && reach <= CellChanges::widestView &&
                            std::abs(before.cellX - footprint.cellX) <= CellChanges::longestStep &&
                            std::abs(before.cellY - footprint.cellY) <= CellChanges::longestStep;
        if (isStep) {
            changes().collectStep(tables, before, footprint, plane, reach);
        } else {
            if (before.applied) changes().collect(tables, before, plane, -1);
            if (footprint.applied) changes().collect(tables, footprint, plane, +1);
        }
        changes().apply(world, plane.size(), mask, threads);
    }

    void look(Unit& unit) {
        UnitSight& sight = unit.sight;
        const bool sees = unit.owner >= 0 && unit.owner < players && unit.owner <= 15;
        const std::uint16_t mask = sees ? shared[static_cast<std::size_t>(unit.owner)] : std::uint16_t{0};
        // A new owner or a changed alliance means other planes, so the old view must leave before
        // the new one is added.
        if (sight.viewFootprint.applied && (sight.viewOwner != unit.owner || sight.viewMask != mask))
            withdraw(sight);

        const RetailSightFootprint fresh =
            freshFootprint(unit, world.rules.trueLineOfSight, world.rules.doubleSight);
        // Must withdraw before the new shape is stored: subtracting with another range or scale
        // would visit other cells than were added.
        if (!sameShape(fresh, sight.viewFootprint)) {
            withdraw(sight);
            sight.viewFootprint = fresh;
        }
        // Tested only now, so that a unit whose owner sees nothing has already given up its
        // earlier view.
        if (mask == 0) return;

        const SightPlace place = sightPlace(fresh, unit, static_cast<std::uint8_t>(world.terrain.seaLevel));
        if (staysAt(sight.viewFootprint, place)) return;
        // Old and new place may lie in different blocks, and the counts change in both.
        if (sight.viewFootprint.applied) markViewDirty(world, sight.viewFootprint);
        move(sight.viewFootprint, place, mask);
        if (sight.viewFootprint.applied) markViewDirty(world, sight.viewFootprint);
        // Kept for the later removal. Outside the plane nothing was added, so there is nothing to
        // record.
        sight.viewOwner =
            sight.viewFootprint.applied ? static_cast<std::int8_t>(unit.owner) : std::int8_t{-1};
        sight.viewMask = sight.viewFootprint.applied ? mask : std::uint16_t{0};
    }

    // People keep the sight of a fallen unit for two seconds; computer players only where it feeds an ally.
    void leaveSight(Unit& unit) {
        // Counted by owner: when 20 of his records exist, the next fallen unit's sight goes at
        // once.
        constexpr std::ptrdiff_t mostLingering = 20;
        constexpr std::uint32_t lingerTicks = 60;
        UnitSight& sight = unit.sight;
        const int owner = sight.viewOwner;
        if (owner >= 0 && owner < players) {
            const Player& player = world.roster.players[static_cast<std::size_t>(owner)];
            // Owner 0 with mask 0b0101 leaves 0b0100, so player 2 still gains from this sight.
            const auto others = static_cast<std::uint16_t>(sight.viewMask & ~(1U << owner));
            const bool ofSeat = world.roster.playerLimit < 0 || owner != specialPlayer;
            auto& lingering = world.sight.lingeringSight;
            if (ofSeat && (!player.computer || others != 0) &&
                std::ranges::count(lingering, owner, &LingeringSight::ownerSlot) < mostLingering) {
                // No counts change here; the cells stay counted under the mask of this moment
                // until `expire` subtracts them.
                lingering.push_back(
                    {sight.viewFootprint, sight.viewOwner, world.clock.tick + lingerTicks, sight.viewMask});
                sight.viewFootprint.applied = false;  // its cells are the record's now
            }
        }
        // After a hand-over this just resets the fields, for `applied` is false; otherwise it also
        // takes the cells away.
        withdraw(sight);
    }

    void expire() {
        std::erase_if(world.sight.lingeringSight, [&](const LingeringSight& record) {
            // A unit settled at tick 100 has expiry tick 160 and is still seen then; its cells go
            // in the pass of tick 161.
            if (record.expiryTick >= world.clock.tick) return false;
            if (record.ownerSlot < players) {
                markViewDirty(world, record.footprint);
                take(record.footprint, record.viewers);
            }
            return true;
        });
    }
};

// With the counts at zero, all footprints and lingering records must be forgotten too. One that
// was kept would later be subtracted from cells it no longer counts in and push them below zero.
void beginCountsAnew(World& world, std::size_t size) {
    world.sight.viewCounts.assign(size, 0);
    std::ranges::fill(world.sight.dirtyBlocks, std::uint8_t{1});
    world.sight.lingeringSight.clear();
    for (Unit& unit : world.roster.units) {
        unit.sight.viewFootprint = {};
        unit.sight.viewOwner = -1;
        unit.sight.viewMask = 0;
    }
}

}  // namespace

// Marks the blocks of 16 x 16 cells under the footprint's square: column 20 with reach 6 touches
// blocks 0 and 1. The test for an empty list comes before the division by the width. The stores
// are atomic because several workers may mark one block.
void markViewDirty(World& world, const RetailSightFootprint& footprint) {
    Sight& sight = world.sight;
    if (sight.dirtyBlocks.empty()) return;
    const std::int32_t reach = retailSightRadius(*sight.sightTables, footprint);
    const std::int32_t wide = sight.dirtyBlocksWide;
    const std::int32_t high = static_cast<std::int32_t>(sight.dirtyBlocks.size()) / wide;
    for (std::int32_t row = std::max(0, footprint.cellY - reach) >> 4;
         row <= std::min((footprint.cellY + reach) >> 4, high - 1); ++row)
        for (std::int32_t column = std::max(0, footprint.cellX - reach) >> 4;
             column <= std::min((footprint.cellX + reach) >> 4, wide - 1); ++column)
            std::atomic_ref(sight.dirtyBlocks[static_cast<std::size_t>(row * wide + column)])
                .store(1, std::memory_order_relaxed);
}

void updateViewCounts(World& world) {
    if (world.terrain.sightHeights.empty()) return;
    ViewPass pass(world);
    const std::size_t size = static_cast<std::size_t>(pass.players) * pass.plane.size();
    // A change in the number of players or the size of the map moves the start of the planes, so
    // old counts cannot be carried over.
    if (world.sight.viewCounts.size() != size) beginCountsAnew(world, size);
    if (pass.players == 0) return;

    auto& units = world.roster.units;
    // Runs on one thread, since `leaveSight` appends to a list that all units share.
    for (Unit& unit : units)
        if (!unit.alive() && unit.sight.viewFootprint.applied) pass.leaveSight(unit);

    const auto lookAll = [&](std::uint64_t first, std::uint64_t end, std::uint32_t) {
        for (std::uint64_t i = first; i < end; ++i)
            if (units[i].alive() && units[i].type) pass.look(units[i]);
    };
    if (units.size() >= unitsForWorkers && world.simPool().workers() > 0) {
        pass.threads = true;
        const std::uint64_t chunks = (units.size() + chunkOfUnits - 1) / chunkOfUnits;
        world.simPool().forChunks(chunks, chunkOfUnits, units.size(), lookAll);
        // Reset before `expire`, which runs alone and can use plain sums.
        pass.threads = false;
    } else {
        lookAll(0, units.size(), 0);
    }
    pass.expire();
}

void updateNavigationExploration(World& world) {
    Sight& sight = world.sight;
    const std::int32_t wide = (world.terrain.mapWidth / 2 + 15) >> 4,
                       high = (world.terrain.mapHeight / 2 + 15) >> 4;
    const auto blocks = static_cast<std::size_t>(wide * high);
    // Must come before both updates, for they mark blocks in this list. Widths round up: 100 map
    // cells are 50 sight cells and (50 + 15) >> 4 = 4 blocks. A new list starts out all dirty.
    if (sight.dirtyBlocksWide != wide || sight.dirtyBlocks.size() != blocks) {
        sight.dirtyBlocksWide = wide;
        sight.dirtyBlocks.assign(blocks, 1);
    }
    updateExplorationPlane(world);
    updateViewCounts(world);
}

}  // namespace sight
}  // namespace vh::sim
