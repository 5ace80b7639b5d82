#include "server/rooms/start.h"

#include "base/report.h"
#include "server/game/thread_share.h"
#include "server/rooms/memory.h"
#include "server/rooms/publish.h"
#include "server/rooms/rules.h"
#include "server/rooms/waits.h"

#include <bitset>
#include <system_error>
#include <utility>

namespace vh::srv {

namespace {

void refuseStart(const Room& room, Peer& host, const std::string& reason) {
    host.send(net::Msg::MapRefused, net::written(net::maps::Refusal{room.id, reason}));
    logBy(host, formatted("game %u: start refused -- %s", room.id, reason.c_str()));
}

// Empty for a room that cannot play the scenario of a map.
sim::ScenarioInfo scenarioOf(const Room& room) {
    const bool possible = room.packages.map && room.mission.empty() && !isLoadTest(room.options);
    return possible ? room.packages.map->scenario : sim::ScenarioInfo{};
}

// Returns why the scenario that the room wants cannot be played, or nothing.
std::string faultOfScenario(const sim::ScenarioInfo& scenario, bool asked) {
    if (asked && !scenario.isOffered()) return "this map has no scenario to play -- turn MAP SCENARIO off";
    if (!asked && !scenario.authored) return {};
    if (scenario.useOnlyMissing) return "the map package leaves out its Use Only list";
    if (scenario.status == sim::ScenarioStatus::FileMissing)
        return "the map package leaves out its scenario file (.crt)";
    return {};
}

std::optional<int> firstEmptySeat(const Room& room, sim::SeatMask among) {
    for (int seat = 0; seat < net::seatCount; ++seat) {
        const net::SeatKind kind = room.seats[seat].kind;
        if ((among >> seat & 1) && kind != net::SeatKind::Human && kind != net::SeatKind::Ai) return seat;
    }
    return {};
}

// The host's screen shows what is wrong with the seats, so a start that fails here needs no answer.
bool seatsAreReady(const Room& room, bool playsScenario) {
    if (room.mission.empty() && room.occupiedSeats() < (playsScenario ? 1 : 2)) return false;
    std::bitset<net::seatCount> colours;
    for (const net::SlotInfo& seat : room.seats) {
        if (seat.kind != net::SeatKind::Human && seat.kind != net::SeatKind::Ai) continue;
        if ((seat.kind == net::SeatKind::Human && !seat.ready) || colours[seat.colour]) return false;
        colours[seat.colour] = true;
    }
    return true;
}

MatchPlan planOf(const Rooms& rooms, const Room& room) {
    const auto filesOf = [](const PackagePtr& package) { return package ? package->files : nullptr; };
    return {.gameId = room.id,
            .installation = rooms.data,
            .modFiles = filesOf(room.packages.mods),
            .mapFiles = filesOf(room.packages.map),
            .map = room.map,
            .mapPath = room.packages.map ? room.packages.map->name : "",
            .mission = room.mission,
            .options = room.options,
            .seats = room.seats,
            .seed = room.seed,
            .memory = room.memory,
            .share = threadShare(rooms.options.sim, rooms.running() + 1, 0)};
}

// Null when the start has failed; the host has then been told.
std::shared_ptr<Referee> refereeOf(Start& start, const Room& room, Peer& host) {
    constexpr std::size_t longestText = 191;
    try {
        if (!start.referee.ready()) throw StartRefused("the server could not get this match ready in time");
        return start.referee.take();
    } catch (const NotInData& missing) {
        sendReject(host,
                   formatted("the server has no %s '%s' in its game data, so it cannot referee this game",
                             missing.kind, missing.what())
                       .substr(0, longestText));
        logBy(host, formatted("game %u: refusing to start -- %s '%.80s' not in server data", room.id,
                              missing.kind, missing.what()));
    } catch (const StartRefused& fault) {
        refuseStart(room, host, fault.what());
    } catch (const std::exception& fault) {
        refuseStart(room, host, std::string("the server could not start the game: ") + fault.what());
    }
    return nullptr;
}

// Null when the system has no more threads to give.
std::unique_ptr<Worker> hireFrom(Runner& runner) try {
    return runner.hire();
} catch (const std::system_error&) {
    return nullptr;
}

void announce(Room& room) try {
    for (Member& member : room.members) {
        const std::uint64_t token = member.isWatcher() ? 0 : randToken();
        if (!member.isWatcher()) room.game->tokens[member.seat].renew(token);
        member.progress.loaded = member.isWatcher();
        member.progress.loadedMoreAt = room.game->startedAt;
        sendGameStarting(room, member, token);
    }
    logLine("game %u starting with %d players", room.id, room.occupiedSeats());
} catch (const std::exception& fault) {
    logLine("game %u: start failed while announcing it -- %s", room.id, fault.what());
    failSimulation(*room.game);
}

void finishStart(Room& room, const Options& options, Time now) {
    Start start = *std::exchange(room.start, std::nullopt);
    for (Member& member : room.members) {
        member.peer.onHold = false;
        member.peer.lastHeard += now - start.since;  // Nobody listened meanwhile, so it was no silence.
    }
    const Member& host = *room.member(room.host);
    std::shared_ptr<Referee> referee = refereeOf(start, room, host.peer);
    if (!referee) return;

    const SeatWaits waits(options.timeouts.dropWait,
                          options.isAmongFriends() ? SeatWaits::patienceOfFriends : SeatWaits::usualPatience);
    room.game = std::make_unique<Game>(std::move(referee), std::move(start.worker), waits);
    room.game->startSeats = room.seats;
    room.game->startedAt = now;
    room.game->hostSeat = host.seat;
    restartPace(room, now);
    announce(room);
}

}  // namespace

void requestStart(const Request& request) {
    Rooms& rooms = request.rooms;
    Room& room = request.room;
    Peer& host = request.from.peer;
    if (!room.isHost(request.from)) return;
    if (const std::string fault = rooms.whyNoStart(host); !fault.empty())
        return refuseStart(room, host, fault);
    if (!mapsReady(room))
        return host.send(net::Msg::MapRefused,
                         net::written(net::maps::Refusal{
                             room.id, "waiting for every player and the server to verify the map"}));
    const sim::ScenarioInfo scenario = scenarioOf(room);
    if (const std::string fault = faultOfScenario(scenario, room.options.mapScenario); !fault.empty())
        return refuseStart(room, host, fault);
    const bool playsScenario = scenario.isPlayed(room.options.mapScenario);
    if (!seatsAreReady(room, playsScenario)) return;
    if (const auto seat = firstEmptySeat(room, playsScenario ? scenario.neededSeats() : 0))
        return refuseStart(room, host,
                           formatted("Seat player %d in the lobby to play this scenario", *seat + 1));

    std::unique_ptr<Worker> worker = hireFrom(rooms.runner);
    if (!worker) {
        rooms.threadWantedUntil = request.now + 30s;
        return refuseStart(room, host, "the server has no thread left for this match; retry later");
    }
    room.memory = std::make_shared<platform::AllocCount>(mostMemory(rooms.options));
    const Task<std::shared_ptr<Referee>> referee(
        *worker, [plan = planOf(rooms, room)] { return std::make_shared<Referee>(plan); });
    room.start = Start{std::move(worker), referee, request.now, Patience(request.now)};
    for (Member& member : room.members) {
        member.peer.onHold = true;
        member.peer.lastPing = request.now;
    }
}

void finishStarts(Rooms& rooms, Time now) {
    constexpr Micros longest = 5min;
    std::erase_if(rooms.givenUp, [](const GivenUp& job) { return job.hasEnded(); });
    for (auto& [id, room] : rooms.all) {
        if (!room.start) continue;
        const bool isReady = room.start->referee.ready();
        const bool isStuck = !isReady && room.start->patience.isSpent(longest, now);
        if (isStuck) giveUp(rooms, room, room.start->referee.watch());
        if (isStuck || isReady) finishStart(room, rooms.options, now);
    }
}

}  // namespace vh::srv
