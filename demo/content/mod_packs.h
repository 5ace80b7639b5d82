#pragma once

#include "demo/installation.h"

namespace vh::demo {

// The game mod `Thicker Hulls`, as one bundle: every unit among `files` with half as much health again.
void addThickerHulls(Files& files);

}  // namespace vh::demo
