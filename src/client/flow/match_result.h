#pragma once

#include "client/view/moment.h"
#include "ui/screens/result_stats.h"

namespace vh::client {

// How a player has left his match.
struct Departure {
    int outcome = 0;           // As the driver judges it, for which a surrender is a defeat.
    bool endsMatch = false;    // Its server runs on this machine and ends with his part in it.
    std::string failure = {};  // Why the match was broken off.
};

// What the result screen shows of the match at this moment. A spectator is told who has won, and a player who
// goes before his team what becomes of it.
ResultStats resultStats(const Moment& m, const Departure& departure = {});

// The same for a match that nobody could play to its end.
ResultStats resultStatsOfBrokenMatch(const Moment& m, std::string why);

}  // namespace vh::client
