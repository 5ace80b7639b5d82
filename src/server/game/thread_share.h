#pragma once

#include "server/limits/options.h"
#include "server/referee/tick.h"

#include <cstddef>
#include <string>

// How the running games divide the simulation threads. No game's outcome depends on it.
namespace vh::srv {

// The share of the game that is number `index`, from 0, of so many running games.
ThreadShare threadShare(const SimThreads& threads, std::size_t games, std::size_t index);

std::string describeShares(const SimThreads& threads, std::size_t games);

}  // namespace vh::srv
