#include "sim/sight/visibility.h"

#include "sim/planes/spatial.h"
#include "sim/sight/circles.h"
#include "sim/sight/sight_footprint.h"
#include "sim/sight/views.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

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
    if (!unit.alive() || !unit.type || unit.cloaked || unit.carrierId != 0) return false;
    const std::int32_t top = topOf(unit);
    if (top < world.terrain.seaLevel && !sonarContact(world, player, unit)) return false;

    const PlayerView view(world, player);
    const auto covered = [&](std::int32_t column, std::int32_t row) { return view.covers({column, row}); };

    // Any corner will do. The picture is oblique: the far edge shows the unit's top, the near one its foot.
    const Fixed halfX = Fixed::fromRaw(unit.type->footprintX << 19),
                halfZ = Fixed::fromRaw(unit.type->footprintZ << 19);
    const std::int32_t left = (unit.x - halfX).raw() >> 21, right = (unit.x + halfX).raw() >> 21;
    const std::int32_t back = ((unit.z - halfZ).floorInt() - (top >> 1)) >> 5;
    const std::int32_t front = ((unit.z + halfZ).floorInt() - (heightOf(unit).raw() >> 17)) >> 5;
    return covered(left, back) || covered(right, back) || covered(right, front) || covered(left, front);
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

void refreshVisibleLists(World& world, int number) {
    constexpr std::uint32_t interval = 7;
    Player& player = world.roster.players[static_cast<std::size_t>(number)];
    if (world.clock.tick - player.listsTick < interval) return;
    rebuildVisibleLists(world, number);
    player.listsTick = world.clock.tick;
    if (player.present) world.gameRand(30);  // nobody wants the number, but the generator has to move on
}

void rebuildVisibleLists(World& world, int number) {
    Player& player = world.roster.players[static_cast<std::size_t>(number)];
    player.visibleEnemies.clear();
    player.radarTargets.clear();
    player.hasTargeting = false;
    IdSet& inSight = world.sight.enemiesInSight[static_cast<std::size_t>(number)];
    IdSet& onRadar = world.sight.enemiesOnRadar[static_cast<std::size_t>(number)];
    inSight.clear();
    onRadar.clear();

    // Units stand in order of their ids, and so do all these lists.
    const auto isFriend = [&](const Unit& unit) {
        return unit.owner == number || world.allied(unit.owner, number);
    };
    for (const Unit& unit : world.roster.units) {
        if (!isLivingTarget(unit)) continue;
        const auto id = static_cast<std::uint32_t>(unit.id);
        if (!isFriend(unit) && !isOfSpecialPlayer(world, unit) && playerSees(world, number, unit)) {
            player.visibleEnemies.push_back(id);
            inSight.insert(unit.id);
        }
        player.hasTargeting |=
            unit.owner == number && unit.type->isTargetingUpgrade && isWorking(world, unit);
    }
    if (!player.hasTargeting) return;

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
        if (!isLivingTarget(unit) || isFriend(unit) || isOfSpecialPlayer(world, unit)) continue;
        const bool detectable =
            !unit.type->stealth && unit.carrierId == 0 && topOf(unit) >= world.terrain.seaLevel;
        if (inSight.contains(unit.id) ||
            (detectable && radars.covers(unit.x, unit.z) && !jammers.covers(unit.x, unit.z))) {
            player.radarTargets.push_back(static_cast<std::uint32_t>(unit.id));
            onRadar.insert(unit.id);
        }
    }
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
