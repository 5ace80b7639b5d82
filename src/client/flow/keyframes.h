#pragma once

#include "client/view/viewer.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::client {

constexpr std::uint32_t ticksBetweenKeyframes = 900;

// Which keyframes to drop so that the rest and `extraBytes` more fit into the budget, in the order of
// choosing. Those that stay are spread over the whole match, and closer together near `focus`. `now` is the
// tick of the keyframe that is about to be made. Empty when it cannot be done; the first and the last are
// never dropped.
std::optional<std::vector<std::size_t>> thinPlan(std::span<const std::uint32_t> ticks,
                                                 std::span<const std::uint64_t> costs, std::uint64_t budget,
                                                 std::uint64_t extraBytes, std::uint32_t now,
                                                 std::uint32_t focus);

// Copies of a replay's World from which a jump can run forward, within a budget of memory.
class Keyframes {
  public:
    struct Keyframe {
        std::uint32_t tick = 0;
        std::uint64_t stateHash = 0, cost = 0;
        BySeat<bool> seatIsComputer{};
        std::unique_ptr<const sim::World> world;
    };

    explicit Keyframes(std::uint64_t budgetBytes);
    ~Keyframes();

    // Keeps a copy, unless there is one of this tick or no room can be made. Running out of memory halves the
    // budget.
    void capture(const sim::World& world, std::uint32_t tick, const BySeat<bool>& seatIsComputer);

    // The last at or before the tick, else the first; null when there is none.
    const Keyframe* bestFor(std::uint32_t tick) const;
    std::vector<std::uint32_t> ticks() const;  // Ascending.
    std::uint64_t bytes() const;

  private:
    bool thin(std::uint64_t extraBytes, std::uint32_t now);
    void add(const sim::World& world, std::uint32_t tick, const BySeat<bool>& seatIsComputer);

    std::vector<Keyframe> keys;
    std::uint64_t budget;
    std::uint64_t lastCost = 0;  // The next will cost about as much.
};

}  // namespace vh::client
