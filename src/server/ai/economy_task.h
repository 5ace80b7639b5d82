#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Keeps the structures busy: switches metal makers, gives idle factories their next unit and stocks the
// silos.
void taskEconomy(Turn& turn);

}  // namespace vh::ai
