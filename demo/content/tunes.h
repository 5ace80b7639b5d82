#pragma once

#include "demo/installation.h"

namespace vh::demo {

// Three pieces for battle and three for building. The other ten tracks are left out on purpose: the game has
// to get along with a music folder that is not complete.
void addTunes(Files& files);

}  // namespace vh::demo
