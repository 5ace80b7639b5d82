#include "client/driver/capture.h"

#include "client/driver/unit_capture.h"
#include "client/frame/snapshots.h"
#include "sim/economy/stores.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace vh::client {

namespace {

constexpr std::size_t unitsForPool = 2000, unitsInBlock = 64;
constexpr unsigned poolThreads = 4;

std::int32_t scoreOf(const sim::World& world, const sim::PlayerStats& stats) {
    return scoreFor(world.clock.tick, stats.kills, world.rules.timeMultiplier, world.rules.killMultiplier);
}

std::string_view sideOf(const sim::World& world, int player) {
    const auto first = std::ranges::find_if(world.roster.units, [player](const sim::Unit& unit) {
        return unit.owner == player && unit.type && !unit.type->side.empty();
    });
    return first == world.roster.units.end() ? std::string_view() : first->type->side;
}

void capturePlayer(const sim::World& world, const sim::Player& player, FramePlayer& out) {
    const sim::PlayerEconomy& e = player.economy;
    out.shareFlags = e.sharing;
    out.metal = e.metal, out.metalMax = e.metalStorage;
    out.energy = e.energy, out.energyMax = e.energyStorage;
    out.metalIncome = e.metalIncome, out.metalExpense = e.metalExpense;
    out.energyIncome = e.energyIncome, out.energyExpense = e.energyExpense;
    out.metalProduced = e.metalProduced, out.metalOverflow = e.metalWasted;
    out.energyProduced = e.energyProduced, out.energyOverflow = e.energyWasted;

    const sim::PlayerStats& stats = player.stats;
    out.score = scoreOf(world, stats);
    out.kills = stats.kills, out.losses = stats.losses;
    out.unitCount = stats.unitCount, out.unitsSpawned = stats.unitsSpawned;
    out.combatHits = stats.combatCount;
    out.danceWord = stats.dancers.size(), out.danceKind = stats.danceKind;
    out.team = player.team;
    out.defeated = player.defeated;
}

// The World measures the stores when it first settles the accounts. A mission waits before that, on show.
void measureStores(const sim::World& world, Frame& frame) {
    std::array<std::vector<const sim::Unit*>, seatCount> owned;
    for (const sim::Unit& unit : world.roster.units)
        if (unit.alive() && unit.type && isSeat(unit.owner))
            owned[static_cast<std::size_t>(unit.owner)].push_back(&unit);
    for (int seat = 0; seat < std::min(frame.playerCount, seatCount); ++seat) {
        const auto index = static_cast<std::size_t>(seat);
        const sim::Stores stores = sim::storesOf(world.roster.players[index].economy, owned[index]);
        frame.players[index].energyMax = stores.energy;
        frame.players[index].metalMax = stores.metal;
    }
}

void capturePlayers(const sim::World& world, const Frame& previous, Frame& frame) {
    frame.playerCount = world.playerCount();
    frame.winningTeam = world.roster.winningTeam;
    frame.showGameTime = world.scripts.scenario && world.scripts.scenario->showGameTime;
    for (int seat = 0; seat < std::min(frame.playerCount, seatCount); ++seat) {
        const sim::Player& player = world.roster.players[static_cast<std::size_t>(seat)];
        FramePlayer& out = frame.players[static_cast<std::size_t>(seat)];
        capturePlayer(world, player, out);
        out.side = previous.player(seat).side;
        if (out.side.empty() && player.stats.unitCount > 0) out.side = sideOf(world, seat);
    }
    if (world.clock.tick == 0) measureStores(world, frame);
}

float motionExtent(const UnitR& u) {
    return std::max({std::abs(u.x - u.fromX - u.fromSwapX), std::abs(u.z - u.fromZ - u.fromSwapZ),
                     std::abs(u.swapX), std::abs(u.swapZ)});
}

}  // namespace

Capture::Capture(const sim::World& world, const sim::TypeRegistry& registry)
    : corpseOfType(registry.types().size(), -1) {
    for (const auto& [name, corpse] : world.terrain.corpseTypes)
        if (const sim::UnitType* const type = registry.find(name); type && type->index < corpseOfType.size())
            corpseOfType[type->index] = corpse;
}

ThreadPool& Capture::pool() { return capturePool ? *capturePool : capturePool.emplace(poolThreads); }

void Capture::events(sim::World& world, const ViewerFacts& viewerFacts, Snapshots& snapshots) {
    eventCapture.capture(world, viewerFacts, fresh);
    snapshots.events.add(fresh);
}

void Capture::captureUnits(const sim::World& world, const ViewerFacts& viewerFacts, const Frame& previous,
                           Frame& frame) {
    const auto& units = world.roster.units;
    const UnitCapture shared{world, viewerFacts, frame, previous.epoch == frame.epoch ? &previous : nullptr,
                             corpseOfType};
    frame.units.resize(units.size());
    const auto captureBlocks = [&](std::size_t first, std::size_t end) {
        for (std::size_t slot = first * unitsInBlock; slot < std::min(end * unitsInBlock, units.size());
             ++slot) {
            shared.write(units[slot], frame.units[slot]);
            if (units[slot].type) sensors.detect(world, frame, units[slot], frame.units[slot]);
        }
    };
    const std::size_t blocks = (units.size() + unitsInBlock - 1) / unitsInBlock;
    if (units.size() >= unitsForPool) return pool().parallelFor(blocks, captureBlocks);
    captureBlocks(0, blocks);
}

void Capture::indexUnits(Frame& frame) {
    frame.liveUnits.clear(), frame.buildEntries.clear(), frame.airEntries.clear(), points.clear();
    frame.maxCorpseExtent = 0;
    frame.maxMotionExtent = 0;
    for (std::uint32_t slot = 0; slot < frame.units.size(); ++slot) {
        const UnitR& unit = frame.units[slot];
        if (!unit.type) continue;
        const auto id = static_cast<std::size_t>(unit.id);
        if (id >= frame.idToSlot.size()) frame.idToSlot.resize(id + 1, Frame::noSlot);
        frame.idToSlot[id] = slot;

        const auto entry = static_cast<std::int32_t>(frame.liveUnits.size());
        frame.liveUnits.push_back(&unit);
        points.push_back(unit.point());
        if (unit.type->canFly) frame.airEntries.push_back(entry);
        if (unit.type->builder && std::ranges::any_of(unit.orders, &RenderOrder::hasSite))
            frame.buildEntries.push_back(entry);
        if (!unit.alive())
            frame.maxCorpseExtent = std::max({frame.maxCorpseExtent, unit.corpseFootX, unit.corpseFootZ});
        frame.maxMotionExtent = std::max(frame.maxMotionExtent, motionExtent(unit));
    }
    frame.grid.build(points);
}

void Capture::frame(sim::World& world, const ViewerFacts& viewerFacts, Snapshots& snapshots,
                    std::uint64_t nowNs) {
    const auto [frame, previous] = snapshots.beginCapture();
    frame.tick = world.clock.tick;
    frame.capturedNs = nowNs;
    frame.tickMs = 1000 * tickSeconds / std::max(viewerFacts.animSpeed, 0.1f);

    fog.capture(world, viewerFacts, frame);
    sensors.gather(world, viewerFacts);
    captureUnits(world, viewerFacts, previous, frame);
    indexUnits(frame);
    capturePlayers(world, previous, frame);

    // A bare assignment would allocate in every tick of a battle that grows.
    frame.projectiles.reserve(std::bit_ceil(world.combat.projectiles.size()));
    frame.projectiles = world.combat.projectiles;
    const sim::Wind& wind = world.weather.wind;
    frame.wind = {wind.minSpeed, wind.maxSpeed, wind.speed, wind.direction, wind.serial};
    frame.sequenceDone = world.scripts.benchMark;
    snapshots.publish();
}

MatchFacts factsOf(const sim::World& world) {
    const sim::Rules& rules = world.rules;
    const sim::Economy& economy = world.economy;
    return {.featTypes = world.terrain.featTypes,
            .gravityPerTick = rules.gravityPerTick,
            .pathfindingMode = rules.pathfindingMode,
            .doubleSight = rules.doubleSight,
            .lavaWorld = rules.lavaWorld,
            .noSeaLevelTrigger = rules.noSeaLevelTrigger,
            .unitLimit = rules.unitLimit,
            .mapDigest = rules.mapDigest,
            .buildRestricted = rules.buildRestricted,
            .buildRestrictions = rules.buildRestrictions,
            .metalPlane = {economy.metalPlane.begin(), economy.metalPlane.end()},
            .metalPlaneWidth = economy.metalPlaneWidth,
            .metalPlaneHeight = economy.metalPlaneHeight,
            .defaultMetal = economy.defaultMetal,
            .depositSpots = economy.depositSpots,
            .timeMultiplier = rules.timeMultiplier,
            .killMultiplier = rules.killMultiplier,
            .benchRunning = world.scripts.benchRunning};
}

}  // namespace vh::client
