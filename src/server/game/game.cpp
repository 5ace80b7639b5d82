/*
 * Moves a game from tick to tick by having its worker run the referee. submitTick hands over the
 * input, collectTick takes the result once it is ready and enters it in the log, and giveUpTick
 * lets go of a tick that has run too long. A failed simulation becomes game.breakdown rather than
 * an exception, and from then on collectTick returns nothing.
 */
#include "server/game/game.h"

#include "base/report.h"

#include <utility>

namespace vh::srv {

namespace {

std::optional<TickResult> resultOf(Task<TickResult> task, std::uint32_t gameId) {
    try {
        return task.take();
    } catch (const std::exception& fault) {
        logLine("game %u simulation failed: %s", gameId, fault.what());
    } catch (...) {
        logLine("game %u simulation failed: unknown simulation failure", gameId);
    }
    return {};
}

// The replay ends with the tick that broke, so that playing it leads to the fault again.
void breakOff(Game& game, std::uint32_t gameId, const TickResult& broken) {
    logLine("game %u simulation failed at tick %u: %s", gameId, game.tick(), broken.fault.c_str());
    game.log.append(broken.bundle);
    failSimulation(game);
}

}  // namespace

Game::Game(std::shared_ptr<Referee> built, std::unique_ptr<Worker> thread, const SeatWaits& seatWaits)
    : referee(std::move(built)),
      worker(std::move(thread)),
      dataHash(referee->dataHash()),
      mapDigest(referee->mapDigest()),
      standing(referee->standing()),
      waits(seatWaits) {}

void submitTick(Game& game, TickInput input, Time now) {
    input.tick = game.tick();
    // Events that come in while this tick is in flight gather in the emptied list for the next
    // one.
    input.events = std::exchange(game.events, {});
    // The task shares ownership of the referee, so a tick that has been given up can still use it
    // after the game has let go.
    const Task<TickResult> tick(*game.worker, [referee = game.referee, owned = std::move(input)]() mutable {
        return referee->play(std::move(owned));
    });
    game.inFlight = Game::Flight{tick, Patience(now)};
}

std::optional<TickResult> collectTick(Game& game, std::uint32_t gameId, Time now) {
    if (!game.inFlight || !game.inFlight->tick.ready()) return {};
    std::optional<TickResult> result = resultOf(std::exchange(game.inFlight, std::nullopt)->tick, gameId);
    if (game.breakdown) return {};  // Somebody has ended it meanwhile.
    // Unlike a tick with a fault, one that exceeds a memory limit does not enter the log.
    if (!result) failSimulation(game);
    else if (!result->fault.empty()) breakOff(game, gameId, *result);
    else if (result->outgrown) game.breakdown = {"game memory limit reached", "game stopped", "memory limit"};
    else if (result->overBudget)
        game.breakdown = {"game replay memory limit reached", "game stopped", "replay memory limit"};
    if (game.breakdown) return {};

    // Everything up to the append needs tick() to be the number of this tick; afterwards it is one
    // higher, as the pacer needs it. Tick 7 goes to sentAt[3], where lastTickAt finds it once
    // tick() is 8.
    if (result->stateHash) game.judge.noteReferee(game.tick(), *result->stateHash);
    if (result->posDigest) game.checks.push_back({game.tick(), *result->stateHash, *result->posDigest});
    game.standing = result->standing;
    game.sentAt[game.tick() % game.sentAt.size()] = now;
    game.log.append(result->bundle);
    for (std::size_t seat = 0; seat < game.logged.size(); ++seat) game.logged[seat] += result->logged[seat];
    game.pacer.advance(game.tick(), now);
    game.waits.noteTick();
    return result;
}

std::optional<Task<TickResult>> giveUpTick(Game& game, std::uint32_t gameId, Time now) {
    // Two thousand times what a tick may take, so that no machine is too slow for it.
    constexpr Micros longest = 60s;
    // A tick that is ready is left for collectTick, however long it took.
    if (!game.inFlight || game.inFlight->tick.ready() || !game.inFlight->patience.isSpent(longest, now))
        return {};
    logLine("game %u simulation failed at tick %u: it has not ended for %llds", gameId, game.tick(),
            wholeSeconds(longest));
    failSimulation(game);
    return std::exchange(game.inFlight, std::nullopt)->tick;
}

void failSimulation(Game& game) {
    game.breakdown = {"game simulation failed", "game stopped", "simulation failure"};
}

}  // namespace vh::srv
