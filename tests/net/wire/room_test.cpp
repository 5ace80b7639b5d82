/*
 * Checks the byte form of the game options and of a whole room. The default options are pinned
 * byte by byte, while other values are written, read back and compared. Damaged options and a room
 * cut short must leave the reader failed.
 */
#include "net/wire/room.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

template <class Record>
Bytes encoded(const Record& record) {
    Writer writer;
    put(writer, record);
    return writer.payload;
}

// Every program of this protocol version reads these very bytes.
TEST(GameOptions, TravelAsTwentyOneBytes) {
    // The 0xD0, 7 in the middle is 2000, low byte first.
    EXPECT_EQ(encoded(GameOptions()),
              (Bytes{0, 0, 10, 0, 0xD0, 7, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 10, 10, 1}));

    // Each rule has a value of its own, so that no two can change places.
    GameOptions options{1, 2, 3, 4, 5, 6, 700, 8, 9, 10, 11, 1, 4, 14, 15, 16, 17, 18};
    GameOptions read;
    const Bytes bytes = encoded(options);
    Reader reader(bytes);
    get(reader, read);
    EXPECT_TRUE(reader.ok);
    EXPECT_EQ(read, options);
}

TEST(GameOptions, AnUnknownPathfindingModeFailsButIsKept) {
    Bytes bytes = encoded(GameOptions());
    // Mode 2 fails the reader, yet the value is kept and reading goes on: the 7 in the last byte
    // still arrives, as 1, because losTrue takes any nonzero byte as true.
    bytes[14] = 2;
    bytes[20] = 7;
    Reader reader(bytes);
    GameOptions options;
    get(reader, options);
    EXPECT_FALSE(reader.ok);
    EXPECT_EQ(options.pathfindingMode, 2);
    EXPECT_EQ(options.losTrue, 1);
}

TEST(RoomStates, ComeBackWithAllTheirSeats) {
    RoomState room;
    EXPECT_EQ(encoded(room).size(), 127U);
    room.gameId = 7;
    room.name = "Evening game";
    room.map = "maps/alderbrook.tnt";
    room.mission = "Dry Season";
    room.options.unitCap = 500;
    room.hostId = 9;
    room.mapReady = true;
    room.capacity = 4;
    room.revision = 1000;
    room.changeFlags = mapChanged | seatsMoved;
    room.mapRequest = 3;
    // The seat's own index is stored in it, so seats that changed places would be noticed.
    for (std::size_t i = 0; i < room.slots.size(); ++i)
        room.slots[i] = {SeatKind::Human, 1, static_cast<std::uint8_t>(i), 2, 1, AiLevel::Hard, "Ann"};
    const Bytes bytes = encoded(room);
    Reader reader(bytes);
    RoomState read;
    get(reader, read);
    EXPECT_TRUE(reader.ok);
    EXPECT_EQ(reader.left(), 0U);
    EXPECT_EQ(read, room);

    // Without the last byte the room is incomplete and the reader must say so, whatever it has
    // filled in by then.
    Reader cut(ByteView(bytes).first(bytes.size() - 1));
    get(cut, read);
    EXPECT_FALSE(cut.ok);
}

}  // namespace
}  // namespace vh::net
