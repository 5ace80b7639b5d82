#pragma once

#include <cstdint>
#include <vector>

namespace vh::render {

// Names a slot for as long as it is not released. A slot that is used again has another generation, so a
// handle may be kept and tested later.
struct RenderHandle {
    std::uint32_t index = UINT32_MAX;
    std::uint32_t generation = 0;  // never 0 in a handle that was given out

    explicit operator bool() const { return generation != 0; }
    bool operator==(const RenderHandle&) const = default;
};

// Gives out the lowest free slot, which keeps the tables that run parallel to it short.
class HandleSlots {
  public:
    RenderHandle acquire();
    void release(RenderHandle handle);
    void releaseAll();
    // Forgets the free slots at the end, but keeps at least `least` slots.
    void trim(std::size_t least = 0);

    bool valid(RenderHandle handle) const {
        return handle && handle.index < size() && at(handle.index) == handle;
    }
    // The handle is empty for a free slot.
    RenderHandle at(std::size_t index) const {
        return {static_cast<std::uint32_t>(index), generations[index]};
    }
    std::size_t size() const { return generations.size(); }

  private:
    std::vector<std::uint32_t> generations;  // 0 for a free slot
    std::vector<std::uint32_t> freeSlots;    // a heap with the lowest on top
    std::uint32_t lastGeneration = 0;
};

}  // namespace vh::render
