/*
 * Decides what the viewer may know of each unit: seen, found by sonar or radar, or owned by
 * someone who shares the view. gather() has to run first in a tick, because it stores the viewer,
 * the mask of sharing players and the radar and jammer covers. detect() then only reads these,
 * together with the fog of the frame, and writes into the record it was given. Both work from the
 * same mask, which is rebuilt at each gathering.
 */
#include "client/driver/sensors.h"

#include "sim/sight/views.h"
#include "sim/sight/visibility.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::client {

namespace {

constexpr std::int64_t longestReach = 65535;  // A mod's radar reaches across any map with that.

// A seat outside 0 to 15 is in no set. The range is tested before the shift, which would be
// undefined for a negative count.
bool among(std::uint16_t players, int player) {
    return player >= 0 && player < 16 && (players >> player & 1);
}

// The fog lies row by row, so a column beyond the width would read a cell of the next row. Outside
// the map nothing is in sight.
bool inSight(const Frame& frame, std::int32_t column, std::int32_t row) {
    return column >= 0 && row >= 0 && column < frame.fogWidth && row < frame.fogHeight &&
           frame.fog[static_cast<std::size_t>(row * frame.fogWidth + column)] == fog_cell::inSight;
}

// The picture is oblique: the far edge of a unit shows its top, the near one its foot.
bool cornerInSight(const Frame& frame, const sim::Unit& unit, std::int32_t foot, std::int32_t top) {
    // Fog cells are 32 wide. A footprint of 2 at x = 100 has a half width of 16 and spans 84 to
    // 116, so columns 2 to 3. Height moves a point back by half of itself: a top at 40 tests 20
    // further back.
    const std::int32_t x = unit.x.floorInt(), z = unit.z.floorInt();
    const std::int32_t halfX = unit.type->footprintX * 8, halfZ = unit.type->footprintZ * 8;
    const std::int32_t left = (x - halfX) >> 5, right = (x + halfX) >> 5;
    const std::int32_t back = (z - halfZ - (top >> 1)) >> 5, front = (z + halfZ - (foot >> 1)) >> 5;
    return inSight(frame, left, back) || inSight(frame, right, back) || inSight(frame, right, front) ||
           inSight(frame, left, front);
}

}  // namespace

// Turns the masks around: each player's mask is asked for the viewer's bit. If that of player 3
// holds it, bit 3 is set in the result.
std::uint16_t playersSharingWith(const sim::World& world, int viewer) {
    std::uint16_t players = 0;
    for (int player = 0; player < 16; ++player)
        if (among(sim::viewShareMask(world, player), viewer))
            players |= static_cast<std::uint16_t>(1U << player);
    return players;
}

bool localSeesLive(const sim::World& world, const ViewerFacts& viewerFacts, std::uint16_t sharing,
                   const sim::Unit& unit) {
    if (viewerFacts.revealAll || among(sharing, unit.owner)) return true;
    for (int player = 0; player < world.playerCount(); ++player)
        if (among(sharing, player) && sim::playerSees(world, player, unit)) return true;
    return false;
}

void Sensors::gather(const sim::World& world, const ViewerFacts& viewerFacts) {
    viewer = viewerFacts.viewer();
    sharing = playersSharingWith(world, viewer);

    // Covers are made anew only for a map of another size; otherwise they are emptied and used
    // again.
    if (const sim::Cell size{world.terrain.mapWidth, world.terrain.mapHeight}; size != coveredSize) {
        coveredSize = size;
        radars = jammers = sim::CircleCover(size.x, size.z);
    }
    // This must come before the return below, or circles of an earlier tick would stay when
    // everything is revealed.
    radars.clear();
    jammers.clear();
    if (viewerFacts.revealAll) return;

    const std::int64_t scale = world.rules.doubleSight ? 2 : 1;
    for (const sim::Unit& unit : world.roster.units) {
        if (!unit.type || (unit.type->radarDistance <= 0 && unit.type->radarDistanceJam <= 0)) continue;
        if (!unit.alive() || unit.carrierId != 0 || !sim::isOn(world, unit)) continue;
        if (unit.type->radarDistance > 0 && among(sharing, unit.owner)) {
            // Height above zero counts twice: a radar of 1000 at height 50 reaches 1100, or 2100
            // with double sight. A jammer gets neither bonus.
            const std::int64_t fromHeight = 2 * std::max(0, sim::heightOf(unit).floorInt());
            radars.add(unit.x, unit.z, std::min(scale * unit.type->radarDistance + fromHeight, longestReach));
        }
        if (unit.type->radarDistanceJam > 0 && unit.owner != viewer)
            jammers.add(unit.x, unit.z, unit.type->radarDistanceJam);
    }
}

void Sensors::detect(const sim::World& world, const Frame& frame, const sim::Unit& unit,
                     UnitR& record) const {
    record.sharedView = among(sharing, unit.owner);
    record.inSight = record.onRadar = record.sonar = false;
    if (record.sharedView || frame.fog.empty() || unit.cloaked || unit.carrierId != 0) return;

    // The height comes from the record, so the unit's motion must have been written before. The
    // sum for the top is made in 64 bits, as it could overflow 32.
    const std::int32_t foot = record.fixY >> 16;
    const auto top = static_cast<std::int32_t>((std::int64_t{record.fixY} + unit.type->modelTop) >> 16);
    const bool underwater = top < world.terrain.seaLevel;
    record.sonar = sim::sonarContact(world, viewer, unit);
    record.inSight = (!underwater || record.sonar) && cornerInSight(frame, unit, foot, top);
    // The radar cover counts only for a unit that is not wholly under water, has no stealth and
    // stands under no jammer. Sonar or a visible middle cell is enough without it.
    record.onRadar = record.sonar ||
                     inSight(frame, unit.x.floorInt() >> 5, (unit.z.floorInt() - (foot >> 1)) >> 5) ||
                     (!underwater && !unit.type->stealth && radars.covers(unit.x, unit.z) &&
                      !jammers.covers(unit.x, unit.z));
}

}  // namespace vh::client
