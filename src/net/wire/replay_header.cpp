/*
 * Turns the options and seats of a match into a ReplayHeader and back, and moves that header to
 * and from bytes. Writing and reading share the same field lists, so the order in the file is set
 * in one place. The start resources stand outside those lists, at the very end, and only in the
 * resource format.
 */
#include "net/wire/replay_header.h"

#include "base/version.h"

namespace vh::net {

namespace {

constexpr std::uint8_t codesOn = 1;
constexpr std::uint8_t codesExplored = 2;

// The fields in the order in which the file holds them, in two runs around the seats.
void visitMatch(auto& header, auto visit) {
    // The header is const when writing and not when reading, so one list serves both. Each field
    // takes the width of its type: a new type in ReplayHeader changes the file.
    visit(header.map, header.forfeit, header.mods, header.unitCap, header.commander, header.stress);
    visit(header.seed, header.starts, header.benchmark, header.mission, header.version, header.dataHash);
    visit(header.sight, header.mapKey, header.modKey, header.pathfinding);
}
void visitView(auto& header, auto visit) { visit(header.scenario, header.codes, header.fog, header.los); }

// Each seat takes one byte per entry, in this order, before the next seat begins: 10 seats take 50
// bytes.
constexpr std::array<std::uint8_t, seatCount> ReplayHeader::*seatFields[] = {
    &ReplayHeader::seatKind, &ReplayHeader::seatSide, &ReplayHeader::seatColour, &ReplayHeader::seatTeam,
    &ReplayHeader::seatAi};

}  // namespace

ReplayHeader replayHeaderFor(const GameOptions& options, const std::string& map, const std::string& mission,
                             const std::array<SlotInfo, seatCount>& seats, std::uint32_t seed) {
    // The arguments do not tell mapKey, modKey and dataHash, which leave here empty and zero.
    ReplayHeader header;
    header.map = map;
    header.mission = mission;
    header.version = version;
    header.forfeit = options.forfeit;
    header.mods = options.gameMods;
    header.unitCap = options.unitCap;
    header.commander = options.commanderContinues;
    header.stress = options.stress;
    header.starts = options.startMode;
    header.pathfinding = options.pathfindingMode;
    header.sight = options.doubleSight;
    header.benchmark = options.benchmark;
    header.seed = seed;
    header.scenario = options.mapScenario;
    // With cheat codes on, fog 1 gives 3 and fog 0 gives 1; with them off, the field stays 0
    // whatever the fog.
    if (options.cheatCodes != 0) header.codes = options.fog != 0 ? codesOn | codesExplored : codesOn;
    header.fog = options.fog;
    header.los = options.losTrue != 0;
    header.startMetal = options.startMetal;
    header.startEnergy = options.startEnergy;
    for (std::size_t i = 0; i < seats.size(); ++i) {
        header.seatKind[i] = static_cast<std::uint8_t>(seats[i].kind);
        header.seatSide[i] = seats[i].side;
        header.seatColour[i] = seats[i].colour;
        header.seatTeam[i] = seats[i].team;
        header.seatAi[i] = static_cast<std::uint8_t>(seats[i].aiLevel);
    }
    return header;
}

void matchInputsFrom(const ReplayHeader& header, GameOptions& options,
                     std::array<SlotInfo, seatCount>& seats) {
    options = {};
    options.forfeit = header.forfeit;
    options.gameMods = header.mods;
    options.unitCap = static_cast<std::uint16_t>(header.unitCap);
    options.commanderContinues = header.commander;
    options.stress = header.stress;
    options.startMode = header.starts;
    options.pathfindingMode = header.pathfinding;
    options.doubleSight = header.sight;
    options.benchmark = header.benchmark;
    options.mapScenario = header.scenario;
    // Only bit 0 comes back as an option, so 3 gives 1; the fog has a field of its own.
    options.cheatCodes = header.codes & codesOn;
    options.fog = header.fog;
    options.losTrue = header.los;
    options.startMetal = header.startMetal;
    options.startEnergy = header.startEnergy;
    for (std::size_t i = 0; i < seats.size(); ++i)
        seats[i] = {static_cast<SeatKind>(header.seatKind[i]),
                    header.seatSide[i],
                    header.seatColour[i],
                    header.seatTeam[i],
                    0,
                    static_cast<AiLevel>(header.seatAi[i]),
                    {}};
}

void writeReplayHeader(Writer& writer, const ReplayHeader& header) {
    const GameOptions usual;
    // A plain file leaves the resources out, and its reader keeps what the header already held, 10
    // in a fresh ReplayHeader. The defaults of GameOptions must therefore equal those of
    // ReplayHeader.
    const bool isPlain = header.startMetal == usual.startMetal && header.startEnergy == usual.startEnergy;
    writer.raw(viewOf(replayMagic));
    writer.u32(isPlain ? plainReplayFormat : resourceReplayFormat);
    writer.u32(protocolNumber);
    visitMatch(header, PutFields{writer});
    writer.u8(seatCount);
    for (std::size_t i = 0; i < seatCount; ++i)
        for (const auto field : seatFields) writer.u8((header.*field)[i]);
    visitView(header, PutFields{writer});
    if (isPlain) return;
    writer.u8(header.startMetal);
    writer.u8(header.startEnergy);
}

bool readReplayHeader(Reader& reader, ReplayHeader& header, std::uint32_t& format, std::uint32_t& protocol) {
    format = reader.u32();
    protocol = reader.u32();
    // The layout behind an unknown format is unknown too, so reading stops here, with both numbers
    // already set for the caller.
    if (!reader.ok || !isReplayFormat(format)) return false;
    visitMatch(header, GetFields{reader});
    if (!isPathfindingMode(header.pathfinding)) return false;
    // This follows the check above, so an unknown mode is refused even for a mission.
    if (!header.mission.empty()) header.pathfinding = PathfindingMode::Retail;  // missions know no other

    const std::uint8_t seats = reader.u8();
    // Fewer seats than seatCount are accepted, and the others keep what the header held before the
    // call.
    if (!reader.ok || seats > seatCount) return false;
    for (std::size_t i = 0; i < seats; ++i)
        for (const auto field : seatFields) (header.*field)[i] = reader.u8();
    visitView(header, GetFields{reader});
    if (format == resourceReplayFormat) {
        header.startMetal = reader.u8();
        header.startEnergy = reader.u8();
    }
    return reader.ok;
}

}  // namespace vh::net
