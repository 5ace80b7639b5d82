/*
 * Changes a room in one way per row and checks the line that tells the players about it.
 * `roomChanges` compares the room before and after, and `roomChangeNote` words the result, for a
 * guest with false and for the host with true. Rows that change several things show which of them
 * is told.
 */
#include "net/session/room_changes.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

TEST(RoomChanges, SayWhatMattersMost) {
    RoomView before;
    before.capacity = 4;
    // Seats count from 0 here but from 1 in the notes, so a move to seat 1 reads "SEAT 2".
    before.mySeat = 3;
    before.slots[0] = {SeatKind::Human, 0, 0, 0, 1, AiLevel::Normal, "Host"};
    before.slots[3] = {SeatKind::Human, 0, 0, 0, 1, AiLevel::Normal, "Ann"};
    before.slots[2].kind = SeatKind::Ai;
    const struct {
        void (*change)(RoomView&);
        std::string_view toGuest, toHost;
    } cases[] = {
        {[](RoomView& room) { room.map = "Dune", room.options.mapScenario = 1; }, "HOST CHANGED THE MAP", ""},
        {[](RoomView& room) { room.options.mapScenario = 1; }, "HOST TURNED MAP SCENARIO ON", ""},
        {[](RoomView& room) { room.options.fog = room.options.losTrue = 0; }, "HOST CHANGED THE RULES", ""},
        {[](RoomView& room) { room.options.fog = room.slots[0].ready = room.slots[3].ready = 0; },
         "HOST CHANGED FOG OF WAR -- READY AGAIN", "PLAYERS MUST READY AGAIN"},
        {[](RoomView& room) { room.changeFlags = modsChanged; }, "HOST CHANGED THE GAME MODS", ""},
        {[](RoomView& room) { room.capacity = 3, room.mySeat = 1, std::swap(room.slots[1], room.slots[3]); },
         "YOU MOVED TO SEAT 2: THE MAP HAS 3 STARTS", "YOU MOVED TO SEAT 2: THE MAP HAS 3 STARTS"},
        {[](RoomView& room) { room.capacity = 2, room.mySeat = -1, room.slots[2] = {}; },
         "1 AI PLAYER LEFT: THE MAP HAS 2 STARTS", "1 AI PLAYER LEFT: THE MAP HAS 2 STARTS"},
        {[](RoomView& room) { room.revision = room.slots[3].ready = 0; }, "", ""},
        {[](RoomView& room) { room.gameId = 9, room.map = "Dune"; }, "", ""},
    };
    for (const auto& expected : cases) {
        RoomView after = before;
        // An update normally has a higher revision. The rows that set it back to 0 or change
        // `gameId` expect no note, although a ready flag or the map changes too.
        ++after.revision;
        expected.change(after);
        EXPECT_EQ(roomChangeNote(roomChanges(before, after), false), expected.toGuest);
        EXPECT_EQ(roomChangeNote(roomChanges(before, after), true), expected.toHost);
    }
}

}  // namespace
}  // namespace vh::net
