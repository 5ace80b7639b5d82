/*
 * Lets a builder clear a rectangle of the map, one target after another. tickReclaimArea sends the
 * unit into the area, searches from where it then stands, and puts the job found in front of the
 * area's order, which resumes when it is first again. Search reads a list of remains kept per
 * player and sorted into blocks of cells, so that builders of one player can share it within a
 * tick. The area's order ends when nothing is found, when the last cell picked comes up again, or
 * when a job is not accepted.
 */
#include "sim/build/reclaim.h"
#include "sim/build/reclaim_targets.h"
#include "sim/build/workers.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/features.h"
#include "sim/sight/visibility.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <tuple>
#include <utility>

namespace vh::sim::build {
namespace {

bool seesAnyOf(const World& world, int player, const CellRect& cells) {
    // A sight cell is two map cells wide. Cells 5 to 7 touch sight cells 2 and 3, so both ends are
    // halved rather than the width.
    for (std::int32_t z = cells.z >> 1; z <= (cells.z + cells.height - 1) >> 1; ++z)
        for (std::int32_t x = cells.x >> 1; x <= (cells.x + cells.width - 1) >> 1; ++x)
            if (playerSeesGround(world, player, {x, z})) return true;
    return false;
}

std::vector<Reclaimables::One> seenBy(const World& world, int player) {
    std::vector<Reclaimables::One> seen;
    for (const Feature& feature : world.terrain.features) {
        const CellRect cells = footprintAt(feature.x, feature.z, feature.footprintX, feature.footprintZ);
        if (feature.id != 0 && seesAnyOf(world, player, cells) && reclaimableFeature(world, feature.id))
            seen.push_back({cells, feature.id});
    }
    // Wrecks are listed whether the player sees them or not; consider asks for sight at the very
    // point. Validity is tested first because the result of remainsOf is used unchecked.
    for (const auto& [unit, wreck] : world.combat.corpses)
        if (reclaimTargetValid(world, -unit, false)) seen.push_back({remainsOf(world, -unit)->cells, -unit});
    return seen;
}

std::int32_t blockOf(std::int32_t cell, std::int32_t cellsOfMap) {
    // Cells beyond the map fall into its border blocks, which keeps block numbers inside the
    // table.
    return std::clamp(cell, 0, cellsOfMap - 1) / Reclaimables::blockCells;
}

// Hundreds of builders may look for work on the whole map in one tick, and most of a map is bare.
const Reclaimables& reclaimablesOf(World& world, int player) {
    Reclaimables& all = world.runtime.reclaimables[static_cast<std::size_t>(player)];
    const std::uint32_t now = world.clock.tick, changes = world.terrain.featureChanges;
    // A change to the features within the tick also makes the list stale. At tick 0 it is built
    // anew on every call.
    if (all.tick == now && all.featureChanges == changes && now != 0) return all;
    const std::int32_t width = world.terrain.mapWidth, height = world.terrain.mapHeight;
    all.tick = now;
    all.featureChanges = changes;
    all.columns = blockOf(width, width) + 1;
    all.longestSide = 0;
    const auto block = [&](const Reclaimables::One& one) {
        return static_cast<std::size_t>(blockOf(one.cells.z, height) * all.columns +
                                        blockOf(one.cells.x, width));
    };
    const std::vector<Reclaimables::One> seen = seenBy(world, player);
    // A counting sort, with one entry more than there are blocks. Counts of 2, 0, 1 add up to the
    // ends 2, 2, 3, 3. Filling from the back lowers each to its block's start, 0, 2, 2, 3, so that
    // block b runs from first[b] to first[b + 1].
    all.first.assign(static_cast<std::size_t>(all.columns * (blockOf(height, height) + 1)) + 1, 0);
    for (const Reclaimables::One& one : seen) {
        ++all.first[block(one)];
        all.longestSide = std::max({all.longestSide, one.cells.width, one.cells.height});
    }
    std::partial_sum(all.first.begin(), all.first.end(), all.first.begin());
    all.list.resize(seen.size());
    for (auto one = seen.rbegin(); one != seen.rend(); ++one) all.list[--all.first[block(*one)]] = *one;
    return all;
}

struct Pick {
    std::int64_t awaySq = std::numeric_limits<std::int64_t>::max();
    Cell cell;
    std::int32_t target = 0;

    bool operator<(const Pick& other) const {
        // Equal distances go to the lower z and then the lower x, so the order in which blocks are
        // visited does not choose between cells.
        return std::tie(awaySq, cell.z, cell.x) < std::tie(other.awaySq, other.cell.z, other.cell.x);
    }
};

// Looks at one point in each cell of the area, as far from the cell's corner as the area's own corner is.
class Search {
  public:
    Search(const World& w, const Unit& u, const ReclaimArea& a) : world(w), unit(u), area(a) {}

    // Goes through the area's blocks in rings about the unit, until the next ring cannot hold anything
    // nearer.
    std::optional<Pick> nearest(const Reclaimables& all) {
        const std::int32_t width = world.terrain.mapWidth, height = world.terrain.mapHeight;
        const Cell low = cellAt(area.x0, area.z0), high = cellAt(area.x1, area.z1),
                   at = cellAt(unit.x, unit.z);
        // Remains are filed under their first cell alone. Those that begin up to longestSide cells
        // to the left of the area or above it may still reach in; on the other two sides no margin
        // is needed.
        const std::int32_t left = blockOf(low.x - all.longestSide, width), right = blockOf(high.x, width),
                           top = blockOf(low.z - all.longestSide, height), bottom = blockOf(high.z, height);
        const std::int32_t x = std::clamp(blockOf(at.x, width), left, right),
                           z = std::clamp(blockOf(at.z, height), top, bottom);
        for (std::int32_t ring = 0; ring <= std::max({x - left, right - x, z - top, bottom - z}); ++ring) {
            // The unit may stand at the edge of its block, so a ring counts as one block less, and
            // remains may stretch back towards it by longestSide. If blocks had 8 cells and the
            // longest side were 4, ring 2 would be at least 16 * (8 - 4) = 64 units away. The
            // first rings give a negative bound, which must not be squared. An equal distance does
            // not stop the search, as it may still win the tie.
            const std::int64_t atLeast = 16 * ((ring - 1) * Reclaimables::blockCells - all.longestSide);
            if (atLeast > 0 && atLeast * atLeast > best.awaySq) break;
            for (std::int32_t row = std::max(z - ring, top); row <= std::min(z + ring, bottom); ++row) {
                // The top and bottom rows of a ring are walked in full, the rows between only at
                // their two ends. Ring 0 takes the first case; a step of 2 * 0 would never finish.
                const std::int32_t step = std::abs(row - z) == ring ? 1 : 2 * ring;
                for (std::int32_t column = x - ring; column <= x + ring; column += step)
                    if (column >= left && column <= right) considerBlock(all, row * all.columns + column);
            }
        }
        return best.target == 0 ? std::nullopt : std::optional(best);
    }

  private:
    void considerBlock(const Reclaimables& all, std::int32_t block) {
        const auto index = static_cast<std::size_t>(block);
        for (std::uint32_t i = all.first[index]; i < all.first[index + 1]; ++i) consider(all.list[i]);
    }

    void consider(const Reclaimables::One& one) {
        // Remains that cannot beat the best are passed over before their cells are looked at.
        // Equal ones go on to the comparison by cell.
        if (awayFrom(one.cells) > best.awaySq) return;
        eachCell(one.cells, world.terrain.mapWidth, world.terrain.mapHeight, [&](std::size_t index) {
            const auto at = static_cast<std::int32_t>(index);
            const Cell cell{at % world.terrain.mapWidth, at / world.terrain.mapWidth};
            const Fixed x = pointIn(cell.x, area.x0), z = pointIn(cell.z, area.z0);
            // The point decides, not the cell. In an area from x 37.5 to 66, cell 4 is tried at
            // 69.5 and left out, although the area touches it.
            if (x < area.x0 || x > area.x1 || z < area.z0 || z > area.z1) return;
            const Pick pick{distanceSq(unit.x, unit.z, x, z), cell, one.target};
            if (pick < best && playerSeesGround(world, unit.owner, sightCellAt(x, z))) best = pick;
        });
    }

    static Fixed pointIn(std::int32_t cell, Fixed corner) {
        constexpr std::int32_t withinCell = 0xFFFFF;
        // A cell is 16 units, which is 1 << 20 in raw form, so the mask keeps the corner's place
        // within its cell. A corner at 37.5 lies 5.5 into its cell, and cell 4 gives 64 + 5.5 =
        // 69.5.
        return Fixed::fromRaw(saturate32((std::int64_t{cell} << 20) + (corner.raw() & withinCell)));
    }
    // Not farther than any point in the cells.
    std::int64_t awayFrom(const CellRect& cells) const {
        const auto nearest = [](Fixed at, std::int32_t first, std::int32_t count) {
            return std::clamp(at, Fixed::fromInt(first * 16), Fixed::fromInt((first + count) * 16));
        };
        return distanceSq(unit.x, unit.z, nearest(unit.x, cells.x, cells.width),
                          nearest(unit.z, cells.z, cells.height));
    }

    const World& world;
    const Unit& unit;
    const ReclaimArea& area;
    Pick best;
};

void goThere(World& world, Unit& unit, const ReclaimArea& area) {
    // The nearest point of the area, which is the unit's own place if it is already inside.
    const Fixed x = std::clamp(unit.x, area.x0, area.x1), z = std::clamp(unit.z, area.z0, area.z1);
    if (unit.type->canFly) {
        if (x == unit.x && z == unit.z) return;
        // The queue is emptied first so that the move becomes the first order; the old ones then
        // go back in behind it.
        std::vector<Order> later = std::exchange(unit.orders, {});
        orders::order(world, unit.id, x.toFloat(), z.toFloat(), true);
        std::ranges::move(later, std::back_inserter(unit.orders));
        return;
    }
    Order leg = orderAt(world, x, z);
    leg.groundMission = leg.areaLeg = true;
    leg.pathSerial = ++world.clock.orderSerial;
    cancelPath(world, unit);
    resetGroundSegment(unit, leg);
    unit.orders.insert(unit.orders.begin(), std::move(leg));
}

// The job comes before the order for the area, which goes on behind it.
void workOn(World& world, Unit& unit, const Pick& pick) {
    const std::size_t before = unit.orders.size();
    // A wreck's target is minus its unit's id. resurrect and reviveKind take the id itself,
    // reclaim the signed target.
    if (pick.target < 0 && reviveKind(world, unit.id, -pick.target)) {
        resurrect(world, unit.id, -pick.target, true);
    } else {
        reclaim(world, unit.id, pick.target, true);
    }
    // Both calls may turn the job down without a word, so the length of the queue tells. An
    // accepted job stands last and is brought to the front: area, move, job becomes job, area,
    // move. Otherwise the area's order is dropped, as the next search could find the same target
    // again.
    if (unit.orders.size() > before) {
        std::ranges::rotate(unit.orders, unit.orders.end() - 1);
    } else {
        unit.orders.erase(unit.orders.begin());
    }
}

}  // namespace

void reclaimArea(World& world, std::int32_t builderId, float x0, float z0, float x1, float z1, bool append) {
    Unit* const builder = world.unit(builderId);
    if (!builder || !isReclaimer(*builder)) return;
    // A NaN would pass through the clamp unchanged. The corners may come in any order and lie off
    // the map: with 128 cells the highest value kept is 127 * 16 = 2032.
    for (const float value : {x0, z0, x1, z1})
        if (!std::isfinite(value)) return;
    const auto onMap = [](float value, std::int32_t cells) {
        return Fixed::fromFloat(std::clamp(value, 0.0f, static_cast<float>(std::max(cells - 1, 0) * 16)));
    };
    const std::int32_t width = world.terrain.mapWidth, height = world.terrain.mapHeight;
    ReclaimArea area;
    std::tie(area.x0, area.x1) = std::pair(onMap(std::min(x0, x1), width), onMap(std::max(x0, x1), width));
    std::tie(area.z0, area.z1) = std::pair(onMap(std::min(z0, z1), height), onMap(std::max(z0, z1), height));
    Order order = orderAt(world, area.x0, area.z0);
    order.reclaimArea.emplace(area);
    orders::addOrder(world, *builder, std::move(order), append);
}

void tickReclaimArea(World& world, Unit& unit) {
    // While a leg or a job stands in front, it has no reclaimArea, and the search rests until that
    // order is gone.
    if (unit.orders.empty() || !unit.orders.front().reclaimArea) return;
    ReclaimArea& area = *unit.orders.front().reclaimArea;
    if (area.areaState == ReclaimArea::New) {
        area.lastX = unit.x;
        area.lastZ = unit.z;
        area.areaState = ReclaimArea::Approaching;
        return;
    }
    if (area.areaState == ReclaimArea::Approaching) {
        area.areaState = ReclaimArea::Searching;
        // The state is set first and a copy handed over because area lives in the front order, and
        // goThere moves or shifts the orders.
        return goThere(world, unit, ReclaimArea(area));
    }

    const std::optional<Pick> pick = Search(world, unit, area).nearest(reclaimablesOf(world, unit.owner));
    // The same again means that the last job there came to nothing.
    if (!pick || pick->cell == cellAt(area.lastX, area.lastZ)) {
        unit.orders.erase(unit.orders.begin());
        return;
    }
    // The corner of the cell is enough, since only its cell is compared next time. All of this is
    // written before workOn, which changes the queue that holds area.
    area.lastX = Fixed::fromInt(pick->cell.x * 16);
    area.lastZ = Fixed::fromInt(pick->cell.z * 16);
    area.areaState = ReclaimArea::Approaching;
    workOn(world, unit, *pick);
}

}  // namespace vh::sim::build
