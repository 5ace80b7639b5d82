#pragma once

#include "net/wire/room.h"

#include <array>
#include <cstdint>
#include <string>

namespace vh::net {

constexpr std::string_view replayMagic = "VHKR";

// The second format adds the start resources. Matches with the usual ones are still written in the first, so
// that older programs can play them.
constexpr std::uint32_t plainReplayFormat = 17;
constexpr std::uint32_t resourceReplayFormat = 18;
constexpr bool isReplayFormat(std::uint32_t format) {
    return format == plainReplayFormat || format == resourceReplayFormat;
}

// What a replay begins with: all that it takes to set up the same match again and to find the same data.
struct ReplayHeader {
    std::string map;
    std::string mapKey;  // of the packages that the match used; empty when there was none
    std::string modKey;
    std::string mission;
    std::string version;  // for the eyes of players
    std::uint8_t forfeit = 0;
    std::uint8_t mods = 0;
    std::uint32_t unitCap = 0;
    std::uint8_t commander = 0;
    std::uint8_t stress = 0;
    std::uint8_t starts = 0;
    std::uint8_t pathfinding = 0;
    std::uint8_t sight = 0;
    std::uint8_t benchmark = 0;
    std::uint32_t seed = 0;
    std::uint64_t dataHash = 0;  // gameplay digest
    std::array<std::uint8_t, seatCount> seatKind = {}, seatSide = {}, seatColour = {}, seatTeam = {},
                                        seatAi = {};
    std::uint8_t scenario = 0;
    std::uint8_t codes = 0;  // bit 0: cheat codes; bit 1: and the map was explored
    std::uint8_t fog = 1;
    bool los = true;
    std::uint8_t startMetal = 10;
    std::uint8_t startEnergy = 10;
    bool operator==(const ReplayHeader&) const = default;
};

ReplayHeader replayHeaderFor(const GameOptions& options, const std::string& map, const std::string& mission,
                             const std::array<SlotInfo, seatCount>& seats, std::uint32_t seed);
void matchInputsFrom(const ReplayHeader& header, GameOptions& options,
                     std::array<SlotInfo, seatCount>& seats);

// With the magic bytes in front, which a reader has already passed. `format` and `protocol` tell a file of
// another version, which leaves the reader sound, from a damaged one.
void writeReplayHeader(Writer& writer, const ReplayHeader& header);
bool readReplayHeader(Reader& reader, ReplayHeader& header, std::uint32_t& format, std::uint32_t& protocol);

}  // namespace vh::net
