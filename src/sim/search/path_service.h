#pragma once

#include "sim/core/id_set.h"
#include "sim/search/path_search.h"

#include <array>
#include <unordered_map>

namespace vh::sim {

// A unit's wish for a route. It waits until the unit's turn comes, and keeps it when the unit asks again.
struct PathRequest {
    PathTask task;
    Fixed targetX = {}, targetZ = {};  // handed back with the route
    std::int32_t player = 0;
    std::uint64_t orderKey = 0;  // of the order that wants the route; 0 = none
};

struct PathOutcomeNote {
    std::int32_t unit = 0;
    std::uint64_t orderKey = 0;
    PathOutcome outcome = PathOutcome::None;
};

// Searches the routes of all units, one after another, under a fixed amount of work per tick that the players
// share evenly: nobody's thousand tanks keep another's single one waiting. Knows no World; whatever it needs
// to know it asks its host.
class PathService {
  public:
    static constexpr int players = 11;  // with the scenario's own

    void request(PathHost& host, std::int32_t unit, const PathRequest& wanted);
    void cancel(PathHost& host, std::int32_t unit);
    void clear(PathHost& host);
    bool waits(std::int32_t unit) const { return waiting.contains(unit); }

    // Searches, then hands over what was found, in the order of finding. A delivery may request and cancel.
    void tick(PathHost& host);

    // What the searches tell the orders. Whoever reads them empties the list.
    std::vector<PathOutcomeNote> outcomeNotes;
    std::int32_t workPerTick = 1333;
    std::int32_t poolSize = 250;  // seats that a player's searches are judged by

  private:
    struct Pool {
        std::int32_t credit = 0;  // work left; a long search leaves debts
        std::size_t seat = 0;     // asked last
        std::int32_t asked = 0;   // seats since the window opened
        std::int32_t weight = 3 * 65536 / 2;
    };
    struct Delivery {
        std::int32_t unit = 0;
        Fixed targetX, targetZ;
        PathRoute route;
    };

    Pool& poolOf(int player) { return pools[static_cast<std::size_t>(player)]; }
    void weighSearches();
    std::int32_t askNextSeat(PathHost& host, int player);
    std::int32_t search(PathHost& host, std::int32_t budget);
    void retire(PathHost& host);
    void forget(std::int32_t unit);

    std::unordered_map<std::int32_t, PathRequest> requests;  // by unit; never walked through
    IdSet waiting;  // The units among them. Most who are asked about have no request.
    std::array<Pool, players> pools;
    int turn = 0;  // the player whose credit is used
    std::int32_t windowTicks = 0;
    std::int32_t active = 0;  // the unit whose search comes next or runs; 0 = none
    bool running = false;
    RetailSearchAttempt attempt;
    std::vector<Delivery> found;
};

}  // namespace vh::sim
