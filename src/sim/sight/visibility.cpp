#include "sim/sight/visibility.h"

#include "sim/planes/spatial.h"
#include "sim/sight/circles.h"
#include "sim/sight/sight_footprint.h"
#include "sim/sight/views.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <bit>
#include <vector>

namespace vh::sim {
namespace {

std::int32_t topOf(const Unit& unit) {
    return static_cast<std::int32_t>((std::int64_t{heightOf(unit).raw()} + unit.type->modelTop) >> 16);
}

bool isOfSpecialPlayer(const World& world, const Unit& unit) {
    return world.roster.playerLimit >= 0 && unit.owner == specialPlayer;
}

// Finished, on its own feet and switched on: only then a unit's radar, sonar or jammer works.
bool isWorking(const World& world, const Unit& unit) {
    return unit.alive() && unit.type && !unit.underConstruction && unit.carrierId == 0 && isOn(world, unit);
}

bool isLivingTarget(const Unit& unit) { return unit.alive() && unit.type && unit.health > Fixed(); }

std::int64_t squared(std::int64_t range) { return range * range; }

// What a player sees of the ground, for several looks at once.
class PlayerView {
  public:
    PlayerView(const World& world, int player) : sight(world.sight), plane(world.terrain), bit(player) {
        seesAll = sight.viewCounts.empty() || plane.size() == 0;
        const std::size_t first = static_cast<std::size_t>(std::max(player, 0)) * plane.size();
        if (player >= 0 && first + plane.size() <= sight.viewCounts.size())
            counts = sight.viewCounts.data() + first;
        exploredCounts = player >= 0 && player <= 15 && (world.rules.exploredViewPlayers >> player & 1) &&
                         sight.exploredPlane.size() == plane.size();
    }

    bool covers(SightCell at) const {
        if (seesAll) return true;
        if (!counts || !plane.holds(at.x, at.z)) return false;
        const auto cell = static_cast<std::size_t>(at.z * plane.width + at.x);
        return exploredCounts ? (sight.exploredPlane[cell] >> bit & 1) != 0 : counts[cell] != 0;
    }

  private:
    const Sight& sight;
    SightPlane plane;
    int bit;
    bool seesAll = false, exploredCounts = false;
    const std::int32_t* counts = nullptr;
};

// The sight cells in which the corners of a unit lie. The picture is oblique: the far edge shows the unit's
// top, the near one its foot.
struct Outline {
    std::int32_t left, right, back, front;

    explicit Outline(const Unit& unit) {
        const Fixed halfX = Fixed::fromRaw(unit.type->footprintX << 19),
                    halfZ = Fixed::fromRaw(unit.type->footprintZ << 19);
        left = (unit.x - halfX).raw() >> 21;
        right = (unit.x + halfX).raw() >> 21;
        back = ((unit.z - halfZ).floorInt() - (topOf(unit) >> 1)) >> 5;
        front = ((unit.z + halfZ).floorInt() - (heightOf(unit).raw() >> 17)) >> 5;
    }

    // Any corner will do.
    bool isIn(const PlayerView& view) const {
        return view.covers({left, back}) || view.covers({right, back}) || view.covers({right, front}) ||
               view.covers({left, front});
    }
};

bool mayBeSeen(const Unit& unit) { return unit.alive() && unit.type && !unit.cloaked && unit.carrierId == 0; }
bool isSubmerged(const World& world, const Unit& unit) { return topOf(unit) < world.terrain.seaLevel; }

// What the player's radars show him beside what he sees.
void listRadarTargets(World& world, int number) {
    Player& player = world.roster.players[static_cast<std::size_t>(number)];
    const IdSet& inSight = world.sight.enemiesInSight[static_cast<std::size_t>(number)];
    IdSet& onRadar = world.sight.enemiesOnRadar[static_cast<std::size_t>(number)];
    CircleCover radars(world.terrain.mapWidth, world.terrain.mapHeight), jammers = radars;
    const std::int64_t scale = world.rules.doubleSight ? 2 : 1;
    for (const Unit& unit : world.roster.units) {
        if (!unit.type || (unit.type->radarDistance == 0 && unit.type->radarDistanceJam == 0)) continue;
        if (!isWorking(world, unit)) continue;
        // A radar that stands higher reaches further.
        if (unit.type->radarDistance != 0 && (viewShareMask(world, unit.owner) >> number & 1))
            radars.add(
                unit.x, unit.z,
                2 * std::int64_t{std::max(0, heightOf(unit).floorInt())} + unit.type->radarDistance * scale);
        if (unit.type->radarDistanceJam != 0 && unit.owner != number)
            jammers.add(unit.x, unit.z, unit.type->radarDistanceJam);
    }

    for (const Unit& unit : world.roster.units) {
        if (!isLivingTarget(unit) || world.allied(unit.owner, number) || isOfSpecialPlayer(world, unit))
            continue;
        const bool detectable = !unit.type->stealth && unit.carrierId == 0 && !isSubmerged(world, unit);
        if (inSight.contains(unit.id) ||
            (detectable && radars.covers(unit.x, unit.z) && !jammers.covers(unit.x, unit.z))) {
            player.radarTargets.push_back(static_cast<std::uint32_t>(unit.id));
            onRadar.insert(unit.id);
        }
    }
}

}  // namespace

bool sonarContact(const World& world, int player, const Unit& unit) {
    if (player < 0 || player > 15 || !unit.type || heightOf(unit).floorInt() > world.terrain.seaLevel)
        return false;
    const auto reaches = [&](const SonarSource& source) {
        return distanceSq(unit.x, unit.z, Fixed::fromRaw(source.x), Fixed::fromRaw(source.z)) <
               source.rangeSq;
    };
    return std::ranges::any_of(
               world.sight.sonarSources,
               [&](const SonarSource& s) { return (s.viewers >> player & 1) && reaches(s); }) &&
           std::ranges::none_of(world.sight.sonarJammers,
                                [&](const SonarSource& s) { return s.owner != player && reaches(s); });
}

bool playerSees(const World& world, int player, const Unit& unit) {
    if (unit.owner == player) return true;
    if (!mayBeSeen(unit)) return false;
    if (isSubmerged(world, unit) && !sonarContact(world, player, unit)) return false;
    return Outline(unit).isIn(PlayerView(world, player));
}

bool playerSeesGround(const World& world, int player, SightCell cell) {
    return PlayerView(world, player).covers(cell);
}

void noteCloaked(World& world, const Unit& unit) {
    for (Unit& flyer : world.roster.units) {
        if (!flyer.alive() || !flyer.type || !flyer.type->canFly || flyer.id == unit.id) continue;
        for (Order& order : flyer.orders)
            if (order.pickupLeg && order.targetId == unit.id)
                order.missionB.pending |= mission_event::cloaked;
    }
}

void breakCloak(const World& world, Unit& unit, std::uint32_t ticks) {
    if (!unit.type->canCloak()) return;
    unit.cloaked = false;
    unit.sight.cloakBlockedUntil = std::max(unit.sight.cloakBlockedUntil, world.clock.tick + ticks);
}

namespace sight {

void collectSonar(World& world) {
    Sight& sight = world.sight;
    sight.sonarSources.clear();
    sight.sonarJammers.clear();
    for (const Unit& unit : world.roster.units) {
        if (!unit.type || (unit.type->sonarDistance == 0 && unit.type->sonarDistanceJam == 0)) continue;
        if (!isWorking(world, unit)) continue;
        const auto owner = static_cast<std::int8_t>(unit.owner);
        const std::int64_t range = unit.type->sonarDistance * (world.rules.doubleSight ? 2 : 1);
        if (range != 0) {
            const auto viewers =
                static_cast<std::uint16_t>(viewShareMask(world, unit.owner) | 1U << unit.owner);
            sight.sonarSources.push_back({unit.x.raw(), unit.z.raw(), squared(range), viewers, owner});
        }
        if (unit.type->sonarDistanceJam != 0)
            sight.sonarJammers.push_back(
                {unit.x.raw(), unit.z.raw(), squared(unit.type->sonarDistanceJam), 0, owner});
    }
}

bool looksAround(World& world, int number) {
    constexpr std::uint32_t interval = 7;
    Player& player = world.roster.players[static_cast<std::size_t>(number)];
    if (world.clock.tick - player.listsTick < interval) return false;
    player.listsTick = world.clock.tick;
    if (player.present) world.gameRand(30);  // nobody wants the number, but the generator has to move on
    return true;
}

// Units stand in order of their ids, and so do all these lists.
void rebuildVisibleLists(World& world, std::uint32_t players) {
    if (players == 0) return;
    std::vector<PlayerView> views;
    std::array<std::uint32_t, playerSlots> enemies{};  // of each owner, among those who look
    for (std::uint32_t number = 0; players >> number != 0; ++number) {
        views.emplace_back(world, static_cast<int>(number));
        if ((players >> number & 1) == 0) continue;
        Player& player = world.roster.players[number];
        player.visibleEnemies.clear();
        player.radarTargets.clear();
        player.hasTargeting = false;
        world.sight.enemiesInSight[number].clear();
        world.sight.enemiesOnRadar[number].clear();
        for (std::size_t owner = 0; owner < enemies.size(); ++owner)
            if (!world.allied(static_cast<int>(owner), static_cast<int>(number)))
                enemies[owner] |= 1U << number;
    }

    for (const Unit& unit : world.roster.units) {
        if (!isLivingTarget(unit)) continue;
        const auto owner = static_cast<std::size_t>(unit.owner);
        if ((players >> owner & 1) != 0 && unit.type->isTargetingUpgrade && isWorking(world, unit))
            world.roster.players[owner].hasTargeting = true;
        if (enemies[owner] == 0 || isOfSpecialPlayer(world, unit) || !mayBeSeen(unit)) continue;
        const bool submerged = isSubmerged(world, unit);
        const Outline outline(unit);
        for (std::uint32_t left = enemies[owner]; left != 0; left &= left - 1) {
            const auto number = static_cast<std::size_t>(std::countr_zero(left));
            if (submerged && !sonarContact(world, static_cast<int>(number), unit)) continue;
            if (!outline.isIn(views[number])) continue;
            world.roster.players[number].visibleEnemies.push_back(static_cast<std::uint32_t>(unit.id));
            world.sight.enemiesInSight[number].insert(unit.id);
        }
    }
    for (std::size_t number = 0; number < views.size(); ++number)
        if ((players >> number & 1) != 0 && world.roster.players[number].hasTargeting)
            listRadarTargets(world, static_cast<int>(number));
}

void tickCloakProximity(World& world) {
    constexpr std::uint32_t blockedTicks = 90;
    for (Unit& unit : world.roster.units) {
        if (!unit.alive() || !unit.type || !unit.type->canCloak() || !world.isPlayer(unit.owner)) continue;
        if (isOfSpecialPlayer(world, unit)) continue;
        const auto range = static_cast<std::int16_t>(unit.type->minCloakDistance);
        const IdSet& enemies = world.sight.enemiesInSight[static_cast<std::size_t>(unit.owner)];
        spatial::forUnitsAmong(world, enemies, unit.x, unit.z, range, [&](std::size_t position) {
            const Unit& other = world.roster.units[position];
            if (other.alive() && distanceSq(unit.x, unit.z, other.x, other.z) <= squared(range))
                unit.sight.cloakBlockedUntil = world.clock.tick + blockedTicks;
        });
    }
}

}  // namespace sight
}  // namespace vh::sim
