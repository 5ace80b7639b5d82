#include "server/rooms/ticks.h"

#include "base/report.h"
#include "server/game/thread_share.h"
#include "server/rooms/memory.h"
#include "server/rooms/publish.h"
#include "server/rooms/waits.h"
#include "sim/core/ticks.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

namespace {

// A game that cannot close its tick looks again this much later.
constexpr Millis retryWhileLoading = 100ms, retryWhileLagging = 5ms;

// A game is played for its players, or for those who watch its computer players.
bool hasAudience(const Room& room) {
    return std::ranges::any_of(room.members, [&](const Member& member) {
        return !member.isWatcher() || room.count(net::SeatKind::Ai) > 0;
    });
}

bool isTicking(const Room& room) {
    const Game& game = *room.game;
    return !game.standsStill() && !game.inFlight && !game.breakdown && hasAudience(room);
}

// The players set the pace, and the slowest of them counts. When nobody plays any more, those who look on set
// it, beaten or from the start. But one who comes late, or never says how far he is, must not stop the
// others: the fastest counts, and even he cannot keep a match of computer players from its end for ever.
bool isHeldBack(const Room& room, Time now) {
    const Game& game = *room.game;
    const auto isPlayer = [&](const Member& member) {
        return room.isInPlay(member.seat) && member.progress.loaded;
    };
    const auto isBehind = [&](const Member& member) { return member.progress.holdsBack(game.tick()); };
    if (std::ranges::any_of(room.members, isPlayer))
        return std::ranges::any_of(
            room.members, [&](const Member& member) { return isPlayer(member) && isBehind(member); });
    return std::ranges::all_of(room.members, isBehind) && now < game.lastTickAt() + game.waits.patience();
}

bool isLoading(const Room& room) {
    return room.game->tick() == 0 &&
           std::ranges::any_of(room.members, [](const Member& member) { return !member.progress.loaded; });
}

std::vector<net::Command> gatherCommands(Room& room, SharedBudgets& budgets, Time now) {
    Game& game = *room.game;
    std::vector<net::Command> commands;
    std::size_t orderBytes = 0;
    for (int i = 0; i < net::seatCount; ++i)
        if (Member* const member = room.seated((game.firstSeat + i) % net::seatCount))
            member->inbox.take(commands, orderBytes, [&](std::uint64_t work) {
                return budgets.takeInput(member->peer, 0, work, now);
            });
    game.firstSeat = (game.firstSeat + 1) % net::seatCount;
    for (const net::Command& command : commands)
        if (command.order) game.lastOrder[command.player] = command.order->number;

    if (room.options.benchmark)
        if (const auto wave = game.ramp.step(room.options.benchmark, now)) commands.push_back(*wave);
    return commands;
}

// False when the tick has to wait. While a player holds the game, the hold is counted at every turn.
bool mayCloseTick(Room& room, const Options& options, Time now) {
    Game& game = *room.game;
    if (game.standsStill()) game.waits.suspendHolds();
    if (!isTicking(room) || (now < game.pacer.due() && !game.waits.anyHolding())) return false;
    chargeHolds(room, options, now);
    if (!isHeldBack(room, now) && !isLoading(room)) return now >= game.pacer.due();
    game.pacer.restart(now + (isLoading(room) ? retryWhileLoading : retryWhileLagging), game.tick(),
                       room.options.speed);
    return false;
}

void closeTick(Room& room, ThreadShare share, const Options& options, SharedBudgets& budgets, Time now) try {
    const std::uint64_t logLimit = options.limits.replayMemory;
    TickInput input;
    input.commands = gatherCommands(room, budgets, now);
    input.replayBudget = logLimit - std::min(logLimit, room.game->log.weight());
    input.share = std::move(share);
    input.wantHash = room.count(net::SeatKind::Human) > 0;
    input.keepReplay = !options.replayDir.empty();
    submitTick(*room.game, std::move(input), now);
} catch (const std::exception& fault) {
    logLine("game %u tick submission failed: %s", room.id, fault.what());
    failSimulation(*room.game);
}

// A player is no longer heard when he has taken more of the log than he leaves free, and more than his share
// of what the players can have. So nobody can fill it and end the game for all, and equals end it together.
void muteFlooders(Room& room, const Options& options) {
    Game& game = *room.game;
    const std::uint64_t used = game.log.weight(), limit = options.limits.replayMemory;
    if (options.isAmongFriends()) return;
    const auto isPerson = [&](std::size_t seat) { return room.seats[seat].kind == net::SeatKind::Human; };
    std::uint64_t ofPeople = 0, people = 0;
    for (std::size_t seat = 0; seat < game.logged.size(); ++seat)
        if (isPerson(seat)) ofPeople += game.logged[seat], ++people;

    for (std::size_t seat = 0; seat < game.logged.size(); ++seat) {
        const std::uint64_t taken = game.logged[seat];
        const bool isFlooder = taken + used > limit && taken * people + used > limit + ofPeople;
        if (!isPerson(seat) || game.muted[seat] || !isFlooder) continue;
        game.muted[seat] = true;
        logLine("game %u: slot %zu has used up its share of the replay memory -- its commands are dropped",
                room.id, seat);
        if (Member* const player = room.seated(static_cast<int>(seat)))
            player->peer.send(net::Msg::Chat,
                              written(net::ChatMessage{"SERVER",
                                                       "you have given more orders than a match can "
                                                       "keep, and no more of them are taken"}));
    }
}

// A match ends once its log is full. Everybody hears of it while there is time to fight it out.
void warnOfFullLog(Room& room, std::uint64_t limit) {
    constexpr std::uint32_t minute = 60 * sim::ticksPerSecond;
    Game& game = *room.game;
    const std::uint32_t now = game.tick();
    if (now % minute != 0) return;
    std::uint64_t lastMinute = 0;
    for (std::uint32_t tick = now - minute; tick < now; ++tick) lastMinute += logWeight(game.log[tick]);
    const std::uint64_t minutesLeft = (limit - game.log.weight()) / lastMinute;
    if (2 * minutesLeft > game.minutesLeftTold) {
        // A minute of many orders may have been the only one.
        game.minutesLeftTold = std::clamp(minutesLeft, game.minutesLeftTold, Game::wellAhead);
        return;
    }
    game.minutesLeftTold = minutesLeft;
    const std::string text =
        formatted("this match's log is nearly full: the match ends in about %llu min",
                  static_cast<unsigned long long>(std::max<std::uint64_t>(1, minutesLeft)));
    logLine("game %u: %s", room.id, text.c_str());
    broadcast(room, net::Msg::Chat, written(net::ChatMessage{"SERVER", text}));
}

void sendTick(Room& room, const TickResult& result) {
    const ByteView bundle = room.game->log[room.game->tick() - 1];
    for (Member& member : room.members) {
        if (!member.nextLogTick) member.peer.conn.send(net::Msg::TickBundle, bundle);
        // A client sends only so many commands before it has heard of the first.
        if (!member.isWatcher() && result.unheeded[member.seat] > 0)
            member.peer.send(net::Msg::InputDropped,
                             written(net::DroppedInput{result.unheeded[member.seat], 0}));
    }
}

void announceMissionOutcome(Room& room) {
    const std::int8_t outcome = room.game->standing.missionOutcome;
    broadcast(room, net::Msg::MissionOutcome, std::array{static_cast<std::uint8_t>(outcome)});
    logLine("game %u mission %s: %s", room.id, room.mission.c_str(), outcome > 0 ? "VICTORY" : "DEFEAT");
}

}  // namespace

void closeDueTicks(Rooms& rooms, SharedBudgets& budgets, Time now) {
    const Options& options = rooms.options;
    const std::size_t running = rooms.running();
    if (std::exchange(rooms.sharedAmong, running) != running && running > 0)
        logLine("%s", describeShares(options.sim, running).c_str());

    const std::size_t sharing = running + (now < rooms.threadWantedUntil ? 1 : 0);
    std::size_t index = 0;
    for (auto& [id, room] : rooms.all) {
        if (room.game && mayCloseTick(room, options, now))
            closeTick(room, threadShare(options.sim, sharing, index), options, budgets, now);
        index += room.isRunning();
    }
}

Time nextTickDeadline(const Room& room) { return isTicking(room) ? room.game->pacer.due() : never; }

void finishTicks(Rooms& rooms, Time now) {
    for (auto& [id, room] : rooms.all) {
        if (!room.game) continue;
        const std::int8_t outcomeBefore = room.game->standing.missionOutcome;
        if (const auto stuck = giveUpTick(*room.game, id, now)) giveUp(rooms, room, stuck->watch());
        const std::optional<TickResult> result = collectTick(*room.game, id, now);
        if (!result) continue;
        muteFlooders(room, rooms.options);
        sendTick(room, *result);
        warnOfFullLog(room, rooms.options.limits.replayMemory);
        if (room.game->standing.missionOutcome != outcomeBefore) announceMissionOutcome(room);
    }
}

// A client can begin its recording only once it has both packages, and must not miss a tick of it.
bool awaitsLog(const Room& room, const Member& member) {
    return member.nextLogTick && holdsPackages(room, member);
}

void feedLateJoiners(Rooms& rooms) {
    constexpr std::size_t mostQueued = 256 * kib;
    for (auto& [id, room] : rooms.all) {
        for (Member& member : room.members) {
            if (!awaitsLog(room, member)) continue;
            const TickLog& log = room.game->log;
            std::uint32_t& next = *member.nextLogTick;
            while (next < log.ticks() && member.peer.conn.unsent() < mostQueued)
                member.peer.conn.send(net::Msg::TickBundle, log[next++]);
            if (next == log.ticks()) member.nextLogTick.reset();
        }
    }
}

}  // namespace vh::srv
