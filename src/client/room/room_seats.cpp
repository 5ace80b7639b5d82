/*
 * Turns what the player asks of the seats into requests to the lobby, and judges whether the room
 * can start. An edit copies the seat's present record, changes the copy and sends the whole of it,
 * so the untouched fields stay as they were. The regular step then does the follow-up work: it
 * fills the room and sets the rules while the host watches, sends the ordinary rules once he sits
 * again, and keeps a single player ready. Both marks hold a count of room states, and enterRoom
 * clears them so that nothing carries over from another room.
 */
#include "client/room/room_seats.h"

#include "data/archives/sides.h"
#include "net/wire/seat_plan.h"

#include <algorithm>
#include <bitset>
#include <random>

namespace vh::client {

namespace {

using net::SeatKind;
using net::SlotInfo;

constexpr int seatCount = net::seatCount, colourCount = 10, teamCount = 10;

// Only occupied seats count, so a colour that an open seat still keeps is free to take.
std::bitset<256> coloursInUse(const net::RoomView& room) {
    std::bitset<256> used;
    for (const SlotInfo& seat : room.slots)
        if (isOccupied(seat)) used.set(seat.colour);
    return used;
}

// Open, closed and computer seats never hold up the start, because only a human has to be ready.
bool everybodyIsReady(const net::RoomView& room) {
    return std::ranges::all_of(
        room.slots, [](const SlotInfo& seat) { return seat.kind != SeatKind::Human || seat.ready; });
}

}  // namespace

void RoomSeats::setReady(bool ready) {
    if (!links.seated()) return links.refuse("not seated");
    SlotInfo mine = at(links.room().mySeat);
    mine.kind = SeatKind::Human;
    mine.ready = ready;
    send(links.room().mySeat, mine);
}

void RoomSeats::setSlotType(int seat, SeatKind kind) {
    if (!links.editable()) return links.refuse("only the host changes a seat, before the game starts");
    // The range has to be tested first, since at() indexes the slots without a check. A human's
    // seat is refused, so nobody is thrown out this way.
    if (seat < 0 || seat >= seatCount || at(seat).kind == SeatKind::Human)
        return links.refuse("not an empty seat");
    SlotInfo wanted = at(seat);
    wanted.kind = kind;
    wanted.ready = 0;
    send(seat, wanted);
}

void RoomSeats::stepKind(int seat, int step) {
    constexpr std::array cycle{SeatKind::Open, SeatKind::Ai, SeatKind::Closed};
    const SeatKind kind = at(seat).kind;
    // Whatever is neither open nor a computer player counts as closed, at place 2. A human's seat
    // gets that place too, but setSlotType refuses it. From an open seat, a step of 1 goes from
    // place 0 to 1 and asks for a computer player.
    const int place = kind == SeatKind::Open ? 0 : kind == SeatKind::Ai ? 1 : 2;
    setSlotType(seat, cycle[stepped(place, step, cycle.size())]);
}

void RoomSeats::stepLevel(int seat, int step) {
    SlotInfo wanted = at(seat);
    const auto place = std::ranges::find(net::levelCycle, wanted.aiLevel) - net::levelCycle.begin();
    wanted.aiLevel = net::levelCycle[stepped(static_cast<int>(place), step, net::levelCycle.size())];
    send(seat, wanted);
}

bool RoomSeats::mayDress(int seat) const {
    // A guest may change his own seat at any time, but the host only while the room is editable.
    if (seat == links.room().mySeat) return !links.isHost() || links.editable();
    return links.editable() && at(seat).kind == SeatKind::Ai;
}

void RoomSeats::stepSide(int seat, int step) {
    SlotInfo wanted = at(seat);
    wanted.side = static_cast<std::uint8_t>(stepped(wanted.side, step, sides::count()));
    send(seat, wanted);
}

void RoomSeats::stepColour(int seat, int step) {
    SlotInfo wanted = at(seat);
    const auto used = coloursInUse(links.room());
    // An occupied seat finds its own colour among the used ones. With colour 3, a step of 1 and
    // colour 4 taken, it passes 4 and sends 5. When no colour is free, the tries run out and
    // nothing is sent.
    for (int tries = 0; tries < colourCount; ++tries) {
        wanted.colour = static_cast<std::uint8_t>(stepped(wanted.colour, step, colourCount));
        if (!used[wanted.colour]) return send(seat, wanted);
    }
}

void RoomSeats::stepTeam(int seat, int step) {
    SlotInfo wanted = at(seat);
    wanted.team = static_cast<std::uint8_t>(stepped(wanted.team, step, teamCount));
    send(seat, wanted);
}

void RoomSeats::watch() {
    if (!links.editable()) return links.refuse("only the host watches, before the game starts");
    if (!links.singlePlayer()) return links.refuse("only a single-player host watches the AIs");
    if (!links.seated() || links.session.lobby.spectator) return links.refuse("already watching");
    // The count is noted before the move is asked for, so that keepWatching can tell a later state
    // from those that had already come.
    watchMark = links.session.lobby.roomStateCount;
    links.session.lobby.moveSeat(net::watcherSeat);
}

void RoomSeats::sitHere(int seat) {
    if (!links.editable()) return links.refuse("only the host sits down, before the game starts");
    if (!links.session.lobby.spectator || links.seated()) return links.refuse("not watching");
    const bool exists = seat >= 0 && seat < std::min<int>(links.room().capacity, seatCount);
    if (!exists || (at(seat).kind != SeatKind::Open && at(seat).kind != SeatKind::Ai))
        return links.refuse("not an open or AI seat");
    // A computer player has to give up the seat before the move is asked for, so the order of
    // these two requests matters.
    if (at(seat).kind == SeatKind::Ai) setSlotType(seat, SeatKind::Open);
    links.session.lobby.moveSeat(seat);
}

int RoomSeats::occupied() const {
    return links.seatsOfKind(SeatKind::Human) + links.seatsOfKind(SeatKind::Ai);
}

bool RoomSeats::alone() const { return !links.singlePlayer() && links.seatsOfKind(SeatKind::Human) <= 1; }

bool RoomSeats::coloursClash() const {
    std::bitset<colourCount> used;
    for (const SlotInfo& seat : links.room().slots) {
        // The set has only ten bits, so a colour beyond them must be skipped before it is used as
        // an index.
        if (!isOccupied(seat) || seat.colour >= colourCount) continue;
        if (used[seat.colour]) return true;
        used.set(seat.colour);
    }
    return false;
}

bool RoomSeats::canStart() const {
    const net::RoomView& room = links.room();
    const net::ModTransfer& mods = links.session.mods;
    // A room with game mods also needs their package, and no offer may still be scheduled.
    const bool modsReady = !mods.isOfferScheduled() && (!room.options.gameMods || mods.package);
    return links.isHost() && everybodyIsReady(room) && !coloursClash() && hasEnough() &&
           scenario.missingSeats() == 0 && room.mapReady && modsReady && !alone();
}

bool RoomSeats::isStarting() const {
    const net::MpClient& session = links.session;
    return session.lobby.startWanted || session.lobby.startSent || session.line.isInGame();
}

void RoomSeats::enterRoom() {
    watchMark.reset();
    readyMark.reset();
    optionsDue = false;
}

void RoomSeats::step(bool lostSeats) {
    if (links.watchesAis()) return keepWatching(lostSeats);
    // The exchange clears the flag whatever the other tests say, so the ordinary rules go out at
    // most once after watching ends.
    if (std::exchange(optionsDue, false) && links.seated() && links.editable())
        links.session.lobby.setGameOptions(rules.effective());
    if (links.singlePlayer()) keepReady();
}

void RoomSeats::keepWatching(bool lostSeats) {
    if (!links.editable()) return;
    // With a mark of 7, nothing begins at state 7, but it does at state 8. Without a mark,
    // watching begins on the first step, while optionsDue is still false; the next line then keeps
    // it from beginning again.
    const bool begins = watchMark ? *watchMark < links.session.lobby.roomStateCount : !optionsDue;
    optionsDue = true;
    if (!begins && !lostSeats) return;
    watchMark.reset();
    if (links.seatsOfKind(SeatKind::Ai) <= 1) fillWithComputers();
    links.session.lobby.setGameOptions(rules.effective());
}

void RoomSeats::fillWithComputers() {
    const net::RoomView& room = links.room();
    std::mt19937 chance((room.gameId * 0x9E3779B1U) ^ static_cast<std::uint32_t>(links.nowMs));
    // This copy is kept up to date in the loop, so that seats filled in one pass get different
    // colours. With 0 and 2 in use, the first seat gets 1 and the next one 3.
    auto used = coloursInUse(room);
    for (int seat = 0; seat < std::min<int>(room.capacity, seatCount); ++seat) {
        if (at(seat).kind != SeatKind::Open) continue;
        std::uint8_t colour = 0;
        while (used[colour]) ++colour;
        used.set(colour);
        const auto side = static_cast<std::uint8_t>(chance() % static_cast<unsigned>(sides::count()));
        send(seat, {SeatKind::Ai, side, colour, at(seat).team, 1, net::AiLevel::Normal, ""});
    }
}

// A single player has nobody to wait for. Every change of the room takes the mark away, so it is set again,
// once for each state that comes.
void RoomSeats::keepReady() {
    const std::uint64_t state = links.session.lobby.roomStateCount;
    // If state 12 shows the player as not ready, the first step sends the mark and notes 12.
    // Further steps send nothing until another state comes.
    if (!links.seated() || at(links.room().mySeat).ready || readyMark == state) return;
    readyMark = state;
    setReady(true);
}

}  // namespace vh::client
