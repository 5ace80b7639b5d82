#pragma once

#include "client/frame/unit_grid.h"
#include "client/frame/unit_record.h"
#include "sim/world/projectile.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace vh::client {

constexpr int seatCount = 10;
constexpr bool isSeat(int player) { return player >= 0 && player < seatCount; }

struct FramePlayer {
    std::string side;             // Of its first unit; empty until it has had one.
    std::uint8_t shareFlags = 0;  // Bit 0: shares metal. Bit 1: shares energy.
    float metal = 0, energy = 0, metalMax = 0, energyMax = 0;
    float metalIncome = 0, metalExpense = 0, energyIncome = 0, energyExpense = 0;  // At the last settlement.
    double energyProduced = 0, metalProduced = 0, energyOverflow = 0,
           metalOverflow = 0;  // In the whole match.
    std::int32_t score = 0, kills = 0, losses = 0;
    std::int32_t unitCount = 0, unitsSpawned = 0, combatHits = 0;
    std::int32_t team = 0;
    bool defeated = false;
    std::uint64_t danceWord = 0;  // Not 0 while some of its units dance.
    std::uint8_t danceKind = 0;   // 1 disco, 0 headbang.
};

// The score of a match without a stored one: so much for each 60 ticks, and so much for each kill.
std::int32_t scoreFor(std::uint32_t tick, std::int32_t kills, float timeMultiplier, float killMultiplier);

struct FrameWind {
    std::int32_t minSpeed = 100, maxSpeed = 2000;
    std::int32_t speed = 0;
    std::int32_t direction = 0;  // A 16-bit angle.
    std::int32_t serial = 0;     // One up at each change.
};

// What the viewer knows of a fog cell: 32 x 32 world units of the obliquely drawn picture of the map.
namespace fog_cell {
constexpr std::uint8_t unseen = 0, explored = 1, inSight = 2;
}

// One tick of the World as the client shows it. Frames lie in a ring and are written over, so that their
// vectors keep their capacity; they are never copied, since `liveUnits` points into `units`.
struct Frame {
    static constexpr std::uint32_t noSlot = 0xFFFFFFFF;

    Frame() = default;
    Frame(Frame&&) = default;
    Frame& operator=(Frame&&) = default;

    std::uint32_t tick = 0;
    std::uint32_t stamp = 0;       // One up with each capture; 0 in a frame that was never written.
    std::int32_t epoch = 0;        // Changes when the World jumps. Nothing is interpolated across that.
    std::uint64_t capturedNs = 0;  // On the client's WallClock.
    float tickMs = 1000.0f / ticksPerSecond;  // How long a tick lasted on the screen at that time.

    std::vector<UnitR> units;             // In the World's order, which is by id.
    std::vector<std::uint32_t> idToSlot;  // Never cleared: slot() tells a stale entry from a good one.
    std::vector<const UnitR*> liveUnits;  // Those of `units` that have a type, wrecks among them.
    render::UnitGrid grid;                // Entry k is liveUnits[k].
    std::vector<std::int32_t> buildEntries,
        airEntries;                    // Into liveUnits: with a build order; of flying types.
    std::int32_t maxCorpseExtent = 0;  // The longest side of any wreck, in cells.
    float maxMotionExtent = 0;         // How far from its point any body may be drawn between two ticks.

    std::array<FramePlayer, seatCount> players;
    std::int32_t playerCount = 0;
    std::int32_t winningTeam = -1;

    // A fog_cell for each cell, row by row; empty when the viewer sees everything. fogKey changes with it.
    std::vector<std::uint8_t> fog;
    std::int32_t fogWidth = 0, fogHeight = 0;
    std::uint32_t fogKey = 0;

    std::vector<sim::Projectile> projectiles;
    FrameWind wind;
    bool sequenceDone = false;  // The benchmark's last wave has come.
    bool showGameTime = false;  // A scenario asks for the clock.

    // Where the unit lies in `units`; noSlot when this frame has no unit of that id.
    std::uint32_t slot(std::int32_t id) const {
        if (static_cast<std::size_t>(id) >= idToSlot.size()) return noSlot;
        const std::uint32_t at = idToSlot[static_cast<std::size_t>(id)];
        if (at >= units.size()) return noSlot;
        return units[at].id == id && units[at].stamp == stamp && units[at].type ? at : noSlot;
    }
    const UnitR* unit(std::int32_t id) const {
        const std::uint32_t at = slot(id);
        return at == noSlot ? nullptr : &units[at];
    }

    // An empty record for a number that is no seat.
    const FramePlayer& player(int number) const;
    // Whether both are players of this match on one team.
    bool allied(int a, int b) const;
    // How many units of the type wait in this factory's queue, as far as the viewer may know.
    int queuedCount(std::int32_t id, const sim::UnitType* type) const;

    // The fog_cell at a point of the picture, which is the ground point less its lift. Outside the map
    // nothing is seen; without a fog plane everything is.
    std::uint8_t projectedFogCell(WorldPoint drawnAt) const;
};

}  // namespace vh::client
