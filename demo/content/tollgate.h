#pragma once

#include "demo/installation.h"
#include "demo/land/plan.h"

namespace vh::demo {

// The one map with rules of its own: who holds the gate for a while wins.
Plan tollGate();
void addTollRules(Files& files);

}  // namespace vh::demo
