#include "base/digest.h"

#include "sim/types/unit_type.h"
#include "sim/world/fields.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <bit>
#include <span>
#include <type_traits>

namespace vh::sim {
namespace {

// Folds values by their kind. Types and weapons enter by their place in name order, never by address; padding
// never enters.
class Fold {
  public:
    template <class... T>
    void operator()(const T&... values) {
        (add(values), ...);
    }
    Digest digest;

  private:
    template <class T>
    requires std::integral<T> || std::is_enum_v<T>
    void add(T value) {
        using Whole = std::conditional_t<
            sizeof(T) == 1, std::uint8_t,
            std::conditional_t<sizeof(T) == 2, std::uint16_t,
                               std::conditional_t<sizeof(T) == 4, std::uint32_t, std::uint64_t>>>;
        digest.absorb(static_cast<Whole>(value));
    }
    void add(float value) { digest.absorb(std::bit_cast<std::uint32_t>(value)); }
    void add(double value) { digest.absorb(std::bit_cast<std::uint64_t>(value)); }
    void add(Fixed value) { add(value.raw()); }
    void add(const std::string& text) { digest.absorbBytes(viewOf(text)); }
    void add(const UnitType* type) { digest.absorb(type ? type->index + 1U : 0U); }
    void add(const Weapon* weapon) { digest.absorb(weapon ? weapon->index + 1U : 0U); }
    template <class T>
    void add(const Owned<T>& record) {
        add(static_cast<bool>(record));
        if (record) add(*record);
    }
    template <class T, std::size_t N>
    void add(const std::array<T, N>& items) {
        for (const T& item : items) add(item);
    }
    template <class T, class Allocator>
    void add(const std::vector<T, Allocator>& items) {
        digest.absorb(items.size());
        for (const T& item : items) add(item);
    }
    template <class Key, class T>
    void add(const std::map<Key, T>& items) {
        digest.absorb(items.size());
        for (const auto& [key, item] : items) (*this)(key, item);
    }
    template <class T>
    void add(const PackedWhenKept<T>& plane) {
        digest.absorbBytes({reinterpret_cast<const std::uint8_t*>(plane.data()), plane.size() * sizeof(T)});
    }
    void add(const SharedArray<std::uint8_t>& plane) { digest.absorbBytes({plane.data(), plane.size()}); }
    template <class T>
    requires requires(Fold& fold, const T& record) { fields(fold, record); }
    void add(const T& record) { fields(*this, record); }
};

void foldScript(Fold& fold, const UnitScript& script) {
    fold(static_cast<bool>(script), script.activated, script.inBuildStance, script.busy, script.yardOpen);
    fold(script.buggerOff, script.armored, script.moveRate, script.sfxOccupy, script.turnSign,
         script.turnedInPlace);
    fold(script.dead, script.activatePending);
    const auto contents = script.machine.contents();
    fold.digest.absorbBytes({reinterpret_cast<const std::uint8_t*>(contents.data()), contents.size()});
    fold(script.machine.tick, script.machine.quietUntil, script.machine.animatingMask,
         script.machine.liveMask);
}

void foldNavigation(Fold& fold, const nav::Navigator& navigator, const Movement& movement) {
    fold(nav::digest(navigator), movement.rirozoFormationSlots.size());
    for (const auto& [id, slot] : movement.rirozoFormationSlots) {
        fold(id, slot.group, slot.standbyState, slot.x, slot.z, slot.standbyTick);
        fold(slot.anchorX, slot.anchorZ, slot.arrivalX, slot.arrivalZ);
    }
    static_assert(std::has_unique_object_representations_v<RirozoHeadway>);
    const std::span headways(movement.rirozoCourseHeadways);
    fold.digest.absorbBytes({reinterpret_cast<const std::uint8_t*>(headways.data()), headways.size_bytes()});
    for (const RirozoStillHeadway& still : movement.rirozoStillHeadways)
        fold(still.headway.startX.raw() ^ still.headway.turnSum,
             still.headway.startZ.raw() ^ still.windowTicks);
}

}  // namespace

std::uint64_t World::stateHash() const {
    requireRunnable();
    Fold fold;
    fold(clock.tick, rules.mapDigest, rules.pathfindingMode, roster.playerLimit, clock.orderSerial);
    fold(combat.shotSerial, roster.nextUnitId);
    fold(clock.gameSeed);
    if (clock.crtUsed) fold(clock.crtSeed);

    fold(rules.doubleSight, rules.trueLineOfSight, rules.mapExplored, rules.fullVision);
    fold(rules.powerCodes, rules.doubleDamage, rules.halfDamage, rules.exploredViewPlayers,
         rules.mapExploredPlayers);
    fold(rules.buildRestricted, rules.buildRestrictions, rules.typeSettings, rules.unitLimit);
    fold(rules.commanderDeathContinues, rules.patrolReclaim);
    fold(weather.windEnabled, weather.wind.speed, weather.wind.direction, weather.wind.nextTick);
    fold(weather.meteor.weapon, weather.meteor.radius);
    const MeteorStorm& storm = weather.storm;
    fold(storm.gap, storm.duration, storm.interval, storm.centreX, storm.centreZ);
    fold(storm.nextStorm, storm.stormEnd, storm.nextShot, storm.scheduled, storm.running);
    fold(economy.defaultMetal, economy.metalPlane);

    fold(roster.players, roster.winningTeam);
    fold(roster.units);
    for (const UnitScript& script : scripts.unitScripts) foldScript(fold, script);
    fold(scripts.scriptedOrders, scripts.nextArrival, scripts.nextWave, scripts.releasedWaves);
    fold(combat.projectiles, combat.weaponBursts, combat.deathBlasts);
    fold(combat.corpses, combat.corpseSinks, terrain.features);
    fold(sight.exploredPlane, sight.viewCounts, sight.lingeringSight);
    for (int player = 0; player < playerSlots; ++player) fold(roster.entitySlots.slots(player));

    fold(terrain.searchPlanes.size(), terrain.activeSearchPlane);
    for (const SearchGradePlane& plane : terrain.searchPlanes)
        fold(plane.type, plane.countedBefore, plane.excludedUnit, plane.checksum);
    for (const std::vector<std::int32_t>& pads : movement.airPads)
        if (!pads.empty()) fold(pads);
    if (!movement.convoys.empty()) fold(movement.convoys.checksum());
    if (navigator) foldNavigation(fold, *navigator, movement);
    std::uint64_t hash = fold.digest.value();
    foldScripts(*this, hash);
    return hash;
}

std::uint64_t World::posDigest() const {
    requireRunnable();
    Digest digest;
    for (const Unit& unit : roster.units) {
        digest.absorb(static_cast<std::uint32_t>(unit.id));
        digest.absorb(std::uint64_t{static_cast<std::uint32_t>(unit.x.raw())} << 32 |
                      static_cast<std::uint32_t>(unit.z.raw()));
    }
    return digest.value();
}

}  // namespace vh::sim
