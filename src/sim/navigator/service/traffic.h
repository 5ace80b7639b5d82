#pragma once

#include "sim/navigator/grid/region_search.h"
#include "sim/world/navigator/navigator_state.h"

#include <cstdint>
#include <vector>

// What other units add to the cost of a route: those that stand in a region, and those that head for an
// opening.
namespace vh::sim::nav {

// Returns what it costs on top of `base` to cross a region in which units stand still: up to three times as
// much again when they fill it. Units with the asker's key do not count.
std::uint64_t trafficPenalty(Soft& soft, Plane& plane, std::int32_t sector, std::uint16_t region,
                             std::uint64_t base, std::uint64_t softKey, std::uint64_t& work);

// Pressure is load per cell of an opening's width. Up to this much, nobody has to wait.
constexpr std::uint32_t easyPressure = 15;
// Smaller groups neither count as traffic nor go round it.
constexpr std::int32_t smallestTrafficGroup = 8;

inline std::uint64_t& loadOf(Openings& openings, std::uint32_t via) {
    return openings[openingOf(via)].load[sideOf(via)];
}
// Adds to a list that is ascending by via. It does nothing for noVia.
void addLoad(std::vector<ViaLoad>& loads, Via via, std::uint64_t amount);

// Oncoming traffic weighs twice in a narrow opening, where it takes turns, and half in a wide one.
std::uint32_t pressureOf(const Opening& opening, std::uint64_t sameWay, std::uint64_t oncoming);
// Returns the pressure of all traffic on a via but the group's own.
std::uint32_t othersPressure(const Openings& openings, const Group& group, Via via);
// Returns what the group's fields add for taking the via. A via that it uses already counts half, so that the
// group does not swing between two.
std::uint32_t tollOf(const Openings& openings, const Group& group, Via via);

// Returns the tolls of the crowded openings in the box, ascending by via.
std::vector<ViaCharge> openingCharges(const Openings& openings, const Group& group, const Box& box);

// Searches start at the goal, so units take each crossing backwards. Returns their via, or noVia.
Via viaOfCrossing(Openings& openings, Plane& plane, const hier::Crossing& crossing, std::uint64_t& work);

}  // namespace vh::sim::nav
