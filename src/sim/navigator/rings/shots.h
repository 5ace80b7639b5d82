#pragma once

#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/arrival.h"
#include "sim/world/navigator/group.h"

// From where a ring's target can be fired at. The test is the one that combat makes, so that nobody takes a
// place from which it may not fire.
namespace vh::sim {
class NavGrid;
class World;
}  // namespace vh::sim

namespace vh::sim::nav {

// The lines of fire that end at one place, for shooters of one footprint.
struct FireLines {
    const NavGrid& grid;
    Footprint shooter;
    LosMemo::Basis basis;

    bool clearFrom(float x, float z) const;
    bool clearFrom(Cell cell) const;
};
// Returns the lines to where the ring's target stood when the ring was built.
FireLines linesTo(const World& world, const Ring& ring, Footprint shooter);
// Returns the lines to where the target stands now.
FireLines linesTo(const World& world, const Unit& target, bool waterGrid, Footprint shooter);

// Returns the remembered lines to a target, with room for the cells of the box.
LosMemo& losMemo(World& world, std::int32_t target, bool waterGrid, const FireLines& lines, const Box& box);
// Answers for a cell of the memo's box, and walks the line only the first time.
bool clearFrom(LosMemo& memo, const FireLines& lines, Cell cell);

// Whether the members of a group could fire at its ring's target: in reach and with a clear line. The answers
// are kept with the group for as long as they hold.
class RingShots {
  public:
    RingShots(World& world, const Group& group, Footprint shooter);

    // True when a unit could fire from somewhere in the cell.
    bool fromCell(Cell cell);
    // True when it could fire half way between two neighbouring cells.
    bool between(Cell a, Cell b);

  private:
    bool fromPoint(Vec doubled) const;

    const Ring& ring;
    FireLines lines;
    ShotMemo* memo = nullptr;  // A very wide ring has none.
};

// Forgets the answers that nobody has asked for in the last two seconds.
void pruneShotMemos(World& world);

}  // namespace vh::sim::nav
