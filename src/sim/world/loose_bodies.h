#pragma once

#include "sim/core/cells.h"

#include <cstdint>
#include <vector>

namespace vh::sim {

// A body that may stand on cells which it does not hold.
struct LooseBody {
    std::int32_t id = 0;
    CellRect cells;
};

// Puts a body into a list that is in order of ids, moves it there, or takes it out.
void listBody(std::vector<LooseBody>& bodies, const LooseBody& body, bool listed);

// The loose bodies on the ground. Every step and every shot asks for those at its place, so each is also
// filed under the blocks of 8 x 8 cells that it touches. The blocks repeat every 256 cells, and so serve a
// map of any size and the ground beyond its border.
class LooseBodies {
  public:
    // Puts a body in, moves it, or takes it out.
    void list(const LooseBody& body, bool listed);
    bool empty() const { return byId.empty(); }
    // Returns the ids of the bodies that overlap these cells, ascending.
    std::vector<std::int32_t> on(const CellRect& cells) const;

  private:
    std::vector<LooseBody> byId;
    std::vector<std::vector<LooseBody>> blocks;  // There are none before the first body comes.
};

}  // namespace vh::sim
