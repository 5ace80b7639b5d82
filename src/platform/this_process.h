#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What a program learns from the system about its own start.
namespace vh::platform {

// The arguments behind the program's name, as UTF-8. Empty when Windows cannot convert its command line.
std::optional<std::vector<std::string>> programArguments(int argc, char** argv);

// The value of an environment variable as UTF-8; empty when it is not set.
std::optional<std::string> environmentValue(const std::string& name);

std::uint32_t thisProcessId();

// Lets this process open as many files and sockets as the system allows it, and makes a closed pipe or a file
// size limit an error of the write instead of the end of the program. On Windows it makes waits exact to the
// millisecond and the error stream unbuffered.
void prepareToServe();

}  // namespace vh::platform
