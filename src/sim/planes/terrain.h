#pragma once

#include "sim/planes/terrain_height.h"
#include "sim/world/terrain_state.h"

#include <span>

namespace vh::sim {

// Positions are 16.16 numbers in 32 bits and end after so many cells.
constexpr std::int32_t maxMapCells = 2048;

// Installs the ground of a map and works out all planes that follow from it. `featureCodes` are the map's,
// one a cell, or none: here they tell roads and fixed blockers. Throws for a map that is too large, before it
// takes any memory for it.
void setTerrain(Terrain& terrain, std::span<const std::uint8_t> heights, std::int32_t width,
                std::int32_t height, std::int32_t seaLevel, std::span<const std::uint16_t> featureCodes = {});

// Height of the ground at a point, -1 off the map.
std::int32_t groundHeightAt(const Terrain& terrain, Fixed x, Fixed z);

// Part of setTerrain: how high each sight cell is for whoever looks at it, and for whoever looks past it.
SharedArray<std::uint16_t> sightHeightsOf(std::span<const std::uint8_t> heights, std::int32_t width,
                                          std::int32_t height, std::int32_t seaLevel);

}  // namespace vh::sim
