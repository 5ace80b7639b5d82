#pragma once

#include "data/scripts/cob.h"
#include "sim/core/fixed.h"
#include "sim/types/model_facts.h"
#include "sim/types/weapon.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// What a unit file says, in the groups of its readers. Immutable once loaded; the names are the file's keys.
namespace vh::sim {

struct TypeIdentity {
    std::string name;  // lower case; the registry's key
    std::string displayName;
    std::uint16_t index = 0;  // position in name order: enters digests, where no address may
    std::string side;
    std::string category;  // as written
    std::vector<std::string> categories;
    std::string modelName;
    std::string soundClass;
    std::string bodyType = "default";
    std::string corpse;
    std::int32_t corpseOffsetX = 0, corpseOffsetZ = 0;  // cells
    std::string aiWeight;
    bool isFeature = false, downloadable = false, commander = false;
};

struct TypeBody {
    std::int32_t footprintX = 1, footprintZ = 1;  // cells, 1 to 64
    std::string yardMap;                          // empty, or one letter a cell, row by row
    std::int32_t maxDamage = 100;
    Fixed damageModifier = Fixed::fromInt(1);
    std::uint8_t bmCode = 0;  // made in a factory
    bool canFly = false, canHover = false, floater = false, upright = false, amphibious = false,
         noShadow = false;
    bool digger = false, zBuffer = false;
    std::int32_t waterline = 0;
    std::uint16_t spawnHeadingBase = 0, spawnHeadingSpread = 0;
};

// Where a type can go. From its movement class, else from its own file.
struct TypeLimits {
    std::int32_t maxSlope = 30, maxWaterSlope = 30;
    std::int32_t maxWaterDepth = 0;                                   // 0 = none given
    std::int16_t minWaterDepth = -10000;                              // negative = none given
    std::int32_t badSlope = -1, badWaterSlope = -1;                   // -1 = half the hard limit
    std::int32_t badMaxWaterDepth = 32768, badMinWaterDepth = 32768;  // = the hard limit
    std::int16_t landMaxWaterDepth = 10000;
    std::uint8_t landMaxSlope = 255;
    bool landCapable = true;
};

enum class MoveKind : std::uint8_t { Ground, Naval, Hover };

struct TypeMotion {
    Fixed maxVelocity;  // a tick; 0 = a structure
    bool canMove = false, mobile = false;
    Fixed acceleration = Fixed::fromRaw(32768), brakeRate = Fixed::fromRaw(32768);
    std::int32_t turnRate = 0, turnInPlaceRate = 0;  // 16-bit angle a tick
    Fixed roadMultiplier = Fixed::fromInt(1), waterMultiplier = Fixed::fromInt(1);
    Fixed moveRate1, moveRate2;
    std::int32_t cruiseAlt = 0;
    Fixed pitchScale, bankScale;
    bool hoverAttack = false;
    std::int16_t attackRunLength = 0;
    std::int32_t maneuverLeashLength = 0;
    std::int32_t stepTicks = 255;  // for 8 map units
    MoveKind moveKind = MoveKind::Ground;
};

struct TypeSenses {
    std::int32_t sightDistance = 180, radarDistance = 0;
    std::int16_t sonarDistance = 0, radarDistanceJam = 0, sonarDistanceJam = 0;
    bool stealth = false, isTargetingUpgrade = false, initCloaked = false;
    float cloakCost = 0, cloakCostMoving = 0;
    std::int32_t minCloakDistance = 0;

    bool canCloak() const { return cloakCost > 0; }
};

struct TypeWeapons {
    std::vector<Weapon> weapons;                       // without gaps
    std::array<std::uint8_t, 3> scriptWeaponNumber{};  // for each of them, the number its script knows it by
    const Weapon* deathWeapon = nullptr;
    const Weapon* selfDestructWeapon = nullptr;
    std::int32_t selfDestructCountdown = 5;  // seconds
    std::vector<std::string> noTargetCategory, noChaseCategory;
    std::array<std::vector<std::string>, 3> badTargetCategory;
    bool onOffable = false, immuneToParalyzer = false, kamikaze = false, canDgun = false;
    std::uint16_t kamikazeDistance = 0;
    std::int32_t maxReloadMs = 0;

    // Scripts and target lists know a weapon by the number of the key it came from.
    int scriptSlot(std::size_t slot) const {
        return std::max<int>(static_cast<int>(slot), scriptWeaponNumber[slot]);
    }
    bool isBomber() const { return !weapons.empty() && weapons.front().has(WeaponFlag::Dropped); }
};

struct TypeEconomy {
    bool builder = false;
    std::vector<std::string> buildOptions;  // in menu order
    float buildTime = 0, workerTime = 1;
    float buildCostMetal = 0, buildCostEnergy = 0;
    std::int32_t buildDistance = 0;
    std::uint8_t canReclamate = 0, canResurrect = 0, canCapture = 0;
    float energyMake = 0, energyUse = 0;  // a negative use makes energy
    float metalMake = 0, extractsMetal = 0, windGenerator = 0, tidalGenerator = 0;
    float energyStorage = 0, metalStorage = 0;
    std::uint8_t makesMetal = 0;
    bool wind = false;  // its script wants to hear of the wind
};

// Bits of TypeOrders::orderMask: the standing orders that a player may set.
namespace order_mask {
constexpr std::uint8_t move = 1, fire = 2;
}

struct TypeOrders {
    std::int32_t standingMoveOrder = 1, standingFireOrder = 2;
    bool hasStandingOrders = false;
    std::uint8_t orderMask = 0;
    bool canGuard = false, canPatrol = false, activateWhenBuilt = false;
    bool canLoad = false, cantBeTransported = false, isAirBase = false;
    std::uint8_t transportCapacity = 0, transportSize = 0;
    std::int32_t transportTotalSize = 0;  // 0 = no limit
    std::int32_t transportPiece = -1;     // both from its script
    std::uint16_t unloadReach = 0;
};

struct UnitType : TypeIdentity,
                  TypeBody,
                  TypeLimits,
                  TypeMotion,
                  TypeSenses,
                  TypeWeapons,
                  TypeEconomy,
                  TypeOrders,
                  ModelFacts {
    std::shared_ptr<const cob::File> script;  // null: moves, but never aims and never opens a yard
};

// Whether a word of the list is one of the type's categories.
bool categoryMatch(const std::vector<std::string>& words, const UnitType& type);

// The commander's gun: fired only by command, from the third slot.
bool isDgunSlot(const UnitType& type, int slot);

}  // namespace vh::sim
