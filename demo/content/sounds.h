#pragma once

#include "demo/installation.h"
#include "demo/writers/tdf.h"

#include <vector>

namespace vh::demo {

// Which sounds a unit answers with, and what a hit sounds like on metal and on stone.
std::vector<TdfSection> soundClasses();

// Which sound each button of the interface makes.
std::vector<TdfSection> interfaceSounds();

void addSounds(Files& files);

}  // namespace vh::demo
