#pragma once

#include "net/session/session_room.h"
#include "ui/title/skirmish_setup.h"

#include <optional>
#include <string>
#include <vector>

namespace vh::net {
class MpClient;
}

namespace vh::client {

// A room that the player never sees: it is opened, seated and started by itself.
struct RoomPlan {
    net::NewRoom room;
    std::vector<net::SlotInfo> seats;  // From seat 0 on. The player, who opens the room, sits in the first.
};

// The game that the title screen has prepared, on a map with so many seats.
RoomPlan skirmishPlan(const SkirmishSetup& setup, int capacity, bool gameMods);
// A campaign mission, played with that side.
RoomPlan missionPlan(const std::string& mission, const std::string& map, int side, bool gameMods);
// Ten computer players, watched. `speed` is in tenths above normal.
RoomPlan benchmarkPlan(const std::string& arena, int level, std::uint8_t pathfindingMode, int speed);

class AutoRoom {
  public:
    explicit AutoRoom(RoomPlan wanted) : plan(std::move(wanted)) {}

    // Does what is next, once a frame. Returns why the room cannot be had, or nothing.
    std::string step(net::MpClient& session);

  private:
    RoomPlan plan;
    bool seated = false;
};

}  // namespace vh::client
