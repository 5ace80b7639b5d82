#pragma once

#include "client/room/room_memory.h"
#include "client/room/room_scenario.h"

namespace vh::client {

// One row of the room's list of rules.
struct RoomRule {
    RoomField field;
    std::string text;       // Empty for a row that only keeps its place in the grid.
    bool editable = false;  // This client may change it now.
    bool locked = false;    // The kind of game dictates its value.
};

// The room's rules and the host's changes to them. A change shows at once; if the server has not agreed
// within a second and a half, the room's own value shows again.
class RoomRules {
  public:
    RoomRules(LobbyLinks& shared, RoomMemory& roomMemory, RoomScenario& roomScenario)
        : links(shared), memory(roomMemory), scenario(roomScenario) {}

    std::vector<RoomRule> rows() const;
    // Goes to the rule's next value, or with -1 to the one before.
    void stepRule(RoomField field, int step);
    void commit(RoomField field, int value);

    // What the host has chosen. The kind of game may overrule some of it for a while.
    net::GameOptions wanted() const;
    // What the host means the room to have now.
    net::GameOptions effective() const;

    void enterRoom();
    void step();

  private:
    const net::GameOptions& shown() const { return sent ? *sent : links.room().options; }
    std::string_view dictatedValue(RoomField field) const;

    LobbyLinks& links;
    RoomMemory& memory;
    RoomScenario& scenario;
    std::optional<net::GameOptions> roomWanted, sent;
    std::uint64_t sentAtMs = 0;
};

}  // namespace vh::client
