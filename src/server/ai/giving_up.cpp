#include "server/ai/giving_up.h"

#include "sim/world/scenario_state.h"

namespace vh::ai {

void taskGiveUp(Turn& turn) {
    constexpr Tick patience = 3600;
    // There, those who only stand about have their part, too.
    if (turn.temper.campaign || hasScenarioOutcomes(turn.world)) return;
    Tick& giveUpAt = turn.brain.giveUpAt;
    const auto hasTask = [](const Unit* unit) {
        const bool isTower = !isMobile(*unit->type) && !unit->type->weapons.empty();
        return isTower || !unit->orders.empty();
    };
    if (turn.brain.base.builderCount > 0 || std::ranges::any_of(turn.own(), hasTask)) {
        giveUpAt = turn.now + patience;
    } else if (giveUpAt != 0 && turn.now >= giveUpAt) {
        for (const Unit* const unit : turn.own()) turn.selfDestruct(unit->id);
        giveUpAt = 0;  // A second command would take the first one back.
    }
}

}  // namespace vh::ai
