#include "server/rooms/waits.h"

#include "base/report.h"
#include "server/rooms/membership.h"
#include "server/rooms/publish.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

namespace {

std::uint32_t millisOnWire(Micros span) {
    return static_cast<std::uint32_t>(std::clamp<long long>(wholeMillis(span), 0, UINT32_MAX));
}

void tellRoom(Room& room, Time now) {
    for (Member& member : room.members) sendWaiting(room, member, now);
}

void endHold(Room& room, int seat, Time until, Time now) {
    SeatWait& wait = room.game->waits[seat];
    const std::optional<Micros> held = wait.endHold(until);
    if (!held) return;
    logLine("game %u: slot %d held the game %.1fs -- %llds of its wait left", room.id, seat, inSeconds(*held),
            wholeSeconds(wait.left()));
    if (Member* const member = room.seated(seat)) sendWaiting(room, *member, now);
}

void takeOver(Room& room, int seat, const Options& options, Time now) {
    Game& game = *room.game;
    if (!room.isInPlay(seat)) {
        passShare(room);
        return endWait(room, seat, now);
    }

    game.waits[seat].spendAll();
    if (Member* const member = room.seated(seat))
        unseat(room, *member, "you stopped responding: an AI took over your seat");
    game.lostTokens[seat] = std::exchange(game.tokens[seat], {});
    room.seats[seat].kind = net::SeatKind::Ai;
    room.seats[seat].aiLevel = net::AiLevel::Normal;
    game.events.push_back({net::EventKind::AiTookOver, static_cast<std::uint8_t>(seat)});
    logLine("game %u: player %d stopped communicating -- AI (Normal) takes over", room.id, seat);

    if (seat == game.hostSeat) {
        passHost(room, options, now);
        publish(room);
    } else {
        passShare(room);
    }
    restartPace(room, now);
    tellRoom(room, now);
}

// A player who is alone keeps nobody waiting, whoever looks on.
bool hasCompany(const Room& room) {
    return std::ranges::count_if(room.members,
                                 [&](const Member& member) { return room.isInPlay(member.seat); }) > 1;
}

// When a client has played all ticks that there are, unless it is slow itself. None when it is far behind.
std::optional<Time> playsAllBy(const Game& game, const Progress& progress) {
    if (std::uint64_t{progress.simulated} + game.sentAt.size() < game.tick()) return {};
    Time done = progress.simulatedAt;
    for (std::uint32_t tick = progress.simulated + 1; tick < game.tick(); ++tick)
        done = std::max(done, game.sentAt[tick % game.sentAt.size()]) + SeatWaits::usualPatience;
    return done;
}

// Whether another player has played all that there is, and waits for the one who holds the game. In the
// largest battles every computer is slow, and then nobody costs the others anything. A stranger who watches
// on a fast one, or says so, must not cost them their seats, nor one who is beaten and looks on.
bool isWaitedFor(const Room& room, const Member& holder, Time now) {
    return std::ranges::any_of(room.members, [&](const Member& other) {
        if (&other == &holder || !room.isInPlay(other.seat) || !other.progress.loaded) return false;
        const std::optional<Time> done = playsAllBy(*room.game, other.progress);
        return done && now >= *done;
    });
}

bool isPlaying(const Room& room, const Member& member) {
    return room.game->tick() > 0 && room.isInPlay(member.seat) && member.progress.loaded &&
           !member.peer.hasFailed();
}

Time stallsAt(const Member& member, const Timeouts& timeouts) {
    return member.peer.lastHeard + timeouts.stall;
}

// Without these limits a client that answers pings and never loads would keep the game at its start for ever.
// A slow computer reports its progress, and gets the longer one. The player of a mission keeps nobody
// waiting, and may stay at its briefing for as long as he likes.
Time loadLimit(const Room& room, const Member& member, const Timeouts& timeouts) {
    if (member.progress.loaded || room.game->tick() > 0 || !room.mission.empty()) return never;
    const Time longest = room.game->startedAt + 10 * timeouts.loading;
    return hasCompany(room) ? std::min(longest, member.progress.loadedMoreAt + 2 * timeouts.loading)
                            : longest;
}

void watchSilence(Room& room, const Options& options, Time now) {
    for (const Member& member : room.members) {
        if (!isPlaying(room, member)) continue;
        if (now < stallsAt(member, options.timeouts)) endWait(room, member.seat, now);
        else if (hasCompany(room))
            beginWait(room, member.seat, "stopped responding", member.peer.lastHeard, now);
    }
}

void dismissUnloaded(Rooms& rooms, Room& room, Time now) {
    for (int seat = 0; seat < net::seatCount; ++seat) {
        Member* const member = room.seated(seat);
        if (!member || now < loadLimit(room, *member, rooms.options.timeouts)) continue;
        const std::string text =
            formatted("timed out while loading (%lld s)", wholeSeconds(now - room.game->startedAt));
        rejectAndClose(member->peer, text, text);
        leaveRoom(rooms, room, *member, text, now);
    }
}

}  // namespace

void sendWaiting(const Room& room, Member& member, Time now) {
    const SeatWaits& waits = room.game->waits;
    net::WaitNews news;
    for (int seat = 0; seat < net::seatCount; ++seat) {
        const SeatWait& wait = waits[seat];
        // Nobody's hold goes on while the game stands still for another reason.
        if (wait.isAwaited() || (wait.isSlow() && room.isInPlay(seat) && !room.game->standsStill()))
            news.waits.push_back(
                {static_cast<std::uint8_t>(seat),
                 millisOnWire(wait.isAwaited() ? wait.deadline() - now : wait.leftOfHold())});
    }
    const SeatWait own = member.isWatcher() ? SeatWait(waits.allowance()) : waits[member.seat];
    news.isForReceiver = own.isAwaited();
    news.receiverLeftMs = millisOnWire(own.isAwaited() ? own.deadline() - now : own.left());
    member.peer.send(net::Msg::Waiting, written(news));
}

void beginWait(Room& room, int seat, const char* reason, Time silentSince, Time now) {
    SeatWait& wait = room.game->waits[seat];
    if (wait.isAwaited()) return;
    endHold(room, seat, silentSince, now);
    wait.begin(silentSince, now);
    if (now >= wait.deadline())
        return logLine("game %u: slot %d %s -- its wait is spent, an AI takes over", room.id, seat, reason);
    tellRoom(room, now);
    logLine("game %u: slot %d %s -- waiting %llds for it (silent %.1fs, of %llds), then an AI takes over",
            room.id, seat, reason, secondsBegun(wait.deadline() - now), inSeconds(now - silentSince),
            wholeSeconds(room.game->waits.allowance()));
}

void endWait(Room& room, int seat, Time now) {
    SeatWait& wait = room.game->waits[seat];
    if (!wait.isAwaited()) return;
    wait.end(now);
    restartPace(room, now);
    tellRoom(room, now);
    logLine("game %u: slot %d is %s -- wait over, %llds of it left", room.id, seat,
            room.isInPlay(seat) ? "back" : "given up", wholeSeconds(wait.left()));
}

void chargeHolds(Room& room, const Options& options, Time now) {
    Game& game = *room.game;
    for (int seat = 0; seat < net::seatCount; ++seat) {
        const Member* const member = room.seated(seat);
        if (!member || !isPlaying(room, *member) || !hasCompany(room) ||
            !member->progress.holdsBack(game.tick())) {
            endHold(room, seat, now, now);
            continue;
        }
        if (!isWaitedFor(room, *member, now)) {
            game.waits[seat].suspendHold();
            continue;
        }
        const Micros held = game.waits[seat].keepHolding(now);
        if (!game.waits[seat].holdHasSpentAll()) continue;
        logLine("game %u: slot %d held the game %.1fs -- its wait is spent", room.id, seat, inSeconds(held));
        takeOver(room, seat, options, now);
    }
    if (game.waits.takeSlowNews(now)) tellRoom(room, now);
}

void restartPace(Room& room, Time now) {
    Game& game = *room.game;
    if (!game.standsStill()) game.pacer.restart(now, game.tick(), room.options.speed);
}

void endPause(Room& room, Time now) {
    if (!std::exchange(room.game->paused, false)) return;
    restartPace(room, now);
    broadcast(room, net::Msg::Resumed, pauseMessage);
}

void watchSeats(Rooms& rooms, Time now) {
    for (auto& [id, room] : rooms.all) {
        if (!room.game) continue;
        watchSilence(room, rooms.options, now);
        if (room.game->inFlight) continue;
        dismissUnloaded(rooms, room, now);
        for (int seat = 0; seat < net::seatCount; ++seat)
            if (now >= room.game->waits[seat].deadline()) takeOver(room, seat, rooms.options, now);
    }
}

Time nextSeatDeadline(const Room& room, const Timeouts& timeouts) {
    const Game& game = *room.game;
    Time first = game.inFlight ? never : game.waits.firstDeadline();
    for (const Member& member : room.members) {
        first = std::min(first, loadLimit(room, member, timeouts));
        if (isPlaying(room, member) && hasCompany(room) && !game.waits[member.seat].isAwaited())
            first = std::min(first, stallsAt(member, timeouts));
    }
    return first;
}

}  // namespace vh::srv
