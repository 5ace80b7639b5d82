#pragma once

#include "server/limits/options.h"

namespace vh::srv {

// Runs a server until it is told to stop, and returns the program's exit code. What keeps it from starting is
// thrown. However it stops, the replays of its running games are on the disk by then.
int serve(const Options& options);

}  // namespace vh::srv
