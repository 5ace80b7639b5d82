#include "server/rooms/endings.h"

#include "base/report.h"
#include "server/rooms/membership.h"
#include "server/rooms/publish.h"

#include <utility>

namespace vh::srv {

namespace {

void handOver(Room& room, Replays& replays, bool isKept) {
    net::ReplayHeader header =
        net::replayHeaderFor(room.options, room.map, room.mission, room.game->startSeats, room.seed);
    if (room.packages.map) header.mapKey = room.packages.map->digest;
    if (room.packages.mods) header.modKey = room.packages.mods->digest;
    header.dataHash = room.game->dataHash;
    releaseAll(room);
    replays.keep({room.id,
                  room.createdAt,
                  std::move(header),
                  std::move(room.game),
                  {std::move(room.packages.map), std::move(room.packages.mods)},
                  isKept});
}

bool hasPlayerPresent(Room& room) {
    for (int seat = 0; seat < net::seatCount; ++seat)
        if (room.seats[seat].kind == net::SeatKind::Human &&
            (room.seated(seat) || room.game->waits[seat].isAwaited()))
            return true;
    return false;
}

// Null while the game goes on. People decide for themselves when they have seen enough of a decided game.
const char* whyOver(Room& room) {
    const bool hasShow = room.count(net::SeatKind::Ai) > 0 && room.hasWatchers();
    if (!hasPlayerPresent(room) && !hasShow) return "all players gone";
    const bool endsByItself =
        room.mission.empty() && !room.options.benchmark && room.count(net::SeatKind::Human) == 0;
    return endsByItself && room.game->standing.decided ? "match over" : nullptr;
}

void announceEnd(Room& room) {
    const Game& game = *room.game;
    const std::uint8_t winner = game.standing.winner;
    broadcast(room, net::Msg::GameOver, written(net::GameOver{game.tick(), winner}));
    logLine("game %u over after %u ticks (%s): %s", room.id, game.tick(), game.overReason,
            winner == net::noWinner ? "no winner" : formatted("team %d wins", winner + 1).c_str());
}

bool isDraining(Room& room, const Timeouts& timeouts, Time now) {
    Game& game = *room.game;
    std::optional<std::uint64_t> drained;
    for (const Member& member : room.members)
        if (member.isWatcher() && member.nextLogTick) drained = drained.value_or(0) + *member.nextLogTick;
    if (std::exchange(game.drained, drained) != drained) game.drainedAt = now;
    if (!drained) return false;
    if (now < nextEndDeadline(room, timeouts)) return true;
    logLine("game %u: a watcher took no more of the ended game's log for %llds -- not waiting for it",
            room.id, wholeSeconds(timeouts.overDrain));
    return false;
}

// Returns why the room can be removed now, or null.
const char* supervise(Room& room, const Timeouts& timeouts, Time now) {
    Game& game = *room.game;
    if (const auto& breakdown = game.breakdown) {
        for (Member& member : room.members)
            rejectAndClose(member.peer, breakdown->text, breakdown->closeReason);
        return breakdown->endReason;
    }
    if (room.members.empty()) return "last player left";
    if (!game.isOver()) {
        game.overReason = whyOver(room);
        if (game.isOver()) announceEnd(room);
    }
    return game.isOver() && !isDraining(room, timeouts, now) ? game.overReason : nullptr;
}

}  // namespace

void endGames(Rooms& rooms, Replays& replays, Time now) {
    for (auto entry = rooms.all.begin(); entry != rooms.all.end();) {
        Room& room = entry->second;
        const char* const reason =
            room.game && !room.game->inFlight ? supervise(room, rooms.options.timeouts, now) : nullptr;
        if (reason) {
            logLine("game %u ended (%s)", room.id, reason);
            handOver(room, replays, replays.mayKeep(room.id, room.party, now));
        }
        entry = reason ? rooms.all.erase(entry) : std::next(entry);
    }
}

Time nextEndDeadline(const Room& room, const Timeouts& timeouts) {
    return room.game->drained ? room.game->drainedAt + timeouts.overDrain : never;
}

void abandonGames(Rooms& rooms, Replays& replays) {
    for (auto& [id, room] : rooms.all) {
        if (room.game) handOver(room, replays, true);
        releaseAll(room);
    }
    rooms.all.clear();
}

}  // namespace vh::srv
