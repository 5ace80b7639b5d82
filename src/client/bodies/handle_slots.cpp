#include "client/bodies/handle_slots.h"

#include <algorithm>
#include <functional>

namespace vh::render {

RenderHandle HandleSlots::acquire() {
    if (++lastGeneration == 0) ++lastGeneration;
    if (freeSlots.empty()) {
        generations.push_back(lastGeneration);
        return at(size() - 1);
    }
    std::ranges::pop_heap(freeSlots, std::greater());
    const std::uint32_t index = freeSlots.back();
    freeSlots.pop_back();
    generations[index] = lastGeneration;
    return at(index);
}

void HandleSlots::release(RenderHandle handle) {
    if (!valid(handle)) return;
    generations[handle.index] = 0;
    freeSlots.push_back(handle.index);
    std::ranges::push_heap(freeSlots, std::greater());
}

void HandleSlots::releaseAll() {
    generations.clear();
    freeSlots.clear();
}

void HandleSlots::trim(std::size_t least) {
    const std::size_t before = size();
    while (size() > least && generations.back() == 0) generations.pop_back();
    if (size() == before) return;
    std::erase_if(freeSlots, [&](std::uint32_t index) { return index >= size(); });
    std::ranges::make_heap(freeSlots, std::greater());
}

}  // namespace vh::render
