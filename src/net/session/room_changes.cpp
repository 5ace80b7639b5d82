#include "net/session/room_changes.h"

#include <algorithm>
#include <tuple>

namespace vh {

namespace {

using net::GameOptions;
using net::RoomView;
using net::SeatKind;
using net::SlotInfo;

std::vector<RoomField> changedFields(const RoomView& before, const RoomView& after) {
    std::vector<RoomField> fields;
    const auto compare = [&](RoomField field, auto GameOptions::*option) {
        if (before.options.*option != after.options.*option) fields.push_back(field);
    };
    if (before.map != after.map) fields.push_back(RoomField::Map);
    compare(RoomField::MapScenario, &GameOptions::mapScenario);
    compare(RoomField::DoubleSight, &GameOptions::doubleSight);
    compare(RoomField::UnitCap, &GameOptions::unitCap);
    compare(RoomField::CommanderDeath, &GameOptions::commanderContinues);
    compare(RoomField::SpeedChange, &GameOptions::speedUnlock);
    compare(RoomField::Fog, &GameOptions::fog);
    compare(RoomField::LineOfSight, &GameOptions::losTrue);
    compare(RoomField::StartLocations, &GameOptions::startMode);
    compare(RoomField::Pathfinding, &GameOptions::pathfindingMode);
    compare(RoomField::CheatCodes, &GameOptions::cheatCodes);
    compare(RoomField::Spectators, &GameOptions::allowSpectators);
    return fields;
}

bool sameOccupant(const SlotInfo& a, const SlotInfo& b) {
    return std::tie(a.kind, a.name, a.side, a.colour, a.team) ==
               std::tie(b.kind, b.name, b.side, b.colour, b.team) &&
           (a.kind != SeatKind::Ai || a.aiLevel == b.aiLevel);
}

bool lostReadyMark(const SlotInfo& before, const SlotInfo& after) {
    return before.kind == SeatKind::Human && before.ready && after.kind == SeatKind::Human && !after.ready;
}

const SlotInfo& seatOf(const RoomView& room, int seat) { return room.slots[static_cast<std::size_t>(seat)]; }

std::string seatNote(const RoomChanges& changes) {
    const std::string reason = ": THE MAP HAS " + std::to_string(changes.capacity) + " STARTS";
    if (changes.movedTo >= 0) return "YOU MOVED TO SEAT " + std::to_string(changes.movedTo + 1) + reason;
    if (changes.aiRemoved == 0) return {};
    return std::to_string(changes.aiRemoved) +
           (changes.aiRemoved == 1 ? " AI PLAYER LEFT" : " AI PLAYERS LEFT") + reason;
}

std::string hostNote(const RoomChanges& changes) {
    const auto has = [&](RoomField field) { return std::ranges::count(changes.fields, field) > 0; };
    const auto changed = [](RoomField field) {
        return "HOST CHANGED " + std::string(roomFieldCaption(field));
    };
    if (changes.flags & net::mapChanged || has(RoomField::Map)) return changed(RoomField::Map);
    if (changes.flags & net::scenarioChanged || has(RoomField::MapScenario))
        return changes.scenarioOn ? "HOST TURNED MAP SCENARIO ON" : "HOST TURNED MAP SCENARIO OFF";
    if (changes.fields.size() == 1) return changed(changes.fields.front());
    if (!changes.fields.empty() || changes.flags & net::rulesChanged) return "HOST CHANGED THE RULES";
    if (changes.flags & (net::playersChanged | net::seatsMoved)) return changed(RoomField::Players);
    return changes.flags & net::modsChanged ? changed(RoomField::GameMods) : std::string();
}

std::string followedBy(std::string note, std::string_view more) {
    return note.append(note.empty() ? "" : " -- ").append(more);
}

}  // namespace

std::string_view roomFieldCaption(RoomField field) {
    switch (field) {
        case RoomField::Map:
            return "THE MAP";
        case RoomField::MapScenario:
            return "MAP SCENARIO";
        case RoomField::DoubleSight:
            return "DOUBLE SIGHT/RADAR";
        case RoomField::UnitCap:
            return "UNIT CAP";
        case RoomField::CommanderDeath:
            return "COMMANDER DEATH";
        case RoomField::SpeedChange:
            return "ALLOW SPEED CHANGE";
        case RoomField::Fog:
            return "FOG OF WAR";
        case RoomField::LineOfSight:
            return "LINE OF SIGHT";
        case RoomField::StartLocations:
            return "START LOCATIONS";
        case RoomField::Pathfinding:
            return "PATHFINDING";
        case RoomField::CheatCodes:
            return "CHEAT CODES";
        case RoomField::Spectators:
            return "ALLOW SPECTATORS";
        case RoomField::Players:
            return "THE PLAYERS";
        case RoomField::GameMods:
            return "THE GAME MODS";
    }
    return {};
}

RoomChanges roomChanges(const RoomView& before, const RoomView& after) {
    RoomChanges changes;
    changes.capacity = after.capacity;
    changes.scenarioOn = after.options.mapScenario != 0;
    if (before.gameId != after.gameId) return changes;

    const bool isRevised = before.revision != after.revision, hasShrunk = after.capacity < before.capacity;
    if (isRevised) changes.flags = after.changeFlags;
    changes.fields = changedFields(before, after);
    for (int seat = 0; seat < net::seatCount; ++seat) {
        const SlotInfo &was = seatOf(before, seat), &is = seatOf(after, seat);
        const bool isOurs = seat == before.mySeat || seat == after.mySeat;
        if (!sameOccupant(was, is)) changes.seats.push_back(seat);
        changes.aiRemoved += hasShrunk && was.kind == SeatKind::Ai && is.kind != SeatKind::Ai;
        changes.unreadied += isRevised && !isOurs && was.name == is.name && lostReadyMark(was, is);
    }
    if (before.mySeat < 0 || after.mySeat < 0) return changes;
    changes.readyLost =
        isRevised && lostReadyMark(seatOf(before, before.mySeat), seatOf(after, after.mySeat));
    if (hasShrunk && before.mySeat != after.mySeat && before.mySeat >= after.capacity)
        changes.movedTo = after.mySeat;
    return changes;
}

std::string roomChangeNote(const RoomChanges& changes, bool viewerIsHost) {
    std::string note = seatNote(changes);
    if (viewerIsHost) return changes.unreadied > 0 ? followedBy(note, "PLAYERS MUST READY AGAIN") : note;
    if (note.empty()) note = hostNote(changes);
    return changes.readyLost ? followedBy(note, "READY AGAIN") : note;
}

}  // namespace vh
