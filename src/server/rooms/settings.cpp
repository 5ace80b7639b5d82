/*
 * Carries out the host's requests for other rules, another map, or a new name or password. Each is
 * checked and brought into range before the room changes, and the result is published to
 * everybody. Changes to the rules or the map begin a new revision, but a new name or password does
 * not, nor does a change of speed alone. Once a game exists, a request for rules can change only
 * its speed.
 */
#include "server/rooms/settings.h"

#include "base/report.h"
#include "data/generator/map_id.h"
#include "server/rooms/publish.h"
#include "server/rooms/rules.h"
#include "server/rooms/seats.h"
#include "server/rooms/transfers.h"

#include <algorithm>

namespace vh::srv {

namespace {

using net::RoomRequest;

// The state follows the refusal, so that the host's view falls back to the server's.
void refuse(const Request& request, RoomRequest kind, std::uint32_t number, const std::string& text) {
    // The number tells the host which of its map requests was refused; requests for name and
    // password have none and pass 0.
    request.from.peer.send(net::Msg::RoomRefused, written(net::RoomRefusal{kind, number, text}));
    sendRoomState(request.room, request.from);
    if (kind == RoomRequest::MapChange)
        logBy(request.from.peer,
              formatted("game %u: map change refused -- %s", request.room.id, text.c_str()));
}

void logChangedRules(const Request& request, const char* words, int unreadied) {
    const Room& room = request.room;
    logBy(request.from.peer, formatted("game %u: host changed the rules (%s; rev %u, %d unreadied)", room.id,
                                       words, room.revision, unreadied));
}

void changeSpeed(Room& room, std::uint8_t speed, Time now) {
    if (!room.options.speedUnlock || speed == room.options.speed) return;
    room.options.speed = speed;
    Pacer& pacer = room.game->pacer;
    // The new pace counts from the present tick and from the later of the two times. If the pacer
    // is due in 20 ms, the change does not bring that forward; if it is overdue, the new pace
    // starts now and does not inherit the delay.
    pacer.restart(std::max(now, pacer.due()), room.game->tick(), speed);
    broadcast(room, net::Msg::GameSpeed, std::array{speed});
}

void bringIntoRange(net::MapChoice& choice, const net::GameOptions& rules) {
    choice.seats = std::clamp<std::uint8_t>(choice.seats, 2, net::seatCount);
    // Load tests and generated maps cannot have a scenario. This is settled before the next line,
    // where a scenario forces fixed starts.
    choice.scenario = choice.scenario && !isLoadTest(rules) && !mapgen::isGeneratedMapId(choice.map);
    choice.startMode = choice.scenario ? net::fixedStarts : validStartMode(choice.startMode);
}

std::uint8_t changesOf(const Room& room, const net::MapChoice& choice) {
    const std::uint8_t changes =
        (choice.map != room.map ? net::mapChanged : 0) |
        (choice.scenario != (room.options.mapScenario != 0) ? net::scenarioChanged : 0);
    // rulesChanged stands only for a change of starts alone. A new map with other starts gives
    // just mapChanged, and the same map, scenario and starts give 0, even if the number of seats
    // differs.
    return changes == 0 && choice.startMode != room.options.startMode ? std::uint8_t{net::rulesChanged}
                                                                      : changes;
}

void applyMapChoice(const Request& request, const net::MapChoice& choice, std::uint8_t changes) {
    Room& room = request.room;
    const Peer& host = request.from.peer;
    // Comes first, because it overwrites changeFlags, to which seatsMoved is added below, and
    // because sendPlace and publish send the new revision.
    const int unreadied = revise(room, changes);
    // Runs while room.map still names the old map.
    if (changes & net::mapChanged) forgetMap(room);
    room.map = choice.map;
    room.options.startMode = choice.startMode;
    room.options.mapScenario = choice.scenario;
    const Reseating reseating = applyCapacity(room, choice.seats);
    if (reseating.changed) room.changeFlags |= net::seatsMoved;
    // Those who were moved learn their new seat before the state that shows it arrives.
    for (Member* const member : reseating.moved) sendPlace(room, *member);
    publish(room);

    const std::string summary =
        formatted("capacity %d, scenario %d, %d AI removed, %zu moved, %d unreadied", room.capacity,
                  choice.scenario, reseating.aiRemoved, reseating.moved.size(), unreadied);
    if (changes & net::mapChanged)
        logBy(host, formatted("game %u: host changed the map to '%.80s' (%s)", room.id, room.map.c_str(),
                              summary.c_str()));
    else if (changes & net::scenarioChanged)
        logBy(host, formatted("game %u: host turned MAP SCENARIO %s (%s)", room.id,
                              choice.scenario ? "on" : "off", summary.c_str()));
    else logChangedRules(request, "starts", unreadied);
}

}  // namespace

void setGameOptions(const Request& request) {
    Room& room = request.room;
    const Options& server = request.rooms.options;
    if (!room.isHost(request.from)) return;
    net::Reader reader(request.payload);
    net::GameOptions asked;
    net::get(reader, asked);
    // Checked before the length of the message, so that a bad mode gets an answer, while a message
    // that is too long or too short is dropped.
    if (!net::isPathfindingMode(asked.pathfindingMode))
        return sendReject(request.from.peer, "invalid pathfinding mode");
    if (!isReadWhole(reader)) return;
    if (isLoadTest(asked) && !server.isPrivate())
        return sendReject(request.from.peer, "public benchmark/stress requests disabled");
    // The other rules in the request are ignored here. The speed has not been through
    // changedRules, so it is brought into range on the spot.
    if (room.game) return changeSpeed(room, validSpeed(asked.speed), request.now);

    const net::GameOptions rules = changedRules(asked, room.options, room.mission, server);
    // This and the list of words compare with the old options, so both come before the assignment.
    if (rules.gameMods != room.options.gameMods) forgetMods(room);
    const std::string words = optionsChanged(room.options, rules);
    room.options = rules;
    // revise runs as an argument, and so before the log line reads the revision. Without words
    // nobody is unreadied, but the state still goes out below.
    if (!words.empty()) logChangedRules(request, words.c_str(), revise(room, net::rulesChanged));
    publish(room);
}

void setRoomMap(const Request& request) {
    Room& room = request.room;
    if (!room.isHost(request.from) || !room.mission.empty() || room.options.benchmark) return;
    auto choice = net::readWhole<net::MapChoice>(request.payload);
    // Numbers have to rise. After request 7, another 7 or a late 6 is dropped, and this holds even
    // if 7 was refused, because its number is noted before the checks.
    if (!choice || choice->number <= room.mapRequest) return;
    room.mapRequest = choice->number;
    bringIntoRange(*choice, room.options);

    if (choice->map.empty())
        return refuse(request, RoomRequest::MapChange, choice->number, "no map was given");
    try {
        if (mapgen::isGeneratedMapId(choice->map))
            choice->seats = static_cast<std::uint8_t>(mapgen::parseMapId(choice->map).players);
    } catch (const std::runtime_error& fault) {
        return refuse(request, RoomRequest::MapChange, choice->number, fault.what());
    }
    const std::uint8_t changes = changesOf(room, *choice);
    // Nothing differs, so only the host gets an answer, and everybody stays ready.
    if (changes == 0) return sendRoomState(room, request.from);
    // Only people count, since computer players can be removed. On a map for 4, five people are
    // refused, while three people and two computer players are not. applyCapacity relies on this
    // check.
    if (const int humans = room.count(net::SeatKind::Human); humans > choice->seats)
        return refuse(request, RoomRequest::MapChange, choice->number,
                      formatted("this map has %d starts and %d players are seated", choice->seats, humans));
    applyMapChoice(request, *choice, changes);
}

void setRoomInfo(const Request& request) {
    Room& room = request.room;
    const auto asked = net::readWhole<net::InfoRequest>(request.payload);
    if (!room.isHost(request.from) || !asked) return;
    const bool renames = asked->what & net::InfoRequest::Name,
               locks = asked->what & net::InfoRequest::Password;
    if (!renames && !locks) return;

    std::string name = asked->name;
    const std::string& password = asked->password;
    // Trims spaces from the end and then the start, so "  My game " becomes "My game". A name of
    // nothing but spaces ends up empty, which faultOfName refuses.
    name.erase(name.find_last_not_of(' ') + 1).erase(0, name.find_first_not_of(' '));
    // Both are checked before either is applied, so a good name with a bad password changes
    // nothing.
    for (const std::string& fault :
         {renames ? faultOfName(name) : "", locks ? faultOfPassword(password) : ""})
        if (!fault.empty()) return refuse(request, RoomRequest::Info, 0, fault);
    if (renames) {
        room.name = name;
        logBy(request.from.peer, formatted("game %u: renamed to '%s'", room.id, name.c_str()));
    }
    // The log tells that the password was set or cleared, but not what it is.
    if (locks) {
        room.password = password;
        logBy(request.from.peer,
              formatted("game %u: password %s", room.id, password.empty() ? "cleared" : "set"));
    }
    publish(room);
}

}  // namespace vh::srv
