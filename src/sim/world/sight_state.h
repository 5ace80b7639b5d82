#pragma once

#include "sim/core/id_set.h"
#include "sim/core/shared_array.h"
#include "sim/world/unit.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace vh::sim {

// The cells that a circular view covers, one picture for each radius.
struct RetailVisMask {
    std::int16_t width = 0, height = 0;
    std::int16_t originX = 0, originY = 0;  // the cell of the viewer
    std::vector<std::uint8_t> bits;
};

// Lines of sight from the middle to the rim. Rays lie one behind the other: thousands are cast in a tick.
struct RaySet {
    struct Step {
        std::int8_t dx, dz;  // from the middle
    };
    std::vector<Step> steps;          // of each ray from near to far
    std::vector<std::uint32_t> ends;  // of each ray in steps
    std::int32_t reach = 0;           // the largest offset

    void add(std::span<const Step> ray);
};

struct RetailSightTables {
    std::array<RetailVisMask, 10> masks;
    std::vector<RaySet> rayTables;  // by radius; the last one is never chosen
};
std::shared_ptr<const RetailSightTables> retailDefaultSightTables();

// Sight of a unit that has just died, still counted for a while.
struct LingeringSight {
    RetailSightFootprint footprint;
    std::int8_t ownerSlot = 0;
    std::uint32_t expiryTick = 0;
    std::uint16_t viewers = 0;
};

struct SonarSource {
    std::int32_t x = 0, z = 0;
    std::int64_t rangeSq = 0;
    std::uint16_t viewers = 0;  // players it serves; 0 for jammers
    std::int8_t owner = 0;
};

// What each player sees and has seen, in sight cells of 32 map units.
struct Sight {
    // How many views cover each cell, player by player. 32 bits: a thousand aircraft over one cell visit it
    // more than 32767 times.
    PackedWhenKept<std::int32_t> viewCounts;
    std::vector<LingeringSight> lingeringSight;
    std::vector<std::uint8_t> dirtyBlocks;  // blocks of 16 x 16 whose view changed, for those who draw it
    std::int32_t dirtyBlocksWide = 0;

    PackedWhenKept<std::uint16_t> exploredPlane;  // bit per player
    std::vector<std::uint16_t> exploredBlocks;    // of 8 x 8: who has seen all of it
    std::vector<std::uint8_t> touchedBlocks;      // whose summary this tick's discoveries may change

    std::shared_ptr<const RetailSightTables> sightTables =
        retailDefaultSightTables();                       // shared with all copies
    std::vector<SonarSource> sonarSources, sonarJammers;  // rebuilt every tick

    // Each player's `visibleEnemies` and `radarTargets` again, for the search for targets.
    std::array<IdSet, playerSlots> enemiesInSight, enemiesOnRadar;
};

}  // namespace vh::sim
