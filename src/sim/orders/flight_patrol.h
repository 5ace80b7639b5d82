#pragma once

namespace vh::sim {

class World;
struct Unit;

namespace orders {

void tickFlightPatrol(World& world, Unit& unit);

}  // namespace orders
}  // namespace vh::sim
