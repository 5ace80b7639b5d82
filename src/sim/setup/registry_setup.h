#pragma once

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

class TypeRegistry;

// Fills the registry from a match's own data set. Faults of the data are printed, each once.
void setupRegistry(TypeRegistry& registry, const hpi::Vfs& data);

// From now on only what was found is counted. For a program whose parent reads the same data and shares its
// error stream: the player would read hundreds of lines twice.
void leaveFaultsToParent();

}  // namespace vh::sim
