#pragma once

#include "client/room/lobby_links.h"
#include "net/wire/seat_plan.h"
#include "sim/setup/scenario_info.h"

// How many seats a map gives to a room, and where those who sit in them begin.
namespace vh::client {

// Counts the start positions of the schema that has most.
int startCountOf(const hpi::Vfs& data, const std::string& mapPath);

// Reads a map's scenario, also that of a map that has been downloaded. Never throws.
sim::ScenarioInfo mapScenarioInfo(const hpi::Vfs& data, const std::string& mapPath,
                                  const sim::TypeRegistry* registry);

// Both return 2 to 10. A scenario that is played gets the seats that it needs, with start positions or
// without.
int seatsFor(int starts, const sim::ScenarioInfo& scenario = {}, bool playScenario = false);
int capacityFor(const hpi::Vfs& data, const std::string& mapPath, bool playScenario = false);

// Says what the plan does to the players, as in "MOVES 1 PLAYER". Empty when it leaves them alone.
std::string seatPlanText(const net::SeatPlan& plan);

// Returns the number of players by which the room's match would choose its map's schema; -1 for an empty
// room.
int schemaPlayers(const net::RoomState& room);

// Returns which of so many start positions each seat would get, or -1. Empty when chance decides.
std::vector<int> startsOfSeats(const net::RoomState& room, int startCount);

// A data set that holds nothing but the package's files.
hpi::Vfs dataOf(const net::maps::Package& package);

// What the verified package of the room's map says. Each package is read once.
class RoomMap {
  public:
    explicit RoomMap(const LobbyLinks& shared) : links(shared) {}

    void step();
    // Nothing while the package has not come.
    std::optional<int> roomStarts() const { return starts; }
    const sim::ScenarioInfo& scenario() const { return info; }

  private:
    const LobbyLinks& links;
    std::string digest;
    std::optional<int> starts;
    sim::ScenarioInfo info;
};

}  // namespace vh::client
