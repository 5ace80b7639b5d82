#pragma once

#include "sim/core/cells.h"

#include <cstdint>
#include <optional>
#include <vector>

// Whether something can be built or set down at a point (map units), with all that stands there now. None of
// this changes the World; previews ask it for every frame.
namespace vh::sim {

class World;
struct Terrain;
struct Unit;
struct UnitType;

// What else is asked for or allowed. Left alone, all that stands on the cells of the site closes it.
struct SiteTerms {
    std::int32_t ignoreUnit = 0;
    int yieldingPlayer = -1;      // whose idle units make way, -1 = nobody's
    bool structuresOnly = false;  // overlooks what goes by itself: mobile units, fading features
    // Features that can be reclaimed do not close the site but are listed here, by id. After a no they mean
    // nothing.
    std::vector<std::int32_t>* toClear = nullptr;
    bool clearsWrecks = false;  // they are listed too, as minus the id of the unit
    bool asBody = false;        // a unit appears there at once and needs a distance to all others
};

bool placementCheck(const World& world, const UnitType* type, float x, float z, const SiteTerms& terms = {});

bool canPlace(const World& world, const UnitType* type, float x, float z);

// Whether a builder of the player could begin there: his idle units will make way.
bool canPlaceOrder(const World& world, const UnitType* type, float x, float z, int player,
                   std::int32_t builder);

// The features to reclaim before a building can stand there; nothing when that would not help.
std::optional<std::vector<std::int32_t>> clearableForPlacement(const World& world, const UnitType* type,
                                                               float x, float z, int player);

// The first cells at which a geothermal building of this type would stand on the vent with one of its shafts,
// the nearest to its middle first.
std::vector<Cell> geothermalOrigins(const Terrain& terrain, const UnitType& type, Cell vent);

// An idle unit of the player, which can be sent out of the way, or one that has been.
bool yieldsToSite(const Unit& unit, int player);

}  // namespace vh::sim
