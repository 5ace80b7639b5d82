#include "base/digest.h"

#include "sim/types/unit_type.h"
#include "sim/world/digest_trace.h"
#include "sim/world/fields.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstring>
#include <span>
#include <type_traits>

namespace vh::sim {
namespace {

static_assert(std::endian::native == std::endian::little, "the digest reads numbers as they lie in memory");

// Eight digests that take a word each in turn. A single one waits for its own multiplication most of the
// time.
class Lanes {
  public:
    static constexpr std::size_t count = 8, rowBytes = count * sizeof(std::uint64_t);

    // Fills the last row with zeros, so the caller has to fold the length as well.
    void absorb(std::span<const std::byte> bytes) {
        const std::size_t whole = bytes.size() / rowBytes * rowBytes;
        absorbRows(bytes.first(whole));
        if (whole == bytes.size()) return;
        std::array<std::byte, rowBytes> last{};
        std::ranges::copy(bytes.subspan(whole), last.begin());
        absorbRows(last);
    }
    void handTo(Digest& digest) const {
        for (const Digest& lane : lanes) digest.absorb(lane.value());
    }

  private:
    void absorbRows(std::span<const std::byte> rows) {
        std::array<Digest, count> held =
            lanes;  // In registers: the bytes might be the members, for all that the compiler knows.
        for (std::size_t at = 0; at < rows.size(); at += rowBytes) {
#pragma GCC unroll 8
            for (std::size_t lane = 0; lane < count; ++lane) {
                std::uint64_t word = 0;
                std::memcpy(&word, &rows[at + lane * sizeof word], sizeof word);
                held[lane].absorb(word);
            }
        }
        lanes = held;
    }

    std::array<Digest, count> lanes;
};

// Where the state goes. Fields are packed one behind the other and digested some kilobytes at a time; planes
// and other blocks without padding are digested where they lie.
struct Hopper {
    static constexpr std::size_t batch =
        4096;  // The buffer has as much again for the calls that are under way.

    // Digests one batch, and returns the new end of what is packed.
    std::byte* drain(std::byte* end) {
        packed.absorb({buffer.data(), batch});
        return std::copy(buffer.data() + batch, end, buffer.data());
    }
    std::uint64_t finish(const std::byte* end) {
        const std::span<const std::byte> rest(buffer.data(), end);
        packed.absorb(rest);
        Digest digest;
        digest.absorb(rest.size());
        packed.handTo(digest);
        blocks.handTo(digest);
        return digest.value();
    }

    Lanes packed, blocks;
    std::array<std::byte, 2 * batch> buffer;
};

// Folds values by their kind. Types and weapons enter by their place in name order, never by address; padding
// never enters.
class Fold {
  public:
    explicit Fold(Hopper& into) : hopper(&into), end(into.buffer.data()) {}

    // Works on a copy of itself, here and below, whose `end` can stay in a register.
    template <class... T>
    void operator()(const T&... values) {
        Fold fold = *this;
        (fold.add(values), ...);
        end = fold.end < hopper->buffer.data() + Hopper::batch ? fold.end : hopper->drain(fold.end);
    }
    std::uint64_t finish() const { return hopper->finish(end); }
    // The digest of all up to here; more may follow.
    std::uint64_t soFar() const {
        Hopper copy(*hopper);
        return copy.finish(copy.buffer.data() + (end - hopper->buffer.data()));
    }

  private:
    template <class T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T>
    void add(T value) {
        std::memcpy(end, &value, sizeof value);
        end += sizeof value;
    }
    void add(Fixed value) { add(value.raw()); }
    void add(const UnitType* type) { add(type ? type->index + 1U : 0U); }
    void add(const Weapon* weapon) { add(weapon ? weapon->index + 1U : 0U); }
    void add(std::span<const std::byte> block) {
        add(std::uint64_t{block.size()});
        hopper->blocks.absorb(block);
    }
    void add(const std::string& text) { add(std::as_bytes(std::span(text))); }
    template <class T>
    void add(const PackedWhenKept<T>& plane) {
        add(std::as_bytes(std::span(plane.data(), plane.size())));
    }
    void add(const SharedArray<std::uint8_t>& plane) {
        add(std::as_bytes(std::span(plane.data(), plane.size())));
    }

    template <class T>
    void add(const Owned<T>& record) {
        add(static_cast<bool>(record));
        if (record) add(*record);
    }
    template <class T, std::size_t N>
    void add(const std::array<T, N>& items) {
        Fold fold = *this;
        for (const T& item : items) fold(item);
        end = fold.end;
    }
    template <class T, class Allocator>
    void add(const std::vector<T, Allocator>& items) {
        add(static_cast<std::uint32_t>(items.size()));
        Fold fold = *this;
        for (const T& item : items) fold(item);
        end = fold.end;
    }
    template <class Key, class T>
    void add(const std::map<Key, T>& items) {
        add(static_cast<std::uint32_t>(items.size()));
        Fold fold = *this;
        for (const auto& [key, item] : items) fold(key, item);
        end = fold.end;
    }
    template <class T>
    requires requires(Fold& fold, const T& record) { fields(fold, record); }
    void add(const T& record) {
        Fold fold = *this;
        fields(fold, record);
        end = fold.end;
    }

    Hopper* hopper;
    std::byte* end;  // Of what is packed.
};

void foldScript(Fold& fold, const UnitScript& script) {
    fold(static_cast<bool>(script), script.activated, script.inBuildStance, script.busy, script.yardOpen);
    fold(script.buggerOff, script.armored, script.moveRate, script.sfxOccupy, script.turnSign,
         script.turnedInPlace);
    fold(script.dead, script.activatePending);
    fold(script.machine.contents());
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
    fold(std::as_bytes(std::span(movement.rirozoCourseHeadways)));
    for (const RirozoStillHeadway& still : movement.rirozoStillHeadways)
        fold(still.headway.startX.raw() ^ still.headway.turnSum,
             still.headway.startZ.raw() ^ still.windowTicks);
}

std::uint64_t digestOf(const World& world, const DigestTrace& trace) {
    Hopper hopper;
    Fold fold(hopper);
    const auto passed = [&](const char* part, const Unit* unit = nullptr) {
        if (trace) trace(part, unit, fold.soFar());
    };
    fold(world.clock.tick, world.rules.mapDigest, world.rules.pathfindingMode, world.roster.playerLimit,
         world.clock.orderSerial);
    fold(world.combat.shotSerial, world.roster.nextUnitId);
    passed("map, numbers of orders, shots and units");
    fold(world.clock.gameSeed);
    if (world.clock.crtUsed) fold(world.clock.crtSeed);
    passed("random generators");

    fold(world.rules.doubleSight, world.rules.trueLineOfSight, world.rules.mapExplored,
         world.rules.fullVision);
    fold(world.rules.powerCodes, world.rules.doubleDamage, world.rules.halfDamage,
         world.rules.exploredViewPlayers, world.rules.mapExploredPlayers);
    fold(world.rules.buildRestricted, world.rules.buildRestrictions, world.rules.typeSettings,
         world.rules.unitLimit);
    fold(world.rules.commanderDeathContinues, world.rules.patrolReclaim);
    passed("rules");
    fold(world.weather.windEnabled, world.weather.wind.speed, world.weather.wind.direction,
         world.weather.wind.nextTick);
    fold(world.weather.meteor.weapon, world.weather.meteor.radius);
    const MeteorStorm& storm = world.weather.storm;
    fold(storm.gap, storm.duration, storm.interval, storm.centreX, storm.centreZ);
    fold(storm.nextStorm, storm.stormEnd, storm.nextShot, storm.scheduled, storm.running);
    passed("weather");
    fold(world.economy.defaultMetal, world.economy.metalPlane);
    passed("metal in the ground");

    fold(world.roster.players, world.roster.winningTeam);
    passed("players");
    fold(static_cast<std::uint32_t>(world.roster.units.size()));
    passed("number of units");
    for (const Unit& unit : world.roster.units) {
        fold(unit);
        passed("unit", &unit);
    }
    for (std::size_t place = 0; place < world.scripts.unitScripts.size(); ++place) {
        foldScript(fold, world.scripts.unitScripts[place]);
        passed("script of unit", &world.roster.units[place]);
    }
    fold(world.scripts.scriptedOrders, world.scripts.nextArrival, world.scripts.nextWave,
         world.scripts.releasedWaves);
    passed("arrivals");
    fold(world.combat.projectiles, world.combat.weaponBursts, world.combat.deathBlasts);
    passed("shots and explosions");
    fold(world.combat.corpses, world.combat.corpseSinks, world.terrain.features);
    passed("wrecks and features");
    fold(world.sight.exploredPlane, world.sight.viewCounts, world.sight.lingeringSight);
    passed("sight");
    for (int player = 0; player < playerSlots; ++player) fold(world.roster.entitySlots.slots(player));

    fold(world.terrain.searchPlanes.size(), world.terrain.activeSearchPlane);
    for (const SearchGradePlane& plane : world.terrain.searchPlanes)
        fold(plane.type, plane.standing, plane.countedBefore, plane.excludedUnit, plane.checksum);
    for (const std::vector<std::int32_t>& pads : world.movement.airPads)
        if (!pads.empty()) fold(pads);
    if (!world.movement.convoys.empty()) fold(world.movement.convoys.checksum());
    passed("route searches, air pads and convoys");
    if (world.navigator) foldNavigation(fold, *world.navigator, world.movement);
    passed("group navigator");
    std::uint64_t hash = fold.finish();
    foldScripts(world, hash);
    if (trace) trace("mission and scenario", nullptr, hash);
    return hash;
}

}  // namespace

std::uint64_t World::stateHash() const {
    requireRunnable();
    return digestOf(*this, {});
}

void traceDigest(const World& world, const DigestTrace& trace) { digestOf(world, trace); }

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
