#include "client/room/room_news.h"

#include "client/room/rule_values.h"

namespace vh::client {

namespace {

constexpr std::uint64_t flashMs = 3000, noteMs = 6000, entryNoteMs = 10000;

}  // namespace

void RoomNews::showError(std::string text) { error = {std::move(text), links.nowMs + noteMs}; }

bool RoomNews::isNewRoom() const {
    return links.room().gameId != previous.gameId || links.session.lobby.roomStateCount < previousCount;
}

void RoomNews::enterRoom(std::string entryNote) {
    previous = links.room();
    previousCount = links.session.lobby.roomStateCount;
    lastMapAnswer = links.session.map.mapChangeResult.number;
    fields = {};
    seats = {};
    change = error = {};
    note(std::move(entryNote), entryNoteMs);
    logRoomLine("room: game " + std::to_string(previous.gameId) + " '" + previous.name + "'" +
                (previous.hasPassword ? " (password set)" : ""));
}

bool RoomNews::step() {
    const net::RoomView& room = links.room();
    if (links.session.map.mapChangePending()) error = {};
    if (previousCount == links.session.lobby.roomStateCount) return false;

    const RoomChanges changes = roomChanges(previous, room);
    if (!links.isHost() && changes.flags != 0) {
        highlight(changes);
        if (!links.singlePlayer()) tellInChat(changes);
    }
    note(roomChangeNote(changes, links.isHost()), noteMs);
    if (links.isHost() && previous.hostId != room.hostId) {
        note("YOU ARE THE HOST NOW", noteMs);
        links.session.lobby.addChat(
            {"SYSTEM", "YOU ARE THE HOST NOW: YOU CHOOSE THE MAP AND THE RULES, AND START THE GAME", true});
    }
    const bool lostSeats = room.capacity < previous.capacity || changes.aiRemoved > 0;
    previous = room;
    previousCount = links.session.lobby.roomStateCount;
    return lostSeats;
}

void RoomNews::tellRefusedMapChange(bool shownElsewhere) {
    const net::MapChangeResult& answer = links.session.map.mapChangeResult;
    if (std::exchange(lastMapAnswer, answer.number) == answer.number || shownElsewhere) return;
    if (answer.status == net::MapChangeResult::Refused) showError("CANNOT CHANGE THE MAP: " + answer.text);
}

void RoomNews::note(std::string text, std::uint64_t forMs) {
    if (text.empty()) return;
    logRoomLine("room note: " + text);
    change = {std::move(text), links.nowMs + forMs};
}

void RoomNews::highlight(const RoomChanges& changes) {
    const std::uint64_t until = links.nowMs + flashMs;
    for (const RoomField field : changes.fields) fields[static_cast<std::size_t>(field)] = until;
    if (changes.flags & net::modsChanged) fields[static_cast<std::size_t>(RoomField::GameMods)] = until;
    for (const int seat : changes.seats) seats[static_cast<std::size_t>(seat)] = until;
    if (changes.readyLost && links.seated()) seats[static_cast<std::size_t>(links.room().mySeat)] = until;
}

std::string RoomNews::sentenceFor(RoomField field) const {
    const net::RoomView& room = links.room();
    if (field == RoomField::MapScenario)
        return std::string("THE HOST TURNED MAP SCENARIO ") + (room.options.mapScenario ? "ON" : "OFF");
    const std::string changed = "THE HOST CHANGED " + std::string(roomFieldCaption(field));
    if (field == RoomField::GameMods || field == RoomField::Players) return changed;
    return changed + " TO " +
           (field == RoomField::Map ? maps.mapTitle(room.map) : ruleValue(field, room.options));
}

void RoomNews::tellInChat(const RoomChanges& changes) {
    net::SessionRoom& lobby = links.session.lobby;
    for (const RoomField field : changes.fields) lobby.addChat({"SYSTEM", sentenceFor(field), true});
    if (changes.flags & net::modsChanged) lobby.addChat({"SYSTEM", sentenceFor(RoomField::GameMods), true});
}

}  // namespace vh::client
