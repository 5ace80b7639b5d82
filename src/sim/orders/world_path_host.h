#pragma once

#include "sim/search/path_host.h"
#include "sim/world/terrain_state.h"

#include <cstdint>
#include <vector>

namespace vh::sim {

class World;
struct Unit;

// Answers the path searches from a World. Lives for one call of the service; what has to last from one tick
// to the next stands in the terrain's search planes.
class WorldPathHost final : public PathHost {
  public:
    explicit WorldPathHost(World& world);

    std::span<const std::int32_t> seats(int player) const override;
    bool admits(std::int32_t unit) override;
    PathStart prepare(std::int32_t unit, Standing standing) override;
    int classOf(std::int32_t unit, PathCell cell) override;
    void release(std::int32_t unit) override;
    void deliver(std::int32_t unit, const PathRoute& route, Fixed targetX, Fixed targetZ) override;

    // The grades of the ground for a type of unit, which the first call builds.
    SearchGradePlane& planeFor(const UnitType& type);

  private:
    struct StandingBody {
        std::int32_t unit = 0;
        std::uint32_t movedTick = 0;
    };

    void countBodies(SearchGradePlane& plane, std::int32_t unit);
    void aim();

    World& world;
    // Mobile ones, for all searches that this call begins: none of them moves meanwhile.
    std::vector<StandingBody> standing;

    // The running search is asked about thousands of cells, so what does not depend on the cell is looked up
    // before.
    const std::uint8_t* grades = nullptr;  // null: no search runs
    const Unit* overlooker = nullptr;      // the unit, if its search overlooks those who stand
    const std::uint16_t* explored = nullptr;
    std::uint16_t viewer = 0;           // bit of the unit's player
    std::int32_t halfX = 0, halfZ = 0;  // of the footprint, in sight cells
};

}  // namespace vh::sim
