/*
 * Decides whether one condition of a rule is true for a player. holds picks by the condition's
 * code and compares a figure from the script's state, the census or the economy with the
 * condition's number. Comparisons of rank go through leads, which sets the player's figure against
 * those of the others in play. Asking is not free of effects: randomPercent draws from the world's
 * generator, and the census may fill its lists.
 */
#include "sim/scenario/evaluation.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <functional>

namespace vh::sim::scenario {
namespace {

// A condition without a type reads the count of deaths.firstType. A type with no entry counts as
// 0.
int deathCount(const ScenarioPlayer::Deaths& deaths, const UnitType* type) {
    const auto found = deaths.byType.find(type ? type->name : deaths.firstType);
    return found == deaths.byType.end() ? 0 : found->second;
}

// A tie with anybody is no lead. Teams play no part.
bool leads(const Evaluation& now, int player, auto&& figureOf, auto&& isBetter) {
    // With 5 against 5 neither greater nor less is true, so neither MostKills nor FewestKills
    // holds. With no other player in play the loop finds no rival and the answer is true for both.
    const int own = figureOf(player);
    for (int other = 0; other < now.playerCount(); ++other)
        if (other != player && now.inPlay(other) && !isBetter(own, figureOf(other))) return false;
    return true;
}

// Counts players, not units, and leaves out those who are defeated or take no part.
int enemiesOf(const Evaluation& now, int player) {
    int count = 0;
    for (int other = 0; other < now.playerCount(); ++other)
        count += now.inPlay(other) && !now.world.allied(player, other);
    return count;
}

// Because the smaller figure is compared, ResourcesBelow holds when either resource is short and
// ResourcesAbove needs both. Energy 500 and metal 80 give 80, which is below 100.
float scarcerResource(const World& world, int player) {
    const PlayerEconomy& economy = world.roster.players[static_cast<std::size_t>(player)].economy;
    return std::min(economy.energy, economy.metal);
}

bool randomPercent(World& world, std::int32_t percent) {
    world.clock.crtUsed = true;
    const std::int32_t draw = world.crtRand();
    // Multiplies crosswise instead of dividing, so no fraction is lost, and in 64 bits, so a huge
    // percent cannot overflow. At 0 or less it never holds for a draw of 0 or more, but the number
    // has been drawn all the same.
    return std::int64_t{percent} * crtRandRange > std::int64_t{draw} * 100;
}

}  // namespace

bool holds(Evaluation& now, int player, const Condition& condition) {
    const ScenarioPlayer& state = now.stateOf(player);
    const std::int32_t number = condition.number;
    // These three run when a case calls them, so conditions that do not ask about regions leave
    // the census unfilled.
    const auto kills = [&](int whose) { return deathCount(now.stateOf(whose).kills, condition.type); };
    const auto losses = [&](int whose) { return deathCount(now.stateOf(whose).losses, condition.type); };
    const auto units = [&](int whose) { return now.census.countControlled(whose, condition); };
    // Looks up without creating: a timer or flag that was never set stays unset, and then neither
    // its Above nor its Below condition holds.
    const auto timer = state.timers.find(condition.timer);
    const auto flag = state.flags.find(condition.flag);

    using enum crt::ConditionCode;
    // clang-format off
    switch (condition.code) {
        case AtStart:             return now.atStart;
        // Both time tests are strict, so at exactly `number` seconds neither holds. The product is
        // taken in 64 bits because `number` may be anything.
        case TimeAfter:           return now.script.elapsedTicks > std::int64_t{number} * ticksPerSecond;
        case TimeBefore:          return now.script.elapsedTicks < std::int64_t{number} * ticksPerSecond;
        case TimerAbove:          return timer != state.timers.end() && timer->second.value > number;
        case TimerBelow:          return timer != state.timers.end() && timer->second.value < number;
        case KillsAbove:          return kills(player) > number;
        case KillsBelow:          return kills(player) < number;
        case MostKills:           return leads(now, player, kills, std::greater());
        case FewestKills:         return leads(now, player, kills, std::less());
        case LossesAbove:         return losses(player) > number;
        case LossesBelow:         return losses(player) < number;
        case MostLosses:          return leads(now, player, losses, std::greater());
        case FewestLosses:        return leads(now, player, losses, std::less());
        case MostUnitsInRegion:   return leads(now, player, units, std::greater());
        case FewestUnitsInRegion: return leads(now, player, units, std::less());
        case UnitsInRegionAbove:  return units(player) > number;
        case UnitsInRegionBelow:  return units(player) < number;
        case FlagAbove:           return flag != state.flags.end() && flag->second > number;
        case FlagBelow:           return flag != state.flags.end() && flag->second < number;
        case Always:              return true;
        case Never:               return false;
        case EnemiesBelow:        return enemiesOf(now, player) < number;
        case EnemiesAbove:        return enemiesOf(now, player) > number;
        case RandomPercent:       return randomPercent(now.world, number);
        case ResourcesBelow:      return scarcerResource(now.world, player) < static_cast<float>(number);
        case ResourcesAbove:      return scarcerResource(now.world, player) > static_cast<float>(number);
    }
    // clang-format on
    return false;
}

}  // namespace vh::sim::scenario
