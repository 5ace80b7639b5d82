#pragma once

#include "demo/installation.h"

namespace vh::demo {

// How computer players choose what to build.
void addPlans(Files& files);

}  // namespace vh::demo
