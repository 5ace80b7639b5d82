#include "server/ai/controller.h"

#include "net/wire/click.h"
#include "server/ai/air_task.h"
#include "server/ai/builder_task.h"
#include "server/ai/defence.h"
#include "server/ai/detours.h"
#include "server/ai/economy_task.h"
#include "server/ai/giving_up.h"
#include "server/ai/marching.h"
#include "server/ai/neighbours.h"
#include "server/ai/profile_script.h"
#include "server/ai/site_search.h"
#include "server/ai/squads.h"
#include "server/ai/stocktaking.h"
#include "server/ai/strikes.h"
#include "server/ai/yards.h"
#include "sim/core/ticks.h"

#include <unordered_set>

namespace vh::ai {
namespace {

constexpr Tick second = sim::ticksPerSecond;

// True when the task is due; it is then due again after the pause.
bool isDue(Tick now, Tick& dueAt, Tick pause) {
    if (now < dueAt) return false;
    dueAt = now + pause;
    return true;
}

void begin(Turn& turn) {
    Brain& brain = turn.brain;
    if (!brain.survey) brain.survey = surveyMap(turn.world, brain.registry);
    brain.lastAction.at = turn.now;
    brain.builders.landLattice = drawLattice(brain.dice, 10);
    brain.builders.waterLattice = drawLattice(brain.dice, 20);
    noteHomes(turn);
    countBase(turn);
    appraiseTypes(turn);
    if (turn.temper.smart) blockDryTypes(turn);
}

void reviewArmy(Turn& turn) {
    assignSquads(turn);
    taskGiveUp(turn);
    if (!turn.temper.smart) return;
    if (turn.temper.aggressive) {
        retarget(turn, turn.brain.squads.land);
        retarget(turn, turn.brain.squads.sea);
    }
    if (turn.temper.wary || !turn.temper.aggressive) taskDefend(turn);
    if (!turn.temper.aggressive) taskPeace(turn);
    if (turn.temper.wary) taskRetreat(turn);
    clearYards(turn);
    taskDetours(turn);
}

// What a computer player does in a tick, and how often.
void think(Turn& turn) {
    Brain& brain = turn.brain;
    Schedule& due = brain.schedule;
    const Tick now = turn.now;
    if (!std::exchange(due.begun, true)) begin(turn);
    watchCommander(turn);
    if (--due.untilReview == 0) {
        due.untilReview = second;
        reviewArmy(turn);
    }
    if (isDue(now, due.economy, second)) taskEconomy(turn);
    if (isDue(now, due.landStrike, 10 * second)) taskStrike(turn, brain.squads.land);
    if (isDue(now, due.landFollow, 5 * second)) taskFollow(turn, brain.squads.land);
    if (isDue(now, due.builders, turn.temper.smart ? second : 3 * second)) taskBuilders(turn);
    if (isDue(now, due.seaStrike, 10 * second)) taskStrike(turn, brain.squads.sea);
    if (isDue(now, due.seaFollow, 5 * second)) taskFollow(turn, brain.squads.sea);
    if (isDue(now, due.air, second)) {
        due.air += brain.dice.draw() % (30 * second);
        taskAir(turn);
    }
    if (now >= brain.base.countedAt + second) {
        countBase(turn);
        if (brain.dice.below(30) == 0) appraiseTypes(turn);
    }
}

// Lets the attacks on one enemy travel as one order, as those of a person's click do. In a war thousands of
// soldiers get new targets every minute, and with a command for each the match's log would soon be full.
std::vector<net::Command> joinAttacks(std::span<const net::Command> given, std::uint32_t& orderCounter) {
    std::vector<net::Command> attacks, others;
    std::unordered_set<UnitId> told;
    for (const net::Command& command : given) {
        // The attacks go first, so whatever a unit is told before its attack keeps that where it is.
        const bool isFirst = told.insert(command.unit).second;
        const bool joins = isFirst && command.type == net::Cmd::Attack && command.flags == net::queueReplace;
        (joins ? attacks : others).push_back(command);
    }
    std::ranges::stable_sort(attacks, {}, &net::Command::param);
    std::vector<net::Command> joined = packClick(attacks, {}, orderCounter);
    joined.insert(joined.end(), others.begin(), others.end());
    return joined;
}

}  // namespace

Controller::Controller(int player, const sim::TypeRegistry& types, std::uint32_t seed, Difficulty difficulty)
    : mind(std::make_unique<Brain>(player, seed, types, temperOf(difficulty))) {}
Controller::Controller(Controller&&) noexcept = default;
Controller& Controller::operator=(Controller&&) noexcept = default;
Controller::~Controller() = default;

void Controller::setCampaign(bool campaign) { mind->temper.campaign = campaign; }
void Controller::setClassicProfile(const ClassicProfileScript& script) {
    mind->types.useProfile(script.text, mind->temper.level);
}
void Controller::setSurvey(std::shared_ptr<const MapSurvey> survey) { mind->survey = std::move(survey); }

void Controller::tick(const sim::World& world, std::uint32_t tick, const Emit& emit) {
    if (mind->schedule.untilFirst > 0) {
        --mind->schedule.untilFirst;
        return;
    }
    std::vector<net::Command> given;
    const Emit note = [&](const net::Command& command) { given.push_back(command); };
    Turn turn(world, *mind, tick, note);
    think(turn);
    std::ranges::for_each(joinAttacks(given, mind->nextOrder), emit);
}

int Controller::player() const { return mind->player; }

}  // namespace vh::ai
