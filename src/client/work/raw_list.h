#pragma once

#include "platform/plane_memory.h"

#include <vector>

namespace vh::render {

template <class T>
struct RawAllocator : platform::PlaneAllocator<T> {
    using platform::PlaneAllocator<T>::PlaneAllocator;

    void construct(T* place) { ::new (static_cast<void*>(place)) T; }
};

// A list whose new elements hold anything. For megabytes that workers fill: the thread that makes the room
// does not touch it.
template <class T>
using RawList = std::vector<T, RawAllocator<T>>;

}  // namespace vh::render
