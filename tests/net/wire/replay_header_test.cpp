/*
 * Checks that a replay header gives back the match it was made from, and that cut, damaged or
 * foreign headers are refused. Options and seats become a header, then bytes, then a header again,
 * and finally options and seats. Refusal has two forms: accepted tells whether the header can be
 * used, while ok tells whether the reader itself failed.
 */
#include "net/wire/replay_header.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

// The header starts with four bytes that readReplayHeader does not expect to see, so decode steps
// over them.
constexpr std::size_t magicSize = 4;

// startMetal and startEnergy are left to the caller, whose choice of them changes the format
// number.
GameOptions unusualOptions() {
    GameOptions options;
    options.forfeit = options.gameMods = options.commanderContinues = options.doubleSight = 1;
    options.unitCap = 250;
    options.stress = 2;
    options.startMode = 1;
    options.fog = 2;
    options.losTrue = 0;
    options.pathfindingMode = net::PathfindingMode::Rirozo;
    options.benchmark = 6;
    options.mapScenario = options.cheatCodes = 1;
    return options;
}

Bytes encoded(const ReplayHeader& header) {
    Writer writer;
    writeReplayHeader(writer, header);
    return writer.payload;
}

struct Decoded {
    ReplayHeader header;
    std::uint32_t format = 0, protocol = 0;
    bool accepted = false, ok = false;
    std::size_t left = 0;
};

// The file must hold at least the four bytes that are skipped. The results are copied out because
// the reader ends with this call.
Decoded decode(ByteView file) {
    Decoded result;
    Reader reader(file.subspan(magicSize));
    result.accepted = readReplayHeader(reader, result.header, result.format, result.protocol);
    result.ok = reader.ok;
    result.left = reader.left();
    return result;
}

TEST(ReplayHeaders, GiveBackTheMatch) {
    std::array<SlotInfo, seatCount> seats;
    seats[0] = {SeatKind::Human, 1, 2, 3, 0, AiLevel::Normal, ""};
    seats[9] = {SeatKind::Ai, 4, 5, 6, 0, AiLevel::Absurd, ""};
    for (const std::uint8_t resources : {10, 50}) {
        GameOptions options = unusualOptions();
        options.startMetal = options.startEnergy = resources;
        const ReplayHeader header = replayHeaderFor(options, "m.tnt", "", seats, 77);
        // The encoded bytes are a temporary that is gone after this statement, so the decoded
        // header must not point into them.
        const Decoded read = decode(encoded(header));
        ASSERT_TRUE(read.accepted);
        EXPECT_EQ(read.left, 0U);
        EXPECT_EQ(read.header, header);
        // Resources of 10 are written as format 17 and 50 as format 18; both must be readable.
        EXPECT_EQ(read.format, resources == 10 ? 17U : 18U);

        GameOptions again;
        std::array<SlotInfo, seatCount> seatsAgain;
        matchInputsFrom(read.header, again, seatsAgain);
        EXPECT_EQ(again, options);
        EXPECT_EQ(seatsAgain, seats);
    }
}

TEST(ReplayHeaders, RefuseDamageAndOtherVersions) {
    ReplayHeader header;
    header.version = "0.0.1";
    const Bytes good = encoded(header);
    EXPECT_EQ(good.size(), 106U);  // where the ticks begin
    // The shortest cut leaves the reader nothing at all. For each cut, both signs of failure are
    // expected.
    for (std::size_t size = magicSize; size < good.size(); ++size) {
        const Decoded cut = decode(ByteView(good).first(size));
        EXPECT_FALSE(cut.accepted || cut.ok) << size;
    }

    Bytes older = good;
    // The format number stands right behind the four skipped bytes. An unknown one is refused
    // without failing the reader and is still reported, so a caller can tell another version from
    // damage.
    setU32(older, 4, 16);
    const Decoded other = decode(older);
    EXPECT_FALSE(other.accepted);
    EXPECT_TRUE(other.ok);
    EXPECT_EQ(other.format, 16U);

    constexpr std::size_t pathfinding = 50, seats = 51;
    // Both bytes are present and readable; it is their values, mode 2 and 11 seats, that get the
    // header refused.
    for (const auto& [place, value] : {std::pair(pathfinding, 2), std::pair(seats, 11)}) {
        Bytes damaged = good;
        damaged[place] = static_cast<std::uint8_t>(value);
        EXPECT_FALSE(decode(damaged).accepted) << place;
    }
}

}  // namespace
}  // namespace vh::net
