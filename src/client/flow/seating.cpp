/*
 * Turns the seats of a room or a replay header into what the Viewer shows: names, colours,
 * computer players, sight and chat partners. takeSeats does so for a live match and watchReplay
 * for a recording; noteEvent then keeps the seats up to date as players leave or are taken over.
 */
#include "client/flow/seating.h"

#include "base/report.h"
#include "data/archives/sides.h"

namespace vh::client {

namespace {

bool plays(const net::SlotInfo& slot) {
    return slot.kind == net::SeatKind::Human || slot.kind == net::SeatKind::Ai;
}

// Bit n stands for seat n: a test that holds for seats 0 and 2 gives 5.
template <class Test>
std::uint16_t seatsWhere(const std::array<net::SlotInfo, net::seatCount>& slots, Test&& test) {
    std::uint16_t mask = 0;
    for (int seat = 0; seat < seatCount; ++seat)
        if (test(slots[seat])) mask |= static_cast<std::uint16_t>(1U << seat);
    return mask;
}

Diplomacy diplomacyOf(const net::RoomView& room) {
    Diplomacy diplomacy;
    diplomacy.humanSeats =
        seatsWhere(room.slots, [](const auto& slot) { return slot.kind == net::SeatKind::Human; });
    // Without a seat there is no team, so the chat and voice targets keep their defaults.
    // Otherwise they include our own seat and computer players of the team.
    if (!isSeat(room.mySeat)) return diplomacy;
    const std::uint8_t team = room.slots[room.mySeat].team;
    diplomacy.chatTargets = diplomacy.voiceTargets =
        seatsWhere(room.slots, [team](const auto& slot) { return plays(slot) && slot.team == team; });
    return diplomacy;
}

void nameSeats(Seats& seats, const std::array<net::SlotInfo, net::seatCount>& slots) {
    seats.occupiedSeats = seatsWhere(slots, plays);
    // Runs up to the highest occupied seat and fills gaps too: for mask 5 it names seats 0 to 2,
    // and an empty seat 1 without a name becomes "Player 2". Later seats are left untouched.
    for (int seat = 0; seat < seatCount && (*seats.occupiedSeats >> seat) != 0; ++seat) {
        const net::SlotInfo& slot = slots[seat];
        const bool computer = slot.kind == net::SeatKind::Ai;
        seats.playerColorIndex[seat] = slot.colour % seatCount;
        seats.seatIsComputer[seat] = computer;
        seats.playerNames[seat] =
            !slot.name.empty() ? slot.name : (computer ? "AI " : "Player ") + std::to_string(seat + 1);
    }
}

}  // namespace

void watchReplay(Viewer& viewer, const net::ReplayHeader& replay) {
    net::GameOptions options;
    std::array<net::SlotInfo, net::seatCount> slots;
    net::matchInputsFrom(replay, options, slots);
    viewer.replaying = viewer.revealAll = true;
    viewer.missionSpec = replay.mission;
    if (replay.mission.empty()) nameSeats(viewer.seats, slots);
}

void takeSeats(Viewer& viewer, const net::RoomView& room, bool spectator) {
    // Seat 0 stands in when we have none, because the side below is looked up with this index.
    viewer.localPlayer = isSeat(room.mySeat) ? room.mySeat : 0;
    viewer.viewPlayer = -1;
    viewer.spectator = spectator;
    viewer.fallen = false;
    viewer.missionSpec = room.mission;
    viewer.revealRadar = false;
    viewer.revealAll = spectator || (room.mission.empty() && room.options.fog == net::fullVision);
    viewer.hudSidePrefix = sides::lowerPrefix(room.slots[viewer.localPlayer].side);
    viewer.diplomacy = diplomacyOf(room);
    // Cleared first, since nameSeats skips the seats after the last occupied one and does not
    // reset who has left.
    viewer.seats = {};
    if (room.mission.empty()) nameSeats(viewer.seats, room.slots);
}

void noteEvent(const net::Event& event, std::uint32_t tick, Viewer& viewer, Messages& messages) {
    if (!isSeat(event.player)) return;
    const bool isTakenOver = event.kind == net::EventKind::AiTookOver;
    // Noted before the return below, so ticks run unseen during a jump still update the seats,
    // just without notices. Whatever is not a takeover counts as leaving.
    if (isTakenOver) viewer.seats.seatIsComputer[event.player] = true;
    else viewer.seats.leftAtTick[event.player] = tick;
    if (viewer.replayFrozen) return;

    const std::string name = viewer.seats.nameOf(event.player);
    if (isTakenOver) {
        messages.postNotice(name + " STOPPED RESPONDING: AN AI (NORMAL) TAKES OVER", 6);
        logLine("player %d: AI takeover at tick %u", event.player, tick);
    } else if (!viewer.fallen || event.player != viewer.localPlayer) {
        // Our own leaving is not announced once we have fallen.
        messages.postNotice(name + " HAS LEFT THE GAME", 6);
        messages.systemChat(name + " HAS LEFT THE GAME");
    }
}

}  // namespace vh::client
