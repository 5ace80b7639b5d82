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
    if (!isPathfindingMode(options.pathfindingMode)) reader.ok = false;
}

}  // namespace vh::net
