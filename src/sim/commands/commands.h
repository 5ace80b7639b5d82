#pragma once

#include "net/wire/bundle.h"

// The only road by which players change a World. Every peer applies the same bytes in the same order between
// the same two ticks.
namespace vh::sim {

class TypeRegistry;
class World;

// Commands come from strangers. What its player may not do, or what nobody can do, is dropped without a word,
// on all peers alike. `types` knows the unit types that commands name.
void applyCommand(World& world, const TypeRegistry& types, const net::Command& command);

// Applies what has happened to a seat. Call it after the commands of the same tick.
void applyEvent(World& world, const net::Event& event);

}  // namespace vh::sim
