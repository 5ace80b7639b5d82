#pragma once

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

class TypeRegistry;

// Fills the registry from a match's own data set. Faults of the data are printed, each once.
void setupRegistry(TypeRegistry& registry, const hpi::Vfs& data);

}  // namespace vh::sim
