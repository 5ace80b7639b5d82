#pragma once

#include "client/room/room_rules.h"

namespace vh::client {

// What this client can do to the seats of its room. A `step` is 1 for the next value and -1 for the one
// before.
class RoomSeats {
  public:
    RoomSeats(LobbyLinks& shared, const RoomRules& roomRules, const RoomScenario& roomScenario)
        : links(shared), rules(roomRules), scenario(roomScenario) {}

    void setReady(bool ready);
    void setSlotType(int seat, net::SeatKind kind);
    void stepKind(int seat, int step);
    void stepLevel(int seat, int step);
    // Everybody chooses side, colour and team for himself, and the host also for the computer players.
    bool mayDress(int seat) const;
    void stepSide(int seat, int step);
    void stepColour(int seat, int step);  // Passes over the colours that others have.
    void stepTeam(int seat, int step);

    // A single player leaves his seat to watch the computer players, and takes one again.
    void watch();
    void sitHere(int seat);

    int occupied() const;
    // One player is enough for a scenario.
    bool hasEnough() const { return occupied() >= (scenario.isActive() ? 1 : 2); }
    // True for the only human of a room that is meant for several.
    bool alone() const;
    // An empty seat keeps its colour, so whoever takes it may find that another player has chosen the same.
    bool coloursClash() const;
    bool canStart() const;
    bool isStarting() const;

    void enterRoom();
    // `lostSeats` says that the room has just become smaller.
    void step(bool lostSeats);

  private:
    net::SlotInfo at(int seat) const { return links.room().slots[static_cast<std::size_t>(seat)]; }
    void send(int seat, const net::SlotInfo& wanted) { links.session.lobby.setSlot(seat, wanted); }
    void keepWatching(bool lostSeats);
    void fillWithComputers();
    void keepReady();

    LobbyLinks& links;
    const RoomRules& rules;
    const RoomScenario& scenario;
    // How many states of the room had come when watching was asked for.
    std::optional<std::uint64_t> watchMark;
    std::optional<std::uint64_t> readyMark;  // The same for the single player's ready mark.
    bool optionsDue = false;  // The room has the rules for watching, and needs the others back.
};

}  // namespace vh::client
