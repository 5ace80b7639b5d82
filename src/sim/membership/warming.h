#pragma once

#include <cstddef>
#include <cstdint>

namespace vh::sim {
class World;
}

// The records of thousands of members fit into no cache. These functions load those that a pass will come to
// next while it works on the present one, in stages, since each record says where the next one lies.
namespace vh::sim::nav {

// How much of an order a pass reads. Its first cache line has the goal and the kind.
enum class OrderPart : std::uint8_t { Head, WithRoute };

// For a pass over all members by id that looks at each one's unit and order.
void warmMembersAfter(const World& world, std::int32_t id, OrderPart part);

// For the turns of the units: all that the steps of those after this place in the roster will read.
void warmStepsAfter(const World& world, std::size_t place);

}  // namespace vh::sim::nav
