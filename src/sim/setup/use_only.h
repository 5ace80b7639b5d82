#pragma once

#include <stdexcept>
#include <string>
#include <vector>

namespace vh::hpi {
class Vfs;
}

// A Use Only list names the only types that may be built in a scenario.
namespace vh::sim {

struct UseOnlyMissing : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Returns the names on the list that the map's header calls `fileName`, each once and in lower case. The list
// must be the text file of the map's own name beside it, for no other travels in the map's package. Throws in
// words for the player.
std::vector<std::string> readUseOnlyList(const hpi::Vfs& data, const std::string& mapPath,
                                         const std::string& fileName);

// True when the data has a file for a unit of this name, even one that gave no type.
bool balanceUnitFile(const hpi::Vfs& data, const std::string& name);

}  // namespace vh::sim
