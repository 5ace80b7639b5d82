#pragma once

#include "server/ai/turn.h"

#include <optional>
#include <vector>

// How the army is sent about, and where friend and foe are.
namespace vh::ai {

// Sends a unit to an open spot near the point, unless it is on its way there already. With a spread above 0
// each unit gets a place of its own within so many map units.
void moveTo(Turn& turn, UnitId id, Point to, float spread = 0);
// Sends the members of a squad to a point, but for those that defend the base.
void moveSquad(Turn& turn, const Squad& squad, Point to);
// True when the brain has sent the unit somewhere within the last 30 seconds.
bool wasSentLately(const Turn& turn, const Unit& unit);
// Lets the recruits of a force follow its strikers.
void taskFollow(Turn& turn, const Force& force);

enum class Among : std::uint8_t { All, NotAirborne };
const Unit* nearestEnemy(Turn& turn, Point from, Among among);
// Returns the nearest enemy whom a unit of the type could hurt, or null.
const Unit* nearestTarget(Turn& turn, const UnitType& type, Point from);
// True when the unit can hurt the target and can get to it, or within range of it.
bool canFight(const Turn& turn, const Unit& unit, const Unit& target);
// True when the unit can get to the target, or within range for a weapon that suits it.
bool engageable(const Turn& turn, const Unit& unit, const Unit& target);
// Returns the longest range of the weapons that could hit the target: flak hits nobody on the ground, and a
// torpedo nobody ashore.
std::int32_t rangeAgainst(const sim::World& world, const UnitType& type, const Unit& target);
// True when a unit of the type that begins at the point can get at a building or a commander. Tanks on an
// island cannot, whatever sails past. Once neither is left, anybody counts whom the unit can hurt.
bool reachesEnemies(Turn& turn, const UnitType& type, Point from);

// Where the player's buildings stand, unfinished ones too.
struct Settlement {
    std::vector<Point> buildings;
    Point centre;
    float radius = 0;
};
std::optional<Settlement> settlementOf(Turn& turn);

// Returns a point before the base on the side of the nearest enemy.
std::optional<Point> forwardRallyPoint(Turn& turn);
// Returns where the army gathers: among the towers, or before the base for a brain that only defends.
std::optional<Point> rallyPoint(Turn& turn);

}  // namespace vh::ai
