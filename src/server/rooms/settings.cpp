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

enum class RoomRequest : std::uint8_t { Map = 1, Info = 2 };

// The state follows the refusal, so that the host's view falls back to the server's.
void refuse(const Request& request, RoomRequest kind, std::uint32_t number, const std::string& text) {
    net::Writer message;
    message.u8(static_cast<std::uint8_t>(kind));
    message.u32(number);
    message.str(text);
    request.from.peer.send(net::Msg::RoomRefused, message);
    sendRoomState(request.room, request.from);
    if (kind == RoomRequest::Map)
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
    pacer.restart(std::max(now, pacer.due()), room.game->tick(), speed);
    broadcast(room, net::Msg::GameSpeed, {{speed}});
}

struct MapChoice {
    std::uint32_t number = 0;
    std::string map;
    int players = 0;
    bool scenario = false;
    std::uint8_t startMode = 0;
};

std::optional<MapChoice> readMapChoice(ByteView payload, const net::GameOptions& rules) {
    net::Reader reader(payload);
    MapChoice choice;
    choice.number = reader.u32();
    choice.map = reader.str();
    choice.players = std::clamp<int>(reader.u8(), 2, net::seatCount);
    choice.scenario = reader.u8() != 0 && !isLoadTest(rules) && !mapgen::isGeneratedMapId(choice.map);
    const std::uint8_t startMode = validStartMode(reader.u8());
    choice.startMode = choice.scenario ? 0 : startMode;
    if (!isReadWhole(reader)) return {};
    return choice;
}

std::uint8_t changesOf(const Room& room, const MapChoice& choice) {
    const std::uint8_t changes =
        (choice.map != room.map ? net::mapChanged : 0) |
        (choice.scenario != (room.options.mapScenario != 0) ? net::scenarioChanged : 0);
    return changes == 0 && choice.startMode != room.options.startMode ? std::uint8_t{net::rulesChanged}
                                                                      : changes;
}

void applyMapChoice(const Request& request, const MapChoice& choice, std::uint8_t changes) {
    Room& room = request.room;
    const Peer& host = request.from.peer;
    const int unreadied = revise(room, changes);
    if (changes & net::mapChanged) forgetMap(room);
    room.map = choice.map;
    room.options.startMode = choice.startMode;
    room.options.mapScenario = choice.scenario;
    const Reseating reseating = applyCapacity(room, choice.players);
    if (reseating.changed) room.changeFlags |= net::seatsMoved;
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
    if (!hasKnownPathfinding(asked)) return sendReject(request.from.peer, "invalid pathfinding mode");
    if (!isReadWhole(reader)) return;
    if (isLoadTest(asked) && !server.isPrivate())
        return sendReject(request.from.peer, "public benchmark/stress requests disabled");
    if (room.game) return changeSpeed(room, validSpeed(asked.speed), request.now);

    const net::GameOptions rules = changedRules(asked, room.options, room.mission, server);
    if (rules.gameMods != room.options.gameMods) forgetMods(room);
    const std::string words = optionsChanged(room.options, rules);
    room.options = rules;
    if (!words.empty()) logChangedRules(request, words.c_str(), revise(room, net::rulesChanged));
    publish(room);
}

void setRoomMap(const Request& request) {
    Room& room = request.room;
    if (!room.isHost(request.from) || !room.mission.empty() || room.options.benchmark) return;
    std::optional<MapChoice> choice = readMapChoice(request.payload, room.options);
    if (!choice || choice->number <= room.mapRequest) return;
    room.mapRequest = choice->number;

    if (choice->map.empty()) return refuse(request, RoomRequest::Map, choice->number, "no map was given");
    try {
        if (mapgen::isGeneratedMapId(choice->map)) choice->players = mapgen::parseMapId(choice->map).players;
    } catch (const std::runtime_error& fault) {
        return refuse(request, RoomRequest::Map, choice->number, fault.what());
    }
    const std::uint8_t changes = changesOf(room, *choice);
    if (changes == 0) return sendRoomState(room, request.from);
    if (const int humans = room.count(net::SeatKind::Human); humans > choice->players)
        return refuse(request, RoomRequest::Map, choice->number,
                      formatted("this map has %d starts and %d players are seated", choice->players, humans));
    applyMapChoice(request, *choice, changes);
}

void setRoomInfo(const Request& request) {
    Room& room = request.room;
    net::Reader reader(request.payload);
    const std::uint8_t what = reader.u8();
    const bool renames = what & 1, locks = what & 2;
    std::string name = reader.str();
    const std::string password = reader.str();
    if (!room.isHost(request.from) || !isReadWhole(reader) || !(renames || locks)) return;

    name.erase(name.find_last_not_of(' ') + 1).erase(0, name.find_first_not_of(' '));
    for (const std::string& fault :
         {renames ? faultOfName(name) : "", locks ? faultOfPassword(password) : ""})
        if (!fault.empty()) return refuse(request, RoomRequest::Info, 0, fault);
    if (renames) {
        room.name = name;
        logBy(request.from.peer, formatted("game %u: renamed to '%s'", room.id, name.c_str()));
    }
    if (locks) {
        room.password = password;
        logBy(request.from.peer,
              formatted("game %u: password %s", room.id, password.empty() ? "cleared" : "set"));
    }
    publish(room);
}

}  // namespace vh::srv
