#include "sim/missions/parking.h"

#include "sim/orders/park_lane.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/reachable.h"
#include "sim/world/each_order.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vh::sim::missions {
namespace {

constexpr std::int32_t ringsTried = 16;

class SpotSearch {
  public:
    SpotSearch(const World& w, const Unit& u, const RetailParkState& p, const Unit& f)
        : world(w), unit(u), park(p), factory(f) {}

    // Rings lie two bodies apart, and so do the places on each.
    std::optional<Cell> find() const {
        for (std::int32_t ring = 0; ring < ringsTried; ++ring)
            if (const auto spot = onRing(park.innerRadius + margin + ring * 32 * size)) return spot;
        return std::nullopt;
    }

  private:
    // Swings to both sides of the lane in turn, first to that on which the unit is.
    std::optional<Cell> onRing(std::int32_t radius) const {
        constexpr std::int64_t twoPiThousandths = 6283;
        const auto places = static_cast<std::int32_t>(
            std::clamp<std::int64_t>(radius * twoPiThousandths / (32'000 * size), 6, 64));
        const bool isLeft = std::int64_t{(unit.x - centreX).raw()} * cosTable(park.laneHeading) >=
                            std::int64_t{(unit.z - centreZ).raw()} * sinTable(park.laneHeading);
        for (std::int32_t place = 0; place < places; ++place) {
            const std::int32_t swing = (place + 1) / 2 * ((place % 2 == 1) == isLeft ? 1 : -1);
            const auto angle = static_cast<Bam>(park.laneHeading + swing * (65536 / places));
            const auto out = [&](std::int64_t share) {
                return Fixed::fromRaw(saturate32(share * radius * 8));
            };
            const Fixed x = centreX + out(sinTable(angle)), z = centreZ + out(cosTable(angle));
            if (rirozoParkInLane(park, *factory.type, x, z, type, margin)) continue;
            const CellRect body = footprintOf(type, x, z);
            if (keepsToRing(body, radius) && isFree(body)) return Cell{body.x, body.z};
        }
        return std::nullopt;
    }

    // Once the park ring is full, any distance will do.
    bool keepsToRing(const CellRect& body, std::int32_t radius) const {
        if (radius > park.outerRadius - margin) return true;
        const std::int64_t dx = body.x - park.cellX, dz = body.z - park.cellZ,
                           inner = park.innerRadius / cellSize;
        return dx * dx + dz * dz <= park.outerCellsSq && dx * dx + dz * dz >= inner * inner;
    }

    bool isFree(const CellRect& body) const {
        if (body.x < 0 || body.z < 0 || body.x + body.width > world.terrain.mapWidth ||
            body.z + body.height > world.terrain.mapHeight ||
            (reachable.isKnown() && !reachable.has({body.x, body.z})))
            return false;
        const CellRect room{body.x - size, body.z - size, body.width + 2 * size, body.height + 2 * size};
        return std::ranges::none_of(claimed, [&](const CellRect& other) { return overlap(room, other); }) &&
               nobodyOn(world, room, unit.id) &&
               mobilePlacement(world, type, unit.id, {body.x, body.z}, true);
    }

    std::vector<CellRect> claimedSpots() const {
        const std::int32_t reach =
            park.outerRadius / cellSize + 36 * size + 16;  // cells, beyond the last ring
        std::vector<CellRect> spots;
        eachCurrentOrder(world.roster.units, [&](const Unit& other, const Order& order) {
            if (!other.alive() || !other.type || other.id == unit.id || !order.goalArea ||
                !order.goalArea->parkSet)
                return;
            const RetailParkState& theirs = *order.goalArea;
            if (std::abs(theirs.parkCellX - park.cellX) <= reach &&
                std::abs(theirs.parkCellZ - park.cellZ) <= reach)
                spots.push_back(
                    {theirs.parkCellX, theirs.parkCellZ, other.type->footprintX, other.type->footprintZ});
        });
        return spots;
    }

    const World& world;
    const Unit& unit;
    const RetailParkState& park;
    const Unit& factory;
    const UnitType& type = *unit.type;
    const std::int32_t size = std::max({1, type.footprintX, type.footprintZ});
    const std::int32_t margin = 8 * size + 16;  // Half the body and a cell, in map units.
    const Fixed centreX = centreOf(park.cellX, type.footprintX),
                centreZ = centreOf(park.cellZ, type.footprintZ);
    const Reachable reachable{world, unit};
    const std::vector<CellRect> claimed = claimedSpots();
};

}  // namespace

std::optional<Cell> rirozoParkSpot(const World& world, const Unit& unit, const RetailParkState& park,
                                   const Unit& factory) {
    return SpotSearch(world, unit, park, factory).find();
}

}  // namespace vh::sim::missions
