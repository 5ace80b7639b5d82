/*
 * Translates a room's options and seats into the config of a match. Each seat up to the last one
 * taken becomes a slot with the same index, and an AI's level decides its income and its manner.
 * For a mission, the room's choices of pathfinding, sight, fog, map scenario and cheat codes are
 * passed over, and the config's defaults stay.
 */
#include "sim/setup/room_match.h"

#include "data/archives/sides.h"

#include <algorithm>

namespace vh::net {

namespace {

// What an AI of each level earns, as a share of a person's income.
constexpr std::array<float, 10> incomeOfLevel = {0.8F, 0.65F, 0.8F,  1.0F, 1.5F,
                                                 2.0F, 0.7F,  0.65F, 0.5F, 1.0F};

bool isSeated(const SlotInfo& seat) { return seat.kind == SeatKind::Human || seat.kind == SeatKind::Ai; }

sim::MatchSlot slotFor(const SlotInfo& seat) {
    sim::MatchSlot slot;
    slot.active = isSeated(seat);
    // Wraps a side number that is too high: 5 among 2 sides becomes 1. The max keeps the division
    // valid when no sides are loaded.
    slot.side = seat.side % std::max(1, sides::count());
    slot.team = seat.team;
    if (seat.kind != SeatKind::Ai) return slot;
    // A level beyond RetailHard is played as Normal, which also bounds the index into
    // incomeOfLevel. A new level needs an entry there.
    const AiLevel level = seat.aiLevel <= AiLevel::RetailHard ? seat.aiLevel : AiLevel::Normal;
    const bool isRetail =
        level == AiLevel::RetailEasy || level == AiLevel::RetailMedium || level == AiLevel::RetailHard;
    slot.isAi = true;
    slot.defensive =
        level == AiLevel::Defensive || level == AiLevel::AbsurdlyDefensive || level == AiLevel::Passive;
    slot.safeNukes = !isRetail;
    slot.resourceMultiplier = incomeOfLevel[static_cast<std::size_t>(level)];
    return slot;
}

}  // namespace

sim::MatchConfig matchConfigFor(const GameOptions& options, const std::array<SlotInfo, seatCount>& seats,
                                std::uint32_t seed, bool mission) {
    sim::MatchConfig config;
    config.unitCap = options.unitCap;
    config.commanderDeathContinues = options.commanderContinues != 0;
    config.startingArmy = options.stress != 0;
    // Any other value but 0 still gives the army, but not at once.
    config.startingArmyAtOnce = options.stress == 1;
    config.benchmarkLevel = options.benchmark;
    if (options.startMode != fixedStarts)
        config.startMode =
            options.startMode == startsBySeat ? sim::StartMode::BySlot : sim::StartMode::Random;
    config.seed = seed;
    // The room counts in hundreds: 10 means 1000 metal.
    config.startMetal = static_cast<float>(options.startMetal) * 100.0F;
    config.startEnergy = static_cast<float>(options.startEnergy) * 100.0F;
    config.trueLineOfSight = mission || options.losTrue != 0;
    if (!mission) {
        config.pathfinding = static_cast<sim::PathfindingMode>(options.pathfindingMode);
        config.doubleSight = options.doubleSight != 0;
        config.mapScenario = options.mapScenario != 0;
        config.cheatCodes = options.cheatCodes != 0;
        config.cheatCodesExplored = options.cheatCodes != 0 && options.fog != notExplored;
        // Full vision differs from notExplored too, so it sets this as well as fullVision.
        config.mapExplored = options.fog != notExplored;
        config.fullVision = options.fog == fullVision;
    }

    // Slot i is always seat i, so empty seats between players stay.
    const auto lastSeated = std::find_if(seats.rbegin(), seats.rend(), isSeated).base();
    // With players in seats 0 and 3 there are four slots, the middle two inactive. With nobody
    // seated there is still one.
    const auto end = std::max(lastSeated, seats.begin() + 1);
    std::transform(seats.begin(), end, std::back_inserter(config.slots), slotFor);
    return config;
}

}  // namespace vh::net
