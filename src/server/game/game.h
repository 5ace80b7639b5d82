#pragma once

#include "net/replays/recording.h"
#include "server/game/benchmark_ramp.h"
#include "server/game/hash_judge.h"
#include "server/game/pacer.h"
#include "server/game/seat_waits.h"
#include "server/game/tick_log.h"
#include "server/limits/patience.h"
#include "server/limits/runner.h"
#include "server/referee/referee.h"

namespace vh::srv {

constexpr int noSeat = -1;

// Why a game cannot go on.
struct Breakdown {
    std::string text;         // for the players
    const char* closeReason;  // for the log lines of their connections
    const char* endReason;    // for the log line of the game
};

// A game that has started. It knows seats and ticks; who is connected to it is the room's business.
struct Game {
    Game(std::shared_ptr<Referee> built, std::unique_ptr<Worker> thread, const SeatWaits& seatWaits);

    // The next tick to close, which is also the number of ticks that have been played.
    std::uint32_t tick() const { return log.ticks(); }
    bool isOver() const { return overReason != nullptr; }
    bool standsStill() const { return paused || isOver() || waits.anyAwaited(); }

    // While a tick is in flight only the worker touches the referee.
    std::shared_ptr<Referee> referee;
    std::unique_ptr<Worker> worker;
    struct Flight {
        Task<TickResult> tick;
        Patience patience;
    };
    std::optional<Flight> inFlight;

    // These stay as they were at the start.
    std::uint64_t dataHash, mapDigest;
    std::array<net::SlotInfo, net::seatCount> startSeats;
    Time startedAt;

    // What the next tick takes.
    std::vector<net::Event> events;
    std::array<std::uint32_t, net::seatCount> lastOrder = {};
    int firstSeat = 0;  // Seats take turns at being first to use a tick's room for selection orders.
    BenchmarkRamp ramp;

    // What the ticks have left.
    TickLog log;
    // When each of the last few ticks was sent, by its number. Clients report every fourth.
    std::array<Time, 4> sentAt;
    Time lastTickAt() const { return sentAt[(tick() - 1) % sentAt.size()]; }
    std::vector<net::ReplayCheck> checks;
    HashJudge judge;
    Standing standing;

    // What each seat's commands take of the log, and the seats that have taken too much of it to be heard.
    std::array<std::uint64_t, net::seatCount> logged = {};
    std::bitset<net::seatCount> muted;
    // For how long the log lasts, as the players heard last. They hear it again at half of that, from ten on.
    static constexpr std::uint64_t wellAhead = 20;
    std::uint64_t minutesLeftTold = wellAhead;

    Pacer pacer;
    bool paused = false;
    SeatWaits waits;
    std::array<ResumeToken, net::seatCount> tokens;
    std::array<ResumeToken, net::seatCount> lostTokens;  // of the seats that an AI took over
    int hostSeat = noSeat;  // Its player has the host's powers, or gets them back on returning.

    std::optional<Breakdown> breakdown;
    const char* overReason = nullptr;
    // An ended game stays for as long as its late watchers make progress on its log.
    std::optional<std::uint64_t> drained;
    Time drainedAt;
};

// Hands the next tick to the game's worker. No tick may be in flight.
void submitTick(Game& game, TickInput input, Time now);

// Takes the result of the tick in flight, if it is there. Returns nothing unless the log has grown by that
// tick; one that failed or did not fit the log leaves a breakdown instead.
std::optional<TickResult> collectTick(Game& game, std::uint32_t gameId, Time now);

// Breaks off a game whose tick never ends. Returns that tick, which goes on without the game; nothing while
// there is hope.
std::optional<Task<TickResult>> giveUpTick(Game& game, std::uint32_t gameId, Time now);

void failSimulation(Game& game);

}  // namespace vh::srv
