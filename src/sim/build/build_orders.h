#pragma once

#include "sim/world/unit.h"

#include <cstdint>
#include <string>
#include <vector>

// What may be built, by whom and where, and the orders to do it. Points are map units.
namespace vh::sim {

class World;

namespace build {

// With `on` set, only the named unit types may be built. Otherwise the restriction is lifted.
void setBuildRestrictions(World& world, std::vector<std::string> names, bool on);
bool buildAllowed(const World& world, const UnitType* type);

bool canProduce(const World& world, const Unit& factory, const UnitType& type, bool allowImmobile);
bool canHelpBuild(const Unit& builder, const Unit& target);
bool canPlaceProduction(const World& world, std::int32_t factoryId, const UnitType& type, float x, float z);

// Whether a builder can drive near enough to a site; the client asks before it offers the place.
bool buildSiteReachable(const World& world, std::int32_t builderId, const UnitType& type, float x, float z);

// When the order to take down a lesser extractor on the site arrives. Orders that are put in front of the
// queue arrive last first.
enum class OldExtractor { ReclaimQueued, ReclaimFollows };

void queueBuild(World& world, std::int32_t builderId, const UnitType* type, float x, float z, bool append,
                OldExtractor removal = OldExtractor::ReclaimQueued);
// Stops the work at a site because another order comes first. The builder comes back later.
void leaveSiteForNow(const Unit& builder, Order& order);
// Removes the front order if it is a build order whose site has been reached.
void popBuildOrder(Unit& unit);

// Gives up all that the unit builds, helps with, repairs or takes apart. A frame that nobody else has worked
// on goes with it.
void cancelBuilds(World& world, std::int32_t id);

}  // namespace build
}  // namespace vh::sim
