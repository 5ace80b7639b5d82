#include "server/ai/neighbours.h"

#include "sim/world/world.h"

namespace vh::ai {
namespace {

std::optional<Point> ownHome(const Turn& turn) {
    const auto home = turn.brain.homes.find(turn.brain.player);
    return home == turn.brain.homes.end() ? turn.brain.base.centre : home->second;
}

const std::vector<Point>& homesOfOthers(Turn& turn) {
    if (turn.homesOfOthers) return *turn.homesOfOthers;
    std::vector<Point>& homes = turn.homesOfOthers.emplace();
    for (const auto& [player, home] : turn.brain.homes)
        if (player != turn.brain.player && !turn.world.allied(player, turn.brain.player) &&
            !turn.world.roster.players[static_cast<std::size_t>(player)].defeated)
            homes.push_back(home);
    return homes;
}

// Returns whether the place is nearer to the first place of somebody else than to the player's own.
bool isOnOthersHalf(Turn& turn, Point own, Point at) {
    const double awaySq = distanceSq(at, own);
    return std::ranges::any_of(homesOfOthers(turn),
                               [&](Point home) { return distanceSq(at, home) < awaySq; });
}

// Returns whether one of the enemy's buildings that count is nearer to the place than the player's own first
// place.
bool isNearerToBuildings(Turn& turn, Point own, Point at, const auto& counts) {
    const double awaySq = distanceSq(at, own);
    return std::ranges::any_of(turn.enemies(), [&](const Unit* enemy) {
        return !isMobile(*enemy->type) && distanceSq(at, positionOf(*enemy)) < awaySq && counts(*enemy);
    });
}

const Towns& townsOfOthers(Turn& turn, Point own) {
    constexpr float block = 96;
    if (turn.townsOfOthers) return *turn.townsOfOthers;
    Towns& towns = turn.townsOfOthers.emplace();
    for (const Unit* const enemy : turn.enemies()) {
        const Point at = positionOf(*enemy);
        const auto standsForIt = [&](Point town) { return axisDistance(at, town) < block; };
        if (!isMobile(*enemy->type) && isOnOthersHalf(turn, own, at) &&
            std::ranges::none_of(towns.places, standsForIt)) {
            towns.places.push_back(at);
            towns.nearest = std::min(towns.nearest, distance(at, own));
        }
    }
    return towns;
}

}  // namespace

void noteHomes(Turn& turn) {
    // Who takes a seat over in the middle of a match may find any commander anywhere.
    constexpr Tick everybodyIsAtHome = 900;
    if (turn.now > everybodyIsAtHome)
        for (const Unit& unit : turn.world.roster.units)
            if (unit.alive() && unit.type && !isMobile(*unit.type))
                turn.brain.homes.try_emplace(unit.owner, positionOf(unit));
    for (const Unit& unit : turn.world.roster.units)
        if (unit.alive() && unit.type && unit.type->commander)
            turn.brain.homes.try_emplace(unit.owner, positionOf(unit));
}

bool isBeyondBorder(Turn& turn, Point at) {
    const std::optional<Point> own = ownHome(turn);
    if (!own) return false;
    const auto counts = [&](const Unit& building) {
        return !building.type->weapons.empty() || isOnOthersHalf(turn, *own, positionOf(building));
    };
    return isOnOthersHalf(turn, *own, at) || isNearerToBuildings(turn, *own, at, counts);
}

bool isOthersGround(Turn& turn, Point at) {
    if (turn.temper.aggressive) return isBeyondBorder(turn, at);
    const std::optional<Point> own = ownHome(turn);
    return own && (isOnOthersHalf(turn, *own, at) ||
                   isNearerToBuildings(turn, *own, at, [](const Unit&) { return true; }));
}

bool sparesHomes(Turn& turn, Point at, float margin) {
    // Farther than artillery sees and fires. On a small map the base itself lies nearer than that.
    constexpr float respected = 900, respectedTown = 720, shareOfWay = 0.85f;
    const std::optional<Point> own = ownHome(turn);
    const auto spares = [&](const std::vector<Point>& places, float most) {
        return std::ranges::none_of(places, [&](Point place) {
            return distance(at, place) < std::min(most, shareOfWay * distance(*own, place)) + margin;
        });
    };
    if (!own || !spares(homesOfOthers(turn), respected)) return false;
    // Every step of every way is asked about, and most lie far from all of them.
    const Towns& towns = townsOfOthers(turn, *own);
    return distance(at, *own) + respectedTown + margin < towns.nearest || spares(towns.places, respectedTown);
}

bool reachesHomesFromBase(Turn& turn, float range) {
    constexpr float stroll = 200;
    const std::optional<Point> own = ownHome(turn);
    return own && std::ranges::any_of(homesOfOthers(turn),
                                      [&](Point home) { return distance(*own, home) < range + stroll; });
}

bool reachesOthersGround(Turn& turn, Point at, float range) {
    return std::ranges::any_of(homesOfOthers(turn), [&](Point home) {
        return isOthersGround(turn, toward(at, home, std::min(range, distance(at, home))));
    });
}

bool isPeaceful(Turn& turn, Point at, float margin) {
    return sparesHomes(turn, at, margin) && !isOthersGround(turn, at);
}

}  // namespace vh::ai
