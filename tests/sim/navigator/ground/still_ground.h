#pragma once

#include "sim/navigator/ground/planes.h"
#include "sim/navigator/ground/statics.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "tests/support/flat_world.h"

#include <string>

namespace vh::test {

// A World with a navigator that never ticks: a test calls the passes that it is about.
struct StillGround : FlatWorld {
    explicit StillGround(int cells = 64) : FlatWorld(3, cells), nav(world.navigator.emplace()) {
        world.runtime.wantedWorkers = 0;
    }

    void close(const sim::CellRect& cells) { sim::blockCells(world, cells, true); }
    void clear(const sim::CellRect& cells) { sim::blockCells(world, cells, false); }

    // Columns 20 and 21 are closed but for rows 40 to 42.
    void buildWall() {
        close({20, 0, 2, world.terrain.mapHeight});
        clear({20, 40, 2, 3});
    }

    sim::UnitType& walker(int size) {
        sim::UnitType& made = type("walker" + std::to_string(size));
        made.footprintX = made.footprintZ = size;
        return made;
    }

    // Returns the id of a new unit with its low corner on the cell.
    std::int32_t place(const sim::UnitType& what, sim::Cell corner, int owner = 0, bool complete = true) {
        return add(what, sim::centreOf(corner.x, what.footprintX).toFloat(),
                   sim::centreOf(corner.z, what.footprintZ).toFloat(), owner, complete)
            .id;
    }

    void kill(std::int32_t id) {
        sim::groundRemove(world, *world.unit(id));
        world.unit(id)->deathAge = 0;
    }

    sim::nav::Plane& planeOf(const sim::UnitType& what) {
        sim::nav::syncStatic(world);
        return sim::nav::plane(world, sim::nav::planeFor(world, what));
    }

    sim::nav::Navigator& nav;
};

}  // namespace vh::test
