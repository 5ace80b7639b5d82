#pragma once

#include <span>
#include <string>

namespace vh::app {

// The whole run of the game, given the arguments behind the program's name. Returns the exit code.
int runClient(std::span<const std::string> arguments);

}  // namespace vh::app
