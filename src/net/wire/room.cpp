#include "net/wire/room.h"

namespace vh::net {

namespace {

// The one-byte rules in the order in which they travel, around the unit cap.
constexpr std::uint8_t GameOptions::*beforeCap[] = {&GameOptions::forfeit, &GameOptions::gameMods,
                                                    &GameOptions::speed, &GameOptions::speedUnlock};
constexpr std::uint8_t GameOptions::*afterCap[] = {&GameOptions::commanderContinues,
                                                   &GameOptions::stress,
                                                   &GameOptions::fog,
                                                   &GameOptions::benchmark,
                                                   &GameOptions::startMode,
                                                   &GameOptions::doubleSight,
                                                   &GameOptions::pathfindingMode,
                                                   &GameOptions::allowSpectators,
                                                   &GameOptions::mapScenario,
                                                   &GameOptions::cheatCodes,
                                                   &GameOptions::startMetal,
                                                   &GameOptions::startEnergy,
                                                   &GameOptions::losTrue};

}  // namespace

void put(Writer& writer, const GameOptions& options) {
    for (const auto rule : beforeCap) writer.u8(options.*rule);
    writer.u32(options.unitCap);
    for (const auto rule : afterCap) writer.u8(options.*rule);
}

void get(Reader& reader, GameOptions& options) {
    for (const auto rule : beforeCap) options.*rule = reader.u8();
    options.unitCap = static_cast<std::uint16_t>(reader.u32());
    for (const auto rule : afterCap) options.*rule = reader.u8();
    options.losTrue = options.losTrue != 0;
    if (options.pathfindingMode != 0 && options.pathfindingMode != 4) reader.ok = false;
}

void put(Writer& writer, const SlotInfo& seat) {
    writer.u8(static_cast<std::uint8_t>(seat.kind));
    writer.u8(seat.side);
    writer.u8(seat.colour);
    writer.u8(seat.team);
    writer.u8(seat.ready);
    writer.u8(static_cast<std::uint8_t>(seat.aiLevel));
    writer.str(seat.name);
}

void get(Reader& reader, SlotInfo& seat) {
    seat.kind = static_cast<SeatKind>(reader.u8());
    seat.side = reader.u8();
    seat.colour = reader.u8();
    seat.team = reader.u8();
    seat.ready = reader.u8();
    seat.aiLevel = static_cast<AiLevel>(reader.u8());
    seat.name = reader.str();
}

void put(Writer& writer, const RoomState& room) {
    writer.u32(room.gameId);
    writer.str(room.name);
    writer.str(room.map);
    writer.str(room.mission);
    put(writer, room.options);
    writer.u32(room.hostId);
    writer.u8(room.mapReady);
    writer.u8(room.capacity);
    writer.u8(room.hasPassword);
    writer.u32(room.revision);
    writer.u8(room.changeFlags);
    writer.u32(room.mapRequest);
    for (const SlotInfo& seat : room.slots) put(writer, seat);
}

void get(Reader& reader, RoomState& room) {
    room.gameId = reader.u32();
    room.name = reader.str();
    room.map = reader.str();
    room.mission = reader.str();
    get(reader, room.options);
    room.hostId = reader.u32();
    room.mapReady = reader.u8() != 0;
    room.capacity = reader.u8();
    room.hasPassword = reader.u8() != 0;
    room.revision = reader.u32();
    room.changeFlags = reader.u8();
    room.mapRequest = reader.u32();
    for (SlotInfo& seat : room.slots) get(reader, seat);
}

}  // namespace vh::net
