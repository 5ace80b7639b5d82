#pragma once

#include "sim/world/navigator/member.h"

#include <array>
#include <cstddef>
#include <cstdint>

namespace vh::sim {
class World;
}

// The records of thousands of members fit into no cache. What stands here loads those that a pass will come
// to next while it works on the present one, in stages, since each record says where the next one lies.
namespace vh::sim::nav {

// How much of an order a pass reads. Its first cache line has the goal and the kind.
enum class OrderPart : std::uint8_t { Head, WithRoute };

// Runs ahead of a pass over all members that looks at each one's unit and order.
class MembersAhead {
  public:
    using Filter = bool (*)(const Member& member, Tick now);

    // Of members for which `skips` is true the pass reads no more than their own head.
    MembersAhead(const World& world, OrderPart part, Filter skips = nullptr);
    void advance();  // To be called for each member of the pass.

  private:
    const Member* reached(std::uint32_t stage) const;

    const World& world;
    const OrderPart part;
    const Filter skips;
    // The ids last come to. They have gaps, so that no sum says who comes how many members later.
    std::array<std::int32_t, 32> ids;
    std::uint32_t count = 0;
    std::int32_t from = 0;
};

// For the turns of the units: all that the steps of those after this place in the roster will read.
void warmStepsAfter(const World& world, std::size_t place);

}  // namespace vh::sim::nav
