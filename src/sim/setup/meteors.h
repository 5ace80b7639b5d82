#pragma once

#include "sim/world/world_state.h"

namespace vh::hpi {
class Vfs;
}
namespace vh::tdf {
struct Node;
}

namespace vh::sim {

class TypeRegistry;

// What a schema says about meteors, completed by the game's own file. Null: a map without schema.
MeteorConfig meteorStormOf(const TypeRegistry& registry, const hpi::Vfs& data, const tdf::Node* schema);

}  // namespace vh::sim
