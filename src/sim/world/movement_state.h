#pragma once

#include "sim/core/cells.h"
#include "sim/core/shared_array.h"
#include "sim/search/path_service.h"
#include "sim/world/convoys.h"
#include "sim/world/loose_bodies.h"
#include "sim/world/unit.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <tuple>
#include <vector>

namespace vh::sim {

// Flyers in the air, by the cells that they hold. Two may pass over the same place; the first one there has
// it.
struct RetailAirOccupancy {
    PackedWhenKept<std::int32_t> cells;  // unit ids, 0 = free
    std::int32_t width = 0, height = 0;
    std::vector<LooseBody> waiting;  // for a cell of somebody else, in order of their ids
};

// The place of a unit in its formation.
struct RirozoFormationSlot {
    enum StandbyState : std::uint8_t { InPlace, SentBack, GaveUp };

    std::int8_t group = 0;
    std::uint8_t standbyState = InPlace;
    Fixed x, z;
    std::int32_t standbyTick = 0;
    Fixed anchorX, anchorZ;
    std::int32_t arrivalX = 0, arrivalZ = 0;
};

struct RirozoGroupStats {
    std::int32_t area = 0, markedArea = 0, markedCount = 0;
};

// Where a flyer keeps to the ground units of its squad.
struct RirozoFlightStation {
    bool valid = false, useStation = false, keepFlying = false, capSpeed = false;
    Fixed x, z;
    Fixed speedCap;
};

// Tells a unit that gets on from one that only turns in circles.
struct RirozoHeadway {
    Fixed startX, startZ;
    std::int32_t turnSum = 0;
    std::int32_t pathLength = 0;
    std::int32_t absTurnSum = 0;
    Fixed loopX, loopZ;
    std::int32_t loopTicks = 0;
};
struct RirozoStillHeadway {
    RirozoHeadway headway;
    std::uint8_t windowTicks = 0;
    bool loop = false;
};

struct TickStart {
    Fixed x, z;
    std::uint32_t tick = 0;
};

// The units over each block of 128 map units, in order of their ids. Rebuilt every tick: with thousands of
// bodies on the move that costs less than keeping it current.
struct UnitGrid {
    static constexpr int blockShift = 7;

    std::int32_t columns = 0, rows = 0;
    std::vector<std::uint32_t> first;  // of each block in `units`, and one more for the end
    std::vector<std::int32_t> units;   // positions in the roster
    std::vector<std::int32_t> ids;     // of the same units
};

// Whose body is where: on the cells that it blocks, and in buckets for searches by distance.
struct Movement {
    PackedWhenKept<std::int32_t> groundCells;  // unit that holds each cell, structures included
    LooseBodies looseBodies;
    std::uint32_t stampCounter = 0;

    UnitGrid unitGrid;

    RetailAirOccupancy airCells;

    PathService pathService;
    ConvoyTable convoys;
    std::optional<OrderContext> orderContext;  // while a command is carried out

    std::array<std::vector<std::int32_t>, 10> airPads;  // of each player, as of the last full second

    std::map<std::int32_t, RirozoFormationSlot> rirozoFormationSlots;  // by unit id
    std::map<std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t>, std::int32_t>
        rirozoArrivalCounts;
    // The top speed of the slowest unit of each formation, by player, group, convoy and command.
    std::map<std::tuple<std::int32_t, std::int32_t, std::int32_t, std::int32_t>, Fixed> rirozoPaces;
    std::vector<RirozoGroupStats> rirozoGroupStats;  // player x group x (land, naval)
    std::vector<RirozoFlightStation> rirozoFlightStations;
    bool rirozoStationsReady = false;
    std::vector<RirozoHeadway> rirozoCourseHeadways;  // by unit id, like the next
    std::vector<RirozoStillHeadway> rirozoStillHeadways;

    std::vector<TickStart> tickStart;  // of each unit, at its position in the roster
    std::int32_t speedCapUnit = 0;     // one flyer's cap, only during its movement step
    Fixed speedCap;
};

}  // namespace vh::sim
