#pragma once

#include "client/view/moment.h"
#include "ui/screens/result_stats.h"

namespace vh::client {

// What the result screen shows of the match at this moment. A spectator is told who has won.
ResultStats resultStats(const Moment& m);

}  // namespace vh::client
