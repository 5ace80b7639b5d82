#pragma once

#include "sim/core/cells.h"

#include <cstdint>

// Whose body stands on which cells of the ground.
//
// Each cell is held by the first body that took it. Bodies seldom overlap, but they do: a factory makes units
// inside itself, a transport drops one too many. What comes second is loose there until the holder leaves.
namespace vh::sim {

class World;
struct Unit;

// A unit takes the cells under it when it comes to a place, and leaves them before it moves on. Everybody who
// changes a unit's position, or lifts it off the ground or puts it back, calls these two; all that depends on
// bodies follows.
void groundStamp(World& world, Unit& unit);
void groundUnstamp(World& world, Unit& unit);
// Takes the body off its cells, because the unit dies or boards a transport.
void groundRemove(World& world, Unit& unit);

// Stamps a structure anew after its script has opened or closed the yard.
void yardChanged(World& world, Unit& structure);

// True for a unit that is alive, not carried and not in the air.
bool isBody(const Unit& unit);

// Whether the body covers the cell; a building lets others into its open yard.
bool standsOn(const World& world, const Unit& unit, Cell cell);

// The bodies on a rectangle of cells: the holder of a cell, else the latest unit that stands there all the
// same. Valid until a unit moves or is spawned.
class SearchBodyRect {
  public:
    SearchBodyRect(const World& world, const CellRect& cells, std::int32_t except = 0);
    const Unit* at(Cell cell) const {  // null = nobody
        const bool onMap = cell.x >= 0 && cell.z >= 0 && cell.x < width && cell.z < height;
        const std::int32_t holder = onMap ? holders[cell.z * width + cell.x] : 0;
        return holder != 0 || loose ? find(cell, holder) : nullptr;
    }
    bool anyLoose() const { return loose; }

  private:
    const Unit* find(Cell cell, std::int32_t holder) const;

    const World& world;
    const std::int32_t* holders;
    std::int32_t width, height;  // 0 before the first unit comes
    std::int32_t except;
    bool loose;  // Some bodies here stand on cells that they may not hold.
};

bool nobodyOn(const World& world, const CellRect& cells, std::int32_t except = 0);

// How a unit would stand with its first cell here, now: -1 not at all, 0 on a structure, 2 on a unit that is
// in its way, 4 on rough ground, 6 on plain ground, 7 on a road. Units that drive ahead of it are not in its
// way. `bodies` covers the footprint.
int cellScore(const World& world, const Unit& unit, Cell first, const SearchBodyRect& bodies);
// Returns the score that cellScore would give if no other unit stood on the cells.
int groundScore(const World& world, const Unit& unit, Cell first);

}  // namespace vh::sim
