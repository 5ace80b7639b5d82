#pragma once

#include "client/view/moment.h"
#include "ui/screens/result_stats.h"

namespace vh::client {

// What the result screen shows of the match at this moment. A spectator is told who has won, and a player who
// goes before his team that its fate is open, unless the match has been broken off for all.
ResultStats resultStats(const Moment& m, const std::string& brokenOffBy = {});

// The same for a match that nobody could play to its end.
ResultStats resultStatsOfBrokenMatch(const Moment& m, std::string why);

}  // namespace vh::client
