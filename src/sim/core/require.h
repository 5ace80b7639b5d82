#pragma once

#include <source_location>
#include <string>

namespace vh::sim {

// Says what must hold in every match, whatever its files and players bring. Where it does not, the program
// has a fault, and the match ends by an exception that says what was broken and where. The server's other
// matches go on, so this is the simulation's assertion: it also holds in the shipped programs.
[[noreturn]] void endMatch(const char* broken, const std::source_location& where);

inline void require(bool holds, const char* broken,
                    const std::source_location& where = std::source_location::current()) {
    if (!holds) [[unlikely]]
        endMatch(broken, where);
}

// Returns the file and line as they are called in every checkout.
std::string placeInSource(const std::source_location& where);

}  // namespace vh::sim
