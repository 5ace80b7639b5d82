#include "server/rooms/play.h"

#include "base/report.h"
#include "data/generator/map_id.h"
#include "net/wire/power_code.h"
#include "server/rooms/publish.h"
#include "server/rooms/rules.h"
#include "server/rooms/waits.h"

#include <algorithm>
#include <cinttypes>
#include <utility>

namespace vh::srv {

namespace {

void refuseGameData(const Room& room, Peer& peer, std::uint64_t theirs) {
    const std::uint64_t ours = room.game->dataHash;
    rejectAndClose(peer,
                   formatted("game data mismatch (game mods %s: server %016" PRIx64 ", you %016" PRIx64
                             ") -- you don't have the same game mods as the host",
                             room.options.gameMods ? "on" : "off", ours, theirs),
                   "gamedatahash");
    logLine("game %u: client %u rejected at load: %016" PRIx64 " != %016" PRIx64 " (game mods %d)", room.id,
            peer.id, theirs, ours, room.options.gameMods);
}

// A player's other map ends the start for everybody. Later, and from a watcher, it costs only its sender.
void refuseMap(Room& room, Member& member, std::uint64_t theirs) {
    Game& game = *room.game;
    const char* const made =
        room.mission.empty() && mapgen::isGeneratedMapId(room.map) ? "generated" : "loaded";
    const std::string who = formatted("player \"%s\" (seat %d)", member.peer.name.c_str(), member.seat + 1);
    const std::string digests =
        formatted("(map digest: server %016" PRIx64 ", theirs %016" PRIx64 ")", game.mapDigest, theirs);
    const bool endsStart = game.tick() == 0 && !member.isWatcher();
    if (!endsStart)
        rejectAndClose(
            member.peer,
            formatted("cannot rejoin: your map was %s differently from the server's %s -- your install "
                      "data likely differs",
                      made, digests.c_str()),
            "mapdigest");
    else if (!game.breakdown)
        game.breakdown = {formatted("game not started: %s %s the map differently from the server %s -- their "
                                    "install data likely differs",
                                    who.c_str(), made, digests.c_str()),
                          "map digest", "start refused: map differs"};
    logLine("game %u: client %u (%s) map digest %016" PRIx64 " != referee %016" PRIx64 "%s", room.id,
            member.peer.id, who.c_str(), theirs, game.mapDigest, endsStart ? ": start refused" : "");
}

void sendInputDropped(Peer& peer, std::uint32_t commands, std::uint32_t orderNumber) {
    peer.send(net::Msg::InputDropped, written(net::DroppedInput{commands, orderNumber}));
}

void dropCommands(const Request& request, std::uint32_t count) {
    Peer& peer = request.from.peer;
    peer.usage.droppedCommands += count;
    sendInputDropped(peer, count, 0);
    if (request.peers.logLimiter.allows(request.now, peer.usage.commandLine))
        logLine("client %u: command budget/queue exceeded; dropped %" PRIu64 " commands total", peer.id,
                peer.usage.droppedCommands);
}

void dropOrder(const Request& request) {
    Peer& peer = request.from.peer;
    ++peer.usage.droppedOrders;
    sendInputDropped(peer, 0, request.from.inbox.lastOrder());
    if (request.peers.logLimiter.allows(request.now, peer.usage.orderLine))
        logLine("client %u: order budget/queue exceeded; dropped %" PRIu64 " orders total", peer.id,
                peer.usage.droppedOrders);
}

bool isCheat(const net::Command& command) {
    return command.type == net::Cmd::ApplyPowerCode &&
           net::isCheat(static_cast<net::PowerCode>(command.param));
}

Inbox::Step feedInbox(const Request& request) {
    Member& member = request.from;
    const MaySpend bytes = [&](std::uint64_t cost) {
        return !request.room.game->muted[member.seat] &&
               request.peers.budgets.takeInput(member.peer, cost, 0, request.now);
    };
    switch (request.type) {
        case net::Msg::OrderBegin:
            return member.inbox.beginOrder(request.payload, request.room.game->lastOrder[member.seat], bytes);
        case net::Msg::OrderMembers:
            return member.inbox.addMembers(request.payload, bytes);
        case net::Msg::OrderCommit:
            return member.inbox.commitOrder(request.payload, member.seatOnWire());
        default:
            return member.inbox.cancelOrder(request.payload);
    }
}

// A player that reports on its ticks has also received the resume token that came before them.
void confirmToken(const Request& request) {
    if (!request.from.isWatcher()) request.room.game->tokens[request.from.seat].confirm();
}

void pronounce(Room& room, const HashJudge::Verdict& verdict, std::size_t players) {
    if (verdict.refereeSuspect)
        logLine(
            "game %u: REFEREE SUSPECT at tick %u -- all %zu clients agree with each other but disagree with "
            "the server sim; not dropping.",
            room.id, verdict.tick, players);
    for (const PeerId id : verdict.desynced) {
        room.member(id)->peer.send(
            net::Msg::Desync,
            written(net::DesyncNews{verdict.tick, "desync detected (state diverged from the game)"}));
        logLine("game %u: client %u DESYNCED at tick %u", room.id, id, verdict.tick);
    }
}

}  // namespace

void noteLoadProgress(const Request& request) {
    Member& member = request.from;
    if (request.payload.empty() || member.progress.loaded) return;
    const std::uint8_t percent = std::min<std::uint8_t>(request.payload[0], 100);
    if (percent <= member.progress.loadPercent) return;
    member.progress.loadPercent = percent;
    member.progress.loadedMoreAt = request.now;
    broadcastSeatEvent(request.room, member.seat, net::SeatEvent::Loading, percent, &member);
}

void noteLoaded(const Request& request) {
    Room& room = request.room;
    Member& member = request.from;
    if (std::exchange(member.progress.reported, true)) return;
    // Either may be left out, and then reads as 0.
    net::Reader reader(request.payload);
    const auto [dataHash, mapDigest] = net::read<net::LoadReport>(reader);

    if (dataHash != 0 && dataHash != room.game->dataHash) return refuseGameData(room, member.peer, dataHash);
    const bool comparable = mapDigest != 0 && room.game->mapDigest != 0;
    if (comparable && mapDigest != room.game->mapDigest) return refuseMap(room, member, mapDigest);
    if (member.isWatcher()) return;
    if (comparable)
        logLine("game %u: client %u map digest %016" PRIx64 " matches the referee's", room.id, member.peer.id,
                mapDigest);
    member.progress.loaded = true;
    broadcastSeatEvent(room, member.seat, net::SeatEvent::Loaded);
}

void takeCommands(const Request& request) {
    Member& member = request.from;
    Peer& peer = member.peer;
    if (member.isWatcher()) return peer.close("spectators cannot issue commands");
    const std::optional<std::uint32_t> count = claimedCommands(request.payload);
    if (!count) return peer.close("invalid player command count");

    const bool admitted = request.peers.budgets.takeInput(peer, request.payload.size(), *count, request.now);
    if (!admitted) SharedBudgets::exhaustInput(peer, request.now);
    if (!admitted || request.room.game->muted[member.seat] || !member.inbox.hasRoomFor(*count))
        return dropCommands(request, *count);

    std::optional<std::vector<net::Command>> commands = parsePlayerCommands(request.payload);
    if (!commands) return peer.close("invalid player commands");
    for (net::Command& command : *commands) {
        command.player = member.seatOnWire();
        if (request.room.options.cheatCodes || !isCheat(command)) member.inbox.add(command);
    }
}

void takeOrderMessage(const Request& request) {
    Peer& peer = request.from.peer;
    if (request.from.isWatcher()) return peer.close("spectators cannot issue orders");
    if (request.room.options.pathfindingMode != net::PathfindingMode::Rirozo)
        return peer.close("explicit orders are for Rirozo games");
    const Inbox::Step step = feedInbox(request);
    if (step == Inbox::Step::Dropped) dropOrder(request);
    if (step == Inbox::Step::Violation) peer.close("invalid order transaction");
}

void judgeHash(const Request& request) {
    Room& room = request.room;
    Member& member = request.from;
    net::Reader reader(request.payload);
    const auto [tick, hash] = net::read<net::StateCheck>(reader);
    if (!reader.ok || tick >= room.game->tick()) return;
    confirmToken(request);
    member.progress.noteSimulated(tick, request.now);
    if (member.isWatcher()) return;

    std::vector<PeerId> players;
    for (const Member& other : room.members)
        if (!other.isWatcher()) players.push_back(other.peer.id);
    if (const auto verdict = room.game->judge.report(tick, member.peer.id, hash, players))
        pronounce(room, *verdict, players.size());
}

void noteProgress(const Request& request) {
    const std::uint32_t tick = request.room.game->tick();
    const auto report = net::readWhole<net::ProgressReport>(request.payload);
    if (!report || report->simulated >= tick) return;
    const auto [simulated, delayMs, received] = *report;
    confirmToken(request);

    Progress& progress = request.from.progress;
    progress.noteSimulated(simulated, request.now);
    if (simulated <= received && received < tick) progress.received = std::max(progress.received, received);
    progress.lead = leadFor(delayMs, request.room.options.speed);
    // The delay that counts for voice falls at once and rises slowly, so a lagging client cannot talk it up.
    progress.delayMs = progress.delayMs && *progress.delayMs < delayMs ? *progress.delayMs + 1 : delayMs;
}

void setPause(const Request& request) {
    Room& room = request.room;
    const bool pause = !request.payload.empty() && request.payload[0] != 0;
    if (!room.isHost(request.from) || pause == room.game->paused) return;
    logBy(request.from.peer, formatted("game %u: %s by request", room.id, pause ? "paused" : "resumed"));
    if (!pause) return endPause(room, request.now);
    room.game->paused = true;
    broadcast(room, net::Msg::Paused, pauseMessage);
    for (Member& member : room.members) sendWaiting(room, member, request.now);
}

}  // namespace vh::srv
